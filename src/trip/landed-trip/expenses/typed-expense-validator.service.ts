import { Injectable } from '@angular/core';
import {
  AbstractControl,
  AbstractControlOptions,
  FormGroup,
  ValidationErrors,
  ValidatorFn,
  Validators,
} from '@angular/forms';
import { isNil } from '@core/functions';
import { SharedFormGroupValidators } from '@core/validators/shared-form-group-validators';
import { SharedValidators } from '@core/validators/shared-validators';
import { Measurement } from '@data/model/measurement';
import {
  MeasurementsValidatorOptions,
  MeasurementsValidatorService,
} from '@data/validators/measurements-validator.service';
import { PmfmValidators } from '@data/validators/pmfm-validators';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { FormGroupConfig } from '@shared/table/validator.service';
import { readTypedExpensePmfms } from './expense-pmfms';

export interface TypedExpenseValidatorOptions extends MeasurementsValidatorOptions {
  pmfms?: readonly DenormalizedPmfmStrategy[];
  /** By default as the labels say, like the next one. */
  typePmfm?: DenormalizedPmfmStrategy;
  totalPmfm?: DenormalizedPmfmStrategy;
}

const { requiredIf } = SharedFormGroupValidators;

/** An amount needs a packaging, and the other way round. What is paid for is of some type, where there are types. */
@Injectable({ providedIn: 'root' })
export class TypedExpenseValidatorService extends MeasurementsValidatorService<TypedExpenseValidatorOptions> {
  override getFormGroupConfig(
    measurements?: readonly Measurement[] | null,
    options?: TypedExpenseValidatorOptions,
  ): FormGroupConfig {
    return {
      ...super.getFormGroupConfig(measurements, options),
      amount: [null, this.getAmountValidators()],
      packaging: [null, SharedValidators.entity],
    };
  }

  override getFormGroupOptions(): AbstractControlOptions {
    return { validators: this.getDefaultValidators() };
  }

  getDefaultValidators(): ValidatorFn[] {
    return [requiredIf('packaging', 'amount'), requiredIf('amount', 'packaging')];
  }

  override updateFormGroup(form: FormGroup, options?: TypedExpenseValidatorOptions): void {
    const all = this.fillDefaultOptions(options);
    // The former rules may be about controls that go now.
    form.setValidators(this.getDefaultValidators());
    super.updateFormGroup(form, all);
    const { packagings } = readTypedExpensePmfms(all.pmfms ?? []);
    // Their fields are those of the amount, which has to keep their rules.
    for (const { id } of packagings) {
      form.controls[id!].clearValidators();
      form.controls[id!].updateValueAndValidity({ emitEvent: false });
    }
    const isAmountRequired = packagings.some(({ required }) => required) && !all.forceOptional;
    form.controls['amount'].setValidators(this.getAmountValidators(isAmountRequired));
    form.controls['amount'].updateValueAndValidity({ emitEvent: false, onlySelf: true });
    form.setValidators(this.getGroupValidators(all, isAmountRequired));
    form.updateValueAndValidity({ emitEvent: false });
  }

  protected override fillDefaultOptions(
    options?: TypedExpenseValidatorOptions,
  ): TypedExpenseValidatorOptions {
    const all = super.fillDefaultOptions(options);
    const { type, total } = readTypedExpensePmfms(all.pmfms ?? []);
    return {
      typePmfm: type,
      totalPmfm: total,
      ...all,
      protectedAttributes: [...(all.protectedAttributes ?? []), 'amount', 'packaging'],
    };
  }

  private getAmountValidators(isRequired = false): ValidatorFn[] {
    return [
      ...(isRequired ? [Validators.required] : []),
      Validators.min(0),
      SharedValidators.double({ maxDecimals: 2 }),
      fitsPackaging,
    ];
  }

  /** What is required anyway has its own rule, which another one would undo. */
  private getGroupValidators(
    { typePmfm, totalPmfm }: TypedExpenseValidatorOptions,
    isAmountRequired: boolean,
  ): ValidatorFn[] {
    const [packaging, amount] = this.getDefaultValidators();
    const paid = ['amount', ...(totalPmfm ? [String(totalPmfm.id)] : [])];
    return [
      packaging,
      ...(isAmountRequired ? [] : [amount]),
      ...(typePmfm && !typePmfm.required ? [requiredIf(String(typePmfm.id), ...paid)] : []),
    ];
  }
}

/** Half a crate could not be stored. */
function fitsPackaging(amount: AbstractControl): ValidationErrors | null {
  const packaging = amount.parent?.get('packaging')?.value as DenormalizedPmfmStrategy | null;
  if (isNil(packaging?.id)) return null;
  const errors = PmfmValidators.create(packaging, null, { forceOptional: true })?.(amount) ?? null;
  return errors?.['pattern'] ? { integer: true } : errors;
}
