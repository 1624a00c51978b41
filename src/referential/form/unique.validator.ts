import { AsyncValidatorFn } from '@angular/forms';
import { catchError, from, map, of, switchMap, timer } from 'rxjs';
import { isNilOrBlank } from '@core/functions';

const TYPING_PAUSE_MS = 500;

/**
 * Asks whether a code exists already, in the form in which it would be saved, once typing pauses. A question that fails
 * reports nothing: the server checks again when it saves.
 */
export function uniqueValidator(exists: (value: string) => Promise<boolean>): AsyncValidatorFn {
  return ({ value, disabled }) => {
    if (disabled || isNilOrBlank(value)) return of(null);
    return timer(TYPING_PAUSE_MS).pipe(
      switchMap(() => from(exists(value))),
      map((isUsed) => (isUsed ? { unique: true } : null)),
      catchError((error) => {
        console.error(`[unique-validator] Could not check '${value}'`, error);
        return of(null);
      }),
    );
  };
}
