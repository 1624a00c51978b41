import { Component, DestroyRef, inject, signal, viewChild } from '@angular/core';
import { ModalController } from '@ionic/angular/modal-controller';
import { take } from 'rxjs';
import { getErrorText } from '@app/form-error.component';
import { requireOnline } from '@core/network/require-online';
import { AccountService } from '@core/account/account.service';
import { NetworkService } from '@core/network/network.service';
import { SharedModule } from '@shared/shared.module';
import { AuthForm } from './auth.form';

/** Logs an existing user in. Closes with the account, or with nothing when the user has given up. */
@Component({
  imports: [AuthForm, SharedModule],
  templateUrl: './auth.modal.html',
})
export class AuthModal {
  private readonly accountService = inject(AccountService);
  private readonly network = inject(NetworkService);
  private readonly modalCtrl = inject(ModalController);
  private readonly destroyRef = inject(DestroyRef);
  private readonly authForm = viewChild.required(AuthForm);

  readonly loading = signal(false);

  async doSubmit(): Promise<void> {
    const form = this.authForm();
    if (form.disabled) return;
    if (form.invalid) {
      form.markAsTouched();
      return;
    }
    this.loading.set(true);
    const data = form.value;
    form.error = null;
    form.disable();
    try {
      if (!form.canWorkOffline) await requireOnline(this.network);
      const account = await this.accountService.login(data);
      // Whoever has closed the modal meanwhile may have opened another one.
      if (!this.destroyRef.destroyed) await this.modalCtrl.dismiss(account);
    } catch (error) {
      console.error('[auth] Login failed', error);
      this.loading.set(false);
      this.showError(getErrorText(error));
    }
  }

  cancel(): void {
    void this.modalCtrl.dismiss();
  }

  /** Until the user changes something. */
  private showError(text: string): void {
    const form = this.authForm();
    form.enable();
    form.error = text;
    form.markForCheck();
    form.form.valueChanges.pipe(take(1)).subscribe(() => {
      form.error = null;
      form.markForCheck();
    });
  }
}
