/*
 * Keeps the menu in step with the account and the server's configuration, and carries out the
 * entries that are actions. Once the platform is ready, logins, logouts and new configurations run
 * into one stream, which waits for the restored account and then fills the signals and filters the
 * entries anew. An action first closes the menu; a logout then asks, leaves the page and ends the
 * session. Two flags follow the opening of the menu: one delays its drawing, the other repeats a
 * close that came too early.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, DestroyRef, inject, Injector, input, OnInit, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router, RouterLink, RouterLinkActive } from '@angular/router';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonMenu } from '@ionic/angular/ion-menu';
import { IonSplitPane } from '@ionic/angular/ion-split-pane';
import { MenuController } from '@ionic/angular/menu-controller';
import { ModalController } from '@ionic/angular/modal-controller';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  boat,
  contract,
  flask,
  helpCircle,
  helpCircleOutline,
  home,
  list,
  logOut,
  map,
  navigate,
  people,
  server,
  settings,
  statsChart,
} from 'ionicons/icons';
import { concatMap, firstValueFrom, merge, tap } from 'rxjs';
import { Account } from '@core/account/account';
import { AccountService } from '@core/account/account.service';
import { ConfigService } from '@core/config/config.service';
import { Configuration } from '@core/config/configuration';
import { ENVIRONMENT } from '@core/config/environment';
import { PlatformService } from '@core/platform/platform.service';
import { openModal } from '@app/open-modal';
import { GestureEvent, GesturesDirective } from '@shared/gestures/gestures.directive';
import { PreloadLink } from '@shared/routing/link-preloading';
import { MENU_ITEMS, MenuItem, MenuItems } from './menu-items';

const MENU_ID = 'left';
/**
 * How long `loading` stays on after the account has been taken over.
 */
const LOGIN_DELAY_MS = 500;
/** Pixels. */
const SCREEN_EDGE = 50;
/**
 * Translation keys. `logout` asks for all of them in one call and finds each text under its key.
 */
const LOGOUT_TEXTS = {
  header: 'AUTH.LOGOUT.CONFIRM_TITLE',
  message: 'AUTH.LOGOUT.CONFIRM_MESSAGE',
  cancel: 'COMMON.BTN_CANCEL',
  confirm: 'AUTH.LOGOUT.BTN_CONFIRM',
};

