/*
 * Converts between entities and reactive forms, and validates, waits for and edits their controls.
 * An entity enters through getFormValueFromEntity, which walks the controls rather than the
 * properties of the source, followed by a patch; copyForm2Entity walks the controls the other way.
 * Patching doesn't change the number of items in an array, so resizeArray has to come first.
 * Computed values rely on pairs of controls such as price and priceCalculated, where the second
 * tells whether a reset may empty the first. The class keeps no state of its own.
 */
import { AbstractControl, FormArray, FormGroup, ValidationErrors } from '@angular/forms';
import dayjs from 'dayjs';
import {
  filterNumberInput,
  isNil,
  isNotNil,
  roundTwoDecimals,
  selectInputContent,
  toBoolean,
  toDateISOString,
} from '@core/functions';
import { FormUpdateOptions } from './child-form';

export type FormValue = Record<string, unknown>;
export type Controls = Record<string, AbstractControl>;

/** Makes an item of a form array, empty when there is no value. */
export type ControlFactory<T> = (value?: T | null) => AbstractControl;

/** What forms, tables and editors do with reactive forms. */
export class AppFormUtils {
  /** Ends the name of the control that tells whether a value was computed rather than typed. */
  static readonly calculatedSuffix = 'Calculated';

  static readonly filterNumberInput = filterNumberInput;
  static readonly selectInputContent = selectInputContent;

  /** The entity's values in the shape of the form. Resize the form's arrays first. */
  static getFormValueFromEntity(source: object | null | undefined, form: FormGroup): FormValue {
    const target: FormValue = {};
    for (const [name, control] of Object.entries(form.controls)) {
      const value = (source as FormValue | null | undefined)?.[name];
      // A missing nested entity is treated as an empty one, so its group still gets all its keys,
      // each with an empty value.
      if (control instanceof FormGroup) {
        target[name] = AppFormUtils.getFormValueFromEntity((value ?? {}) as object, control);
      } else if (control instanceof FormArray) {
        const items = arrayValue(name, value, control);
        // Without the key, a later patch passes over this array and its items stay as they are.
        if (items) target[name] = items;
      } else {
        // Dates become ISO strings. A missing property becomes null, so that the patch empties the
        // field instead of keeping the previous entity's value.
        target[name] = (dayjs.isDayjs(value) ? toDateISOString(value) : value) ?? null;
      }
    }
    return target;
  }

  /**
   * Source items beyond the length of a form array are ignored by the patch, and surplus form
   * items keep their values.
   */
  static copyEntity2Form(
    source: object | null | undefined,
    form: FormGroup,
    options?: FormUpdateOptions,
  ): void {
    form.patchValue(AppFormUtils.getFormValueFromEntity(source, form), options);
  }

  /**
   * Changes the given target itself and returns it; properties without a control are kept. Going
   * through the controls one by one also copies disabled fields, which the value of an enabled
   * group would leave out. Arrays are replaced by their value as a whole, not merged item by item.
   */
  static copyForm2Entity<T extends object = FormValue>(form: FormGroup, target?: T | null): T {
    const result = (target ?? {}) as FormValue;
    for (const [name, control] of Object.entries(form.controls)) {
      result[name] =
        control instanceof FormGroup
          ? AppFormUtils.copyForm2Entity(control, result[name] as object | undefined)
          : control.value;
    }
    return result as T;
  }

  /** Writes each error of an invalid form to the console, with the path of its control. */
  static logFormErrors(control: AbstractControl, logPrefix = '', path = ''): void {
    if (control.valid) return;
    // Nested groups have a path, so the heading appears once, for the outermost group.
    if (control instanceof FormGroup && !path) console.warn(`${logPrefix} Form errors:`);
    Object.keys(control.errors ?? {}).forEach((key) =>
      console.warn(`${logPrefix} -> ${path} (${key})`),
    );
    if (control instanceof FormGroup) {
      for (const [name, child] of Object.entries(control.controls)) {
        AppFormUtils.logFormErrors(child, logPrefix, path ? `${path}/${name}` : name);
      }
    } else if (control instanceof FormArray) {
      control.controls.forEach((child, index) =>
        AppFormUtils.logFormErrors(child, logPrefix, `${path}#${index}`),
      );
    }
  }

