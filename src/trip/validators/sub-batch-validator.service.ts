import { Injectable } from '@angular/core';
import { FormGroup, Validators } from '@angular/forms';
import { toNumber } from '@core/functions';
import { SharedValidators } from '@core/validators/shared-validators';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';
import { SubBatch } from '@trip/model/sub-batch';

export interface SubBatchValidatorOptions {
  rankOrderRequired?: boolean;
}

/** Builds the forms of individuals: they are measured whole, and belong to a species. */
@Injectable({ providedIn: 'root' })
export class SubBatchValidatorService extends AppValidatorService<SubBatch> {
  override getFormGroup(subBatch?: SubBatch | null, options?: SubBatchValidatorOptions): FormGroup {
    return this.formBuilder.group(this.getFormGroupConfig(subBatch, options));
  }

  override getFormGroupConfig(
    subBatch?: SubBatch | null,
    options?: SubBatchValidatorOptions,
  ): FormGroupConfig {
    return {
      __typename: [SubBatch.TYPENAME],
      id: [toNumber(subBatch?.id, null)],
      updateDate: [subBatch?.updateDate ?? null],
      rankOrder: [
        toNumber(subBatch?.rankOrder, null),
        options?.rankOrderRequired === false ? null : Validators.required,
      ],
      label: [subBatch?.label ?? null],
      individualCount: [
        toNumber(subBatch?.individualCount, null),
        [Validators.min(1), SharedValidators.integer],
      ],
      samplingRatio: [toNumber(subBatch?.samplingRatio, null), SharedValidators.empty],
      samplingRatioText: [subBatch?.samplingRatioText ?? null, SharedValidators.empty],
      taxonGroup: [subBatch?.taxonGroup ?? null, SharedValidators.entity],
      taxonName: [subBatch?.taxonName ?? null, SharedValidators.entity],
      comments: [subBatch?.comments ?? null],
      parent: [subBatch?.parent ?? null, SharedValidators.object],
      measurementValues: this.formBuilder.group({}),
      parentGroup: [subBatch?.parentGroup ?? null, [Validators.required, SharedValidators.object]],
    };
  }
}
