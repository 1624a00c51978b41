import { Component, ElementRef, inject, signal, viewChild } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { ModalController } from '@ionic/angular/modal-controller';
import { debounceTime, map } from 'rxjs';
import { FormErrorComponent } from '@app/form-error.component';
import { openModal } from '@app/open-modal';
import { AuthData } from '@core/account/account.service';
import { ConfigService } from '@core/config/config.service';
import { Configuration } from '@core/config/configuration';
import { CoreConfigOptions } from '@core/config/core-config-options';
import { ENVIRONMENT } from '@core/config/environment';
import { FormUpdateOptions } from '@core/form/child-form';
import { sleep } from '@core/functions';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { AppForm } from '@shared/forms/app-form';
import { SharedModule } from '@shared/shared.module';
import { PasswordToggle } from './password-toggle.component';

/** One press of Enter must not send two logins. */
const SUBMIT_GUARD_MS = 500;
const REGISTER_DELAY_MS = 200;

/** Asks for the name and the password of an existing user. What it contains stands below the fields. */
@Component({
  selector: 'app-form-auth',
  imports: [FormErrorComponent, PasswordToggle, SharedModule],
  templateUrl: './auth.form.html',
  styleUrl: './auth.form.scss',
})
export class AuthForm extends AppForm<AuthData, AuthData> {
  private readonly network = inject(NetworkService);
  private readonly modalCtrl = inject(ModalController);
  private readonly environment = inject(ENVIRONMENT);

  readonly mobile = inject(PlatformService).mobile;
  readonly canWorkOffline = this.settings.hasOfflineFeature();
  readonly loading = signal(false);
  readonly showPwd = signal(false);
  readonly usernamePlaceholder = signal<string | undefined>(undefined);
  private readonly password = viewChild<ElementRef<HTMLInputElement>>('password');
  protected readonly isOffline = toSignal(
    this.network.onNetworkStatusChanges.pipe(map(() => this.network.offline)),
  );

  constructor() {
    super(
      new FormGroup({
        username: new FormControl('', Validators.required),
        password: new FormControl('', Validators.required),
        offline: new FormControl(false),
      }),
    );
    this.enable();
    this.follow(this.onSubmit.pipe(debounceTime(SUBMIT_GUARD_MS)), () => this.loading.set(false));
    this.follow(inject(ConfigService).config, (config) => this.useConfig(config));
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { production, developmentAccount } = this.environment;
    if (!production && developmentAccount) {
      const { username, password } = developmentAccount;
      this.form.patchValue({ username, password });
    }
  }

  /** Disabling the fields has taken the focus away. On a phone, the keyboard would cover what went wrong. */
  override enable(options?: FormUpdateOptions): void {
    const isBack = this.disabled;
    super.enable(options);
    if (isBack && !this.mobile) this.password()?.nativeElement.focus();
  }

  override disable(options?: FormUpdateOptions): void {
    super.disable(options);
    this.showPwd.set(false);
  }

  override markForCheck(): void {
    super.markForCheck();
  }

  override doSubmit(event?: Event): void {
    event?.preventDefault();
    event?.stopPropagation();
    if (this.loading()) return;
    if (this.invalid) {
      this.markAsTouched();
      if (this.form.controls['username'].valid) this.password()?.nativeElement.focus();
      return;
    }
    this.loading.set(true);
    const { username, password, offline } = this.value;
    this.showPwd.set(false);
    this.error = null;
    const isOffline = offline || this.network.offline;
    setTimeout(() => this.onSubmit.emit({ username, password, offline: isOffline }));
  }

  /** Leaves the login for the registration. */
  async register(): Promise<void> {
    this.cancel();
    await sleep(REGISTER_DELAY_MS);
    await openModal(
      this.modalCtrl,
      () => import('@app/register/register.modal').then((m) => m.RegisterModal),
      { backdropDismiss: false },
    );
  }

  private useConfig(config: Configuration): void {
    const isEmail = config.getProperty(CoreConfigOptions.AUTH_TOKEN_TYPE) === 'token';
    const { username } = this.form.controls;
    username.setValidators([Validators.required, ...(isEmail ? [Validators.email] : [])]);
    username.updateValueAndValidity({ emitEvent: false });
    this.usernamePlaceholder.set(isEmail ? 'USER.EMAIL' : 'USER.USERNAME');
  }
}
