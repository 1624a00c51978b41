import { ValidatorFn, Validators } from '@angular/forms';
import { isNil, isNotNil } from '@core/functions';
import { SharedValidators } from '@core/validators/shared-validators';
import { pmfmKind } from '@referential/model/pmfm-kind';
import { PmfmLike, PmfmUtils } from '@referential/model/pmfm-utils';

const TEXT_MAX_LENGTH = 40;

export interface PmfmValidatorOptions {
  /** Nothing has to be filled in, whatever the program says. */
  forceOptional?: boolean;
}

export class PmfmValidators {
  /** All that a value of the PMFM must satisfy, in one validator; nothing when any value will do. */
  static create(
    pmfm: PmfmLike,
    validators?: ValidatorFn[] | null,
    options?: PmfmValidatorOptions,
  ): ValidatorFn | null {
    const rules = [
      ...(validators ?? []),
      ...(pmfm.required && !options?.forceOptional ? [Validators.required] : []),
      ...rulesOfType(pmfm),
    ];
    return rules.length > 1 ? Validators.compose(rules) : (rules[0] ?? null);
  }
}

function rulesOfType(pmfm: PmfmLike): ValidatorFn[] {
  if (pmfm.type === 'string') return [Validators.maxLength(TEXT_MAX_LENGTH)];
  if (pmfm.type === 'qualitative_value') return [SharedValidators.entity];
  if (!PmfmUtils.isNumeric(pmfm)) return [];
  const { minValue, maxValue } = pmfm;
  const bounds = [
    isNotNil(minValue) && Validators.min(minValue),
    isNotNil(maxValue) && Validators.max(maxValue),
  ].filter((rule) => rule !== false);
  // Coordinates and durations are typed in parts: their decimals come from a conversion.
  const isTyped = pmfm.type === pmfmKind(pmfm);
  return isTyped ? [...bounds, digits(pmfm)] : bounds;
}

function digits({ type, minValue, maximumNumberDecimals }: PmfmLike): ValidatorFn {
  // A minimum says more about a number below it than a pattern does.
  const sign = isNil(minValue) ? '' : '-?';
  if (type === 'integer' || maximumNumberDecimals === 0) {
    const isWhole = Validators.pattern(`^${sign}[0-9]+$`);
    return (control) => isWhole(control) && { integer: true };
  }
  return isNil(maximumNumberDecimals)
    ? Validators.pattern(`^${sign}[0-9]+(\\.[0-9]+)?$`)
    : SharedValidators.double({ maxDecimals: maximumNumberDecimals });
}
