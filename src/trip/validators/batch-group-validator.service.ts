import { Injectable } from '@angular/core';
import { toNumber } from '@core/functions';
import { SharedValidators } from '@core/validators/shared-validators';
import { FormGroupConfig } from '@shared/table/validator.service';
import { BatchGroup } from '@trip/model/batch-group';
import { BatchValidatorOptions, BatchValidatorService } from './batch-validator.service';

@Injectable({ providedIn: 'root' })
export class BatchGroupValidatorService extends BatchValidatorService<BatchGroup> {
  override getFormGroupConfig(
    group?: BatchGroup | null,
    options?: BatchValidatorOptions,
  ): FormGroupConfig {
    return {
      ...super.getFormGroupConfig(group, options),
      observedIndividualCount: [
        toNumber(group?.observedIndividualCount, null),
        SharedValidators.integer,
      ],
    };
  }
}
