import { ChangeDetectionStrategy, Component, forwardRef, output } from '@angular/core';
import { fieldAccessor } from './field.base';
import { ReferenceFieldBase } from './reference-field.base';

/** Picks several references, each shown as a chip. */
@Component({
  selector: 'mat-chips-field',
  changeDetection: ChangeDetectionStrategy.OnPush,
  providers: [fieldAccessor(forwardRef(() => MatChipsField))],
  template: '',
})
export class MatChipsField extends ReferenceFieldBase<unknown[]> {
  readonly clicked = output<Event>();
  readonly focused = output<FocusEvent>();
  readonly blurred = output<FocusEvent>();

  /** Gives the focus to the input, which searches. */
  reloadItems(): void {
    throw new Error('Not built yet');
  }

  protected show(): void {
    throw new Error('Not built yet');
  }
}
