import { booleanAttribute, Component, computed, forwardRef, input } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { MatFormFieldModule } from '@angular/material/form-field';
import { MatInputModule } from '@angular/material/input';
import { TranslatePipe } from '@ngx-translate/core';
import { moveInputCaretToSeparator } from '@core/functions';
import { DurationPipe } from '@core/pipes/date.pipes';
import { ErrorKeys } from './error-texts';
import { maskedField, MaskedFieldBase } from './masked-field.base';
import { DIGIT as d, Mask, MaskedInput } from './masked-input';
import { Reading } from './text-field.base';

const HOUR_MASK: Mask = [d, d, d, ':', /[0-5]/, d];
const DEFAULT_MAX_DECIMALS = 2;

/** A duration in decimal hours, typed as hours and minutes. */
@Component({
  selector: 'mat-duration-field',
  imports: [
    DurationPipe,
    MaskedInput,
    MatFormFieldModule,
    MatInputModule,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  providers: maskedField(forwardRef(() => MatDurationField)),
  styleUrl: './fields.scss',
  template: `
    @if (readonly()) {
      <mat-form-field>
        @if (placeholder()) {
          <mat-label>{{ placeholder() }}</mat-label>
        }
        <input matInput disabled [value]="value | duration: { unit: 'hours' }" />
      </mat-form-field>
    } @else {
      <mat-form-field [floatLabel]="labelMode()">
        @if (label()) {
          <mat-label>{{ label() }}</mat-label>
        }
        @if (prefix()) {
          <span matPrefix class="prefix"><ng-content select="[matPrefix]" /></span>
        }
        <input
          matInput
          autocomplete="off"
          inputmode="numeric"
          [appMask]="hourMask"
          [placeholderChar]="placeholderChar()"
          [formControl]="editor"
          [placeholder]="'COMMON.DURATION_PLACEHOLDER' | translate"
          [required]="isRequired"
          [attr.tabindex]="tabindex"
          [errorStateMatcher]="errorStateMatcher"
          (typed)="edited()"
          (keydown.tab)="moveCaret($any($event), ':')"
          (keydown.shift.tab)="moveCaret($any($event), ':', false)"
          (keyup.escape)="$event.stopPropagation()"
        />
        <mat-error>{{ errorText }}</mat-error>
        <ng-content select="mat-error" ngProjectAs="mat-error" />
      </mat-form-field>
    }
  `,
})
export class MatDurationField extends MaskedFieldBase<number> {
  readonly compact = input(false, { transform: booleanAttribute });
  /** Decimals of the value; 0 keeps whole hours. */
  readonly maxDecimals = input<number | null>(DEFAULT_MAX_DECIMALS);

  protected readonly editor = new FormControl('');
  protected readonly hourMask = HOUR_MASK;
  protected readonly moveCaret = moveInputCaretToSeparator;

  /** One decimal is too coarse for a minute. */
  private readonly decimals = computed(() => {
    const decimals = this.maxDecimals();
    return decimals ? Math.max(decimals, DEFAULT_MAX_DECIMALS) : decimals;
  });

  protected override get ownErrorKeys(): ErrorKeys {
    return this.compact() ? { min: 'ERROR.FIELD_MIN_COMPACT', max: 'ERROR.FIELD_MAX_COMPACT' } : {};
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const decimals = this.maxDecimals() ?? 0;
    if (decimals < 0) {
      console.error("Invalid attribute 'maxDecimals'. Must a positive value.");
    } else if (decimals > 0 && decimals < DEFAULT_MAX_DECIMALS) {
      console.warn(
        "Invalid attribute 'maxDecimals' - Value should be more than 2, otherwise the round trip conversion will lose minutes.",
      );
    }
  }

  protected show(value: number | null): void {
    const minutes = Math.round((value ?? -1) * 60);
    const hours = String(Math.floor(minutes / 60)).padStart(3, '0');
    const fits = minutes >= 0 && hours.length === 3;
    const text = fits ? `${hours}:${String(minutes % 60).padStart(2, '0')}` : '';
    this.editor.setValue(text, { emitEvent: false });
  }

  protected read(): Reading<number> {
    const text = this.editor.value;
    if (!text) return { value: null };
    if (text.includes(this.placeholderChar())) return { errors: { pattern: true } };
    const [hours, minutes] = text.split(':').map(Number);
    const value = hours + minutes / 60;
    const decimals = this.decimals();
    return { value: decimals == null ? value : Number(value.toFixed(decimals)) };
  }
}
