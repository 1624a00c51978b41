/*
 * Checks how dates are read, sent, rounded and shown. Console warnings are silenced before each
 * test, and the spy that does so also lets a test assert that one was logged. Time zones are
 * imitated by replacing the local conversion of dayjs, so the results don't depend on where the
 * tests run.
 */
import dayjs from 'dayjs';
import {
  DateUtils,
  DATE_ISO_PATTERN,
  formatDate,
  fromDateISOString,
  toDateISOString,
  toDuration,
} from '.';

let warn: ReturnType<typeof vi.spyOn>;
beforeEach(() => {
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
});

// The first text ends with "Z" and is returned without being parsed. The last one fits the ISO
// pattern, yet month 13 gives an invalid date and hence nothing.
it.each([
  ['2021-03-04T08:05:00.000Z', '2021-03-04T08:05:00.000Z'],
  ['2021-03-04T03:05:00.000-05:00', '2021-03-04T08:05:00.000Z'],
  ['2021-03-04T10:05:00+0200', '2021-03-04T08:05:00.000Z'],
  ['2021-03-04', '2021-03-04T00:00:00.000Z'],
  ['', undefined],
  ['04/03/2021', undefined],
  ['2021-13-04T08:05:00.000+00:00', undefined],
])('sends %o as %o', (value, expected) => {
  expect(toDateISOString(value)).toBe(expected);
});

// Ten digits are read as seconds and thirteen as milliseconds, so both give the same instant.
it.each(['1614845100', '1614845100000'])('reads the count %s with a warning', (value) => {
  expect(fromDateISOString(value)?.toISOString()).toBe('2021-03-04T08:05:00.000Z');
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('Wrong date format'));
});

it('reads what its pattern writes', () => {
  const date = dayjs('2021-03-04T08:05:00.123Z');
  expect(date.utc().format(DATE_ISO_PATTERN)).toBe('2021-03-04T08:05:00.123+00:00');
  expect(fromDateISOString(date.format(DATE_ISO_PATTERN))?.isSame(date)).toBe(true);
});

// 1.99999 hours are 7,199,964 ms, 59,964 of them past the last full minute; from 59,000 on, the
// minute is rounded up. The last case leaves 30,000 ms and keeps its half minute.
it.each([
  [1.99999, 'hours', 120],
  [0.5, 'hours', 30],
  [59.995, 'seconds', 1],
  [1.99166667, 'hours', 119.5],
] as const)('rounds %d %s for display', (value, unit, minutes) => {
  expect(toDuration(value, unit)?.asMinutes()).toBe(minutes);
});

it('shows a stored day as that day in every time zone, and times in the time of the device', () => {
  const day = fromDateISOString('2021-03-04')!;
  const endOfDay = fromDateISOString('2021-03-04T23:59:59Z')!;
  const moment = dayjs(new Date(2021, 2, 4, 23, 30));
  // Converted to local time, midnight in UTC would fall on 3 March at -11, and the end of the day
  // on 5 March at +13.
  for (const hours of [-11, 0, 13]) {
    // Stands for the device's time zone.
    vi.spyOn(dayjs.prototype, 'local').mockImplementation(function (this: dayjs.Dayjs) {
      return this.utcOffset(hours * 60);
    });
    expect(formatDate(day, 'DD/MM/YYYY')).toBe('04/03/2021');
    expect(formatDate(endOfDay, 'DD/MM/YYYY')).toBe('04/03/2021');
  }
  // The assertions below need the real local conversion again.
  vi.restoreAllMocks();
  expect(formatDate(moment, 'DD/MM/YYYY')).toBe('04/03/2021');
  expect(formatDate(moment, 'DD/MM/YYYY HH:mm')).toBe('04/03/2021 23:30');
  expect(formatDate(day, 'HH:mm')).toBe(day.local().format('HH:mm'));
});

it('finds the earlier and the later date', () => {
  const [a, b] = [dayjs(1), dayjs(2)];
  expect([DateUtils.min(a, b), DateUtils.min(b, a), DateUtils.max(a, b)]).toEqual([a, a, b]);
  // With one date missing the second argument is returned, so the order of the arguments matters.
  expect([DateUtils.min(a, undefined), DateUtils.min(undefined, a)]).toEqual([undefined, a]);
});
