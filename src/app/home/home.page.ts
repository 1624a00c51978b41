/*
 * Gathers what the home screen shows into signals that its template reads. Once the platform is
 * ready and the account restored, start subscribes to logins, logouts and configurations, and
 * after the settings are ready to their changes too. Each event goes to its own handler, which
 * sets signals. The menu buttons depend on both the account and the configuration, so the handlers
 * for login, logout and configuration all end by refreshing them. The page history is an array
 * shared with the settings, so setting the same array again must still count as a change.
 */
import { Component, computed, DestroyRef, inject, signal } from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { Router, RouterLink } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonMenuButton } from '@ionic/angular/ion-menu-button';
import { ModalController } from '@ionic/angular/modal-controller';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  boat,
  close,
  earth,
  flag,
  list,
  menu,
  navigate,
  personCircle,
  server,
  timeOutline,
} from 'ionicons/icons';
import { debounceTime, map, startWith } from 'rxjs';
import { Account, accountToString } from '@core/account/account';
import { AccountService } from '@core/account/account.service';
import { ConfigService } from '@core/config/config.service';
import { Configuration } from '@core/config/configuration';
import { CoreConfigOptions } from '@core/config/core-config-options';
import { ENVIRONMENT } from '@core/config/environment';
import {
  escapeHtml,
  isNotNil,
  isNotNilOrBlank,
  toPlainText,
  toSimpleMarkup,
} from '@core/functions';
import { Department } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { DateFormatPipe, DateFromNowPipe } from '@core/pipes/date.pipes';
import { TranslateHtmlPipe } from '@core/pipes/translate.pipes';
import { PlatformService } from '@core/platform/platform.service';
import { HistoryPageReference, LocalSettings } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { AuthGuardService } from '@app/auth/auth-guard.service';
import { AppInstallUpgradeCard } from '@app/install/install-upgrade-card.component';
import { MenuItem, MenuItems } from '@app/menu/menu-items';
import { askInModal, openModal } from '@app/open-modal';
import { PreloadLink } from '@shared/routing/link-preloading';
import { ToolbarComponent } from '@shared/toolbar/toolbar.component';
import { HOME_BUTTON } from './home-button';
import { LanguageButton } from './language-button.component';

/**
 * How long the page still counts as loading after a configuration has arrived, in milliseconds.
 */
const LOADING_MS = 500;
/**
 * Settings changes are passed on only after this long without another one, in milliseconds.
 */
const SETTINGS_DEBOUNCE_MS = 3000;

/** The first screen: greets the visitor, and leads the user to where work goes on. */
@Component({
  selector: 'app-page-home',
  imports: [
    AppInstallUpgradeCard,
    DateFormatPipe,
    DateFromNowPipe,
    IonButton,
    IonContent,
    IonIcon,
    IonMenuButton,
    LanguageButton,
    PreloadLink,
    RouterLink,
    ToolbarComponent,
    TranslateHtmlPipe,
    TranslatePipe,
  ],
  templateUrl: './home.page.html',
  styleUrl: './home.page.scss',
  host: { class: 'ion-page' },
})
export class HomePage {
  private readonly accounts = inject(AccountService);
  private readonly authGuard = inject(AuthGuardService);
  private readonly configuration = inject(ConfigService);
  private readonly platform = inject(PlatformService);
  private readonly network = inject(NetworkService);
  private readonly settings = inject(LocalSettingsService);
  private readonly translate = inject(TranslateService);
  private readonly modalCtrl = inject(ModalController);
  private readonly router = inject(Router);
  private readonly environment = inject(ENVIRONMENT);
  private readonly debug = !this.environment.production;
  private readonly destroyRef = inject(DestroyRef);
  /**
   * With no provider for the token the page simply has no buttons.
   */
  private readonly buttons = inject(HOME_BUTTON, { optional: true }) ?? [];
  /**
   * Kept so that a login or logout can select the buttons again without waiting for another
   * configuration.
   */
  private config?: Configuration;

