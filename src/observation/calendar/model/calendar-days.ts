import { Dayjs } from 'dayjs';
import { VesselActivity } from './vessel-activity';

/** The midnights of the device, from the day of `start`. Days are counted, not hours: some have 23 or 25. */
export function calendarDays(start: Dayjs, count: number): Dayjs[] {
  const first = start.startOf('day');
  return Array.from({ length: count }, (_, index) => first.add(index, 'day'));
}

/**
 * When an activity of a day is said to have been: this instant lies on the same day from Tahiti to Wallis. The midnight of
 * one device is another day elsewhere, and so is its noon.
 */
export function instantOf(day: Dayjs): Dayjs {
  return day.utc(true).startOf('day').hour(11).local();
}

/** Earlier activities have the midnight of their day; others may have written another hour. */
export function isOnDay({ date }: VesselActivity, day: Dayjs): boolean {
  return !!date?.isSame(day, 'day');
}
