import { AbstractControl, FormControl, ValidatorFn } from '@angular/forms';

/** For a value that is typed twice. A change of the first one checks the second one again. */
export function mustEqual(first: FormControl): ValidatorFn {
  let second: AbstractControl | undefined;
  first.valueChanges.subscribe(() => second?.updateValueAndValidity());
  return (control) => {
    second = control;
    return control.parent && control.value !== first.value ? { equals: true } : null;
  };
}
