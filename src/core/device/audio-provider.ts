/*
 * Starts itself from the constructor and lets later calls wait for that start through ready(). The
 * start chooses between native audio and HTML audio elements, reads the phone's sound mode and
 * preloads the built-in sounds. play() then looks a sound up by identifier and, by the mode,
 * sounds it, vibrates or does nothing. Errors while playing are logged and not passed on, so a
 * sound that fails doesn't stop the work it goes with.
 */
import { inject, Injectable } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { Observable, Subject } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { AUDIO_MANAGEMENT, AudioMode, NATIVE_AUDIO } from './device-audio';
import { DeviceVibration, VibrationTimes } from './device-vibration';

export interface AudioSound {
  id: string;
  assetPath: string;
  /**
   * Without it, and unless the caller asks for vibration, the sound vibrates in the mode VIBRATE
   * alone, for the default time.
   */
  vibration?: VibrationTimes;
}

export interface PlayOptions {
  vibrate?: boolean;
  vibrationTimes?: VibrationTimes;
}

const BEEP_CONFIRM = 'beep-confirm';
const BEEP_ERROR = 'beep-error';
const STARTUP = 'startup';
const SOUNDS: readonly AudioSound[] = [
  { id: BEEP_CONFIRM, assetPath: 'assets/audio/beep-confirm.mp3', vibration: 250 },
  { id: BEEP_ERROR, assetPath: 'assets/audio/beep-error.mp3', vibration: 1000 },
  { id: STARTUP, assetPath: 'assets/audio/tolvik-ping.mp3', vibration: [1, 500, 250, 750] },
];
const DEFAULT_VIBRATION = 250;

/** Plays the application's sounds and makes the phone vibrate, as the phone's sound mode allows. */
@Injectable({ providedIn: 'root' })
export class AudioProvider {
  private readonly platform = inject(Platform);
  private readonly environment = inject(ENVIRONMENT);
  private readonly vibration = inject(DeviceVibration);
  private readonly nativeAudio = inject(NATIVE_AUDIO);
  private readonly audioManagement = inject(AUDIO_MANAGEMENT);

  private readonly starts = new Subject<void>();
  private readonly sounds = new Map<string, AudioSound>();
  private readonly elements = new Map<string, HTMLAudioElement>();
  private started = false;
  private starting?: Promise<void>;
  private type?: 'native' | 'html5';
  private mode: AudioMode = 'NORMAL';

  /**
   * Emits after a successful start and isn't replayed: who subscribes later hears nothing of it.
   */
  readonly onStart: Observable<void> = this.starts.asObservable();

  constructor() {
    void this.start();
  }

  /** Never fails: the next use tries again. */
  start(): Promise<void> {
    if (this.started) return Promise.resolve();
    // Calls made during a start share its promise. Clearing it at the end lets a failed start be
    // tried again; after a success, `started` answers first.
    this.starting ??= this.prepare()
      .catch((error) => {
        console.error(`[audio] Unable to start audio provider: ${reasonOf(error)}`);
      })
      .finally(() => (this.starting = undefined));
    return this.starting;
  }

  ready(): Promise<void> {
    return this.start();
  }

  async playBeepConfirm(): Promise<void> {
    // The phone's mode is known only after the start, and the next line reads it.
    await this.ready();
    await this.playOrLog(BEEP_CONFIRM, { vibrate: this.mode === 'VIBRATE' });
  }

  playBeepError(): Promise<void> {
    // In the mode SILENT this still does nothing, as play() returns before it looks at the
    // options.
    return this.playOrLog(BEEP_ERROR, { vibrate: true });
  }

  playStartupSound(): Promise<void> {
    return this.playOrLog(STARTUP);
  }

