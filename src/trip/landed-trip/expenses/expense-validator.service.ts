import { Injectable } from '@angular/core';
import { FormArray, FormGroup } from '@angular/forms';
import { Measurement } from '@data/model/measurement';
import {
  MeasurementsValidatorOptions,
  MeasurementsValidatorService,
} from '@data/validators/measurements-validator.service';
import { FormGroupConfig } from '@shared/table/validator.service';

/** Builds the form of what a trip has cost. Its baits are only counted: each has a form of its own. */
@Injectable({ providedIn: 'root' })
export class ExpenseValidatorService extends MeasurementsValidatorService {
  override getFormGroupConfig(
    measurements?: readonly Measurement[] | null,
    options?: MeasurementsValidatorOptions,
  ): FormGroupConfig {
    return {
      ...super.getFormGroupConfig(measurements, options),
      calculatedTotal: [null],
      baits: this.getBaitsFormArray(),
    };
  }

  getBaitsFormArray(): FormArray {
    return this.formBuilder.array([this.getBaitControl()]);
  }

  getBaitControl(rankOrder?: number | null): FormGroup {
    return this.formBuilder.group({ rankOrder: [rankOrder ?? 1] });
  }

  protected override fillDefaultOptions(
    options?: MeasurementsValidatorOptions,
  ): MeasurementsValidatorOptions {
    const all = super.fillDefaultOptions(options);
    return {
      ...all,
      protectedAttributes: [...(all.protectedAttributes ?? []), 'calculatedTotal', 'baits'],
    };
  }
}
