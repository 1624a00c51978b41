import { ChangeDetectionStrategy, Component } from '@angular/core';

/** Opened by the link that the server has sent to a new user: confirms the e-mail address. */
@Component({
  selector: 'page-register-confirm',
  template: '',
  host: { class: 'ion-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class RegisterConfirmPage {
  doConfirm(_email: string, _code: string): Promise<void> {
    throw new Error('Not built yet');
  }
}
