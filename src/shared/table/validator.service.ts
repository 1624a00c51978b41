import { inject, Injectable } from '@angular/core';
import { AbstractControl, FormBuilder, FormGroup } from '@angular/forms';

/** Builds the form group of each row. A table component provides its own under this token. */
@Injectable()
export abstract class ValidatorService {
  abstract getRowValidator(): FormGroup | null;
}

/** For tables whose rows have no form. */
export class DefaultValidatorService extends ValidatorService {
  getRowValidator(): null {
    return null;
  }
}

/** What a form builder makes a control of: a control, a value, or a value with its validators. */
export type FormGroupConfig = Record<string, AbstractControl | unknown>;

/** Base of the validator services: one for each kind of entity, for its forms and for the rows of its tables. */
@Injectable()
export abstract class AppValidatorService<T = unknown> extends ValidatorService {
  protected readonly formBuilder = inject(FormBuilder);

  getRowValidator(): FormGroup {
    return this.getFormGroup();
  }

  getFormGroup(data?: T | null): FormGroup {
    return this.formBuilder.group(this.getFormGroupConfig(data));
  }

  getFormGroupConfig(_data?: T | null): FormGroupConfig {
    return {};
  }
}
