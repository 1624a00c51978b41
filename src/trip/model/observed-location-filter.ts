import { Dayjs } from 'dayjs';
import { fromDateISOString, isNil } from '@core/functions';
import { defineFilter, RootFilter } from '@data/model/root-filter';
import { LandingFilter } from './landing-filter';
import { ObservedLocation } from './observed-location';

export interface ObservedLocationFilter extends RootFilter {
  locationId?: number | null;
}

export const ObservedLocationFilter = defineFilter<ObservedLocation, ObservedLocationFilter>(
  { locationId: (id) => (record) => record.location?.id === id },
  periodTestsOf,
);

function periodTestsOf(filter: ObservedLocationFilter) {
  const start = fromDateISOString(filter.startDate);
  // A day after the instant that was chosen, as on the server.
  const end = fromDateISOString(filter.endDate)?.add(1, 'day');
  return [
    start &&
      (({ startDateTime, endDateTime }: ObservedLocation) =>
        !fromDateISOString(endDateTime ?? startDateTime)?.isBefore(start)),
    end &&
      (({ startDateTime }: ObservedLocation) => !!fromDateISOString(startDateTime)?.isBefore(end)),
  ].filter((test) => test !== undefined);
}

/** Which landings of the server the device keeps for work without network. */
export interface ObservedLocationOfflineFilter {
  programLabel?: string;
  locationIds?: number[];
  /** Begin of the history; without it, no landing is imported. */
  startDate?: Dayjs | string;
  periodDuration?: number;
  periodDurationUnit?: 'day' | 'week' | 'month';
}

export const ObservedLocationOfflineFilter = {
  asLandingFilter(
    filter: ObservedLocationOfflineFilter | null | undefined,
  ): LandingFilter | undefined {
    if (isNil(filter)) return undefined;
    const { periodDuration: _duration, periodDurationUnit: _unit, ...landingFilter } = filter;
    return landingFilter;
  },
};
