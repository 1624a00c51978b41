/*
 * Starts the application step by step and connects services that do not know of each other here.
 * The constructor first subscribes to language, server, migration and account events, then
 * launches the start. That prepares the device, opens the storage, waits for the other services
 * together, and then lets `ready()` settle and follows network and configuration. A failure takes
 * another path: the user sees a message, `started` stays false and `ready()` stays pending. The
 * public methods also set the cache lifetime and show toasts for the rest of the application.
 */
import { inject, Injectable } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import { filter, map, merge } from 'rxjs';
import { Account } from '@core/account/account';
import { AccountService, AuthTokenType } from '@core/account/account.service';
import { ConfigService } from '@core/config/config.service';
import { CoreConfigOptions } from '@core/config/core-config-options';
import { ENVIRONMENT } from '@core/config/environment';
import { AudioProvider } from '@core/device/audio-provider';
import { DeviceBrowser } from '@core/device/device-browser';
import { DeviceKeyboard } from '@core/device/device-keyboard';
import { DeviceSplashScreen } from '@core/device/device-splash-screen';
import { DeviceStatusBar } from '@core/device/device-status-bar';
import { hasTouchInterface } from '@core/device/touch-interface';
import { ShowToastOptions, Toasts } from '@core/messages/toasts';
import { NetworkService } from '@core/network/network.service';
import { LocalSettings } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { ResponseCache } from '@core/storage/response-cache';
import { StorageService } from '@core/storage/storage.service';
import { setDateLocale } from './date-locale';
import { showMigrationToasts } from './migration-toasts';
import { startupErrorMessage } from './startup-error';

export type PlatformName = Parameters<Platform['is']>[0];

/**
 * Both lifetimes are in seconds: one hour online, 30 days offline.
 */
const ONLINE_TIME_TO_LIVE = 3600;
const OFFLINE_TIME_TO_LIVE = 30 * 24 * 3600;
/**
 * Counted from the end of the start, not from its beginning.
 */
const SPLASH_SCREEN_MS = 1000;

/** Brings the application from a blank page to a usable state, and answers questions on the device. */
@Injectable({ providedIn: 'root' })
export class PlatformService {
  private readonly platform = inject(Platform);
  private readonly environment = inject(ENVIRONMENT);
  private readonly translate = inject(TranslateService);
  private readonly toastController = inject(ToastController);
  private readonly statusBar = inject(DeviceStatusBar);
  private readonly keyboard = inject(DeviceKeyboard);
  private readonly splashScreen = inject(DeviceSplashScreen);
  private readonly browser = inject(DeviceBrowser);
  private readonly storage = inject(StorageService);
  private readonly entities = inject(EntitiesStorage);
  private readonly cache = inject(ResponseCache);
  private readonly settings = inject(LocalSettingsService);
  private readonly network = inject(NetworkService);
  private readonly accounts = inject(AccountService);
  private readonly configuration = inject(ConfigService);
  private readonly audio = inject(AudioProvider);

  private _started = false;
  private _touchUi = false;
  /**
   * Holds the one run of the start, which later callers of `start()` share.
   */
  private starting?: Promise<void>;
  /**
   * Must be declared before `whenStarted`: the promise replaces this function while it is being
   * built, and a later initializer would put the empty one back, so `ready()` would never settle.
   */
  private setStarted: () => void = () => undefined;
  private readonly whenStarted = new Promise<void>((resolve) => (this.setStarted = resolve));

  constructor() {
    // The listeners are set before `start()` is called, so that events raised during the start
    // find them.
    this.followLanguage();
    this.network.onPeerChanges.subscribe((url) => void this.usePeer(url));
    showMigrationToasts(this.storage.onMigration, (options) => this.showToast(options));
    // Three account events become two messages. A session ended elsewhere is told to the user only
    // when the event says it was ended by the server.
    merge(
      this.accounts.onNotKept.pipe(map(() => 'ERROR.LOGIN_NOT_KEPT')),
      merge(
        this.accounts.onRefused,
        this.accounts.onEndedElsewhere.pipe(filter(({ byServer }) => !!byServer)),
      ).pipe(map(() => 'ERROR.LOGIN_ENDED')),
    ).subscribe((message) => {
      // Duration 0 keeps the warning until the user closes it.
      void this.showToast({ message, type: 'warning', duration: 0, showCloseButton: true });
    });
    void this.start();
  }

  get started(): boolean {
    return this._started;
  }

  get mobile(): boolean {
    return this.platform.is('mobile');
  }

  /** A phone, a tablet or something between them. */
  get touchUi(): boolean {
    return this._touchUi;
  }

  /** Settles when the start has ended, well or not: a failure is shown to the user. */
  start(): Promise<void> {
    // The `catch` is part of the stored promise, so callers never see a rejection from `startNow`.
    // A second call after a failure returns the same settled promise and does not try again.
    this.starting ??= this.startNow().catch((error) => this.onStartupError(error));
    return this.starting;
  }

  /** Never settles when the start has failed. */
  ready(): Promise<void> {
    return this.whenStarted;
  }

  is(platform: PlatformName): boolean {
    return this.platform.is(platform);
  }

  isWebOrDesktop(): boolean {
    // A browser on a phone is both 'mobile' and 'mobileweb' and gives true; an installed app on a
    // phone gives false.
    return !this.platform.is('mobile') || this.platform.is('mobileweb');
  }

  width(): number {
    return this.platform.width();
  }

  height(): number {
    return this.platform.height();
  }

  open(url: string, target?: string, features?: string): void {
    this.browser.open(url, target, features);
  }

