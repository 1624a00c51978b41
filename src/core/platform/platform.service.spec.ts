import { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Platform, ToastController, ToastOptions } from '@ionic/angular';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { BehaviorSubject, EMPTY, ReplaySubject, Subject } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ConfigService } from '@core/config/config.service';
import { Configuration } from '@core/config/configuration';
import { ENVIRONMENT } from '@core/config/environment';
import { AudioProvider } from '@core/device/audio-provider';
import { DeviceSplashScreen } from '@core/device/device-splash-screen';
import { NetworkService } from '@core/network/network.service';
import { LocalSettings } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { ResponseCache } from '@core/storage/response-cache';
import { StorageMigration, StorageService } from '@core/storage/storage.service';
import { PlatformService } from './platform.service';

/**
 * Serves for the `ready` methods that succeed at once, and for presenting a toast.
 */
const ready = async () => undefined;

describe('PlatformService', () => {
  let done: string[];
  let toasts: ToastOptions[];
  let settings: {
    settings: LocalSettings;
    locale?: string;
    onChange: Subject<LocalSettings>;
    apply: (changes: LocalSettings) => void;
  };
  let migrations: ReplaySubject<StorageMigration>;
  let login: Subject<unknown>;
  // Sends null on subscription. As null is not 'none', the service takes it as online.
  const status = new BehaviorSubject<string | null>(null);
  let peers: Subject<string>;
  const accounts = { tokenType: 'token' };
  // Starts with a lifetime of 0, so that 3600 proves the cache was configured. Only the address
  // "b" counts as a change of server.
  const cache = { online: true, timeToLive: 0, ready, usePeer: async (url: string) => url === 'b' };
  const config = new Subject<Configuration>();

  beforeEach(() => {
    vi.useFakeTimers();
    done = [];
    toasts = [];
    peers = new Subject();
    login = new Subject();
    migrations = new ReplaySubject();
    const onChange = new Subject<LocalSettings>();
    settings = {
      settings: {},
      onChange,
      apply: (changes) => {
        // Changes the object in place: the provider below receives a copy of `settings` that
        // points to this same inner object, so a replaced one would not reach the service.
        Object.assign(settings.settings, changes);
        onChange.next(settings.settings);
      },
    };
    const provide = (type: Type<unknown>, useValue: object) => ({ provide: type, useValue });
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: ENVIRONMENT, useValue: { defaultLocale: 'en' } },
        provide(Platform, { ready, is: () => false }),
        provide(StorageService, { ready, onMigration: migrations }),
        provide(EntitiesStorage, { ready }),
        provide(ResponseCache, cache),
        provide(LocalSettingsService, {
          ...settings,
          ready,
          outdateOfflineFeatures: () => done.push('outdated'),
        }),
        provide(NetworkService, { ready, onNetworkStatusChanges: status, onPeerChanges: peers }),
        provide(
          AccountService,
          Object.assign(accounts, {
            onLogin: login,
            onNotKept: EMPTY,
            onRefused: EMPTY,
            onEndedElsewhere: EMPTY,
          }),
        ),
        provide(ConfigService, { config }),
        provide(AudioProvider, { ready, playStartupSound: async () => done.push('sound') }),
        provide(DeviceSplashScreen, { hide: async () => done.push('splash hidden') }),
        provide(ToastController, {
          // Records the options at creation, which lets a test read messages without any element
          // on a page.
          create: async (options: ToastOptions) => {
            toasts.push(options);
            return {
              present: ready,
              dismiss: async () => done.push('toast closed'),
              // Never settles: a toast stays open for the whole test unless it is dismissed.
              onDidDismiss: () => new Promise(() => undefined),
            };
          },
        }),
      ],
    });
  });
  afterEach(() => vi.useRealTimers());

  it('hides the splash screen a second after the start, then follows network and server', async () => {
    const platform = TestBed.inject(PlatformService);
    await platform.ready();
    expect(platform.started).toBe(true);
    expect(cache.timeToLive).toBe(3600);
    // The start is over, but the splash screen waits for its own timer of a second.
    expect(done).toEqual([]);
    await vi.advanceTimersByTimeAsync(1000);
    // The order counts too: hiding is asked for before the sound.
    expect(done).toEqual(['splash hidden', 'sound']);

    status.next('none');
    // Offline responses live 30 * 24 * 3600 = 2,592,000 seconds.
    expect(cache).toMatchObject({ online: false, timeToLive: 2_592_000 });
    status.next('wifi');
    expect(cache).toMatchObject({ online: true, timeToLive: 3600 });

    const properties = { 'brenthal.auth.token.type': 'basic' };
    // Must come after `ready()`: the service subscribes to the configuration at the end of its
    // start, and a plain subject does not repeat earlier values.
    config.next(Configuration.fromObject({ properties }));
    expect(accounts.tokenType).toBe('basic');
  });

  it('shows why it could not start, with the texts of the error as they are', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const error = { code: 11, message: 'ERROR.FAILED', details: { message: 'a < b' } };
    // Overrides must precede the first `inject`, which fixes the providers of the test module.
    TestBed.overrideProvider(EntitiesStorage, {
      useValue: { ready: () => Promise.reject(error) },
    });
    const translate = TestBed.inject(TranslateService);
    translate.setTranslation('en', { ERROR: { FAILED: '<b>Failed</b>' } });
    translate.use('en');
    const platform = TestBed.inject(PlatformService);
    // Joins the start begun by the constructor. Waiting for `ready()` would hang here, because it
    // never settles after a failure.
    await platform.start();
    expect(platform.started).toBe(false);
    // Markup of the translation is kept, while the detail from the error is escaped. Duration 0
    // leaves the toast open until it is closed.
    expect(toasts).toMatchObject([
      { message: '<b>Failed</b> {code: 11}<br/><small>a &lt; b</small>', duration: 0 },
    ]);
  });

  it('speaks the language of the settings, and dates with it', async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    TestBed.inject(PlatformService);
    const translate = TestBed.inject(TranslateService);
    // Alone, "en" means British dates, while "en-US" falls back to the library's own "en". "tlh"
    // is unknown to the library: the interface takes it, dates go to "en" with the warning
    // silenced above.
    const applied = ['fr', 'en', 'en-US', 'tlh'].map((locale) => {
      settings.apply({ locale });
      return [translate.getCurrentLang(), dayjs.locale()];
    });
    expect(applied).toEqual([
      ['fr', 'fr'],
      ['en', 'en-gb'],
      ['en-US', 'en'],
      ['tlh', 'en'],
    ]);
  });

  it('takes the language of the account only when the settings say so, and once', async () => {
    TestBed.inject(PlatformService);
    // Subjects deliver synchronously, so the locale can be read right after the login.
    const loginAs = (pubkey: string, locale: string) => {
      login.next({ pubkey, settings: { locale } });
      return settings.settings.locale;
    };
    // Without `accountInheritance` the login leaves the settings alone.
    expect(loginAs('jane', 'fr')).toBeUndefined();
    settings.settings.accountInheritance = true;
    expect(loginAs('jane', 'fr')).toBe('fr');
    settings.apply({ locale: 'en' }); // chosen on the home page
    // "jane fr" was already taken over, so the later choice of the user stays.
    expect(loginAs('jane', 'fr')).toBe('en');
    expect(loginAs('jane', 'en-US')).toBe('en-US');
    // The memory holds the account as well as the language: "joe fr" is new although "fr" was seen
    // before.
    expect(loginAs('joe', 'fr')).toBe('fr');
  });

  it('keeps the message of a quick data recovery long enough to be read', async () => {
    TestBed.inject(PlatformService);
    migrations.next('started');
    migrations.next('succeeded');
    // Start and success fall on the same instant of the stopped clock, so the full 2000 ms remain
    // to wait.
    await vi.advanceTimersByTimeAsync(1999);
    expect(toasts.map(({ message }) => message)).toEqual(['INFO.DATA_MIGRATION_STARTED']);
    await vi.advanceTimersByTimeAsync(1);
    expect(toasts.at(-1)?.message).toBe('INFO.DATA_MIGRATION_SUCCEED');
    expect(done).toContain('toast closed');
  });

  it('offers a new import after a change of server', async () => {
    TestBed.inject(PlatformService);
    peers.next('a');
    // Advancing by 0 ms lets pending promises run without reaching the splash screen timer, which
    // would add entries to `done`.
    await vi.advanceTimersByTimeAsync(0);
    expect(done).toEqual([]);
    peers.next('b');
    await vi.advanceTimersByTimeAsync(0);
    expect(done).toEqual(['outdated']);
  });
});
