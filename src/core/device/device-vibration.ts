import { Injectable } from '@angular/core';

/** A duration in milliseconds, or durations that alternate vibration and pause. */
export type VibrationTimes = number | number[];

/** The vibration of a phone; other devices stay still. */
@Injectable({ providedIn: 'root' })
export class DeviceVibration {
  vibrate(times: VibrationTimes): void {
    navigator.vibrate?.(times);
  }
}