  /** A file that the server sends as an attachment. */
  download(url: string): void {
    this.browser.download(url);
  }

  /** Reference data that was read last must outlive a long time without network. */
  configureCache(online = this.cache.online): void {
    // Called without an argument, this keeps the state that the cache already has and just derives
    // the lifetime from it.
    this.cache.online = online;
    this.cache.timeToLive = online ? ONLINE_TIME_TO_LIVE : OFFLINE_TIME_TO_LIVE;
    const hours = this.cache.timeToLive / 3600;
    console.info(`[platform] Configuring cache [OK] {online: ${online}}, {timeToLive: ${hours}h}`);
  }

  /** Gives the toast when it is about to be shown. */
  showToast(options: ShowToastOptions): Promise<HTMLIonToastElement> {
    return new Promise((resolve, reject) => {
      // Resolving here, and not when `Toasts.show` ends, gives callers the element while they can
      // still dismiss it.
      const onWillPresent = (toast: HTMLIonToastElement) => {
        // The caller's own hook has to be called by hand, since the spread below replaces it with
        // this one.
        options.onWillPresent?.(toast);
        resolve(toast);
      };
      Toasts.show(this.toastController, this.translate, { ...options, onWillPresent }).catch(
        reject,
      );
    });
  }

  private async startNow(): Promise<void> {
    const start = Date.now();
    console.info('[platform] Starting platform...');
    await this.platform.ready();
    // Read once the platform is ready, and kept for the log line at the end.
    const { mobile } = this;
    await this.statusBar.configure();
    await this.keyboard.hideAccessoryBar();
    this._touchUi = hasTouchInterface(this.platform);
    // Written before the settings are awaited below. Elsewhere than on a mobile device, both
    // settings keep the values they have.
    if (mobile) {
      this.settings.mobile = mobile;
      this.settings.touchUi = this._touchUi;
    }

    // Awaited alone, so that the services started together below find the storage open. A
    // rejection from any of them ends the start in `onStartupError`.
    await this.storage.ready();
    await Promise.all([
      this.entities.ready(),
      this.cache.ready().then(() => this.configureCache()),
      this.settings.ready(),
      this.network.ready(),
      this.audio.ready(),
    ]);

    // Set before the promise settles, so code that waits on `ready()` finds `started` true.
    this._started = true;
    this.setStarted();
    console.info(
      `[platform] Starting platform [OK] {mobile: ${mobile}, touchUi: ${this._touchUi}} ` +
        `in ${Date.now() - start}ms`,
    );
    // Followed from here on, when the cache is ready. Just 'none' means offline; null, for an
    // unknown status, counts as online.
    this.network.onNetworkStatusChanges.subscribe((type) => this.configureCache(type !== 'none'));
    this.configuration.config.subscribe((config) => {
      const tokenType = config.getProperty<AuthTokenType>(CoreConfigOptions.AUTH_TOKEN_TYPE);
      // A configuration without this property leaves the token type as it was.
      if (tokenType) this.accounts.tokenType = tokenType;
    });
    // Not awaited: `ready()` has settled about a second before the splash screen goes. Errors are
    // caught here because nothing else would receive them.
    setTimeout(() => {
      this.splashScreen.hide().catch((error) => console.error('[platform]', error));
      void this.audio.playStartupSound();
    }, SPLASH_SCREEN_MS);
  }

  private async onStartupError(error: unknown): Promise<void> {
    console.error('[platform] Failed starting the platform! ', error);
    // Built outside the `try`, because the fallback needs the same message.
    const message = startupErrorMessage(error, this.translate);
    try {
      await this.showToast({ message, type: 'error', showCloseButton: true, duration: 0 });
    } catch (toastError) {
      console.error('[platform] Unable to show the error', toastError);
      // An alert shows plain text, so tags become spaces: "a<br/>b" reads "a b".
      window.alert(message.replace(/<[^>]*>/g, ' '));
    }
  }

  /** The settings choose the language; a login can bring its own. */
  private followLanguage(): void {
    // Gives dates a locale until the first language event arrives.
    setDateLocale(this.environment.defaultLocale);
    this.translate.onLangChange.subscribe(({ lang }) => {
      setDateLocale(lang);
      // Tells the browser and screen readers which language the page is in.
      document.documentElement.lang = lang;
    });
    this.settings.onChange.subscribe((settings) => this.useLanguage(settings));
    this.accounts.onLogin
      .pipe(filter(() => !!this.settings.settings.accountInheritance))
      .subscribe((account) => this.inheritLanguage(account));
  }

  private useLanguage({ locale }: LocalSettings): void {
    // Settings change for other reasons too; the comparison keeps those from loading the same
    // language again.
    if (locale && locale !== this.translate.getCurrentLang()) this.translate.use(locale);
  }

  /** Once for each language of an account: the user may have chosen another one on this device since. */
  private inheritLanguage({ pubkey, settings: { locale } }: Account): void {
    // For example "jane fr". When jane's account later says "en-US" the pair differs, and the new
    // language is taken over.
    const inheritedLocale = `${pubkey} ${locale}`;
    if (!locale || inheritedLocale === this.settings.settings.inheritedLocale) return;
    // Both values are saved in one call, so the language is not applied without the memory that it
    // was.
    void this.settings.apply({ locale, inheritedLocale });
  }

  /** What was kept or imported of another server no longer holds. */
  private async usePeer(url: string): Promise<void> {
    const changed = await this.cache.usePeer(url);
    if (!changed) return;
    // The server can change while the start is still running, so the settings must be loaded
    // before their offline features are marked.
    await this.settings.ready();
    this.settings.outdateOfflineFeatures();
  }
}
