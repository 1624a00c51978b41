import { AbstractControl } from '@angular/forms';

/** Adds to the errors that the control has. Writes only a change: each write makes its parents speak. */
export function addError(control: AbstractControl | null | undefined, key: string): void {
  if (!control || control.hasError(key)) return;
  control.setErrors({ ...control.errors, [key]: true });
}

/** Removes one error and leaves the others. */
export function clearError(control: AbstractControl | null | undefined, key: string): void {
  if (!control?.errors || !(key in control.errors)) return;
  const { [key]: _cleared, ...others } = control.errors;
  control.setErrors(Object.keys(others).length > 0 ? others : null);
}
