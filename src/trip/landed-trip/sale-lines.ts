import { AbstractControl, FormArray, FormGroup } from '@angular/forms';
import { Subscription } from 'rxjs';
import { isNilOrBlank } from '@core/functions';
import { changeSaleLine, computeSaleLine, Holder, SaleField } from '@trip/model/sale-line';
import { SaleProduct } from '@trip/model/sale-product';

const FIELDS: SaleField[] = [
  'saleType',
  'ratio',
  'weight',
  'individualCount',
  'subgroupCount',
  'averageWeightPrice',
  'averagePackagingPrice',
  'totalPrice',
];

/**
 * The lines of a sale behind the groups of a form array. What is typed changes the line, and the line says what the other
 * fields show. Its form unsubscribes.
 */
export class SaleLines extends Subscription {
  /** What the lines sell. */
  holder: Holder = {};
  private readonly lines = new Map<AbstractControl, SaleProduct>();
  private readonly followed = new WeakSet<AbstractControl>();

  constructor(private readonly array: FormArray) {
    super();
  }

  get value(): SaleProduct[] {
    return this.array.controls.map((group) => this.lineOf(group));
  }

  /** The array has a group for each. */
  setValue(lines: readonly SaleProduct[]): void {
    lines.forEach((line, index) => {
      const group = this.array.at(index) as FormGroup;
      this.show(group, computeSaleLine(line, this.holder));
    });
    this.follow();
  }

  /** Also groups that were added since. */
  follow(): void {
    const { controls } = this.array;
    for (const group of controls.filter((control) => !this.lines.has(control))) {
      this.lines.set(group, new SaleProduct());
    }
    for (const group of controls.filter((control) => !this.followed.has(control))) {
      this.followed.add(group);
      for (const field of FIELDS) {
        const control = group.get(field);
        this.add(control?.valueChanges.subscribe((value) => this.change(group, field, value)));
      }
    }
  }

  /** The user leaves a line: a computed value that was emptied comes back. */
  restore(group: AbstractControl): void {
    const line = this.lineOf(group);
    for (const field of FIELDS) {
      const control = group.get(field);
      if (control && isNilOrBlank(control.value) && control.valid) {
        control.setValue(line[field] ?? null, { emitEvent: false });
      }
    }
  }

  private change(group: AbstractControl, field: SaleField, value: unknown): void {
    const line = this.lineOf(group);
    // A form that is enabled tells all values again: nobody has typed them.
    if ((line[field] ?? null) === (value ?? null)) return;
    this.show(group as FormGroup, changeSaleLine(line, this.holder, field, value), field);
  }

  /** Leaves the field alone in which the user is typing, and the type of sale, which may still be looked up. */
  private show(group: FormGroup, line: SaleProduct, typed?: SaleField): void {
    this.lines.set(group, line);
    for (const [name, control] of Object.entries(group.controls)) {
      const value = line[name as keyof SaleProduct] ?? null;
      const isUsers = name === typed || (typed && name === 'saleType');
      if (isUsers || control.value === value) continue;
      control.setValue(value, { emitEvent: false, onlySelf: true });
    }
    group.updateValueAndValidity();
  }

  private lineOf(group: AbstractControl): SaleProduct {
    return this.lines.get(group) ?? new SaleProduct();
  }
}
