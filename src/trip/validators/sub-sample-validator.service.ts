import { Injectable } from '@angular/core';
import { Validators } from '@angular/forms';
import { toNumber } from '@core/functions';
import { SharedValidators } from '@core/validators/shared-validators';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';
import { Sample } from '@trip/model/sample';

/** What a record must have that follows a sample, such as its release. */
@Injectable({ providedIn: 'root' })
export class SubSampleValidatorService extends AppValidatorService<Sample> {
  override getFormGroupConfig(sample?: Sample | null): FormGroupConfig {
    return {
      __typename: [Sample.TYPENAME],
      id: [toNumber(sample?.id, null)],
      updateDate: [sample?.updateDate ?? null],
      rankOrder: [toNumber(sample?.rankOrder, null), Validators.required],
      label: [sample?.label || null, Validators.required],
      // The sample may not have an identifier yet.
      parent: [sample?.parent ?? null, [Validators.required, SharedValidators.object]],
      comments: [sample?.comments || null],
    };
  }
}