  /** Fails only for a sound that was never preloaded. */
  async play(id: string, options: PlayOptions = {}): Promise<void> {
    await this.ready();
    const sound = this.sounds.get(id);
    if (!sound) {
      throw new Error(
        `Unable to find audio with id: ${id}. Please call preload() before playing a sound.`,
      );
    }
    if (this.mode === 'SILENT') return;
    // A sound without vibration would pass unnoticed in the mode VIBRATE, so it gets the default
    // of 250. An explicit `vibrate: false` still wins, since ?? replaces just null and undefined.
    const silentSoundInVibrateMode = this.mode === 'VIBRATE' && !sound.vibration;
    const vibrate = options.vibrate ?? (!!sound.vibration || silentSoundInVibrateMode);
    try {
      await Promise.all([
        this.mode === 'NORMAL' ? this.playSound(sound) : undefined,
        vibrate ? this.vibrate(options.vibrationTimes ?? sound.vibration) : undefined,
      ]);
    } catch (error) {
      console.warn(`[audio] Error while playing audio sound '${id}': ${reasonOf(error)}`);
    }
  }

  async preload(sound: AudioSound): Promise<void> {
    // prepare() calls this during the start: waiting for ready() then would wait for a start that
    // itself waits for this call. The type is already set by then, so the wait is skipped.
    if (!this.type) await this.ready();
    if (this.type === 'native') await this.preloadNative(sound);
    else {
      const element = new Audio(sound.assetPath);
      element.preload = 'none'; // fetched when it first sounds: a start has other things to load
      this.elements.set(sound.id, element);
    }
    // Registered even if the native preload failed, so play() tries it and logs a failure instead
    // of throwing.
    this.sounds.set(sound.id, sound);
  }

  async unload(id: string): Promise<void> {
    if (!this.type) await this.ready();
    this.sounds.delete(id);
    this.elements.delete(id);
    if (this.type !== 'native') return;
    try {
      await this.nativeAudio?.unload({ assetId: id });
    } catch (error) {
      console.error(`[audio] Unable to unload audio '${id}': ${reasonOf(error)}`);
    }
  }

  /**
   * Doesn't look at the sound mode; play() has done so before it calls.
   */
  async vibrate(times: VibrationTimes = DEFAULT_VIBRATION): Promise<void> {
    await this.ready();
    this.vibration.vibrate(times);
  }

  private async prepare(): Promise<void> {
    await this.platform.ready();
    const packaged = this.platform.is('capacitor');
    this.type = packaged && this.nativeAudio ? 'native' : 'html5';
    console.info(`[audio] Starting audio provider {${this.type}}...`);
    if (packaged && this.audioManagement) {
      const { audioMode, label } = await this.audioManagement.getAudioMode();
      this.debug(`Detected device audio mode {${label}} (${audioMode})`);
      this.mode = audioMode ?? 'NORMAL';
    }
    // In a browser the sounds lose their vibrations: the startup sound then doesn't vibrate, and
    // the error beep, which asks for it, gets 250 instead of 1000.
    const sounds = packaged ? SOUNDS : SOUNDS.map(({ id, assetPath }) => ({ id, assetPath }));
    await Promise.all(sounds.map((sound) => this.preload(sound)));
    this.started = true;
    console.info('[audio] Audio provider started');
    this.starts.next();
  }

  /**
   * A file that can't be loaded is logged here, else it would make the whole start fail.
   */
  private async preloadNative({ id, assetPath }: AudioSound): Promise<void> {
    try {
      await this.nativeAudio?.preload({ assetId: id, assetPath });
      this.debug(`Preloading audio file '${assetPath}' [OK]`);
    } catch (error) {
      console.error(`[audio] Unable to preload audio file '${assetPath}': ${reasonOf(error)}`);
    }
  }

  private async playSound({ id, assetPath }: AudioSound): Promise<void> {
    if (this.type === 'native') {
      await this.nativeAudio?.play({ assetId: id });
      return;
    }
    const element = this.elements.get(id) ?? new Audio(assetPath);
    // A beep that is still sounding begins again.
    element.currentTime = 0;
    await element.play();
  }

  private async playOrLog(id: string, options?: PlayOptions): Promise<void> {
    try {
      await this.play(id, options);
    } catch (error) {
      console.error(`[audio] ${reasonOf(error)}`);
    }
  }

  private debug(message: string): void {
    if (!this.environment.production) console.debug(`[audio] ${message}`);
  }
}

/**
 * A thrown text has no message and is given back as it is; so is undefined.
 */
function reasonOf(error: unknown): unknown {
  return (error as Error | undefined)?.message ?? error;
}
