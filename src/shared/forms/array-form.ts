import { Directive, inject, Input } from '@angular/core';
import { AbstractControl, ControlContainer, FormArray, FormGroup } from '@angular/forms';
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

  protected override get control(): FormArray | undefined {
    return this.formArray;
  }

  override get pending(): boolean {
    return this.formArray?.pending ?? true;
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
