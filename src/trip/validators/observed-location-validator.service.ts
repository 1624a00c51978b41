import { Injectable } from '@angular/core';
import { AbstractControlOptions, FormGroup, Validators } from '@angular/forms';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { SharedFormGroupValidators } from '@core/validators/shared-form-group-validators';
import { SharedValidators } from '@core/validators/shared-validators';
import { DataEntityValidatorOptions } from '@data/validators/data-entity-validator.service';
import { DataRootEntityValidatorService } from '@data/validators/data-root-entity-validator.service';
import { Program } from '@referential/model/program';
import { strategyOf } from '@referential/services/program-strategy';
import { FormGroupConfig } from '@shared/table/validator.service';
import { ObservedLocation } from '@trip/model/observed-location';
import { addMeasurements } from './landing-validator.service';

export interface ObservedLocationValidatorOptions extends DataEntityValidatorOptions {
  program?: Program | null;
  withMeasurements?: boolean;
}

@Injectable({ providedIn: 'root' })
export class ObservedLocationValidatorService extends DataRootEntityValidatorService<
  ObservedLocation,
  ObservedLocationValidatorOptions
> {
  override getFormGroup(
    record?: ObservedLocation | null,
    options?: ObservedLocationValidatorOptions,
  ): FormGroup {
    const form = super.getFormGroup(record, options);
    if (options?.withMeasurements ?? !!options?.program) {
      const strategy = strategyOf(options?.program);
      const level = AcquisitionLevelCodes.OBSERVED_LOCATION;
      // Its page stores the defaults before it is completed.
      const withDefaults = !!record?.controlDate;
      addMeasurements(form, record?.measurementValues, strategy, level, withDefaults);
    }
    return form;
  }

  override getFormGroupConfig(
    record?: ObservedLocation | null,
    options?: ObservedLocationValidatorOptions,
  ): FormGroupConfig {
    return {
      ...super.getFormGroupConfig(record, options),
      __typename: [ObservedLocation.TYPENAME],
      location: [record?.location ?? null, [Validators.required, SharedValidators.entity]],
      startDateTime: [record?.startDateTime ?? null, Validators.required],
      endDateTime: [record?.endDateTime ?? null],
      measurementValues: this.formBuilder.group({}),
      observers: this.getObserversFormArray(record),
    };
  }

  override getFormGroupOptions(): AbstractControlOptions {
    return { validators: SharedFormGroupValidators.dateRange('startDateTime', 'endDateTime') };
  }
}
