import { Injectable } from '@angular/core';
import { AbstractControlOptions, FormGroup, ValidatorFn, Validators } from '@angular/forms';
import { SharedFormGroupValidators } from '@core/validators/shared-form-group-validators';
import { SharedValidators } from '@core/validators/shared-validators';
import {
  DataEntityValidatorOptions,
  DataEntityValidatorService,
} from '@data/validators/data-entity-validator.service';
import { FormGroupConfig } from '@shared/table/validator.service';
import { FishingArea } from '@trip/model/fishing-area';

export interface FishingAreaValidatorOptions extends DataEntityValidatorOptions {
  /** There has to be a location. By default it has. */
  required?: boolean;
}

/** What a fishing area must have: a location, as soon as anything else is known of it. */
@Injectable({ providedIn: 'root' })
export class FishingAreaValidatorService extends DataEntityValidatorService<
  FishingArea,
  FishingAreaValidatorOptions
> {
  override getFormGroupConfig(
    area?: FishingArea | null,
    options?: FishingAreaValidatorOptions,
  ): FormGroupConfig {
    return {
      ...super.getFormGroupConfig(area, options),
      __typename: [FishingArea.TYPENAME],
      location: [area?.location ?? null, this.getLocationValidators(options)],
      distanceToCoastGradient: [area?.distanceToCoastGradient ?? null, SharedValidators.entity],
      depthGradient: [area?.depthGradient ?? null, SharedValidators.entity],
      nearbySpecificArea: [area?.nearbySpecificArea ?? null, SharedValidators.entity],
    };
  }

  override getFormGroupOptions(
    _area?: FishingArea | null,
    options?: FishingAreaValidatorOptions,
  ): AbstractControlOptions {
    return { validators: this.getGroupValidators(options) };
  }

  override updateFormGroup(form: FormGroup, options?: FishingAreaValidatorOptions): void {
    const all = this.fillDefaultOptions(options);
    form.controls['location'].setValidators(this.getLocationValidators(all));
    form.controls['location'].updateValueAndValidity({ emitEvent: false, onlySelf: true });
    form.setValidators(this.getGroupValidators(all));
    form.updateValueAndValidity({ emitEvent: false });
  }

  getLocationValidators(options?: FishingAreaValidatorOptions): ValidatorFn[] {
    return options?.required
      ? [Validators.required, SharedValidators.entity]
      : [SharedValidators.entity];
  }

  protected override fillDefaultOptions(
    options?: FishingAreaValidatorOptions,
  ): FishingAreaValidatorOptions {
    return { ...super.fillDefaultOptions(options), required: options?.required ?? true };
  }

  /** A location that is always required has its own rule, which another one would undo. */
  private getGroupValidators({ required }: FishingAreaValidatorOptions = {}): ValidatorFn[] {
    if (required) return [];
    return [
      SharedFormGroupValidators.requiredIf(
        'location',
        'distanceToCoastGradient',
        'depthGradient',
        'nearbySpecificArea',
      ),
    ];
  }
}
