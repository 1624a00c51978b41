import { Injectable } from '@angular/core';
import { Validators } from '@angular/forms';
import { COMMENTS_MAX_LENGTH } from '@core/form/text-lengths';
import { toNumber } from '@core/functions';
import { SharedValidators } from '@core/validators/shared-validators';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';
import { PhysicalGear } from '@trip/model/physical-gear';

/** What the form of a gear on a trip asks for. Its measured values come with the gear that is chosen. */
@Injectable({ providedIn: 'root' })
export class PhysicalGearValidatorService extends AppValidatorService<PhysicalGear> {
  override getFormGroupConfig(gear?: PhysicalGear | null): FormGroupConfig {
    return {
      __typename: [PhysicalGear.TYPENAME],
      id: [toNumber(gear?.id, null)],
      updateDate: [gear?.updateDate ?? null],
      rankOrder: [
        toNumber(gear?.rankOrder, null),
        [Validators.required, SharedValidators.integer, Validators.min(1)],
      ],
      creationDate: [gear?.creationDate ?? null],
      gear: [gear?.gear ?? null, [Validators.required, SharedValidators.entity]],
      measurementValues: this.formBuilder.group({}),
      comments: [gear?.comments ?? null, Validators.maxLength(COMMENTS_MAX_LENGTH)],
    };
  }
}
