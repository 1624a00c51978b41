/*
 * Describes the controls of an account form: their starting values and their validators. The fixed
 * controls come first, then one for each additional field that the account service knows at that
 * moment. Pages that learn of further fields later can call `getValidators` to build the missing
 * controls by the same rules.
 */
import { inject, Injectable } from '@angular/core';
import { ValidatorFn, Validators } from '@angular/forms';
import { Account } from '@core/account/account';
import { AccountService } from '@core/account/account.service';
import { EntitySource, PersonUtils, StatusIds } from '@core/model';
import { SharedValidators } from '@core/validators/shared-validators';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';

/** The form of a user account, with the fields that the application has added to accounts. */
@Injectable({ providedIn: 'root' })
export class AccountValidatorService extends AppValidatorService<EntitySource<Account>> {
  private readonly accountService = inject(AccountService);

  override getFormGroupConfig(data?: EntitySource<Account> | null): FormGroupConfig {
    // A main profile in the data wins. Otherwise it is worked out from the list of profiles, so
    // that USER and ADMIN together give ADMIN.
    const mainProfile = data?.mainProfile ?? PersonUtils.getMainProfile(data?.profiles);
    return {
      id: [''],
      updateDate: [''],
      creationDate: [''],
      lastName: [data?.lastName ?? null, [Validators.required, Validators.minLength(2)]],
      firstName: [data?.firstName ?? null, [Validators.required, Validators.minLength(2)]],
      email: [data?.email ?? null, [Validators.required, Validators.email]],
      mainProfile: [mainProfile, Validators.required],
      statusId: [data?.statusId ?? StatusIds.TEMPORARY, Validators.required],
      pubkey: [data?.pubkey ?? null, [Validators.required, SharedValidators.pubkey]],
      ...this.getAdditionalControls(data),
    };
  }

  /** Those of an additional field, whatever it asks for at registration. */
  getValidators(field: FormFieldDefinition): ValidatorFn | null {
    // With no rule to apply the list stays empty, and `Validators.compose` then returns null,
    // which a control accepts as having no validator. A field required at registration alone is
    // therefore optional here.
    const validators: ValidatorFn[] = [];
    if (field.extra?.['account']?.['required'] === true) validators.push(Validators.required);
    if (field.type === 'entity') validators.push(SharedValidators.entity);
    return Validators.compose(validators);
  }

  /**
   * Values are looked up by the key of the field, and a missing one becomes null. As the result is
   * spread last in the configuration, an additional key equal to a fixed name would replace that
   * control.
   */
  private getAdditionalControls(data?: object | null): FormGroupConfig {
    const values = (data ?? {}) as Record<string, unknown>;
    return Object.fromEntries(
      this.accountService.additionalFields.map((field) => [
        field.key,
        [values[field.key] ?? null, this.getValidators(field)],
      ]),
    );
  }
}