  /**
   * Follows a path such as 'values.12' one group at a time. An unknown last name gives undefined,
   * but an unknown name or an array on the way throws.
   */
  static getControlFromPath(form: FormGroup, path: string): AbstractControl | undefined {
    const [name, ...rest] = path.split('.');
    const control: AbstractControl | undefined = form.controls[name];
    if (rest.length === 0) return control;
    if (control instanceof FormGroup) {
      return AppFormUtils.getControlFromPath(control, rest.join('.'));
    }
    throw new Error(`Invalid form path: '${name}' should be a form group.`);
  }

  static disableControls(
    form: FormGroup,
    paths: readonly string[] | null | undefined,
    options?: FormUpdateOptions,
  ): void {
    paths?.forEach((path) => AppFormUtils.getControlFromPath(form, path)?.disable(options));
  }

  /** Every control shows its errors. */
  static markAsTouched(control: AbstractControl, options?: FormUpdateOptions): void {
    control.markAllAsTouched(options);
  }

  /**
   * Angular passes this on to the inner controls. Errors and validity stay, so an invalid form
   * remains invalid.
   */
  static markAsUntouched(form: FormGroup, options?: FormUpdateOptions): void {
    form.markAsUntouched(options);
  }

  /** Checks all enabled controls again, the outer ones last: their state and errors depend on the inner ones. */
  static updateValueAndValidity(
    form: FormGroup | null | undefined,
    options?: FormUpdateOptions,
  ): void {
    if (!form) return;
    for (const control of Object.values(form.controls).filter(({ enabled }) => enabled)) {
      // Keeps each child from updating its parents, which would otherwise be checked once per
      // child and before its siblings are done.
      const childOptions = { ...options, onlySelf: true };
      if (control instanceof FormGroup) AppFormUtils.updateValueAndValidity(control, childOptions);
      else control.updateValueAndValidity(childOptions);
    }
    // With the caller's own options: unless they say onlySelf, the parents of this form are
    // updated too.
    form.updateValueAndValidity(options);
  }

  /**
   * The errors under the control, as `{[name]: {[path of a field]: its errors}}`. Errors of the control itself stand under
   * its own name.
   */
  static getFormErrors(
    control: AbstractControl,
    name: string,
  ): Record<string, Record<string, ValidationErrors>> {
    const errors: Record<string, ValidationErrors> = {};
    // Groups list their children by name and arrays by index, so Object.entries serves both and
    // gives paths such as 'rows.0.id'.
    const collect = (current: AbstractControl, path: string) => {
      if (current.errors) errors[path || name] = current.errors;
      if (!(current instanceof FormGroup || current instanceof FormArray)) return;
      for (const [key, child] of Object.entries<AbstractControl>(current.controls)) {
        collect(child, path ? `${path}.${key}` : key);
      }
    };
    collect(control, '');
    return Object.keys(errors).length > 0 ? { [name]: errors } : {};
  }

  /** Waits for asynchronous checks. After a time-out, the control may still be neither valid nor invalid. */
  static waitWhilePending(
    control: { readonly pending: boolean },
    options?: { checkPeriod?: number; timeout?: number },
  ): Promise<void> | undefined {
    // No promise when there is nothing to wait for, so the caller can go on in the same turn.
    if (!control.pending) return undefined;
    const { checkPeriod = 300, timeout } = options ?? {};
    return new Promise((resolve) => {
      let timedOut = false;
      const timer = timeout
        ? setTimeout(() => {
            console.warn(`Waiting async validator: timeout reached (after ${timeout}ms)`);
            // Only sets the flag; the next periodic check ends the wait. With a period of 300 and
            // a time-out of 2000, that is at 2100. The promise resolves in this case too and never
            // rejects, so the caller has to look at the state of the control.
            timedOut = true;
          }, timeout)
        : undefined;
      const check = setInterval(() => {
        if (control.pending && !timedOut) return;
        clearInterval(check);
        clearTimeout(timer);
        resolve();
      }, checkPeriod);
    });
  }

