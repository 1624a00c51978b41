/*
 * Builds the Angular form for one activity of a vessel, filled from the activity or with empty
 * controls when there is none. The configuration combines plain fields with two nested parts, a
 * group of measurements and an array of metiers. Each part has its own method, so a caller can
 * also make just one of them, such as the control for an added row. The options are handed down to
 * the single metier, where they choose the validators.
 */
import { Injectable } from '@angular/core';
import { FormArray, FormControl, FormGroup, Validators } from '@angular/forms';
import { COMMENTS_MAX_LENGTH } from '@core/form/text-lengths';
import { ReferentialRef } from '@core/model';
import { SharedFormArrayValidators } from '@core/validators/shared-form-array-validators';
import { SharedValidators } from '@core/validators/shared-validators';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';
import { VesselActivity } from '../model/vessel-activity';

export interface VesselActivityValidatorOptions {
  /** Each row of metiers must be filled. */
  required?: boolean;
}

/** The form of what a vessel did on one day. */
@Injectable({ providedIn: 'root' })
export class VesselActivityValidatorService extends AppValidatorService<VesselActivity> {
  override getFormGroup(
    activity?: VesselActivity | null,
    options?: VesselActivityValidatorOptions,
  ): FormGroup {
    return this.formBuilder.group(this.getFormGroupConfig(activity, options));
  }

  override getFormGroupConfig(
    activity?: VesselActivity | null,
    options?: VesselActivityValidatorOptions,
  ): FormGroupConfig {
    // Date and rank are required whatever the options say, as these concern the metiers. `??`
    // keeps a rank of 0, which `||` would turn into null.
    const { maxLength, required } = Validators;
    return {
      __typename: [VesselActivity.TYPENAME],
      date: [activity?.date ?? null, [required, SharedValidators.validDate]],
      rankOrder: [activity?.rankOrder ?? null, [required, SharedValidators.integer]],
      comments: [activity?.comments ?? null, maxLength(COMMENTS_MAX_LENGTH)],
      measurementValues: this.getMeasurementGroup(activity),
      metiers: this.getMetiersFormArray(activity, options),
      tripId: [activity?.tripId ?? null],
      observedLocationId: [activity?.observedLocationId ?? null],
      landingId: [activity?.landingId ?? null],
    };
  }

  getMeasurementGroup(activity?: VesselActivity | null): FormGroup {
    // Makes one control, without validators, for each value the activity has. Without an activity
    // the spread adds nothing and the group is empty.
    return this.formBuilder.group({ ...activity?.measurementValues });
  }

  getMetiersFormArray(
    activity?: VesselActivity | null,
    options?: VesselActivityValidatorOptions,
  ): FormArray<FormControl<ReferentialRef | null>> {
    // Without metiers the array starts empty, with no blank row added. The minimum of one applies
    // to the array itself and doesn't depend on the options.
    return this.formBuilder.array(
      (activity?.metiers ?? []).map((metier) => this.getMetierFormControl(metier, options)),
      SharedFormArrayValidators.requiredArrayMinLength(1),
    );
  }

  getMetierFormControl(
    metier?: ReferentialRef | null,
    options?: VesselActivityValidatorOptions,
  ): FormControl<ReferentialRef | null> {
    const { entity } = SharedValidators;
    // The check of the entity applies in both cases. `required` adds that an empty row makes the
    // form invalid.
    return new FormControl(
      metier ?? null,
      options?.required ? [Validators.required, entity] : entity,
    );
  }
}
