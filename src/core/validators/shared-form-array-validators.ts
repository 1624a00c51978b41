import { AbstractControl, FormArray, ValidatorFn } from '@angular/forms';
import { isNil, isNotNil } from '@core/functions';
import { addError, clearError } from './control-errors';

/** What binary numbers add to a sum of decimals: 48.71, 30.53 and 20.76 make more than 100. */
const SUM_TOLERANCE = 1e-6;

/** Checks across the rows of an array, which show their error on one control of each row. */
export class SharedFormArrayValidators {
  static uniqueEntity(controlName: string): ValidatorFn {
    return (array) => {
      const controls = controlsOf(array, controlName);
      const ids = controls.map((control) => control.value?.id).filter(isNotNil);
      const isRepeated = ({ value }: AbstractControl) =>
        ids.indexOf(value?.id) !== ids.lastIndexOf(value?.id);
      return showErrors('uniqueEntity', controls, controls.filter(isRepeated));
    };
  }

  static requiredArrayMinLength(minLength = 1): ValidatorFn {
    return (array) => {
      const length = (array as FormArray | null)?.length ?? 0;
      return length < Math.max(minLength, 1) ? { required: true } : null;
    };
  }

  static validSumMaxValue(controlName: string, maxValue: number): ValidatorFn {
    return (array) => {
      const controls = controlsOf(array, controlName).filter(
        ({ value }) => !isNil(value) && !isNaN(Number(value)),
      );
      const sum = controls.reduce((total, { value }) => total + Number(value), 0);
      const isAbove = sum - maxValue > SUM_TOLERANCE;
      return showErrors('sumMaxValue', controls, isAbove ? controls : []);
    };
  }
}

function controlsOf(array: AbstractControl, name: string): AbstractControl[] {
  return (array as FormArray).controls.map((row) => row.get(name)).filter(isNotNil);
}

function showErrors(
  key: string,
  controls: AbstractControl[],
  wrongControls: AbstractControl[],
): Record<string, true> | null {
  for (const control of controls) {
    if (wrongControls.includes(control)) {
      addError(control, key);
      control.markAsTouched({ onlySelf: true });
    } else {
      clearError(control, key);
    }
  }
  return wrongControls.length > 0 ? { [key]: true } : null;
}
