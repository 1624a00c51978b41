/*
 * Confirms an address with the code from the route's parameters and shows the outcome through
 * signals. It first waits for the platform and the restored login, then follows login,
 * configuration and parameters until the page is destroyed. New parameters start a new attempt: it
 * logs out a different user, needs the network, asks the server and refreshes the account. A
 * counter lets the latest attempt alone write the outcome.
 */
import { Component, DestroyRef, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';
import { addIcons } from 'ionicons';
import { checkmarkCircle, logIn, personCircle } from 'ionicons/icons';
import { merge } from 'rxjs';
import { FormErrorComponent, getErrorText } from '@app/form-error.component';
import { requireOnline } from '@core/network/require-online';
import { AccountService } from '@core/account/account.service';
import { ConfigService } from '@core/config/config.service';
import { Configuration } from '@core/config/configuration';
import { CoreConfigOptions } from '@core/config/core-config-options';
import { isNotEmptyArray } from '@core/functions';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { SharedModule } from '@shared/shared.module';

/**
 * Used when the configuration has neither images nor a primary colour.
 */
const DEFAULT_COLOR = '#144391';

/** Opened by the link that the server has sent to a new user: confirms the e-mail address. */
@Component({
  selector: 'page-register-confirm',
  imports: [FormErrorComponent, SharedModule],
  templateUrl: './register-confirm.page.html',
  styleUrl: './register-confirm.page.scss',
  host: { class: 'ion-page' },
})
export class RegisterConfirmPage {
  private readonly accountService = inject(AccountService);
  private readonly network = inject(NetworkService);
  private readonly platform = inject(PlatformService);
  private readonly configService = inject(ConfigService);
  private readonly route = inject(ActivatedRoute);
  private readonly destroyRef = inject(DestroyRef);

  readonly email = signal('');
  readonly loading = signal(true);
  readonly error = signal<string | null>(null);
  readonly isLogin = signal(false);
  readonly contentStyle = signal<Record<string, string>>({});
  /** A link opened meanwhile makes the answer to the one before worthless. */
  private attempts = 0;

  constructor() {
    addIcons({ checkmarkCircle, logIn, personCircle });
    void this.start();
  }

  /**
   * Failures end up in `error` and do not reject, so the subscription in `start` can ignore the
   * promise.
   */
  async doConfirm(email: string, code: string): Promise<void> {
    const attempt = ++this.attempts;
    this.email.set(email);
    this.error.set(null);
    this.loading.set(true);
    let error: string | null = null;
    try {
      await this.confirm(email, code);
    } catch (reason) {
      console.error('[register-confirm] Cannot confirm the address', reason);
      error = getErrorText(reason);
    }
    // If link 2 is opened while 1 is waiting, `attempts` is 2 and the answer to 1 stops here. It
    // must not end the loading either, which now belongs to 2.
    if (attempt !== this.attempts) return;
    this.error.set(error);
    this.loading.set(false);
  }

  private async start(): Promise<void> {
    await this.platform.ready();
    // A login that is still being restored may be that of somebody else.
    await this.accountService.ready();
    // The page may have been left during the two waits. Then nothing is subscribed and no
    // confirmation is sent.
    if (this.destroyRef.destroyed) return;

    // Asks the service instead of trusting the event. The first call takes the state as it is now,
    // the events keep it current.
    const updateLogin = () => this.isLogin.set(this.accountService.isLogin());
    updateLogin();
    merge(this.accountService.onLogin, this.accountService.onLogout)
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe(updateLogin);
    this.configService.config
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe((config) => this.contentStyle.set(getBackground(config)));
    // Comes last, so that the login state is known before the first attempt starts. Parameters
    // that change while the page stays open lead here again.
    this.route.params
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe(({ email, code }) => void this.doConfirm(email, code));
  }

  private async confirm(email: string, code: string): Promise<void> {
    const { accountService } = this;
    // Without a login, or with the same address, there is nobody to log out. Otherwise the logout
    // stands even if the confirmation fails afterwards.
    if (accountService.isLogin() && accountService.account?.email !== email) {
      await accountService.logout();
    }
    await requireOnline(this.network);
    if (!(await accountService.confirmEmail(email, code))) {
      // A refusal is turned into an exception, so that `doConfirm` treats it like a failed
      // request. The message is a translation key.
      throw { message: 'ERROR.CONFIRM_ACCOUNT_EMAIL_FAILED' };
    }
    // The account is refreshed just for a user who is logged in; for others the confirmation ends
    // here.
    if (!accountService.isLogin()) return;
    try {
      await accountService.refresh();
    } catch (error) {
      // The address is confirmed all the same.
      console.warn('[register-confirm] Cannot refresh the account', error);
    }
  }
}

/**
 * Runs for each configuration that arrives, so the image can change while the page is open.
 */
function getBackground(config: Configuration): Record<string, string> {
  const images = config.backgroundImages;
  if (!isNotEmptyArray(images)) {
    // An empty colour also gives way to the default.
    return { '--background': config.getProperty(CoreConfigOptions.COLOR_PRIMARY) || DEFAULT_COLOR };
  }
  // `Math.random` stays below 1, so the index stays in range: with 3 images, 0.99 gives 2.
  const image = images[Math.floor(Math.random() * images.length)];
  // `JSON.stringify` puts the address in quotes and escapes those inside it, so that brackets or
  // spaces do not end the `url()` early.
  return { '--background': `url(${JSON.stringify(image)}) center / cover no-repeat` };
}
