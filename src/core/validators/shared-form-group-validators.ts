import { AbstractControl, ValidationErrors, ValidatorFn } from '@angular/forms';
import { OpUnitType } from 'dayjs';
import { fromDateISOString, isNilOrBlank, isNotNil, toBoolean } from '@core/functions';
import { addError, clearError } from './control-errors';

type ControlOrName = AbstractControl | string;

/** Checks across two controls of a group, which show their error on one of them. */
export class SharedFormGroupValidators {
  static dateRange(startName: string, endName: string): ValidatorFn {
    return (group) => {
      const [start, end] = [startName, endName].map((name) =>
        fromDateISOString(group.get(name)?.value),
      );
      const endControl = group.get(endName);
      if (!start || !end || !start.isAfter(end)) return clear(endControl, 'dateRange');
      if (!endControl?.hasError('dateRange')) endControl?.markAsPending();
      addError(endControl, 'dateRange');
      return { dateRange: true };
    };
  }

  /** Two numbers of which the second must not be the smaller one. */
  static numberRange(minName: string, maxName: string): ValidatorFn {
    return (group) => {
      const [min, max] = [minName, maxName].map((name) => group.get(name)?.value);
      const maxControl = group.get(maxName);
      if (isNilOrBlank(min) || isNilOrBlank(max) || !(Number(min) > Number(max))) {
        return clear(maxControl, 'numberRange');
      }
      addError(maxControl, 'numberRange');
      return { numberRange: true };
    };
  }

  static dateMaxDuration(
    startName: string,
    endName: string,
    maxDuration: number,
    unit: OpUnitType,
  ): ValidatorFn {
    return duration('dateMaxDuration', startName, endName, unit, (value) => value > maxDuration);
  }

  static dateMinDuration(
    startName: string,
    endName: string,
    minDuration: number,
    unit: OpUnitType,
  ): ValidatorFn {
    return duration('dateMinDuration', startName, endName, unit, (value) => value < minDuration);
  }

  /** Required while any of the others holds a value. One rule for each control: a second one would undo the first. */
  static requiredIf(name: string, ...others: ControlOrName[]): ValidatorFn {
    return (group) => {
      const controls = others.map((other) => findControl(group, other));
      return require(group.get(name), controls.some(({ value }) => !isNilOrBlank(value)));
    };
  }

  static requiredIfTrue(name: string, other: ControlOrName): ValidatorFn {
    return (group) => require(group.get(name), toBoolean(findControl(group, other).value, false));
  }

  static requiredIfEmpty(name: string, otherName: string): ValidatorFn {
    return (group) => require(group.get(name), isNilOrBlank(group.get(otherName)?.value));
  }

  /** Gives the target the value as soon as the control has been edited. */
  static propagateIfDirty(name: string, targetName: string, value: unknown): ValidatorFn {
    return (group) => {
      const target = group.get(targetName);
      if (group.get(name)?.dirty && target && target.value !== value) target.setValue(value);
      return null;
    };
  }
}

function clear(control: AbstractControl | null, key: string): null {
  clearError(control, key);
  return null;
}

/** Counts whole units, whichever date comes first. Defaults that don't fit are no mistake of the user yet. */
function duration(
  key: string,
  startName: string,
  endName: string,
  unit: OpUnitType,
  isWrong: (value: number) => boolean,
): ValidatorFn {
  return (group) => {
    const startControl = group.get(startName);
    const endControl = group.get(endName);
    const start = fromDateISOString(startControl?.value);
    const end = fromDateISOString(endControl?.value);
    if (!start || !end || !isWrong(Math.abs(end.diff(start, unit)))) {
      return clear(endControl, key);
    }
    addError(endControl, key);
    if (startControl?.dirty || endControl?.dirty) endControl?.markAsTouched({ onlySelf: true });
    return { [key]: true };
  };
}

function require(control: AbstractControl | null, isRequired: boolean): ValidationErrors | null {
  if (!control || !isRequired || !isNilOrBlank(control.value)) return clear(control, 'required');
  const keys = Object.keys(control.errors ?? {});
  if (keys.length !== 1 || keys[0] !== 'required') control.setErrors({ required: true });
  control.markAsTouched({ onlySelf: true });
  return { required: true };
}

function findControl(group: AbstractControl, control: ControlOrName): AbstractControl {
  const found = typeof control === 'string' ? group.get(control) : control;
  if (isNotNil(found)) return found;
  throw new Error('Unable to find field to check!');
}
