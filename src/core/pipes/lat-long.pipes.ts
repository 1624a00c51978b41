/*
 * Formats coordinates for templates through the shared latitude and longitude functions. One pipe
 * picks the axis from its options, the other two are fixed to theirs.
 */
import { Injectable, Pipe, PipeTransform } from '@angular/core';
import { formatLatitude, formatLongitude, LatLongFormatOptions } from '@core/functions';

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'latLongFormat' })
export class LatLongFormatPipe implements PipeTransform {
  transform(
    value: number | null | undefined,
    options?: LatLongFormatOptions & { type?: 'latitude' | 'longitude' },
  ): string {
    // Longitude is the default: it applies unless the type is exactly "latitude", so also when no
    // options are given.
    return options?.type === 'latitude'
      ? formatLatitude(value, options)
      : formatLongitude(value, options);
  }
}

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'latitudeFormat' })
export class LatitudeFormatPipe implements PipeTransform {
  transform(value: number | null | undefined, options?: LatLongFormatOptions): string {
    return formatLatitude(value, options);
  }
}

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'longitudeFormat' })
export class LongitudeFormatPipe implements PipeTransform {
  transform(value: number | null | undefined, options?: LatLongFormatOptions): string {
    return formatLongitude(value, options);
  }
}
