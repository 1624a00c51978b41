import { Injectable } from '@angular/core';
import { App } from '@capacitor/app';
import { Capacitor } from '@capacitor/core';

/** The packaged application among the others on the phone. */
@Injectable({ providedIn: 'root' })
export class DeviceApplication {
  /** It goes on behind the others: it may be sending. */
  async minimize(): Promise<void> {
    if (Capacitor.isNativePlatform()) await App.minimizeApp();
  }
}
