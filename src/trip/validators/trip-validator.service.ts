import { inject, Injectable } from '@angular/core';
import {
  AbstractControlOptions,
  FormArray,
  FormControl,
  FormGroup,
  Validators,
} from '@angular/forms';
import { toBoolean } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { SharedFormArrayValidators } from '@core/validators/shared-form-array-validators';
import { SharedFormGroupValidators } from '@core/validators/shared-form-group-validators';
import { SharedValidators } from '@core/validators/shared-validators';
import { DataEntityValidatorOptions } from '@data/validators/data-entity-validator.service';
import { DataRootEntityValidatorService } from '@data/validators/data-root-entity-validator.service';
import { MeasurementsValidatorService } from '@data/validators/measurements-validator.service';
import { Program } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { strategyOf } from '@referential/services/program-strategy';
import { FormGroupConfig } from '@shared/table/validator.service';
import { Trip } from '@trip/model/trip';
import { SaleValidatorService } from './sale-validator.service';

export interface TripValidatorOptions extends DataEntityValidatorOptions {
  /** Its options say what a trip has. */
  program?: Program | null;
  withObservers?: boolean;
  withMetiers?: boolean;
  withSale?: boolean;
  withMeasurements?: boolean;
}

/** What the form of a trip asks for; a trip is checked by the same rules before it is completed. */
@Injectable({ providedIn: 'root' })
export class TripValidatorService extends DataRootEntityValidatorService<
  Trip,
  TripValidatorOptions
> {
  private readonly sales = inject(SaleValidatorService);
  private readonly measurements = inject(MeasurementsValidatorService);

  override getFormGroup(trip?: Trip | null, options?: TripValidatorOptions): FormGroup {
    const all = this.fillDefaultOptions(options);
    const form = super.getFormGroup(trip, all);
    if (all.withSale)
      form.addControl('sale', this.sales.getFormGroup(trip?.sale, { required: false }));
    if (all.withMeasurements) {
      const pmfms = strategyOf(all.program)?.denormalizedPmfms?.filter(
        ({ acquisitionLevel }) => acquisitionLevel === AcquisitionLevelCodes.TRIP,
      );
      form.addControl(
        'measurements',
        this.measurements.getFormGroup(trip?.measurements, {
          pmfms: pmfms ?? [],
          // Its page stores them before it is completed.
          withDefaults: !!trip?.controlDate,
        }),
      );
    }
    return form;
  }

  override getFormGroupConfig(trip?: Trip | null, options?: TripValidatorOptions): FormGroupConfig {
    const reference = [Validators.required, SharedValidators.entity];
    return {
      ...super.getFormGroupConfig(trip, options),
      __typename: [Trip.TYPENAME],
      vesselSnapshot: [trip?.vesselSnapshot ?? null, reference],
      departureDateTime: [trip?.departureDateTime ?? null, Validators.required],
      departureLocation: [trip?.departureLocation ?? null, reference],
      returnDateTime: [trip?.returnDateTime ?? null, returnDateRules(options)],
      returnLocation: [trip?.returnLocation ?? null, returnLocationRules(options)],
      ...(options?.withObservers && { observers: this.getObserversFormArray(trip) }),
      ...(options?.withMetiers && { metiers: this.getMetiersFormArray(trip) }),
    };
  }

  override getFormGroupOptions(): AbstractControlOptions {
    const dates = ['departureDateTime', 'returnDateTime'] as const;
    return {
      validators: [
        SharedFormGroupValidators.dateRange(...dates),
        SharedFormGroupValidators.dateMinDuration(...dates, 1, 'hours'),
        SharedFormGroupValidators.dateMaxDuration(...dates, 100, 'days'),
      ],
    };
  }

  /** At a desk, the return has to be filled in. */
  override updateFormGroup(form: FormGroup, options?: TripValidatorOptions): void {
    const all = this.fillDefaultOptions(options);
    form.get('returnDateTime')!.setValidators(returnDateRules(all));
    form.get('returnLocation')!.setValidators(returnLocationRules(all));
  }

  getMetierControl(metier?: ReferentialRef | null): FormControl<ReferentialRef | null> {
    return this.formBuilder.control(metier ?? null, [Validators.required, SharedValidators.entity]);
  }

  getMetiersFormArray(trip?: Trip | null): FormArray<FormControl<ReferentialRef | null>> {
    return this.formBuilder.array(
      (trip?.metiers ?? []).map((metier) => this.getMetierControl(metier)),
      SharedFormArrayValidators.requiredArrayMinLength(1),
    );
  }

  protected override fillDefaultOptions(options?: TripValidatorOptions): TripValidatorOptions {
    const program = options?.program;
    const isOn = (name: 'TRIP_OBSERVERS_ENABLE' | 'TRIP_METIERS_ENABLE' | 'TRIP_SALE_ENABLE') => {
      const definition = ProgramProperties[name];
      return program
        ? program.getPropertyAsBoolean(definition)
        : toBoolean(definition.defaultValue, false);
    };
    return {
      ...super.fillDefaultOptions(options),
      withObservers: options?.withObservers ?? isOn('TRIP_OBSERVERS_ENABLE'),
      withMetiers: options?.withMetiers ?? isOn('TRIP_METIERS_ENABLE'),
      withSale: options?.withSale ?? (!!program && isOn('TRIP_SALE_ENABLE')),
      withMeasurements: options?.withMeasurements ?? !!program,
    };
  }
}

function returnDateRules(options?: TripValidatorOptions) {
  return options?.isOnFieldMode ? null : Validators.required;
}

function returnLocationRules(options?: TripValidatorOptions) {
  return options?.isOnFieldMode
    ? SharedValidators.entity
    : [Validators.required, SharedValidators.entity];
}
