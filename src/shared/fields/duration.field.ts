import {
  ChangeDetectionStrategy,
  Component,
  forwardRef,
  input,
  booleanAttribute,
} from '@angular/core';
import { FormControl } from '@angular/forms';

import { maskedField, MaskedFieldBase, Reading } from './masked-field.base';

@Component({
  selector: 'mat-duration-field',
  changeDetection: ChangeDetectionStrategy.OnPush,
  providers: maskedField(forwardRef(() => MatDurationField)),
  template: '',
})
export class MatDurationField extends MaskedFieldBase<number> {
  readonly compact = input(false, { transform: booleanAttribute });
  readonly clearable = input(false, { transform: booleanAttribute });
  readonly maxDecimals = input<number | null>(2);

  protected readonly editor = new FormControl('');

  focus(): void {
    throw new Error('Not built yet');
  }

  protected show(): void {
    throw new Error('Not built yet');
  }

  protected read(): Reading<number> {
    throw new Error('Not built yet');
  }
}
