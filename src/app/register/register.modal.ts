/*
 * Sends the data of the embedded form to the server and closes the modal once the account is
 * registered. doSubmit first lets the form show its errors if it is invalid or not at its last
 * step; otherwise it disables the form during the request. A failure puts its text into the form's
 * error signal and enables the form again. The sending signal covers the time of the request and
 * also blocks the way back.
 */
import { Component, DestroyRef, inject, signal, viewChild } from '@angular/core';
import { ModalController } from '@ionic/angular/modal-controller';
import { addIcons } from 'ionicons';
import { arrowBack, arrowForward, send } from 'ionicons/icons';
import { getErrorText } from '@app/form-error.component';
import { requireOnline } from '@core/network/require-online';
import { AccountService } from '@core/account/account.service';
import { ENVIRONMENT } from '@core/config/environment';
import { NetworkService } from '@core/network/network.service';
import { SharedModule } from '@shared/shared.module';
import { RegisterForm } from './register.form';

/** Creates the account of a new user, who is logged in when it closes. Open it with `backdropDismiss: false`. */
@Component({
  selector: 'modal-register',
  imports: [RegisterForm, SharedModule],
  templateUrl: './register.modal.html',
  styles: `
    .action {
      padding: 0 16px 24px;
    }
  `,
})
export class RegisterModal {
  private readonly accountService = inject(AccountService);
  private readonly network = inject(NetworkService);
  private readonly modalCtrl = inject(ModalController);
  private readonly destroyRef = inject(DestroyRef);
  private readonly debug = !inject(ENVIRONMENT).production;
  private readonly registerForm = viewChild.required(RegisterForm);

  readonly sending = signal(false);

  constructor() {
    // Registers the icons by name, so that ion-icon can draw them.
    addIcons({ arrowBack, arrowForward, send });
  }

  async doSubmit(): Promise<void> {
    const form = this.registerForm();
    // Either sign of a running or finished request stops a second one. After a success the form
    // stays disabled, although sending is false again.
    if (form.form.disabled || this.sending()) return;
    if (form.form.invalid || !form.isEnd()) {
      form.showErrors();
      return;
    }
    this.sending.set(true);
    const data = form.value;
    form.disable();
    this.log('Sending registration to server...');
    try {
      // Inside the try block, so that a missing connection is shown in the form like a refusal by
      // the server.
      await requireOnline(this.network);
      await this.accountService.register(data);
      this.log('Account registered!');
      // Whoever has closed the modal meanwhile may have opened another one.
      if (!this.destroyRef.destroyed) await this.modalCtrl.dismiss();
    } catch (error) {
      form.error.set(getErrorText(error));
      form.enable();
    } finally {
      this.sending.set(false);
    }
  }

  cancel(): void {
    this.log('cancelled');
    void this.modalCtrl.dismiss();
  }

  /** The way back of the header and of the Escape key. */
  protected goBack(): void {
    // Going back is ignored while the data is sent. Otherwise it moves one step back, and from the
    // first step it closes the modal.
    if (this.sending()) return;
    const form = this.registerForm();
    if (form.isBeginning()) this.cancel();
    else form.slidePrev();
  }

  private log(message: string): void {
    if (this.debug) console.debug(`[register] ${message}`);
  }
}
