import { ChangeDetectionStrategy, Component } from '@angular/core';

/** Logs an existing user in. Closes with the account, or with nothing when the user has given up. */
@Component({
  template: '',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AuthModal {
  doSubmit(): Promise<void> {
    throw new Error('Not built yet');
  }

  cancel(): void {
    throw new Error('Not built yet');
  }
}
