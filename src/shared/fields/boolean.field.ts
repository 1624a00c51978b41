import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  forwardRef,
  input,
  output,
} from '@angular/core';
import { fieldAccessor, FieldBase } from './field.base';

export type BooleanFieldStyle = 'radio' | 'checkbox' | 'button';

@Component({
  selector: 'mat-boolean-field',
  changeDetection: ChangeDetectionStrategy.OnPush,
  providers: [fieldAccessor(forwardRef(() => MatBooleanField))],
  template: '',
})
export class MatBooleanField extends FieldBase<boolean> {
  readonly compact = input(false, { transform: booleanAttribute });
  readonly style = input<BooleanFieldStyle | null>();
  readonly onPressEnter = output<Event>({ alias: 'keyup.enter' });
  readonly onBlur = output<FocusEvent>();

  focus(): void {
    throw new Error('Not built yet');
  }

  protected show(): void {
    throw new Error('Not built yet');
  }
}
