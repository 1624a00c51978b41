import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  forwardRef,
  input,
  output,
} from '@angular/core';
import { fieldAccessor } from './field.base';
import { ReferenceFieldBase } from './reference-field.base';

/** Picks one reference: typed and found among suggestions, or chosen in a list on a phone. */
@Component({
  selector: 'mat-autocomplete-field',
  changeDetection: ChangeDetectionStrategy.OnPush,
  providers: [fieldAccessor(forwardRef(() => MatAutocompleteField))],
  template: '',
})
export class MatAutocompleteField extends ReferenceFieldBase<unknown> {
  readonly multiple = input(false, { transform: booleanAttribute });
  /** A CSS width; by default as the panel's class says. */
  readonly panelWidth = input<string>();
  readonly matAutocompletePosition = input<'auto' | 'above' | 'below'>('auto');
  readonly focused = output<FocusEvent>({ alias: 'focus' });
  readonly blurred = output<FocusEvent>({ alias: 'blur' });

  /** Searches the value, or everything, though it was searched last. */
  reloadItems(_value?: unknown): void {
    throw new Error('Not built yet');
  }

  protected show(): void {
    throw new Error('Not built yet');
  }
}
