/*
 * Builds the form configuration of a Pmfm from the inherited controls and those declared here,
 * which win where a name occurs twice. Values come from the given record, or are null without one,
 * so the same configuration serves new and existing records. A validator on the whole group then
 * relates the two bounds to each other.
 */
import { Injectable } from '@angular/core';
import { AbstractControlOptions, Validators } from '@angular/forms';
import { toNumber } from '@core/functions';
import { SharedFormGroupValidators } from '@core/validators/shared-form-group-validators';
import { SharedValidators } from '@core/validators/shared-validators';
import {
  ReferentialValidatorOptions,
  ReferentialValidatorService,
} from '@referential/form/referential.validator';
import { Pmfm } from '@referential/model/pmfm';
import { FormGroupConfig } from '@shared/table/validator.service';

@Injectable({ providedIn: 'root' })
export class PmfmValidatorService extends ReferentialValidatorService<Pmfm> {
  override getFormGroupConfig(
    data?: Pmfm | null,
    options?: ReferentialValidatorOptions,
  ): FormGroupConfig {
    const { entity, integer } = SharedValidators;
    // Unlike entity and integer, this is a factory: the validator is what the call returns, and
    // both bounds share it.
    const double = SharedValidators.double();
    return {
      ...super.getFormGroupConfig(data, options),
      minValue: [toNumber(data?.minValue, null), double],
      maxValue: [toNumber(data?.maxValue, null), double],
      defaultValue: [data?.defaultValue ?? null],
      maximumNumberDecimals: [toNumber(data?.maximumNumberDecimals, null), integer],
      signifFiguresNumber: [toNumber(data?.signifFiguresNumber, null), integer],
      parameter: [data?.parameter ?? null, [Validators.required, entity]],
      matrix: [data?.matrix ?? null, entity],
      fraction: [data?.fraction ?? null, entity],
      method: [data?.method ?? null, entity],
      unit: [data?.unit ?? null, [Validators.required, entity]],
    };
  }

  /**
   * Checked on the group, because a validator on one bound doesn't see the other.
   */
  override getFormGroupOptions(): AbstractControlOptions {
    return { validators: SharedFormGroupValidators.numberRange('minValue', 'maxValue') };
  }
}
