/*
 * Extends the controls of the base service with those of root records. The inherited
 * getFormGroup() calls the override here, so a group built by this service has both sets.
 * Observers are not part of that configuration: their array is built by a separate method, one
 * control for each person.
 */
import { Injectable } from '@angular/core';
import { FormArray, FormControl, Validators } from '@angular/forms';
import { COMMENTS_MAX_LENGTH } from '@core/form/text-lengths';
import { Person } from '@core/model';
import { SharedFormArrayValidators } from '@core/validators/shared-form-array-validators';
import { SharedValidators } from '@core/validators/shared-validators';
import { RootDataEntity } from '@data/model/root-data-entity';
import { FormGroupConfig } from '@shared/table/validator.service';
import {
  DataEntityValidatorOptions,
  DataEntityValidatorService,
} from './data-entity-validator.service';

/** Adds what root records have in common: program, recorder, comments, and the observers of many of them. */
@Injectable({ providedIn: 'root' })
export class DataRootEntityValidatorService<
  T extends RootDataEntity = RootDataEntity,
  O extends DataEntityValidatorOptions = DataEntityValidatorOptions,
> extends DataEntityValidatorService<T, O> {
  /**
   * The inherited controls are spread first, so an entry below would win over one of the same
   * name.
   */
  override getFormGroupConfig(data?: T | null, options?: O): FormGroupConfig {
    return {
      ...super.getFormGroupConfig(data, options),
      program: [data?.program ?? null, [Validators.required, SharedValidators.entity]],
      creationDate: [data?.creationDate ?? null],
      recorderPerson: [data?.recorderPerson ?? null, SharedValidators.entity],
      comments: [data?.comments ?? null, Validators.maxLength(COMMENTS_MAX_LENGTH)],
      synchronizationStatus: [data?.synchronizationStatus ?? null],
    };
  }

  /** One empty line when the record has no list. */
  getObserversFormArray(
    data?: { observers?: Person[] | null } | null,
  ): FormArray<FormControl<Person | null>> {
    // Only null or undefined gives the empty line. A list of length zero gives an array without
    // lines, which is then up to the minimum length of 1.
    return this.formBuilder.array(
      (data?.observers ?? [null]).map((person) => this.getObserverControl(person)),
      SharedFormArrayValidators.requiredArrayMinLength(1),
    );
  }

  getObserverControl(person?: Person | null): FormControl<Person | null> {
    // Required for each line by itself: the empty line of a new record is invalid until a person
    // is chosen.
    return this.formBuilder.control(person ?? null, [Validators.required, SharedValidators.entity]);
  }
}
