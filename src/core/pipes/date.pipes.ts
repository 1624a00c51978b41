/*
 * Turns dates and durations into text in the user's language. Patterns and the day unit come from
 * the translations, while parsing and formatting are left to shared functions. Relative times also
 * depend on a clock shared by the whole application, which makes them age on screen. Both duration
 * pipes reduce their input to whole minutes and share one function for the text.
 */
import { inject, Injectable, Pipe, PipeTransform } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { DurationUnitType } from 'dayjs/plugin/duration';
import { interval } from 'rxjs';
import { DateValue, formatDate, fromDateISOString, toDuration } from '@core/functions';

type OptionalDate = DateValue | null | undefined;

export interface DateFormatOptions {
  pattern?: string;
  time?: boolean;
  seconds?: boolean;
}

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'dateFormat' })
export class DateFormatPipe implements PipeTransform {
  private readonly translate = inject(TranslateService);

  transform(value: OptionalDate, options?: DateFormatOptions): string {
    // A pattern from the caller wins over `time` and `seconds`.
    return this.format(value, options?.pattern || this.translate.instant(patternKey(options)));
  }

  /** The day of a moment: 20:00 in Martinique is midnight in UTC, and would be taken for the next day without time. */
  dayOf(moment: OptionalDate): string {
    return this.transform(fromDateISOString(moment)?.local().startOf('day'));
  }

  format(value: OptionalDate, pattern: string): string {
    return formatDate(value, pattern);
  }
}

function patternKey(options?: DateFormatOptions): string {
  // `seconds` counts only together with `time`; alone it still gives the plain date pattern.
  if (!options?.time) return 'COMMON.DATE_PATTERN';
  return options.seconds ? 'COMMON.DATE_TIME_SECONDS_PATTERN' : 'COMMON.DATE_TIME_PATTERN';
}

@Injectable({ providedIn: 'root' })
class Clock {
  /**
   * One timer serves all the pipes, as the service exists once.
   */
  readonly minute = toSignal(interval(60_000));
}

/** "2 hours ago": ages while it is shown, and follows the language. */
@Injectable({ providedIn: 'root' })
@Pipe({ name: 'dateFromNow', pure: false })
export class DateFromNowPipe implements PipeTransform {
  private readonly translate = inject(TranslateService);
  private readonly clock = inject(Clock);

  transform(value: OptionalDate, options?: { withoutSuffix?: boolean }): string {
    // Read only to be tracked: a template using the pipe is checked again when the minute changes.
    // The next line does the same for the language. The pipe has to be impure, because its input
    // stays the same meanwhile.
    this.clock.minute();
    this.translate.currentLang();
    const date = fromDateISOString(value);
    // A dayjs object keeps the locale it was made with, so the current one is set before
    // formatting.
    return date?.isValid() ? date.locale(dayjs.locale()).fromNow(options?.withoutSuffix) : '';
  }
}

/** Shows 26.5 hours as "1j 02:30". */
@Injectable({ providedIn: 'root' })
@Pipe({ name: 'duration' })
export class DurationPipe implements PipeTransform {
  private readonly translate = inject(TranslateService);

  transform(value: number | null | undefined, options?: { unit?: DurationUnitType }): string {
    const duration = toDuration(value, options?.unit ?? 'hours');
    // Decimal hours are stored with two decimals: 0.33 stands for 20 minutes.
    return duration ? durationText(Math.round(duration.asMinutes()), this.translate) : '';
  }
}

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'dateDiffDuration' })
export class DateDiffDurationPipe implements PipeTransform {
  private readonly translate = inject(TranslateService);

  transform({
    startValue,
    endValue,
  }: {
    startValue: OptionalDate;
    endValue: OptionalDate;
  }): string {
    const start = fromDateISOString(startValue);
    const end = fromDateISOString(endValue);
    // Two equal moments pass and give "00:00"; a missing, invalid or reversed pair gives an empty
    // text.
    if (!start?.isValid() || !end?.isValid() || end.isBefore(start)) return '';
    // Cut down to whole minutes: 90 seconds count as 1.
    return durationText(end.diff(start, 'minute'), this.translate);
  }
}

/**
 * For 1590 minutes, 1 day leaves 150, shown as "02:30" after the day count and its unit. The sign
 * is taken off first because rounding down would spoil negative values: -90 gives "-01:30",
 * whereas -90 / 60 rounded down is -2.
 */
function durationText(minutes: number, translate: TranslateService): string {
  const total = Math.floor(Math.abs(minutes));
  const days = Math.floor(total / 1440);
  const time = [Math.floor((total % 1440) / 60), total % 60]
    .map((part) => String(part).padStart(2, '0'))
    .join(':');
  const sign = minutes < 0 ? '-' : '';
  return sign + (days > 0 ? `${days}${translate.instant('COMMON.DAY_UNIT')} ` : '') + time;
}
