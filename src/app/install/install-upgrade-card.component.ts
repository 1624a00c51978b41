/*
 * Decides which notices to show and keeps them in signals for the template. After the platform is
 * ready, each configuration is turned into install links, which become either an upgrade offer or
 * an install offer, never both. The offline state comes from the network service, with which the
 * card also registers itself while it may show the offline notice. Retrying the connection has its
 * own waiting flag, apart from the loading flag of the links.
 */
import { Component, DestroyRef, inject, input, OnInit, output, signal } from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudDownload, cloudOffline, phonePortrait, refreshCircle } from 'ionicons/icons';
import { map } from 'rxjs';
import { ConfigService } from '@core/config/config.service';
import { Configuration } from '@core/config/configuration';
import { ENVIRONMENT } from '@core/config/environment';
import { NetworkService } from '@core/network/network.service';
import { TranslateHtmlPipe } from '@core/pipes/translate.pipes';
import { PlatformName, PlatformService } from '@core/platform/platform.service';
import {
  getAllInstallLinks,
  getCompatibleInstallLinks,
  getCompatibleUpgradeLinks,
  getPlatformName,
  InstallLink,
} from './install-links';

/**
 * Delay in milliseconds between a configuration and the end of loading.
 */
const LOADING_MS = 2000;

/** Notices at the top of a page: no network, a newer version to install, offline data to import again. */
@Component({
  selector: 'app-install-upgrade-card',
  imports: [IonButton, IonIcon, IonSpinner, TranslateHtmlPipe, TranslatePipe],
  templateUrl: './install-upgrade-card.component.html',
  styleUrl: './install-upgrade-card.component.scss',
})
export class AppInstallUpgradeCard implements OnInit {
  private readonly configuration = inject(ConfigService);
  private readonly platform = inject(PlatformService);
  private readonly network = inject(NetworkService);
  private readonly environment = inject(ENVIRONMENT);
  private readonly destroyRef = inject(DestroyRef);

  readonly isLogin = input(false);
  readonly showUpgradeWarning = input(true);
  readonly showOfflineWarning = input(true);
  readonly showInstallButton = input(false);
  readonly showUpdateOfflineFeature = input(false);
  readonly onUpdateOfflineModeClick = output<Event>();

  protected readonly loading = signal(true);
  protected readonly waitingNetwork = signal(false);
  /**
   * Reads the flag anew at each status change; undefined until the first one.
   */
  protected readonly offline = toSignal(
    this.network.onNetworkStatusChanges.pipe(map(() => this.network.offline)),
  );
  /**
   * Undefined means that there is nothing to offer, for these links and the ones below.
   */
  protected readonly updateLinks = signal<InstallLink[] | undefined>(undefined);
  protected readonly installLinks = signal<InstallLink[] | undefined>(undefined);
  protected readonly getPlatformName = getPlatformName;

  constructor() {
    addIcons({ cloudDownload, cloudOffline, phonePortrait, refreshCircle });
  }

  async ngOnInit(): Promise<void> {
    // Inputs have their values here, but not yet in the constructor. This one is read just once: a
    // later change neither adds nor removes the registration.
    if (this.showOfflineWarning()) {
      const { offlineNotices } = this.network;
      // Done before the first wait, so the network service knows of this notice from the start.
      // The entry is the component itself and must go with it, or the shared collection would keep
      // a destroyed card.
      offlineNotices.add(this);
      this.destroyRef.onDestroy(() => offlineNotices.delete(this));
    }
    await this.platform.ready();
    // The card may have been destroyed while the platform was starting.
    if (this.destroyRef.destroyed) return;
    this.configuration.config
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe((config) => this.onConfig(config));
  }

  /** The network service tells how it went. */
  async tryOnline(): Promise<void> {
    // Cleared in finally, so a failed attempt does not leave the card waiting. The error itself
    // still goes on to the caller.
    this.waitingNetwork.set(true);
    try {
      await this.network.tryOnline({ showLoadingToast: false });
    } finally {
      this.waitingNetwork.set(false);
    }
  }

  private onConfig(config: Configuration): void {
    console.info('[install] Checking if upgrade  or install is need...');
    // Wrapped in a function so that the method keeps its platform service as this when the link
    // functions call it.
    const is = (platform: PlatformName) => this.platform.is(platform);
    const links = getAllInstallLinks(config, this.environment);
    // Compares the server's minimum with the version of this build: running 1.8.5 against a
    // minimum of 1.9.0 gives an upgrade, if a link fits the device.
    const upgrades = getCompatibleUpgradeLinks(links, config, this.environment.version, is);
    this.updateLinks.set(upgrades);
    // An upgrade takes precedence, and a new configuration may replace one kind of offer with the
    // other.
    this.installLinks.set(upgrades ? undefined : getCompatibleInstallLinks(links, is));
    // The links are set before this, so they are in place when loading ends. Later configurations
    // only set false again.
    setTimeout(() => this.loading.set(false), LOADING_MS);
  }
}
