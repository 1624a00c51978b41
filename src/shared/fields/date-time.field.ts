import {
  ChangeDetectionStrategy,
  Component,
  forwardRef,
  input,
  booleanAttribute,
} from '@angular/core';
import { FormControl } from '@angular/forms';

import { Dayjs } from 'dayjs';
import { maskedField, MaskedFieldBase, Reading } from './masked-field.base';

@Component({
  selector: 'mat-date-time-field',
  changeDetection: ChangeDetectionStrategy.OnPush,
  providers: maskedField(forwardRef(() => MatDateTimeField)),
  template: '',
})
export class MatDateTimeField extends MaskedFieldBase<string> {
  readonly mobile = input<boolean | null>();
  readonly compact = input(false, { transform: booleanAttribute });
  readonly clearable = input(false, { transform: booleanAttribute });
  readonly autofocus = input(false, { transform: booleanAttribute });
  /** Where the calendar opens. */
  readonly startDate = input<Dayjs | string | null>();

  protected readonly editor = new FormControl('');

  focus(): void {
    throw new Error('Not built yet');
  }

  protected show(): void {
    throw new Error('Not built yet');
  }

  protected read(): Reading<string> {
    throw new Error('Not built yet');
  }
}
