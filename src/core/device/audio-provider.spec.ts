/*
 * Runs AudioProvider against a fake phone or browser and checks what comes out of it. Sounds and
 * vibrations are appended to one list in the order they happen, so a test compares sound,
 * vibration and silence at once.
 */
import { TestBed } from '@angular/core/testing';
import { Platform } from '@ionic/angular';
import { ENVIRONMENT } from '@core/config/environment';
import { AudioProvider } from './audio-provider';
import { AUDIO_MANAGEMENT, AudioMode, NATIVE_AUDIO } from './device-audio';
import { DeviceVibration } from './device-vibration';

type Beep = 'playBeepConfirm' | 'playBeepError' | 'playStartupSound';

describe('AudioProvider', () => {
  let done: unknown[];

  /** On a phone with the given sound mode, or in a browser. */
  function create(mode?: AudioMode): AudioProvider {
    done = [];
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (
      this: HTMLMediaElement,
    ) {
      // A source ending in '/beep-error.mp3' is noted as 'beep-error'. In a browser the startup
      // sound is thus noted by its file, hence 'tolvik-ping'.
      done.push(this.src.replace(/.*\/(.*)\.mp3/, '$1'));
    });
    // Every native preload fails here, so the phone cases also show that a sound is still played
    // by its identifier after that.
    const nativeAudio = {
      preload: async () => Promise.reject(new Error('No such file')),
      play: async ({ assetId }: { assetId: string }) => done.push(assetId),
    };
    TestBed.configureTestingModule({
      providers: [
        { provide: ENVIRONMENT, useValue: { production: true } },
        { provide: Platform, useValue: { ready: async () => '', is: () => !!mode } },
        { provide: NATIVE_AUDIO, useValue: nativeAudio },
        {
          provide: AUDIO_MANAGEMENT,
          useValue: { getAudioMode: async () => ({ audioMode: mode }) },
        },
        { provide: DeviceVibration, useValue: { vibrate: (times: unknown) => done.push(times) } },
      ],
    });
    return TestBed.inject(AudioProvider);
  }

  // The error beep asks for vibration itself: 1000 is its own time on a phone, 250 the default in
  // a browser, where the built-in sounds carry none. The startup pattern is passed as one
  // argument, hence the nested list.
  it.each<[Beep, AudioMode | undefined, unknown[]]>([
    ['playBeepConfirm', 'NORMAL', ['beep-confirm']],
    ['playBeepConfirm', 'VIBRATE', [250]],
    ['playBeepConfirm', undefined, ['beep-confirm']],
    ['playBeepError', 'NORMAL', ['beep-error', 1000]],
    ['playBeepError', 'SILENT', []],
    ['playBeepError', undefined, ['beep-error', 250]],
    ['playStartupSound', 'VIBRATE', [[1, 500, 250, 750]]],
    ['playStartupSound', undefined, ['tolvik-ping']],
  ])('%s in the sound mode %s gives %j', async (beep, mode, expected) => {
    await create(mode)[beep]();
    expect(done).toEqual(expected);
  });

  it('refuses a sound that was never preloaded', async () => {
    await expect(create().play('horn')).rejects.toThrow('Unable to find audio with id: horn');
  });

  it('goes on when the browser forbids sound', async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const audio = create();
    // Set after create(), whose own mock lets sounds succeed.
    vi.spyOn(HTMLMediaElement.prototype, 'play').mockRejectedValue(new Error('No gesture yet'));
    await expect(audio.playStartupSound()).resolves.toBeUndefined();
  });
});