  /** Updates the item that equals the value, else fills an empty last item, else appends one. */
  static addValueInArray<T>(
    array: FormArray,
    createControl: ControlFactory<T>,
    equals: (a: T, b: T) => boolean,
    isEmpty: (value: T | null | undefined) => boolean,
    value?: T | null,
    options?: { emitEvent?: boolean },
  ): boolean {
    // From A and an empty last item, adding A updates the first, adding B fills the empty one, and
    // adding C then appends a third. Without a value, an empty item is appended, unless the last
    // one is empty already: then nothing changes and the result is false.
    const hasValue = isNotNil(value) && !isEmpty(value);
    const last = array.controls.at(-1);
    const item =
      (hasValue && array.controls.find((control) => equals(value, control.value))) ||
      (last && isEmpty(last.value) ? last : undefined);
    if (item && !hasValue) return false;
    if (item) item.patchValue(value, options);
    else array.push(createControl(value), options);
    // An empty item is no input of the user yet, so it leaves the array pristine; so does a silent
    // update.
    if (hasValue && options?.emitEvent !== false) array.markAsDirty();
    return true;
  }

  static removeValueInArray<T>(
    array: FormArray,
    _isEmpty: (value: T | null | undefined) => boolean,
    index: number,
  ): boolean {
    array.removeAt(index);
    array.markAsDirty();
    return true;
  }

  /**
   * Adds empty items or removes them from the end, so the remaining ones keep their controls and
   * values. The result tells whether the length changed.
   */
  static resizeArray<T>(
    array: FormArray,
    createControl: ControlFactory<T>,
    length: number,
  ): boolean {
    if (array.length === length) return false;
    while (array.length < length) array.push(createControl());
    while (array.length > length) array.removeAt(array.length - 1);
    return true;
  }

  /**
   * Empties the item but keeps its place in the array. An item that is empty already gives false
   * and doesn't make the array dirty.
   */
  static clearValueInArray<T>(
    array: FormArray,
    isEmpty: (value: T | null | undefined) => boolean,
    index: number,
  ): boolean {
    const item = array.at(index);
    if (isEmpty(item.value)) return false;
    clearControl(item);
    array.markAsDirty();
    return true;
  }

  /** True for a value that was typed, not computed. */
  static isControlHasInput(controls: Controls, name: string): boolean {
    // The flag is optional: without such a control, a value counts as typed.
    const isCalculated = controls[name + AppFormUtils.calculatedSuffix]?.value;
    return !!controls[name].value && !toBoolean(isCalculated, false);
  }

  /**
   * Overwrites even a typed value, so a caller who wants to keep it asks isControlHasInput first.
   * The value is rounded to two decimals, and undefined becomes null.
   */
  static setCalculatedValue(controls: Controls, name: string, value: unknown): void {
    controls[name].setValue(roundTwoDecimals(value ?? null));
    controls[name + AppFormUtils.calculatedSuffix]?.setValue(true);
  }

  /** Empties the control, unless its value was typed. */
  static resetCalculatedValue(controls: Controls, name: string): void {
    if (!AppFormUtils.isControlHasInput(controls, name)) {
      AppFormUtils.setCalculatedValue(controls, name, null);
    }
  }
}

function arrayValue(name: string, value: unknown, array: FormArray): unknown[] | undefined {
  if (value === undefined) {
    console.warn(`WARN: Missing property '${name}' in the source: an array was expected`);
    return [];
  }
  // Null is no array and ends here, unlike undefined above. An empty form array has no first item
  // to tell the shape of the others.
  if (!Array.isArray(value) || array.length === 0) return undefined;

  // The first item stands for all: its controls decide which properties of each source item are
  // taken.
  const model = array.at(0);
  if (model instanceof FormGroup) {
    if (value.length !== array.length) {
      console.warn(
        `WARN: Please resize the form array '${name}' to the length of the input array (${value.length})`,
      );
    }
    return value.map((item) => AppFormUtils.getFormValueFromEntity(item, model));
  }
  // Fills up with null so that surplus controls are emptied by a patch: ['a'] for two controls
  // gives ['a', null]. A longer list is passed on uncut.
  const missing = Math.max(array.length - value.length, 0);
  return [...value, ...new Array<null>(missing).fill(null)];
}

function clearControl(control: AbstractControl): void {
  // Inner arrays lose their items, while groups keep their controls and are emptied field by
  // field.
  if (control instanceof FormArray) control.clear();
  else if (control instanceof FormGroup) Object.values(control.controls).forEach(clearControl);
  else if (!isNil(control.value)) control.setValue(null);
}
