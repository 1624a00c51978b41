import { ChangeDetectionStrategy, Component } from '@angular/core';

/** Creates the account of a new user, who is logged in when it closes. Open it with `backdropDismiss: false`. */
@Component({
  selector: 'modal-register',
  template: '',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class RegisterModal {
  doSubmit(): Promise<void> {
    throw new Error('Not built yet');
  }

  cancel(): void {
    throw new Error('Not built yet');
  }
}
