import { Injectable } from '@angular/core';
import { FormArray, FormGroup, ValidationErrors, Validators } from '@angular/forms';
import { Subscription } from 'rxjs';
import { toBoolean, toNumber } from '@core/functions';
import { SharedValidators } from '@core/validators/shared-validators';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';
import { Batch, BatchWeight } from '@trip/model/batch';
import { computeSampling, readSamplingRatio, SamplingOptions } from './sampling-computation';

export interface BatchValidatorOptions {
  withWeight?: boolean;
  rankOrderRequired?: boolean;
  labelRequired?: boolean;
}

const PERCENT_RULES = [
  Validators.min(0),
  Validators.max(100),
  SharedValidators.double({ maxDecimals: 2 }),
];

/** Builds the forms of batches. They hold the sampling ratio in percent. */
@Injectable({ providedIn: 'root' })
export class BatchValidatorService<
  T extends Batch = Batch,
  O extends BatchValidatorOptions = BatchValidatorOptions,
> extends AppValidatorService<T> {
  static computeSamplingWeight(
    form: FormGroup,
    options?: SamplingOptions,
  ): ValidationErrors | null {
    return computeSampling(form, options);
  }

  /** The ratio to store, from 0 to 1: exact where it is that of two weights. */
  static readSamplingRatio(form: FormGroup): number | undefined {
    return readSamplingRatio(form);
  }

  override getFormGroup(batch?: T | null, options?: O): FormGroup {
    return this.formBuilder.group(this.getFormGroupConfig(batch, options));
  }

  override getFormGroupConfig(batch?: T | null, options?: O): FormGroupConfig {
    const required = (isRequired?: boolean) => (isRequired === false ? null : Validators.required);
    return {
      __typename: [Batch.TYPENAME],
      id: [toNumber(batch?.id, null)],
      updateDate: [batch?.updateDate ?? null],
      rankOrder: [toNumber(batch?.rankOrder, null), required(options?.rankOrderRequired)],
      label: [batch?.label ?? null, required(options?.labelRequired)],
      individualCount: [
        toNumber(batch?.individualCount, null),
        [Validators.min(0), SharedValidators.integer],
      ],
      samplingRatio: [toNumber(batch?.samplingRatio, null), SharedValidators.double()],
      samplingRatioText: [batch?.samplingRatioText ?? null],
      taxonGroup: [batch?.taxonGroup ?? null, SharedValidators.entity],
      taxonName: [batch?.taxonName ?? null, SharedValidators.entity],
      comments: [batch?.comments ?? null],
      // A new one has no number yet.
      parent: [batch?.parent ?? null, SharedValidators.object],
      measurementValues: this.formBuilder.group({}),
      children: this.formBuilder.array([]),
      qualityFlagId: [toNumber(batch?.qualityFlagId, 0)],
      ...(options?.withWeight ? { weight: this.getWeightFormGroup(batch?.weight) } : {}),
    };
  }

  getWeightFormGroup(weight?: BatchWeight | null): FormGroup {
    return this.formBuilder.group({
      methodId: [toNumber(weight?.methodId, null), SharedValidators.integer],
      estimated: [toBoolean(weight?.estimated, null)],
      computed: [toBoolean(weight?.computed, null)],
      value: [toNumber(weight?.value, null), SharedValidators.double({ maxDecimals: 2 })],
    });
  }

  /** From now on, two of total weight, sample weight and ratio give the third. Ends with the subscription. */
  addSamplingFormValidators(form: FormGroup, options?: SamplingOptions): Subscription {
    const [sample] = (form.get('children') as FormArray).controls;
    sample?.get('samplingRatio')!.addValidators(PERCENT_RULES);
    let isComputing = false;
    const compute = () => {
      // By its own changes, half of which are made: what it computes would pass for typed.
      if (isComputing) return null;
      isComputing = true;
      try {
        return computeSampling(form, options);
      } finally {
        isComputing = false;
      }
    };
    const checkAgain = () =>
      [form, sample?.get('samplingRatio'), sample?.get('weight.value')].forEach((control) =>
        control?.updateValueAndValidity({ emitEvent: false }),
      );
    form.addValidators(compute);
    checkAgain();
    return new Subscription(() => {
      form.removeValidators(compute);
      checkAgain();
    });
  }
}
