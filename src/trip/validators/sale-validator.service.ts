import { Injectable } from '@angular/core';
import { AbstractControlOptions, FormGroup, Validators } from '@angular/forms';
import { COMMENTS_MAX_LENGTH } from '@core/form/text-lengths';
import { SharedFormGroupValidators } from '@core/validators/shared-form-group-validators';
import { SharedValidators } from '@core/validators/shared-validators';
import { DataEntityValidatorOptions } from '@data/validators/data-entity-validator.service';
import { DataRootEntityValidatorService } from '@data/validators/data-root-entity-validator.service';
import { FormGroupConfig } from '@shared/table/validator.service';
import { choicesOf, Sale } from '@trip/model/sale';

export interface SaleValidatorOptions extends DataEntityValidatorOptions {
  /** False: a sale may be left out. */
  required?: boolean;
}

@Injectable({ providedIn: 'root' })
export class SaleValidatorService extends DataRootEntityValidatorService<
  Sale,
  SaleValidatorOptions
> {
  override getFormGroupConfig(sale?: Sale | null, options?: SaleValidatorOptions): FormGroupConfig {
    const reference = referenceRules(options);
    const { vesselSnapshot, saleType, saleLocation } = choicesOf(sale);
    return {
      __typename: [Sale.TYPENAME],
      id: [sale?.id || null],
      updateDate: [sale?.updateDate ?? null],
      creationDate: [sale?.creationDate ?? null],
      vesselSnapshot: [vesselSnapshot, reference],
      saleType: [saleType, reference],
      startDateTime: [sale?.startDateTime ?? null],
      endDateTime: [sale?.endDateTime ?? null],
      saleLocation: [saleLocation, SharedValidators.entity],
      comments: [sale?.comments ?? null, Validators.maxLength(COMMENTS_MAX_LENGTH)],
    };
  }

  override getFormGroupOptions(): AbstractControlOptions {
    return {
      validators: [
        SharedFormGroupValidators.requiredIf('saleLocation', 'saleType'),
        SharedFormGroupValidators.requiredIf('startDateTime', 'saleType'),
      ],
    };
  }

  override updateFormGroup(form: FormGroup, options?: SaleValidatorOptions): void {
    const rules = referenceRules({ ...options, required: options?.required === true });
    form.get('vesselSnapshot')!.setValidators(rules);
    form.get('saleType')!.setValidators(rules);
    form.updateValueAndValidity({ emitEvent: false });
  }

  protected override fillDefaultOptions(options?: SaleValidatorOptions): SaleValidatorOptions {
    return { required: true, ...super.fillDefaultOptions(options) };
  }
}

function referenceRules(options?: SaleValidatorOptions) {
  return options?.required === false
    ? [SharedValidators.entity]
    : [Validators.required, SharedValidators.entity];
}
