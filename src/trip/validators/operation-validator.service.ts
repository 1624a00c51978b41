import { inject, Injectable } from '@angular/core';
import { AbstractControlOptions, FormGroup, Validators } from '@angular/forms';
import { COMMENTS_MAX_LENGTH } from '@core/form/text-lengths';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { SharedFormGroupValidators } from '@core/validators/shared-form-group-validators';
import { SharedValidators } from '@core/validators/shared-validators';
import {
  DataEntityValidatorOptions,
  DataEntityValidatorService,
} from '@data/validators/data-entity-validator.service';
import { MeasurementsValidatorService } from '@data/validators/measurements-validator.service';
import { Program } from '@referential/model/program';
import { strategyOf } from '@referential/services/program-strategy';
import { FormGroupConfig } from '@shared/table/validator.service';
import { Operation } from '@trip/model/operation';
import { PositionValidatorService } from './position-validator.service';

export interface OperationValidatorOptions extends DataEntityValidatorOptions {
  /** Its first strategy gives what is measured on an operation. */
  program?: Program | null;
  withMeasurements?: boolean;
}

const DATES = ['startDateTime', 'endDateTime'] as const;
const MAX_DAYS = 100;

/** What the form of an operation asks for. At sea, the end may still be to come. */
@Injectable({ providedIn: 'root' })
export class OperationValidatorService extends DataEntityValidatorService<
  Operation,
  OperationValidatorOptions
> {
  private readonly positions = inject(PositionValidatorService);
  private readonly measurements = inject(MeasurementsValidatorService);

  override getFormGroup(
    operation?: Operation | null,
    options?: OperationValidatorOptions,
  ): FormGroup {
    const all = this.fillDefaultOptions(options);
    const form = super.getFormGroup(operation, all);
    if (all.withMeasurements) {
      const pmfms = strategyOf(all.program)?.denormalizedPmfms?.filter(
        ({ acquisitionLevel }) => acquisitionLevel === AcquisitionLevelCodes.OPERATION,
      );
      form.addControl(
        'measurements',
        this.measurements.getFormGroup(operation?.measurements, {
          pmfms: pmfms ?? [],
          isOnFieldMode: all.isOnFieldMode,
        }),
      );
    }
    return form;
  }

  override getFormGroupConfig(
    operation?: Operation | null,
    options?: OperationValidatorOptions,
  ): FormGroupConfig {
    const reference = [Validators.required, SharedValidators.entity];
    return {
      ...super.getFormGroupConfig(operation, options),
      __typename: [Operation.TYPENAME],
      startDateTime: [operation?.startDateTime ?? null, Validators.required],
      endDateTime: [operation?.endDateTime ?? null, endDateRules(options)],
      rankOrderOnPeriod: [operation?.rankOrderOnPeriod || null],
      startPosition: this.positions.getFormGroup(null, { required: true }),
      endPosition: this.positions.getFormGroup(null, { required: !options?.isOnFieldMode }),
      metier: [operation?.metier ?? null, reference],
      physicalGear: [operation?.physicalGear ?? null, reference],
      comments: [operation?.comments ?? null, Validators.maxLength(COMMENTS_MAX_LENGTH)],
    };
  }

  override getFormGroupOptions(): AbstractControlOptions {
    return {
      validators: [
        SharedFormGroupValidators.dateRange(...DATES),
        SharedFormGroupValidators.dateMaxDuration(...DATES, MAX_DAYS, 'days'),
      ],
    };
  }

  override updateFormGroup(form: FormGroup, options?: OperationValidatorOptions): void {
    const all = this.fillDefaultOptions(options);
    const endDateTime = form.get('endDateTime')!;
    if (all.isOnFieldMode) endDateTime.removeValidators(Validators.required);
    else endDateTime.addValidators(Validators.required);
    endDateTime.updateValueAndValidity();
    const endPosition = form.get('endPosition') as FormGroup;
    this.positions.updateFormGroup(endPosition, { required: !all.isOnFieldMode });
  }

  protected override fillDefaultOptions(
    options?: OperationValidatorOptions,
  ): OperationValidatorOptions {
    return {
      ...super.fillDefaultOptions(options),
      withMeasurements: options?.withMeasurements ?? !!options?.program,
    };
  }
}

function endDateRules(options?: OperationValidatorOptions) {
  const copied = SharedValidators.copyParentErrors(['dateRange', 'dateMaxDuration']);
  return options?.isOnFieldMode ? copied : [Validators.required, copied];
}
