import { Injectable } from '@angular/core';
import { Observable } from 'rxjs';

/** A duration in milliseconds, or durations that alternate vibration and pause. */
export type VibrationTimes = number | number[];

export interface AudioSound {
  id: string;
  assetPath: string;
  vibration?: VibrationTimes;
}

export interface PlayOptions {
  vibrate?: boolean;
  vibrationTimes?: VibrationTimes;
}

const soon = (): never => {
  throw new Error('Not written yet');
};

/** Plays the application's sounds and makes the phone vibrate, as the phone's sound mode allows. */
@Injectable({ providedIn: 'root' })
export class AudioProvider {
  readonly onStart: Observable<void> = new Observable();

  start(): Promise<void> {
    return soon();
  }
  ready(): Promise<void> {
    return soon();
  }
  playBeepConfirm(): Promise<void> {
    return soon();
  }
  playBeepError(): Promise<void> {
    return soon();
  }
  playStartupSound(): Promise<void> {
    return soon();
  }
  play(_id: string, _options?: PlayOptions): Promise<void> {
    return soon();
  }
  preload(_sound: AudioSound): Promise<void> {
    return soon();
  }
  unload(_id: string): Promise<void> {
    return soon();
  }
  vibrate(_times?: VibrationTimes): Promise<void> {
    return soon();
  }
}
