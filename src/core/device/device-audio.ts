import { InjectionToken } from '@angular/core';
import { Capacitor, registerPlugin } from '@capacitor/core';

/** Plays sounds without the delay of the web view. */
export interface NativeAudio {
  preload(options: { assetId: string; assetPath: string }): Promise<unknown>;
  play(options: { assetId: string }): Promise<unknown>;
  unload(options: { assetId: string }): Promise<unknown>;
}

/** How the user has set the phone to make itself noticed. */
export type AudioMode = 'NORMAL' | 'SILENT' | 'VIBRATE';

export interface AudioManagement {
  getAudioMode(): Promise<{ audioMode?: AudioMode; label?: string }>;
}

/** Nothing where the packaged application comes without the plugin. */
export const NATIVE_AUDIO = new InjectionToken<NativeAudio | undefined>('NATIVE_AUDIO', {
  providedIn: 'root',
  factory: () => findPlugin<NativeAudio>('NativeAudio'),
});

/** Nothing where the packaged application comes without the plugin. */
export const AUDIO_MANAGEMENT = new InjectionToken<AudioManagement | undefined>(
  'AUDIO_MANAGEMENT',
  { providedIn: 'root', factory: () => findPlugin<AudioManagement>('AudioManagement') },
);

function findPlugin<T>(name: string): T | undefined {
  return Capacitor.isPluginAvailable(name) ? registerPlugin<T>(name) : undefined;
}
