import { Injectable } from '@angular/core';

export interface GeoCoordinates {
  /** In decimal degrees. */
  latitude: number;
  longitude: number;
}

/** Where the device is. The browser asks the user for leave the first time. */
@Injectable({ providedIn: 'root' })
export class DeviceLocation {
  current(options?: PositionOptions): Promise<GeoCoordinates> {
    return new Promise((resolve, reject) => {
      if (!navigator.geolocation) throw new Error('This device cannot tell its position');
      navigator.geolocation.getCurrentPosition(
        ({ coords: { latitude, longitude } }) => resolve({ latitude, longitude }),
        reject,
        options,
      );
    });
  }
}
