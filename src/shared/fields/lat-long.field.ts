import { ChangeDetectionStrategy, Component, forwardRef, input, output } from '@angular/core';
import { FormControl } from '@angular/forms';
import { LatLongFormat } from '@core/config/environment';

import { maskedField, MaskedFieldBase, Reading } from './masked-field.base';

@Component({
  selector: 'mat-latlong-field',
  changeDetection: ChangeDetectionStrategy.OnPush,
  providers: maskedField(forwardRef(() => MatLatLongField)),
  template: '',
})
export class MatLatLongField extends MaskedFieldBase<number> {
  readonly type = input<'latitude' | 'longitude'>('latitude');
  readonly latLongPattern = input<LatLongFormat | null>();
  /** The sign that an empty field starts with. */
  readonly defaultSign = input<'+' | '-' | null>();
  readonly maxDecimals = input<number | null>();
  readonly mobile = input<boolean | null>();
  readonly onFocus = output<FocusEvent>();
  readonly onBlur = output<FocusEvent>();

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
