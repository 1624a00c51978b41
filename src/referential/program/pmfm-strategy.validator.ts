import { Injectable } from '@angular/core';
import {
  AbstractControl,
  AbstractControlOptions,
  FormGroup,
  ValidationErrors,
  Validators,
} from '@angular/forms';
import { isNil, isNotNil } from '@core/functions';
import { SharedFormGroupValidators } from '@core/validators/shared-form-group-validators';
import { SharedValidators } from '@core/validators/shared-validators';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { AppValidatorService, FormGroupConfig } from '@shared/table/validator.service';

export interface PmfmStrategyValidatorOptions {
  /** False: the form only says what is measured, and not where, how often and within which bounds. */
  withDetails?: boolean;
}

/** Builds the form of one entry of a strategy. Each table has a service of its own, whose entries are all alike. */
@Injectable()
export class PmfmStrategyValidatorService extends AppValidatorService<PmfmStrategy> {
  withDetails = true;

  override getFormGroup(
    data?: PmfmStrategy | null,
    options?: PmfmStrategyValidatorOptions,
  ): FormGroup {
    return this.formBuilder.group(
      this.getFormGroupConfig(data, options),
      this.getFormGroupOptions(),
    );
  }

  override getFormGroupConfig(
    data?: PmfmStrategy | null,
    options?: PmfmStrategyValidatorOptions,
  ): FormGroupConfig {
    const { entity } = SharedValidators;
    return {
      id: [data?.id ?? null],
      pmfm: [data?.pmfm ?? null, entity],
      parameter: [data?.parameter ?? null, entity],
      matrix: [data?.matrix ?? null, entity],
      fraction: [data?.fraction ?? null, entity],
      method: [data?.method ?? null, entity],
      ...((options?.withDetails ?? this.withDetails) && this.getDetailsConfig(data)),
    };
  }

  getFormGroupOptions(): AbstractControlOptions {
    return {
      validators: [checkQuantity, SharedFormGroupValidators.numberRange('minValue', 'maxValue')],
    };
  }

  private getDetailsConfig(data?: PmfmStrategy | null): FormGroupConfig {
    const { required, min } = Validators;
    const { entity, integer } = SharedValidators;
    const double = SharedValidators.double();
    const count = [required, integer, min(1)];
    return {
      acquisitionLevel: [data?.acquisitionLevel ?? null, [required, entity]],
      rankOrder: [data?.rankOrder || 1, count],
      isMandatory: [data?.isMandatory ?? false, required],
      acquisitionNumber: [data?.acquisitionNumber || 1, count],
      minValue: [data?.minValue ?? null, double],
      maxValue: [data?.maxValue ?? null, double],
      defaultValue: [data?.defaultValue ?? null],
      gearIds: [data?.gearIds ?? null],
      taxonGroupIds: [data?.taxonGroupIds ?? null],
      referenceTaxonIds: [data?.referenceTaxonIds ?? null],
    };
  }
}

/** A quantity is named by its PMFM or by its parameter, and not by both; or else by another of its parts. */
function checkQuantity(form: AbstractControl): ValidationErrors | null {
  const { pmfm, parameter, matrix, fraction, method } = form.value as Partial<PmfmStrategy>;
  if (isNotNil(pmfm) && isNotNil(parameter)) return { pmfmOrParameterId: true };
  const isEmpty = [pmfm, parameter, matrix, fraction, method].every(isNil);
  return isEmpty ? { required: true } : null;
}
