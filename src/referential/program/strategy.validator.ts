/*
 * Adapts the inherited reference form to strategies: it drops two controls and replaces the rules
 * of the label.
 */
import { Injectable } from '@angular/core';
import { ValidationErrors, ValidatorFn, Validators } from '@angular/forms';
import {
  ReferentialValidatorOptions,
  ReferentialValidatorService,
} from '@referential/form/referential.validator';
import { Strategy } from '@referential/model/strategy';
import { FormGroupConfig } from '@shared/table/validator.service';

/** Builds the form of a strategy's head: what it consists of is edited in lists and tables. */
@Injectable({ providedIn: 'root' })
export class StrategyValidatorService extends ReferentialValidatorService<Strategy> {
  override getFormGroupConfig(
    data?: Strategy | null,
    options?: ReferentialValidatorOptions,
  ): FormGroupConfig {
    // Destructuring takes both controls out of the inherited configuration; the rest passes
    // through unchanged.
    const { levelId: _, entityName: __, ...head } = super.getFormGroupConfig(data, options);
    // Stands after the spread, so it replaces the inherited label. An empty label becomes null.
    return { ...head, label: [data?.label || null, [Validators.required, withoutUnderscore]] };
  }
}

/**
 * Null counts as empty text and passes: 'A_1' gives the pattern error, 'A1' gives null.
 */
export const withoutUnderscore: ValidatorFn = ({ value }): ValidationErrors | null =>
  String(value ?? '').includes('_') ? { pattern: { pattern: false } } : null;
