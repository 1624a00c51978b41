import { inject, Injectable } from '@angular/core';
import { AccountValidatorService } from '@app/account/account-validator';
import { Person } from '@core/model';
import { SharedValidators } from '@core/validators/shared-validators';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';

/** The form of a person follows the rules of the user's own account, but a key is made only at the first login. */
@Injectable({ providedIn: 'root' })
export class PersonValidatorService extends AppValidatorService<Person> {
  private readonly accountValidator = inject(AccountValidatorService);

  override getFormGroupConfig(person?: Person | null): FormGroupConfig {
    return {
      ...this.accountValidator.getFormGroupConfig(person),
      // An empty text would pass for an identifier.
      id: [person?.id ?? null],
      updateDate: [person?.updateDate ?? null],
      creationDate: [person?.creationDate ?? null],
      pubkey: [person?.pubkey ?? null, SharedValidators.pubkey],
      avatar: [person?.avatar ?? null],
    };
  }
}
