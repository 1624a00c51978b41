import { Injectable } from '@angular/core';
import { AbstractControlOptions, FormGroup, Validators } from '@angular/forms';
import { COMMENTS_MAX_LENGTH } from '@core/form/text-lengths';
import { Referential } from '@core/model';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';

export interface ReferentialValidatorOptions {
  /** False: the form has no description. */
  withDescription?: boolean;
  /** False: the form has no comments. */
  withComments?: boolean;
}

export const DESCRIPTION_MAX_LENGTH = 255;

/**
 * Builds the form group that every reference record has in common: code, name, status, description, comments. Services
 * of richer records add their own controls.
 */
@Injectable({ providedIn: 'root' })
export class ReferentialValidatorService<
  T extends Referential = Referential,
  O extends ReferentialValidatorOptions = ReferentialValidatorOptions,
> extends AppValidatorService<T> {
  override getFormGroup(data?: T | null, options?: O): FormGroup {
    return this.formBuilder.group(
      this.getFormGroupConfig(data, options),
      this.getFormGroupOptions(data, options),
    );
  }

  override getFormGroupConfig(data?: T | null, options?: O): FormGroupConfig {
    const { required, maxLength } = Validators;
    return {
      id: [data?.id ?? null],
      updateDate: [data?.updateDate || null],
      creationDate: [data?.creationDate || null],
      statusId: [data?.statusId ?? null, required],
      levelId: [data?.levelId || null],
      label: [data?.label || null, required],
      name: [data?.name || null, required],
      entityName: [data?.entityName || null, required],
      ...(options?.withDescription !== false && {
        description: [data?.description || null, maxLength(DESCRIPTION_MAX_LENGTH)],
      }),
      ...(options?.withComments !== false && {
        comments: [data?.comments || null, maxLength(COMMENTS_MAX_LENGTH)],
      }),
    };
  }

  /** Checks of the group as a whole. */
  getFormGroupOptions(_data?: T | null, _options?: O): AbstractControlOptions | null {
    return null;
  }
}