/** The frame of every page: beside it, or over it on small screens, the menu with what the user may open. */
@Component({
  selector: 'app-menu',
  imports: [
    GesturesDirective,
    IonIcon,
    IonMenu,
    IonSplitPane,
    NgTemplateOutlet,
    PreloadLink,
    RouterLink,
    RouterLinkActive,
    TranslatePipe,
  ],
  templateUrl: './menu.component.html',
  styleUrl: './menu.component.scss',
})
export class MenuComponent implements OnInit {
  private readonly platform = inject(PlatformService);
  private readonly accounts = inject(AccountService);
  private readonly configuration = inject(ConfigService);
  private readonly router = inject(Router);
  private readonly menuCtrl = inject(MenuController);
  private readonly modalCtrl = inject(ModalController);
  private readonly injector = inject(Injector);
  private readonly translate = inject(TranslateService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly environment = inject(ENVIRONMENT);
  /**
   * Without a list of entries the menu is empty instead of failing.
   */
  private readonly items = inject(MENU_ITEMS, { optional: true }) ?? [];
  /**
   * Undefined until the first configuration arrives; until then entries that depend on an option
   * are hidden.
   */
  private config?: Configuration;

  readonly logo = input<string>();
  readonly appName = input<string>();
  /**
   * Reads `environment` while the fields are being set, so it must stay below that field.
   */
  readonly appVersion = input(this.environment.version);

  readonly loading = signal(true);
  readonly isLogin = signal(false);
  readonly accountAvatar = signal('');
  readonly accountName = signal('');
  readonly accountEmail = signal('');
  /** The menu stands beside the page, where there is room. */
  readonly splitPaneOpened = signal(true);
  readonly filteredItems = signal<MenuItem[]>([]);
  /** On a small screen not before it is opened: the page comes first. */
  protected readonly isDrawn = signal(false);
  /** The user is done with it. */
  private isLeft = false;

  constructor() {
    addIcons({
      boat,
      contract,
      flask,
      helpCircle,
      helpCircleOutline,
      home,
      list,
      logOut,
      map,
      navigate,
      people,
      server,
      settings,
      statsChart,
    });
  }

  /**
   * The subscription starts after an await, where there is no injection context any more:
   * `takeUntilDestroyed` therefore needs the `destroyRef` that was injected earlier.
   */
  async ngOnInit(): Promise<void> {
    await this.platform.ready();
    // The configuration is stored by `tap` before the wait for the account, so the refresh that
    // follows already uses it. `concatMap` handles the events one after the other, and none is
    // dropped.
    merge(
      this.accounts.onLogin,
      this.accounts.onLogout,
      this.configuration.config.pipe(tap((config) => (this.config = config))),
    )
      .pipe(
        concatMap(() => this.accounts.restored()),
        takeUntilDestroyed(this.destroyRef),
      )
      .subscribe(() => {
        // Whatever happened: what counts is who is logged in now.
        if (this.accounts.isLogin()) this.onLogin(this.accounts.account!);
        else this.onLogout();
      });
  }

  /**
   * Runs again when a configuration arrives while somebody is logged in, so it must bear
   * repetition. The account's details are set before `isLogin` turns true.
   */
  onLogin(account: Account): void {
    console.info('[menu] Update using logged account');
    this.accountAvatar.set(account.avatar ?? '');
    this.accountName.set(account.displayName);
    this.accountEmail.set(account.email ?? '');
    this.isLogin.set(true);
    this.refreshMenuItems();
    setTimeout(() => this.loading.set(false), LOGIN_DELAY_MS);
  }

  /**
   * Also the normal start for a visitor without an account: the first configuration leads here,
   * and `loading` ends without the delay that a login has.
   */
  onLogout(): void {
    this.isLogin.set(false);
    this.accountAvatar.set('');
    this.accountName.set('');
    this.accountEmail.set('');
    this.refreshMenuItems();
    this.loading.set(false);
  }

  /**
   * Filters the full list each time, not the last result, so an entry that was hidden can come
   * back. Outside production the reasons for hiding are logged.
   */
  refreshMenuItems(): void {
    const debug = !this.environment.production;
    if (debug) console.debug('[menu] Refreshing menu items...');
    this.filteredItems.set(
      MenuItems.select(this.items, this.accounts, this.config, { debug, logPrefix: '[menu]' }),
    );
  }

  async doAction(action: MenuItem['action'], event?: Event): Promise<void> {
    // Not awaited: the dialog need not wait until the menu has slid away.
    void this.menuClose();
    switch (action) {
      case 'logout':
        return this.logout();
      case 'about':
        return this.openAboutModal(event);
      default:
        // An entry without an action ends here too, and the promise is rejected.
        throw new Error(`Unknown action: ${action}`);
    }
  }

  async logout(): Promise<void> {
    // `get` waits for translations that are still being loaded, and gives an object with the keys
    // as its properties.
    const texts = await firstValueFrom(this.translate.get(Object.values(LOGOUT_TEXTS)));
    // The code of the dialog is fetched at the first logout. Its controller comes from the
    // injector because `inject` would throw after an await.
    const { AlertController } = await import('@ionic/angular/alert-controller');
    const alert = await this.injector.get(AlertController).create({
      header: texts[LOGOUT_TEXTS.header],
      message: texts[LOGOUT_TEXTS.message],
      buttons: [
        { text: texts[LOGOUT_TEXTS.cancel], role: 'cancel', cssClass: 'secondary' },
        { text: texts[LOGOUT_TEXTS.confirm], role: 'confirm' },
      ],
    });
    await alert.present();
    // A dialog that was closed in another way, such as by a tap beside it, has another role and
    // changes nothing.
    if ((await alert.onDidDismiss()).role === 'confirm') await this.leaveAndLogout();
  }

  async openAboutModal(_event?: Event): Promise<void> {
    // Resolves when the modal is shown, not when it is closed.
    await openModal(
      this.modalCtrl,
      () => import('@app/about/about.modal').then((module) => module.AboutModal),
      { cssClass: 'modal-small' },
    );
  }

  async menuClose(): Promise<void> {
    // Set before the call, as the close may come to nothing while the menu is still opening;
    // `onDidOpen` then sees the flag and closes again.
    this.isLeft = true;
    await this.menuCtrl.close(MENU_ID);
  }

  protected onWillOpen(): void {
    this.isDrawn.set(true);
    // Clears what an earlier close has left behind; otherwise `onDidOpen` would shut the menu that
    // the user has just opened.
    this.isLeft = false;
  }

  /** The kit closes no menu that is still opening, which takes a slow phone its time. */
  protected onDidOpen(): void {
    if (this.isLeft) void this.menuClose();
  }

  /** Leads the keyboard past the menu. The address stays: it names the page, not a place on it. */
  protected skip(event: Event): void {
    event.preventDefault();
    document.getElementById('menu-content')?.focus();
  }

  toggleSplitPane(event: Event): void {
    // The prevented default marks the event as handled. If it reached this method twice, the pane
    // would go from open to closed and back.
    if (event.defaultPrevented) return;
    this.splitPaneOpened.update((opened) => !opened);
    event.preventDefault();
  }

  protected onSplitPaneVisible({ detail }: CustomEvent<{ visible: boolean }>): void {
    // Beside the page the menu is visible without being opened, so `onWillOpen` can't be relied on
    // to draw it. Once drawn it stays so.
    if (detail.visible) this.isDrawn.set(true);
  }

  /** A finger that comes from the edge pulls the menu: the browser must not take it for a step back. */
  onSwipeRight({ pointerType, startX = 0, srcEvent }: GestureEvent): void {
    // A touch that starts at 50 is still at the edge, one at 51 is left to the browser. A missing
    // start counts as 0, and other pointers are prevented wherever they start.
    if (pointerType !== 'touch' || startX <= SCREEN_EDGE) srcEvent.preventDefault();
  }

  /** In this order: a page with unsaved changes can still save them, or keep the user there. */
  private async leaveAndLogout(): Promise<void> {
    const left = await this.router.navigateByUrl('/', { replaceUrl: true });
    // An answer of false keeps the session, and so does a navigation that throws. The replaced
    // history entry keeps the back button from returning to the page that was left.
    if (left !== false) await this.accounts.logout();
  }
}
