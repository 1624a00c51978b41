import dayjs, { Dayjs } from 'dayjs';
import customParseFormat from 'dayjs/plugin/customParseFormat';
import duration, { Duration, DurationUnitType } from 'dayjs/plugin/duration';
import localeData from 'dayjs/plugin/localeData';
import localizedFormat from 'dayjs/plugin/localizedFormat';
import relativeTime from 'dayjs/plugin/relativeTime';
import utc from 'dayjs/plugin/utc';
import 'dayjs/locale/en-gb';
import 'dayjs/locale/fr';
import { isString } from './values';

dayjs.extend(customParseFormat);
dayjs.extend(duration);
dayjs.extend(localeData);
dayjs.extend(localizedFormat);
dayjs.extend(relativeTime);
dayjs.extend(utc);

/** Writes the form in which dates are exchanged; a date in UTC ends with "+00:00", to be replaced with "Z". */
export const DATE_ISO_PATTERN = 'YYYY-MM-DDTHH:mm:ss.SSSZ';
/** Marks the positions still to be typed in a masked input. */
export const DEFAULT_PLACEHOLDER_CHAR = '_';
/** What the on-screen keyboard needs to hide before a picker opens. */
export const KEYBOARD_HIDE_DELAY_MS = 200;

export type DateValue = Dayjs | Date | string;

const ISO_TEXT = /^\d{4}-\d\d-\d\d(T\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:?\d\d)?)?$/;
const TIME_TOKENS = /[HhmsSAakxXZz]|LT|L{3}|l{3}/;

export function toDateISOString(value: DateValue | null | undefined): string | undefined {
  if (!value) return undefined;
  if (isString(value) && value.endsWith('Z') && !value.includes('+')) return value;
  const date = fromDateISOString(value);
  return date?.isValid() ? date.toISOString() : undefined;
}

export function isDate(value: unknown): value is Dayjs | Date {
  return value instanceof Date || dayjs.isDayjs(value);
}

/** Never throws: what can't be read is logged and gives nothing. */
export function fromDateISOString(value: DateValue | null | undefined): Dayjs | undefined {
  if (!value) return undefined;
  if (dayjs.isDayjs(value)) return value;
  const date = isString(value) ? readIsoText(value) : dayjs(value);
  if (date?.isValid()) return date;
  if (isString(value) && /^(\d{10}|\d{13})$/.test(value)) {
    console.warn(`Wrong date format - Trying to convert from local time: ${value}`);
    return dayjs(Number(value) * (value.length === 10 ? 1000 : 1));
  }
  console.warn(`Unable to parse date: ${value}`);
  return undefined;
}

/** A date without time is a day in UTC; a date with time but without offset is in the device's time. */
function readIsoText(text: string): Dayjs | undefined {
  if (!ISO_TEXT.test(text)) return undefined;
  return dayjs(new Date(text.replace(/([+-]\d\d)(\d\d)$/, '$1:$2')));
}

/** The first moment on this device of a calendar day, which is held as midnight in UTC. */
export function startOfLocalDay(day: DateValue | null | undefined): Dayjs | undefined {
  const date = fromDateISOString(day)?.utc();
  return date && dayjs(new Date(date.year(), date.month(), date.date()));
}

/** Hides what calculations leave over: 1.99999 hours are 2 hours. */
export function toDuration(
  value: number | null | undefined,
  unit: DurationUnitType,
): Duration | undefined {
  if (!value) return undefined;
  let milliseconds = Math.round(dayjs.duration(value, unit).asMilliseconds());
  if (milliseconds % 1000 >= 990) milliseconds = Math.ceil(milliseconds / 1000) * 1000;
  if (milliseconds % 60_000 >= 59_000) milliseconds = Math.ceil(milliseconds / 60_000) * 60_000;
  return dayjs.duration(milliseconds);
}

/**
 * How dates are shown everywhere. A pattern without time shows a stored day as that day, wherever the device is; all else
 * is shown in the device's time.
 */
export function formatDate(value: DateValue | null | undefined, pattern: string): string {
  const date = fromDateISOString(value);
  if (!date?.isValid()) return '';
  const shown = hasTime(pattern) ? date.local() : toShownDay(date);
  return shown.locale(dayjs.locale()).format(pattern);
}

/** The date in the time zone in which its day is shown. The last day of a period ends at 23:59:59 in UTC. */
export function toShownDay(date: Dayjs): Dayjs {
  const time = date.utc().format('HH:mm:ss.SSS');
  return time === '00:00:00.000' || time.startsWith('23:59:59') ? date.utc() : date.local();
}

function hasTime(pattern: string): boolean {
  return TIME_TOKENS.test(pattern.replace(/\[[^\]]*]/g, ''));
}

export class DateUtils {
  /** The earlier of two dates; the second when one is missing. */
  static min(a: Dayjs | undefined, b: Dayjs | undefined): Dayjs | undefined {
    return a && b && !a.isAfter(b) ? a : b;
  }

  /** The later of two dates; the second when one is missing. */
  static max(a: Dayjs | undefined, b: Dayjs | undefined): Dayjs | undefined {
    return a && b && !a.isBefore(b) ? a : b;
  }

  readonly toDateISOString = toDateISOString;
  readonly fromDateISOString = fromDateISOString;
  readonly toDuration = toDuration;
}
