import { inject, Injectable } from '@angular/core';
import { FormGroup, Validators } from '@angular/forms';
import { COMMENTS_MAX_LENGTH } from '@core/form/text-lengths';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { SharedValidators } from '@core/validators/shared-validators';
import {
  DataEntityValidatorOptions,
  DataEntityValidatorService,
} from '@data/validators/data-entity-validator.service';
import { MeasurementsValidatorService } from '@data/validators/measurements-validator.service';
import { Program } from '@referential/model/program';
import { strategyOf } from '@referential/services/program-strategy';
import { FormGroupConfig } from '@shared/table/validator.service';
import { OperationGroup } from '@trip/model/operation-group';

export interface OperationGroupValidatorOptions extends DataEntityValidatorOptions {
  /** Its first strategy gives what is measured on a group. */
  program?: Program | null;
  withMeasurements?: boolean;
}

/** What the form of an effort asks for. */
@Injectable({ providedIn: 'root' })
export class OperationGroupValidatorService extends DataEntityValidatorService<
  OperationGroup,
  OperationGroupValidatorOptions
> {
  private readonly measurements = inject(MeasurementsValidatorService);

  override getFormGroup(
    group?: OperationGroup | null,
    options?: OperationGroupValidatorOptions,
  ): FormGroup {
    const all = this.fillDefaultOptions(options);
    const form = super.getFormGroup(group, all);
    if (all.withMeasurements) {
      const pmfms = strategyOf(all.program)?.denormalizedPmfms?.filter(
        ({ acquisitionLevel }) => acquisitionLevel === AcquisitionLevelCodes.OPERATION,
      );
      const { isOnFieldMode } = all;
      form.addControl(
        'measurements',
        this.measurements.getFormGroup(group?.measurements, { pmfms: pmfms ?? [], isOnFieldMode }),
      );
    }
    return form;
  }

  override getFormGroupConfig(
    group?: OperationGroup | null,
    options?: OperationGroupValidatorOptions,
  ): FormGroupConfig {
    return {
      ...super.getFormGroupConfig(group, options),
      __typename: [OperationGroup.TYPENAME],
      rankOrderOnPeriod: [group?.rankOrderOnPeriod ?? null],
      metier: [group?.metier ?? null, [Validators.required, SharedValidators.entity]],
      physicalGear: [group?.physicalGear ?? null, Validators.required],
      comments: [group?.comments ?? null, Validators.maxLength(COMMENTS_MAX_LENGTH)],
    };
  }

  protected override fillDefaultOptions(
    options?: OperationGroupValidatorOptions,
  ): OperationGroupValidatorOptions {
    return {
      ...super.fillDefaultOptions(options),
      withMeasurements: options?.withMeasurements ?? !!options?.program,
    };
  }
}
