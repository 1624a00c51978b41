import { ChangeDetectionStrategy, Component } from '@angular/core';
import { AuthData } from '@core/account/account.service';
import { AppForm } from '@shared/forms/app-form';

/** Asks for the name and the password of an existing user. */
@Component({
  selector: 'app-form-auth',
  template: '',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AuthForm extends AppForm<AuthData, AuthData> {
  register(): void {
    throw new Error('Not built yet');
  }
}
