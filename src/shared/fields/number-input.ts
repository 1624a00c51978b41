import { Directive, forwardRef, inject, input } from '@angular/core';
import { filterNumberInput } from '@core/functions';
import { NumberFormatPipe } from '@core/pipes/number.pipes';
import { fieldAccessor, fieldValidator } from './field.base';
import { Reading, TextFieldBase } from './text-field.base';

/**
 * Text input whose control holds a number. Takes "." and "," alike, which browsers' own number inputs don't; a text that
 * is no number stays, as an error of the control.
 */
@Directive({
  selector: 'input[appNumber]',
  providers: [
    fieldAccessor(forwardRef(() => NumberInput)),
    fieldValidator(forwardRef(() => NumberInput)),
  ],
  host: {
    autocomplete: 'off',
    '[attr.inputmode]': 'appNumber() === "integer" ? "numeric" : "decimal"',
    '(input)': 'edited()',
    '(keydown)': 'onKeydown($event)',
  },
})
export class NumberInput extends TextFieldBase<number> {
  readonly appNumber = input.required<'integer' | 'decimal'>();
  /** What the arrow keys add or take away. */
  readonly step = input(1);
  readonly lowest = input<number>();
  readonly highest = input<number>();

  private readonly numbers = inject(NumberFormatPipe);
  private readonly inputElement = this.element as HTMLInputElement;

  override setDisabledState(disabled: boolean): void {
    this.inputElement.disabled = disabled;
    super.setDisabledState(disabled);
  }

  protected show(value: number | null): void {
    this.inputElement.value = value === null ? '' : this.numbers.toInput(value);
  }

  protected read(): Reading<number> {
    const text = this.inputElement.value.trim().replace(',', '.');
    if (!text) return { value: null };
    const isInteger = this.appNumber() === 'integer';
    const pattern = isInteger ? /^-?\d+$/ : /^-?(\d+\.?\d*|\.\d+)$/;
    if (pattern.test(text)) return { value: Number(text) };
    return { errors: { [isInteger ? 'integer' : 'pattern']: true } };
  }

  protected onKeydown(event: KeyboardEvent): void {
    // Also where whole numbers are asked for: without its comma, 12,5 would be taken for 125.
    filterNumberInput(event, true);
    const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    const { readOnly, disabled } = this.inputElement;
    if (!direction || readOnly || disabled) return;
    event.preventDefault();
    this.stepBy(direction * this.step());
  }

  private stepBy(step: number): void {
    const before = Number(this.value ?? 0);
    const decimals = Math.max(...[before, step].map(countDecimals));
    const value = Number((before + step).toFixed(decimals));
    this.show(Math.min(Math.max(value, this.lowest() ?? -Infinity), this.highest() ?? Infinity));
    this.edited();
  }
}

function countDecimals(value: number): number {
  return String(value).split('.')[1]?.length ?? 0;
}
