import { Component, forwardRef } from '@angular/core';
import { FormControl, ReactiveFormsModule, Validators } from '@angular/forms';
import { MatCalendarView, MatDatepickerModule } from '@angular/material/datepicker';
import { MatFormFieldModule } from '@angular/material/form-field';
import { MatInputModule } from '@angular/material/input';
import { TranslatePipe } from '@ngx-translate/core';
import { Dayjs } from 'dayjs';
import { Subscription } from 'rxjs';
import { formatDate } from '@core/functions';
import { DateFieldBase, DAY_MASK } from './date-field.base';
import { DAYJS_DATE_PROVIDERS } from './dayjs-date-adapter';
import { FieldButton } from './field-button.component';
import { maskedField } from './masked-field.base';
import { Mask, MaskedInput } from './masked-input';
import { Reading } from './text-field.base';

export const DATE_FIELD_IMPORTS = [
  FieldButton,
  MaskedInput,
  MatDatepickerModule,
  MatFormFieldModule,
  MatInputModule,
  ReactiveFormsModule,
  TranslatePipe,
];

/**
 * A calendar day, held as midnight in UTC whatever the device's time zone.
 *
 * The field takes the place of the checks that its control had before: a form adds its own once the field has started.
 */
@Component({
  selector: 'mat-date-field',
  imports: DATE_FIELD_IMPORTS,
  providers: [...maskedField(forwardRef(() => MatDateField)), DAYJS_DATE_PROVIDERS],
  templateUrl: './date.field.html',
  styleUrl: './fields.scss',
})
export class MatDateField extends DateFieldBase {
  protected readonly editor = this.dayControl;
  protected readonly dayMask: Mask = DAY_MASK;
  protected readonly calendarView: MatCalendarView = 'month';

  protected get inputPlaceholder(): string {
    return 'COMMON.DATE_PLACEHOLDER';
  }

  protected format(value: string | null): string {
    return formatDate(value, this.dayPattern());
  }

  protected show(value: string | null): void {
    this.editor.setValue(this.format(value), { emitEvent: false });
  }

  protected read(): Reading<string> {
    if (!this.editor.value) return { value: null };
    const day = this.parseDay();
    return day ? { value: day.toISOString() } : { errors: { validDate: true } };
  }

  protected onYearSelected(year: Dayjs): void {
    if (this.calendarView !== 'multi-year') return;
    this.datePicker()?.close();
    this.onDatePickerChange(year);
  }

  protected override follow(control: FormControl): Subscription {
    const events = super.follow(control);
    const keepsRequired =
      this.required() === undefined && control.hasValidator(Validators.required);
    control.setValidators([
      ...(keepsRequired ? [Validators.required] : []),
      this.ngControl!.validator!,
    ]);
    control.updateValueAndValidity({ emitEvent: false });
    return events;
  }
}
