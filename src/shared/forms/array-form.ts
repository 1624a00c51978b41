import { Directive, inject, Input } from '@angular/core';
import { AbstractControl, ControlContainer, FormArray, FormGroup } from '@angular/forms';
import { AppFormUtils } from '@core/form/app-form-utils';
import { FormUpdateOptions } from '@core/form/child-form';
import { FormArrayHelper } from '@core/form/form-array-helper';
import { AppForm } from './app-form';

/**
 * Base of the forms that edit one form array: given by the owner, found by its name in the enclosing group, or made.
 * The group may hold other controls, so that state and orders concern the array alone.
 */
@Directive()
export abstract class ArrayForm<T, V = T[]> extends AppForm<V> {
  @Input() formArrayName?: string;
  @Input() formArray?: FormArray;

  protected helper?: FormArrayHelper<T>;
  private readonly container = inject(ControlContainer, { optional: true });

  protected abstract createHelper(array: FormArray): FormArrayHelper<T>;

  override get dirty(): boolean {
    return this.formArray?.dirty ?? false;
  }
  override get valid(): boolean {
    return this.formArray?.valid ?? false;
  }
  override get invalid(): boolean {
    return this.formArray?.invalid ?? true;
  }
  override get pending(): boolean {
    return this.formArray?.pending ?? true;
  }
  override get untouched(): boolean {
    return this.formArray?.untouched ?? true;
  }

  get length(): number {
    return this.formArray?.length ?? 0;
  }

  override ngOnInit(): void {
    const group =
      this.formArray?.parent ?? (this.container?.control as FormGroup | null) ?? new FormGroup({});
    this.formArray ??= this.findArray(group as FormGroup);
    this.setForm(group as FormGroup);
    this.helper = this.createHelper(this.formArray);
    super.ngOnInit();
  }

  override enable(options?: FormUpdateOptions): void {
    this.formArray?.enable(options);
    this.setEnabled(true, options);
  }

  override disable(options?: FormUpdateOptions): void {
    this.formArray?.disable(options);
    this.setEnabled(false, options);
  }

  override markAsPristine(options?: FormUpdateOptions): void {
    this.formArray?.markAsPristine(options);
    this.markForCheck();
  }

  override markAsUntouched(options?: FormUpdateOptions): void {
    this.formArray?.markAsUntouched(options);
    this.markForCheck();
  }

  override markAsTouched(options?: FormUpdateOptions): void {
    if (this.formArray) AppFormUtils.markAsTouched(this.formArray, options);
    this.markForCheck();
  }

  override markAsDirty(options?: FormUpdateOptions): void {
    this.formArray?.markAsDirty(options);
    this.markForCheck();
  }

  /** Fills the array, as many items as there are values. Nobody hears of a change. */
  protected fill(values: unknown[]): void {
    const array = this.formArray!;
    this.helper!.resize(values.length);
    array.patchValue(values, { emitEvent: false });
    // New items are enabled, and an array is as soon as one of them is.
    if (this.disabled) array.disable({ emitEvent: false });
    this.markAsPristine();
  }

  private findArray(group: FormGroup): FormArray {
    const name = (this.formArrayName ??= 'properties');
    const found: AbstractControl | null = group.get(name);
    if (found instanceof FormArray) return found;
    console.warn(`Missing array control '${name}'. Will create it!`);
    const array = new FormArray<AbstractControl>([]);
    group.addControl(name, array);
    return array;
  }
}
