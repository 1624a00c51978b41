import { AsyncValidatorFn } from '@angular/forms';
import { isNilOrBlank } from '@core/functions';

/**
 * Asks whether a code exists already, in the form in which it would be saved. A question that fails reports nothing: the
 * server checks again when it saves.
 */
export function uniqueValidator(exists: (value: string) => Promise<boolean>): AsyncValidatorFn {
  return async ({ value, disabled }) => {
    if (disabled || isNilOrBlank(value)) return null;
    try {
      return (await exists(value)) ? { unique: true } : null;
    } catch (error) {
      console.error(`[unique-validator] Could not check '${value}'`, error);
      return null;
    }
  };
}
