import { Injectable } from '@angular/core';
import { FormGroup, Validators } from '@angular/forms';
import { toNumber } from '@core/functions';
import { SharedFormGroupValidators } from '@core/validators/shared-form-group-validators';
import { SharedValidators } from '@core/validators/shared-validators';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';
import { Sample } from '@trip/model/sample';

const { requiredIfEmpty } = SharedFormGroupValidators;

/** What a sample must have. A commercial species or a scientific name is enough. */
@Injectable({ providedIn: 'root' })
export class SampleValidatorService extends AppValidatorService<Sample> {
  override getFormGroup(sample?: Sample | null): FormGroup {
    return this.formBuilder.group(this.getFormGroupConfig(sample), {
      validators: [
        requiredIfEmpty('taxonGroup', 'taxonName'),
        requiredIfEmpty('taxonName', 'taxonGroup'),
      ],
    });
  }

  override getFormGroupConfig(sample?: Sample | null): FormGroupConfig {
    return {
      __typename: [Sample.TYPENAME],
      id: [toNumber(sample?.id, null)],
      updateDate: [sample?.updateDate ?? null],
      creationDate: [sample?.creationDate ?? null],
      rankOrder: [toNumber(sample?.rankOrder, null), Validators.required],
      label: [sample?.label || null, Validators.required],
      individualCount: [
        toNumber(sample?.individualCount, null),
        [Validators.min(0), SharedValidators.integer],
      ],
      sampleDate: [sample?.sampleDate ?? null, Validators.required],
      taxonGroup: [sample?.taxonGroup ?? null, SharedValidators.entity],
      taxonName: [sample?.taxonName ?? null, SharedValidators.entity],
      matrixId: [toNumber(sample?.matrixId, null)],
      batchId: [toNumber(sample?.batchId, null)],
      size: [toNumber(sample?.size, null)],
      sizeUnit: [sample?.sizeUnit || null],
      comments: [sample?.comments || null],
      parent: [sample?.parent ?? null, SharedValidators.entity],
      measurementValues: this.formBuilder.group({}),
      // One control for the whole list: no field shows it, and it must come back as it was.
      children: [sample?.children ?? []],
    };
  }
}
