import { Dayjs } from 'dayjs';
import { VesselActivity } from './vessel-activity';

/** The midnights of the device, from the day of `start`. Days are counted, not hours: some have 23 or 25. */
export function calendarDays(start: Dayjs, count: number): Dayjs[] {
  const first = start.startOf('day');
  return Array.from({ length: count }, (_, index) => first.add(index, 'day'));
}

/** Activities are saved with the midnight of their day; others may have written another hour. */
export function isOnDay({ date }: VesselActivity, day: Dayjs): boolean {
  return !!date?.isSame(day, 'day');
}
