import { Injectable } from '@angular/core';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { isNil } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { SharedValidators } from '@core/validators/shared-validators';
import { MeasurementValues } from '@data/model/measurement-values-utils';
import { DataEntityValidatorOptions } from '@data/validators/data-entity-validator.service';
import { DataRootEntityValidatorService } from '@data/validators/data-root-entity-validator.service';
import { PmfmValidators } from '@data/validators/pmfm-validators';
import { PmfmValueUtils } from '@referential/model/pmfm-value-utils';
import { Program } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { Strategy } from '@referential/model/strategy';
import { strategyOf } from '@referential/services/program-strategy';
import { FormGroupConfig } from '@shared/table/validator.service';
import { Landing } from '@trip/model/landing';

export interface LandingValidatorOptions extends DataEntityValidatorOptions {
  program?: Program | null;
  /** Its quantities come before those of the program. */
  strategy?: Strategy | null;
  withObservers?: boolean;
  withMeasurements?: boolean;
}

@Injectable({ providedIn: 'root' })
export class LandingValidatorService extends DataRootEntityValidatorService<
  Landing,
  LandingValidatorOptions
> {
  override getFormGroup(landing?: Landing | null, options?: LandingValidatorOptions): FormGroup {
    const form = super.getFormGroup(landing, options);
    const all = this.fillDefaultOptions(options);
    if (options && all.withMeasurements) {
      const { strategy, program } = all;
      const pmfms = strategy?.denormalizedPmfms?.length ? strategy : strategyOf(program);
      addMeasurements(form, landing?.measurementValues, pmfms, AcquisitionLevelCodes.LANDING);
    }
    return form;
  }

  override getFormGroupConfig(
    landing?: Landing | null,
    options?: LandingValidatorOptions,
  ): FormGroupConfig {
    const rank = [SharedValidators.integer, Validators.min(1)];
    return {
      ...super.getFormGroupConfig(landing, options),
      vesselSnapshot: [
        landing?.vesselSnapshot ?? null,
        [Validators.required, SharedValidators.entity],
      ],
      __typename: [Landing.TYPENAME],
      location: [landing?.location ?? null, SharedValidators.entity],
      dateTime: [landing?.dateTime ?? null],
      rankOrder: [landing?.rankOrder ?? null, rank],
      rankOrderOnVessel: [landing?.rankOrderOnVessel ?? null, rank],
      measurementValues: this.formBuilder.group({}),
      observedLocationId: [landing?.observedLocationId ?? null],
      tripId: [landing?.tripId ?? null],
      comments: [landing?.comments ?? null],
      ...(options?.withObservers && { observers: this.getObserversFormArray(landing) }),
    };
  }

  protected override fillDefaultOptions(
    options?: LandingValidatorOptions,
  ): LandingValidatorOptions {
    const { program } = options ?? {};
    return {
      ...super.fillDefaultOptions(options),
      withObservers:
        options?.withObservers ??
        !!program?.getPropertyAsBoolean(ProgramProperties.LANDING_OBSERVERS_ENABLE),
      withMeasurements: options?.withMeasurements ?? !!program,
    };
  }
}

/** One control for each quantity that the strategy measures at the level. */
export function addMeasurements(
  form: FormGroup,
  values: MeasurementValues | null | undefined,
  strategy: Strategy | null | undefined,
  level: string,
  withDefaults = true,
): void {
  const group = form.get('measurementValues') as FormGroup;
  for (const pmfm of strategy?.denormalizedPmfms ?? []) {
    if (pmfm.acquisitionLevel !== level) continue;
    const stored = values?.[pmfm.id!];
    const isOpen = isNil(stored) && !withDefaults;
    const value = isOpen ? null : PmfmValueUtils.fromModelValue(stored, pmfm);
    group.addControl(String(pmfm.id), new FormControl(value, PmfmValidators.create(pmfm)));
  }
}
