/*
 * Adds to the controls of a reference record a required type and an array with one group for each
 * qualitative value.
 */
import { Injectable } from '@angular/core';
import { FormGroup, Validators } from '@angular/forms';
import { EntitySource, Referential } from '@core/model';
import {
  ReferentialValidatorOptions,
  ReferentialValidatorService,
} from '@referential/form/referential.validator';
import { Parameter } from '@referential/model/parameter';
import { FormGroupConfig } from '@shared/table/validator.service';

@Injectable({ providedIn: 'root' })
export class ParameterValidatorService extends ReferentialValidatorService<Parameter> {
  override getFormGroupConfig(
    data?: Parameter | null,
    options?: ReferentialValidatorOptions,
  ): FormGroupConfig {
    const values = data?.qualitativeValues ?? [];
    return {
      ...super.getFormGroupConfig(data, options),
      type: [data?.type || null, Validators.required],
      qualitativeValues: this.formBuilder.array(
        values.map((value) => this.getQualitativeValuesFormGroup(value)),
      ),
    };
  }

  getQualitativeValuesFormGroup(value?: EntitySource<Referential> | null): FormGroup {
    // Calls the inherited configuration on purpose: the one above would give each value a required
    // type, which is empty there and would make the value invalid. The cast only satisfies the
    // compiler.
    return this.formBuilder.group(super.getFormGroupConfig(value as Parameter | null));
  }
}
