/*
 * Sets up the controls and checks for one registration period of a vessel. The caller's options
 * decide whether its main fields must be filled in.
 */
import { Injectable } from '@angular/core';
import { FormGroup, Validators } from '@angular/forms';
import { SharedValidators } from '@core/validators/shared-validators';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';
import { VesselRegistration } from '@vessel/model/vessel-registration';

export interface VesselRegistrationValidatorOptions {
  required?: boolean;
}

@Injectable({ providedIn: 'root' })
export class VesselRegistrationValidatorService extends AppValidatorService<VesselRegistration> {
  /**
   * Overridden so that `options` reaches the config below.
   */
  override getFormGroup(
    registration?: VesselRegistration | null,
    options?: VesselRegistrationValidatorOptions,
  ): FormGroup {
    return this.formBuilder.group(this.getFormGroupConfig(registration, options));
  }

  override getFormGroupConfig(
    _registration?: VesselRegistration | null,
    options?: VesselRegistrationValidatorOptions,
  ): FormGroupConfig {
    // Without the option, the start date, code and location may stay empty. The location keeps its
    // entity check in both cases, hence the spread.
    const required = options?.required ? [Validators.required] : [];
    return {
      __typename: [VesselRegistration.TYPENAME],
      id: [null],
      startDate: [null, required],
      endDate: [null],
      registrationCode: ['', required],
      intRegistrationCode: [''],
      registrationLocation: ['', [...required, SharedValidators.entity]],
    };
  }
}
