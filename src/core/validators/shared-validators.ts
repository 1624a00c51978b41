/*
 * Judges the values of Angular form controls: a check returns null for a good value, else an
 * object whose key names the error. Some methods are validators themselves, others take options
 * and return one. A null value passes, so a mandatory field needs a check of its own beside these.
 * Two of them read the parent of the control, and so depend on the order in which Angular
 * validates.
 */
import { AbstractControl, ValidationErrors, ValidatorFn } from '@angular/forms';
import dayjs, { Dayjs } from 'dayjs';
import {
  formatDate,
  fromDateISOString,
  isNil,
  isNilOrBlank,
  isNotEmptyArray,
  isNotNil,
  isNotNilOrBlank,
  isString,
  toShownDay,
} from '@core/functions';
import { clearError } from './control-errors';

/** The Base58 text of 32 bytes. */
export const PUBKEY_REGEXP = /^[1-9A-HJ-NP-Za-km-z]{43,44}$/;

/**
 * Both ends are allowed: 2147483647 passes as an integer, 2147483648 does not.
 */
const MIN_INTEGER = -(2 ** 31);
const MAX_INTEGER = 2 ** 31 - 1;

/** Checks of one control. */
export class SharedValidators {
  static validDate(control: AbstractControl): ValidationErrors | null {
    if (!control.value) return null;
    const date = fromDateISOString(control.value);
    // The year is taken after `toShownDay`: the last day of 1969 fails and the next one passes.
    const isValid = dayjs.isDayjs(date) && date.isValid() && toShownDay(date).year() >= 1970;
    return isValid ? null : { validDate: true };
  }

  static latitude(control: AbstractControl): ValidationErrors | null {
    return isNotNil(control.value) && Math.abs(control.value) > 90 ? { latitude: true } : null;
  }

  static longitude(control: AbstractControl): ValidationErrors | null {
    return isNotNil(control.value) && Math.abs(control.value) > 180 ? { longitude: true } : null;
  }

  static object(control: AbstractControl): ValidationErrors | null {
    return control.value && typeof control.value !== 'object' ? { object: true } : null;
  }

  static entity(control: AbstractControl): ValidationErrors | null {
    const { value } = control;
    // An id of 0 counts as present, so { id: 0 } passes, while {} and a typed text fail.
    return value && (typeof value !== 'object' || isNil(value.id)) ? { entity: true } : null;
  }

  /** The control must be empty. */
  static empty(control: AbstractControl): ValidationErrors | null {
    return isNotNilOrBlank(control.value) ? { empty: true } : null;
  }

  static pubkey(control: AbstractControl): ValidationErrors | null {
    const { value } = control;
    if (isNil(value) || value === '') return null;
    return isString(value) && PUBKEY_REGEXP.test(value) ? null : { pubkey: true };
  }

  /** A whole number of 32 bits. */
  static integer(control: AbstractControl): ValidationErrors | null {
    if (isNilOrBlank(control.value)) return null;
    // Number reads the whole text: '12abc' gives NaN and fails, '1.0' gives 1 and passes.
    const value = Number(control.value);
    const isValid = Number.isInteger(value) && value >= MIN_INTEGER && value <= MAX_INTEGER;
    return isValid ? null : { integer: true };
  }

  /** At most that many decimals, at least one being allowed; any number of them by default. */
  static double(options?: { maxDecimals?: number | null }): ValidatorFn {
    const maxDecimals = options?.maxDecimals;
    if (isNotNil(maxDecimals) && maxDecimals < 0) {
      throw new Error(`Invalid maxDecimals value: ${maxDecimals}`);
    }
    // A limit of 2 gives \d{1,2}, and 0 is raised to 1, so '3.1' passes and '3.14' fails. Without
    // a limit, \d* also accepts a bare separator, as in '12.'.
    const decimals = isNil(maxDecimals) ? '\\d*' : `\\d{1,${Math.max(maxDecimals, 1)}}`;
    const pattern = new RegExp(`^-?\\d+([.,]${decimals})?$`);
    return ({ value }) => {
      if (isNil(value) || Number.isNaN(value) || value === '') return null;
      return pattern.test(String(value)) ? null : { maxDecimals: true };
    };
  }

  /** On a later day than the given one. */
  static dateIsAfter(minDate: Dayjs | string | null | undefined, minDateText: string): ValidatorFn {
    const dayOf = (value: Dayjs | string | null | undefined) => formatDate(value, 'YYYY-MM-DD');
    return ({ value }) => {
      const [day, minDay] = [dayOf(value), dayOf(minDate)];
      // Days written year first sort as text in the order of time. A later hour of the same day is
      // equal and so refused; a missing day on either side passes.
      return day && minDay && day <= minDay ? { dateIsAfter: { minDate: minDateText } } : null;
    };
  }

  /** For an end: later than the start beside it. */
  static dateRange(startName: string): ValidatorFn {
    return (control) => {
      if (!control.parent) {
        console.warn(`Cannot find brother control '${startName}': no parent form`);
        return null;
      }
      const start = fromDateISOString(control.parent.get(startName)?.value);
      const end = fromDateISOString(control.value);
      // Equal times are refused: 08:00 to 08:00 fails, 08:01 passes.
      return start && end && !end.isAfter(start) ? { dateRange: true } : null;
    };
  }

  /** Shows the parent's errors, all or those named, on a control without errors of its own. */
  static copyParentErrors(keys?: readonly string[]): ValidatorFn {
    return (control) => {
      // Angular validates a control before its parent, so these are the errors of the parent's
      // previous validation.
      const parentErrors = Object.entries(control.parent?.errors ?? {});
      const errors = Object.fromEntries(
        isNotEmptyArray(keys) ? parentErrors.filter(([key]) => keys.includes(key)) : parentErrors,
      );
      // The control still holds what was copied last time.
      const hasOwnErrors = Object.keys(control.errors ?? {}).some((key) => !(key in errors));
      // A copied error that the parent has lost is no longer in `errors` and counts as the
      // control's own, so null is returned and Angular drops it: { tooLong } here and nothing
      // there gives null.
      return hasOwnErrors || Object.keys(errors).length === 0 ? null : errors;
    };
  }

  static clearError(control: AbstractControl, key: string): void {
    clearError(control, key);
  }
}
