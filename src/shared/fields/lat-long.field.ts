import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, effect, forwardRef, input, output, untracked } from '@angular/core';
import {
  AbstractControl,
  FormControl,
  FormGroup,
  ReactiveFormsModule,
  ValidationErrors,
} from '@angular/forms';
import { MatFormFieldModule } from '@angular/material/form-field';
import { MatInputModule } from '@angular/material/input';
import { TranslatePipe } from '@ngx-translate/core';
import { LatLongFormat } from '@core/config/environment';
import {
  decimalMark,
  DEFAULT_LAT_LONG_MAX_DECIMALS,
  formatLatitude,
  formatLongitude,
  LatLongFormatOptions,
  moveInputCaretToSeparator,
  parseLatitudeOrLongitude,
} from '@core/functions';
import { SharedValidators } from '@core/validators/shared-validators';
import { maskedField, MaskedFieldBase } from './masked-field.base';
import { DIGIT as d, emptyText, Mask, MaskedInput, SIGN } from './masked-input';
import { PanelDefaults } from './panel-defaults';
import { SELECT_IMPORTS } from './select.imports';
import { Reading } from './text-field.base';

export const LAT_LONG_MASKS: Record<'latitude' | 'longitude', Record<LatLongFormat, Mask>> = {
  latitude: {
    DDMMSS: [' ', d, d, '°', ' ', d, d, "'", ' ', d, d, '.', d, d, '"'],
    DDMM: [' ', d, d, '°', ' ', d, d, '.', d, d, d, "'"],
    DD: [SIGN, ' ', d, d, '.', d, d, d, d, d, d, d, '°'],
  },
  longitude: {
    DDMMSS: [d, d, d, '°', ' ', d, d, "'", ' ', d, d, '.', d, d, '"'],
    DDMM: [d, d, d, '°', ' ', d, d, '.', d, d, d, "'"],
    DD: [SIGN, d, d, d, '.', d, d, d, d, d, d, d, '°'],
  },
};
const VALUE_DECIMALS = 7;
/** As many as the masks have places. */
const TYPED_DECIMALS: Record<LatLongFormat, number> = { DD: VALUE_DECIMALS, DDMM: 3, DDMMSS: 2 };
const TEXT_DECIMALS: Record<LatLongFormat, number> = { DD: VALUE_DECIMALS, DDMM: 3, DDMMSS: 0 };

