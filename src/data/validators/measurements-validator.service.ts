import { inject, Injectable } from '@angular/core';
import { AbstractControlOptions, FormBuilder, FormGroup } from '@angular/forms';
import { Measurement } from '@data/model/measurement';
import { MeasurementUtils } from '@data/model/measurement-utils';
import { MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { PmfmLike } from '@referential/model/pmfm-utils';
import { PmfmValueUtils } from '@referential/model/pmfm-value-utils';
import { FormGroupConfig } from '@shared/table/validator.service';
import { PmfmValidatorOptions, PmfmValidators } from './pmfm-validators';

export interface MeasurementsValidatorOptions extends PmfmValidatorOptions {
  pmfms?: readonly PmfmLike[];
  /** False: only what is measured counts. */
  withDefaults?: boolean;
  /** Controls that no list of PMFMs removes. */
  protectedAttributes?: string[];
}

type Measurements = readonly Measurement[] | null | undefined;

/** Builds the group of measured values: one control for each PMFM, under its identifier. */
@Injectable({ providedIn: 'root' })
export class MeasurementsValidatorService<
  O extends MeasurementsValidatorOptions = MeasurementsValidatorOptions,
> {
  protected readonly formBuilder = inject(FormBuilder);

  getRowValidator(options?: O): FormGroup {
    return this.getFormGroup(null, options);
  }

  getFormGroup(measurements?: Measurements, options?: O): FormGroup {
    return this.formBuilder.group(
      this.getFormGroupConfig(measurements, options),
      this.getFormGroupOptions(measurements, options),
    );
  }

  /**
   * With a list, though it may be empty, the controls begin with its values and, unless told otherwise, the defaults; else
   * they are empty.
   */
  getFormGroupConfig(measurements?: Measurements, options?: O): FormGroupConfig {
    const all = this.fillDefaultOptions(options);
    const pmfms = all.pmfms ?? [];
    const stored = MeasurementUtils.toMeasurementValues(
      measurements?.filter(MeasurementUtils.isNotEmpty),
    );
    const values =
      stored &&
      MeasurementValuesUtils.normalizeValuesToForm(stored, pmfms, {
        onlyExistingPmfms: !all.withDefaults,
      });
    return Object.fromEntries(
      pmfms.map((pmfm) => [
        pmfm.id,
        [values?.[pmfm.id!] ?? null, PmfmValidators.create(pmfm, null, all)],
      ]),
    );
  }

  getFormGroupOptions(_measurements?: Measurements, _options?: O): AbstractControlOptions | null {
    return null;
  }

  /** Gives a group the controls and rules of another list. What stands in controls that stay is kept. */
  updateFormGroup(form: FormGroup, options?: O): void {
    const all = this.fillDefaultOptions(options);
    const pmfms = all.pmfms ?? [];
    for (const pmfm of pmfms) {
      const name = String(pmfm.id);
      const validator = PmfmValidators.create(pmfm, null, all);
      const control = form.get(name);
      if (control) {
        control.setValidators(validator);
        // With events: fields put back their own rules when they hear of a change.
        control.updateValueAndValidity();
      } else {
        const value = PmfmValueUtils.fromModelValue(undefined, pmfm);
        form.addControl(name, this.formBuilder.control(value, validator));
      }
    }
    const kept = new Set([
      ...pmfms.map(({ id }) => String(id)),
      ...(all.protectedAttributes ?? []),
    ]);
    Object.keys(form.controls)
      .filter((name) => !kept.has(name))
      .forEach((name) => form.removeControl(name));
  }

  protected fillDefaultOptions(options?: O): O {
    return {
      pmfms: [],
      forceOptional: false,
      withDefaults: true,
      protectedAttributes: ['id', 'rankOrder', 'comments', 'updateDate'],
      ...options,
    } as unknown as O;
  }
}
