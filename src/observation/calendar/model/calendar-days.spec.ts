/*
 * Writes the instant of a day under one time zone and reads it under another, to check that the
 * day stays the same.
 */
import dayjs from 'dayjs';
import { calendarDays, instantOf, isOnDay } from './calendar-days';
import { VesselActivity } from './vessel-activity';

afterEach(() => vi.unstubAllEnvs());

it.each([
  ['Europe/Paris', 'America/Martinique'],
  ['Indian/Reunion', 'Europe/Paris'],
  ['Pacific/Tahiti', 'Pacific/Wallis'],
  ['Pacific/Wallis', 'Pacific/Tahiti'],
])('shows an activity that was entered in %s on the same day in %s', (here, there) => {
  // Built anew under each zone, as midnight there is another instant.
  const monday = () => calendarDays(dayjs('2026-07-06T08:00'), 1)[0];
  vi.stubEnv('TZ', here);
  const date = instantOf(monday()).toISOString();
  vi.stubEnv('TZ', there);
  expect(isOnDay(VesselActivity.fromObject({ date } as never), monday())).toBe(true);
});
