import { Component, forwardRef } from '@angular/core';
import { MatCalendarView } from '@angular/material/datepicker';
import { DATE_FIELD_IMPORTS, MatDateField } from './date.field';
import { DAYJS_DATE_PROVIDERS } from './dayjs-date-adapter';
import { maskedField } from './masked-field.base';
import { DIGIT as d, Mask } from './masked-input';

/** A date of which only the year matters: the first of January, as midnight in UTC. */
@Component({
  selector: 'mat-date-short-field',
  imports: DATE_FIELD_IMPORTS,
  providers: [...maskedField(forwardRef(() => MatDateShortField)), DAYJS_DATE_PROVIDERS],
  templateUrl: './date.field.html',
  styleUrl: './fields.scss',
})
export class MatDateShortField extends MatDateField {
  protected override readonly dayMask: Mask = [d, d, d, d];
  protected override readonly calendarView: MatCalendarView = 'multi-year';

  protected override get patternKey(): string {
    return 'COMMON.DATE_YEAR_PATTERN';
  }

  protected override get inputPlaceholder(): string {
    return 'COMMON.DATE_YEAR_PLACEHOLDER';
  }
}