  readonly loading = signal(true);
  /**
   * Read once, at construction: it does not follow the platform's later start.
   */
  readonly showSpinner = !this.platform.started;
  readonly isLogin = signal(false);
  /**
   * The status value itself is ignored: each emission is only the moment to read the flag again.
   * Undefined until the first emission, which the code below treats as online.
   */
  readonly offline = toSignal(
    this.network.onNetworkStatusChanges.pipe(map(() => this.network.offline)),
  );
  readonly accountName = signal('');
  readonly appName = signal('');
  readonly logo = signal<string | undefined>(undefined);
  /** Markup. */
  readonly description = signal<string | undefined>(undefined);
  readonly isWeb = signal(false);
  readonly partners = signal<Department[]>([]);
  /** Chosen once, so that the picture does not change under the user's eyes. */
  readonly contentStyle = signal<Record<string, string> | undefined>(undefined);
  /** The settings' own list, which they change in place. */
  readonly pageHistory = signal<HistoryPageReference[]>([], { equal: () => false });
  /**
   * Builds copies, so the settings' own list keeps its stored titles. It runs again after each set
   * of pageHistory, even with the same array.
   */
  protected readonly recentPages = computed(() => this.pageHistory().map(withSimpleTitles));
  readonly filteredButtons = signal<MenuItem[]>([]);

  protected readonly toPlainText = toPlainText;
  /**
   * The name itself stays raw in appName; this is the form for places that take markup.
   */
  protected readonly title = computed(() => escapeHtml(this.appName()));

  constructor() {
    addIcons({ close, menu, personCircle, timeOutline });
    // Those of the pages in the history, whose own code may not be loaded.
    addIcons({ boat, earth, flag, list, navigate, server });
    void this.platform.ready().then(() => this.start());
  }

  /**
   * The waits come in a fixed order: account first, then subscriptions, then settings.
   * Configurations are therefore handled even while the settings are still loading.
   */
  async start(): Promise<void> {
    await this.accounts.restored();
    // The page may have been destroyed during the wait, and then nothing must be subscribed.
    if (this.destroyRef.destroyed) return;
    this.isLogin.set(this.accounts.isLogin());
    // Covers a user who was logged in before the page listened; the subscription below covers
    // later logins. Handling the same account twice does no harm, since the handler only sets
    // values.
    if (this.isLogin()) this.onLogin(this.accounts.account);

    const whileShown = <T>() => takeUntilDestroyed<T>(this.destroyRef);
    this.accounts.onLogin.pipe(whileShown()).subscribe((account) => this.onLogin(account));
    this.accounts.onLogout.pipe(whileShown()).subscribe(() => this.onLogout());
    this.configuration.config.pipe(whileShown()).subscribe((config) => this.onConfigLoaded(config));

    const settings = await this.settings.ready();
    if (this.destroyRef.destroyed) return;
    // startWith stands after debounceTime, so the settings just loaded arrive at once and only
    // later changes are delayed. In the other order the history would stay empty for the first
    // three seconds.
    this.settings.onChange
      .pipe(debounceTime(SETTINGS_DEBOUNCE_MS), startWith(settings), whileShown())
      .subscribe((changed) => this.onSettingsChanged(changed));
  }

  async login(): Promise<void> {
    await this.router.navigateByUrl('/');
    await this.authGuard.login();
  }

  async register(): Promise<void> {
    // The code of the registration screen is imported only when it is opened. A tap beside the
    // modal does not close it.
    await askInModal(() =>
      openModal(
        this.modalCtrl,
        () => import('@app/register/register.modal').then((module) => module.RegisterModal),
        { backdropDismiss: false },
      ),
    );
  }

  async logout(event?: Event): Promise<void> {
    event?.preventDefault();
    await this.accounts.logout();
    // Asked only after the logout has finished, and only if the last known network status was
    // offline.
    if (this.offline()) await this.tryOnline();
  }

  async tryOnline(): Promise<void> {
    await this.network.tryOnline({ showLoadingToast: false });
  }

  /**
   * Starts the removal, shows its result and only then waits for it. This counts on the settings
   * cutting their list before they return the promise. A failure still reaches the caller.
   */
  async closePage({ path }: HistoryPageReference): Promise<void> {
    const removing = this.settings.removePageHistory(path);
    // The same array is set again on purpose: the signal never treats two values as equal, so its
    // readers are told of the change made inside the list.
    this.pageHistory.set(this.pageHistory());
    await removing;
  }

