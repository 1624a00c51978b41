import { Injectable } from '@angular/core';
import { MatDatepickerIntl } from '@angular/material/datepicker';
import { translateLabels } from '@shared/kit-labels';

/** The calendars' labels, in the language of the user. */
@Injectable()
export class MatDatepickerI18n extends MatDatepickerIntl {
  constructor() {
    super();
    translateLabels(this, {
      calendarLabel: 'COMMON.CALENDAR.TITLE',
      closeCalendarLabel: 'COMMON.CALENDAR.CLOSE',
      prevMonthLabel: 'COMMON.CALENDAR.PREVIOUS_MONTH',
      nextMonthLabel: 'COMMON.CALENDAR.NEXT_MONTH',
      prevYearLabel: 'COMMON.CALENDAR.PREVIOUS_YEAR',
      nextYearLabel: 'COMMON.CALENDAR.NEXT_YEAR',
      prevMultiYearLabel: 'COMMON.CALENDAR.PREVIOUS_YEARS',
      nextMultiYearLabel: 'COMMON.CALENDAR.NEXT_YEARS',
      switchToMonthViewLabel: 'COMMON.CALENDAR.CHOOSE_DAY',
      switchToMultiYearViewLabel: 'COMMON.CALENDAR.CHOOSE_MONTH',
    });
  }
}