/** A latitude or longitude in decimal degrees, typed in the pattern that the user has chosen. */
@Component({
  selector: 'mat-latlong-field',
  imports: [
    MaskedInput,
    MatFormFieldModule,
    MatInputModule,
    SELECT_IMPORTS,
    PanelDefaults,
    NgTemplateOutlet,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  providers: maskedField(forwardRef(() => MatLatLongField)),
  templateUrl: './lat-long.field.html',
  styleUrls: ['./fields.scss', './lat-long.field.scss'],
})
export class MatLatLongField extends MaskedFieldBase<number> {
  readonly type = input<'latitude' | 'longitude'>('latitude');
  readonly latLongPattern = input<LatLongFormat | null>();
  /** The sign that an empty field starts with. */
  readonly defaultSign = input<'+' | '-' | null>();
  /** Settled by the pattern; 0 shows whole numbers only. */
  readonly maxDecimals = input<number | null>();
  /** Accepted for the sake of forms that give it to all their fields: this one is the same everywhere. */
  readonly mobile = input<boolean | null>();
  readonly onFocus = output<FocusEvent>();
  readonly onBlur = output<FocusEvent>();

  protected readonly editor = new FormGroup({
    text: new FormControl(''),
    sign: new FormControl<1 | -1 | null>(null),
  });
  protected readonly moveCaret = moveInputCaretToSeparator;
  protected readonly isLatitude = computed(() => this.type() !== 'longitude');
  protected readonly pattern = computed(() => {
    const pattern = this.latLongPattern() ?? 'DDMM';
    return pattern in TEXT_DECIMALS ? pattern : 'DDMM';
  });
  protected readonly mask = computed(() =>
    LAT_LONG_MASKS[this.isLatitude() ? 'latitude' : 'longitude'][this.pattern()].map((place) =>
      place === '.' ? decimalMark() : place,
    ),
  );
  protected readonly hasSignControl = computed(() => this.pattern() !== 'DD');
  protected readonly inputPlaceholder = computed(
    () => `COMMON.LAT_LONG.${this.isLatitude() ? '' : 'D'}${this.pattern()}_PLACEHOLDER`,
  );
  protected readonly signKeys = computed(() =>
    this.isLatitude()
      ? { label: 'LAT_SIGN_PLACEHOLDER', plus: 'LAT_SIGN_N', minus: 'LAT_SIGN_S' }
      : { label: 'LONG_SIGN_PLACEHOLDER', plus: 'LONG_SIGN_E', minus: 'LONG_SIGN_W' },
  );

  constructor() {
    super();
    effect(() => {
      this.mask();
      untracked(() => this.refresh());
    });
  }

  protected get signTabindex(): number {
    return this.tabindex ? this.tabindex + (this.isLatitude() ? 1 : 2) : 0;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const type = this.type();
    const pattern = this.latLongPattern();
    if (!(type in LAT_LONG_MASKS) || (pattern && !(pattern in TEXT_DECIMALS))) {
      console.error(
        "Invalid attribute value. Expected: type: 'latitude|longitude' and latlongPattern: 'DD|DDMM|DDMMSS'",
      );
    }
  }

  override writeValue(value?: number | string | null): void {
    const number = typeof value === 'string' ? parseFloat(value.replace(',', '.')) : value;
    super.writeValue(Number.isNaN(number) ? null : number);
  }

  protected format(value?: number | null, options?: LatLongFormatOptions): string {
    const given = this.maxDecimals() ?? undefined;
    const negative = given !== undefined && given < 0;
    return (this.isLatitude() ? formatLatitude : formatLongitude)(value, {
      pattern: this.pattern(),
      maxDecimals: negative
        ? DEFAULT_LAT_LONG_MAX_DECIMALS
        : given === 0
          ? 0
          : TEXT_DECIMALS[this.pattern()],
      hideSign: this.hasSignControl(),
      ...options,
    });
  }

  protected show(value: number | null): void {
    const defaultSign = this.defaultSign() ? this.defaultSignFactor : null;
    this.editor.setValue(
      {
        text: this.format(value, {
          placeholderChar: '0',
          ...(this.maxDecimals() !== 0 && { maxDecimals: TYPED_DECIMALS[this.pattern()] }),
        }),
        sign: value === null ? defaultSign : value < 0 ? -1 : 1,
      },
      { emitEvent: false },
    );
  }

  protected read(): Reading<number> {
    const { text, sign } = this.editor.getRawValue();
    if (!text || !/\d/.test(text)) return { value: null };
    const empty = this.placeholderChar();
    const degrees = parseLatitudeOrLongitude(text, this.pattern(), VALUE_DECIMALS, empty);
    // Either within a number, or in place of the degrees or minutes that belong before another one.
    const emptyPart = this.hasSignControl() ? `|[^\\d${empty}][${empty}]+[^\\d${empty}].*` : '';
    const hasGap = new RegExp(`(\\d[${empty}]+${emptyPart})\\d`).test(text);
    if (hasGap || isNaN(degrees)) return { errors: { [this.type()]: true } };
    const value = this.hasSignControl() ? degrees * (sign ?? 1) : degrees;
    return { value: value || 0 }; // Never -0.
  }

  protected override check(control: AbstractControl): ValidationErrors | null {
    return this.isLatitude()
      ? SharedValidators.latitude(control)
      : SharedValidators.longitude(control);
  }

  protected onTextFocus(event: FocusEvent): void {
    const { text } = this.editor.controls;
    if (!text.value && this.defaultSign()) this.startWithSign();
    this.onFocus.emit(event);
  }

  protected onTextBlur(event: FocusEvent): void {
    const { text, sign } = this.editor.controls;
    if (!/\d/.test(text.value ?? '')) text.setValue('');
    // Without a direction it is north or east: whoever means another one has to see that.
    else if (!sign.value) sign.setValue(1);
    this.onBlur.emit(event);
  }

  private get defaultSignFactor(): 1 | -1 {
    return this.defaultSign() === '-' ? -1 : 1;
  }

  private startWithSign(): void {
    const { text, sign } = this.editor.controls;
    if (this.hasSignControl()) {
      sign.setValue(this.defaultSignFactor);
      this.edited();
    } else {
      text.setValue(this.defaultSign() + emptyText(this.mask(), this.placeholderChar()).slice(1));
    }
  }
}
