/*
 * Turns a program, or nothing for a new one, into the controls and rules of its head. The plain
 * fields are described as configuration, while the location classifications become a form array
 * with one control for each reference, built by the two methods at the end.
 */
import { Injectable } from '@angular/core';
import { FormArray, FormControl, Validators } from '@angular/forms';
import { COMMENTS_MAX_LENGTH } from '@core/form/text-lengths';
import { ReferentialRef } from '@core/model';
import { SharedFormArrayValidators } from '@core/validators/shared-form-array-validators';
import { SharedValidators } from '@core/validators/shared-validators';
import { DESCRIPTION_MAX_LENGTH } from '@referential/form/referential.validator';
import { Program } from '@referential/model/program';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';

/** Builds the form group of a program's head. Its options have a form of their own. */
@Injectable({ providedIn: 'root' })
export class ProgramValidatorService extends AppValidatorService<Program> {
  override getFormGroupConfig(data?: Program | null): FormGroupConfig {
    const { required, maxLength } = Validators;
    const reference = [required, SharedValidators.entity];
    // Texts use || so that an empty one becomes null, while ids and references use ??, which
    // replaces only null and undefined: a statusId of 0 would be kept.
    return {
      id: [data?.id ?? null],
      updateDate: [data?.updateDate ?? null],
      creationDate: [data?.creationDate ?? null],
      statusId: [data?.statusId ?? null, required],
      label: [data?.label || null, required],
      name: [data?.name || null, required],
      description: [data?.description || null, maxLength(DESCRIPTION_MAX_LENGTH)],
      comments: [data?.comments || null, maxLength(COMMENTS_MAX_LENGTH)],
      taxonGroupType: [data?.taxonGroupType ?? null, reference],
      gearClassification: [data?.gearClassification ?? null, reference],
      locationClassifications: this.getLocationClassificationArray(data?.locationClassifications),
    };
  }

  /**
   * The minimum length is a rule of the array itself, so a program without classifications gives
   * an empty array that is invalid until one is added.
   */
  getLocationClassificationArray(
    classifications?: readonly ReferentialRef[] | null,
  ): FormArray<FormControl<ReferentialRef | null>> {
    return this.formBuilder.array(
      (classifications ?? []).map((item) => this.getLocationClassificationControl(item)),
      SharedFormArrayValidators.requiredArrayMinLength(1),
    );
  }

  /**
   * Without an argument this gives a blank control, which is invalid by its own rules whatever the
   * length of the array around it.
   */
  getLocationClassificationControl(
    classification?: ReferentialRef | null,
  ): FormControl<ReferentialRef | null> {
    return this.formBuilder.control(classification ?? null, [
      Validators.required,
      SharedValidators.entity,
    ]);
  }
}
