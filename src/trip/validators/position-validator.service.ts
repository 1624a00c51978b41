import { Injectable } from '@angular/core';
import { FormGroup, Validators } from '@angular/forms';
import { isNil } from '@core/functions';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';
import { VesselPosition } from '@trip/model/vessel-position';

export interface PositionValidatorOptions {
  required?: boolean;
}

@Injectable({ providedIn: 'root' })
export class PositionValidatorService extends AppValidatorService<VesselPosition> {
  override getFormGroup(
    position?: VesselPosition | null,
    options?: PositionValidatorOptions,
  ): FormGroup {
    return this.formBuilder.group(this.getFormGroupConfig(position, options));
  }

  override getFormGroupConfig(
    position?: VesselPosition | null,
    options?: PositionValidatorOptions,
  ): FormGroupConfig {
    const rules = options?.required ? Validators.required : null;
    return {
      __typename: [VesselPosition.TYPENAME],
      id: [toNumber(position?.id)],
      updateDate: [position?.updateDate ?? null],
      dateTime: [position?.dateTime ?? null],
      latitude: [toNumber(position?.latitude), rules],
      longitude: [toNumber(position?.longitude), rules],
    };
  }

  /** For a group that is in use. */
  updateFormGroup(form: FormGroup, options: PositionValidatorOptions): void {
    for (const name of ['latitude', 'longitude']) {
      const control = form.get(name)!;
      if (options.required) control.addValidators(Validators.required);
      else control.removeValidators(Validators.required);
      control.updateValueAndValidity();
    }
  }
}

function toNumber(value: number | null | undefined): number | null {
  return isNil(value) ? null : Number(value);
}
