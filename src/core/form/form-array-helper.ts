import { AbstractControl, FormArray, FormBuilder, FormGroup, ValidatorFn } from '@angular/forms';
import { isNotNil, toBoolean } from '@core/functions';
import { SharedFormArrayValidators } from '@core/validators/shared-form-array-validators';
import { AppFormUtils, ControlFactory } from './app-form-utils';
import { FormUpdateOptions } from './child-form';

export interface FormArrayHelperOptions {
  /** Else the array keeps at least one item. */
  allowEmptyArray?: boolean;
  validators?: ValidatorFn[];
}

/** Adds, removes and clears the items of one form array. */
export class FormArrayHelper<T = unknown> {
  static getOrCreateArray(builder: FormBuilder, form: FormGroup, name: string): FormArray {
    if (!form.get(name)) form.addControl(name, builder.array([]));
    return form.get(name) as FormArray;
  }

  private _allowEmptyArray?: boolean;
  private readonly validators: ValidatorFn[];

  constructor(
    readonly formArray: FormArray,
    private readonly createControl: ControlFactory<T>,
    private readonly equals: (a: T, b: T) => boolean,
    private readonly isEmpty: (value: T | null | undefined) => boolean,
    options?: FormArrayHelperOptions,
  ) {
    this.validators = options?.validators ?? [];
    this.setAllowEmptyArray(toBoolean(options?.allowEmptyArray, false));
  }

  get allowEmptyArray(): boolean {
    return !!this._allowEmptyArray;
  }
  set allowEmptyArray(value: boolean) {
    this.setAllowEmptyArray(value);
  }

  /** Takes effect when the array is next checked. */
  setAllowEmptyArray(value: boolean): void {
    if (this._allowEmptyArray === value) return;
    this._allowEmptyArray = value;
    this.formArray.setValidators(
      value
        ? this.validators
        : [...this.validators, SharedFormArrayValidators.requiredArrayMinLength(1)],
    );
  }

  add(value?: T | null, options?: { emitEvent?: boolean }): boolean {
    const { formArray, createControl, equals, isEmpty } = this;
    return AppFormUtils.addValueInArray(formArray, createControl, equals, isEmpty, value, options);
  }

  /** Clears the last item left when the array may not be empty. */
  removeAt(index: number): boolean {
    return this.mustKeepItem()
      ? this.clearAt(index)
      : AppFormUtils.removeValueInArray(this.formArray, this.isEmpty, index);
  }

  clearAt(index: number): boolean {
    return AppFormUtils.clearValueInArray(this.formArray, this.isEmpty, index);
  }

  /** May empty the array; its validator then reports it. */
  resize(length: number): boolean {
    const { disabled } = this.formArray;
    const isChanged = AppFormUtils.resizeArray(this.formArray, this.createControl, length);
    // New items are enabled, and would make a form that is closed look open.
    if (disabled) this.formArray.disable({ emitEvent: false });
    return isChanged;
  }

  /**
   * Gives what is asked for at least one item, or all that are stored. What is not asked for has none, also of those that
   * were typed: in this way, a record keeps its own.
   */
  toggle(isShown: boolean, stored?: readonly T[] | null): void {
    this.allowEmptyArray = !isShown;
    this.resize(isShown ? Math.max(this.size(), stored?.length ?? 0, 1) : 0);
    if (isShown && stored?.length) this.formArray.patchValue([...stored], { emitEvent: false });
    if (!isShown) this.formArray.markAsPristine({ onlySelf: true });
    this.formArray.updateValueAndValidity();
  }

  removeAllEmpty(): void {
    const findEmpty = () => this.formArray.controls.findIndex(({ value }) => this.isEmpty(value));
    for (let index = findEmpty(); index >= 0 && !this.mustKeepItem(); index = findEmpty()) {
      this.removeAt(index);
    }
  }

  isLast(index: number): boolean {
    return index === this.formArray.length - 1;
  }

  size(): number {
    return this.formArray.length;
  }

  at(index: number): AbstractControl {
    return this.formArray.at(index);
  }

  disable(options?: FormUpdateOptions): void {
    this.forEach((control) => control.disable(options));
  }

  enable(options?: FormUpdateOptions): void {
    this.forEach((control) => control.enable(options));
  }

  forEach(callback: (control: AbstractControl, index: number) => void): void {
    const size = this.size();
    for (let index = 0; index < size; index++) {
      const control = this.at(index);
      if (isNotNil(control)) callback(control, index);
    }
  }

  private mustKeepItem(): boolean {
    return !this.allowEmptyArray && this.formArray.length === 1;
  }
}