  /**
   * Runs for each configuration, not just the first. The configuration is stored before the
   * buttons are refreshed, because refreshButtons reads it from the field.
   */
  onConfigLoaded(config: Configuration): void {
    if (this.debug) console.debug('[home] Applying configuration', config);
    this.config = config;
    // An empty label counts as missing, as does an empty default name.
    this.appName.set(config.label || this.environment.defaultAppName || 'Brenthal');
    this.logo.set(config.largeLogo || config.smallLogo);
    this.description.set(config.name && toSimpleMarkup(config.name));
    this.isWeb.set(this.platform.isWebOrDesktop());
    // Missing entries and partners without a logo are left out.
    this.partners.set((config.partners ?? []).filter((partner) => partner?.logo));
    // An empty style object also counts as chosen, so the draw takes place only once.
    if (!this.contentStyle()) this.contentStyle.set(this.chooseBackground(config));
    this.refreshButtons();
    // Configurations that arrive before the first timer ends each start one more, which only sets
    // false again. Loading never goes back to true.
    if (this.loading()) setTimeout(() => this.loading.set(false), LOADING_MS);
  }

  refreshButtons(): void {
    // A login may be handled before the first configuration; onConfigLoaded then makes up for the
    // skipped refresh.
    if (!this.config) return;
    const { debug } = this;
    if (debug) console.debug('[home] Refreshing buttons...');
    this.filteredButtons.set(
      MenuItems.select(this.buttons, this.accounts, this.config, { debug, logPrefix: '[home]' }),
    );
  }

  onLogin(account: Account | undefined): void {
    if (!account) return;
    this.isLogin.set(true);
    this.accountName.set(accountToString(account));
    this.refreshButtons();
  }

  onLogout(): void {
    this.isLogin.set(false);
    this.accountName.set('');
    // A new array, rather than emptying the present one, which belongs to the settings.
    this.pageHistory.set([]); // the settings tell of it only after a while
    this.refreshButtons();
  }

  onSettingsChanged({ pageHistory = [] }: LocalSettings): void {
    // Compares identity: a list that was changed in place is still the same array and is not
    // logged.
    if (this.debug && pageHistory !== this.pageHistory()) {
      console.debug('[home] Page history loaded');
    }
    this.pageHistory.set(pageHistory);
  }

  /**
   * Picks one usable image at random, or the primary colour if none is left. Offline, addresses
   * that start with http are dropped, while relative ones and data URLs stay.
   */
  private chooseBackground(config: Configuration): Record<string, string> {
    const images = (config.backgroundImages ?? [])
      .filter(isNotNil)
      .filter((image) => !this.offline() || !image.startsWith('http'));
    if (!images.length) {
      const color = config.getProperty(CoreConfigOptions.COLOR_PRIMARY);
      return { '--background': isNotNilOrBlank(color) ? color : 'var(--ion-color-primary)' };
    }
    // Math.random stays below 1, so the index stays within the list: with 3 images, 0.99 gives
    // 2.97 and so index 2. A blank entry can be drawn too, and then gives no background.
    const image = images[Math.floor(Math.random() * images.length)];
    return image ? { '--background': `${cssUrl(image)} center / cover no-repeat` } : {};
  }
}

/** An address may hold quotes, as a data URL does. */
function cssUrl(address: string): string {
  // Quotes, backslashes and line breaks would end or break the quoted CSS string. Only these are
  // encoded, a quote to %22 for instance, so the escapes already in an address are not encoded
  // twice.
  return `url("${address.replace(/["\\\n]/g, encodeURIComponent)}")`;
}

/** Earlier versions have stored names of records as they were typed, with all the markup that these may hold. */
function withSimpleTitles(page: HistoryPageReference): HistoryPageReference {
  // Calls itself for the children, at any depth, and leaves the given page unchanged. A missing
  // subtitle or list of children stays missing.
  return {
    ...page,
    title: toSimpleMarkup(page.title),
    subtitle: page.subtitle && toSimpleMarkup(page.subtitle),
    children: page.children?.map(withSimpleTitles),
  };
}
