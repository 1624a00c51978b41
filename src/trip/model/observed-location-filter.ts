import { Dayjs } from 'dayjs';
import { fromDateISOString, isNil, isNotNil, ObjectUtils, toDateISOString } from '@core/functions';
import { RootFilter, rootFilterTests } from '@data/model/root-filter';
import { LandingFilter } from './landing-filter';
import { ObservedLocation } from './observed-location';

export interface ObservedLocationFilter extends RootFilter {
  locationId?: number | null;
}

export const ObservedLocationFilter = { isEmpty, asPodObject, searchFilter };

function isEmpty(filter: ObservedLocationFilter | null | undefined): boolean {
  const { synchronizationStatus: _status, ...others } = filter ?? {};
  return ObjectUtils.isEmpty(others, null, { blankStringLikeEmpty: true });
}

/** The filter as the server takes it. */
function asPodObject(filter: ObservedLocationFilter | null | undefined): object | undefined {
  if (!filter) return undefined;
  const { synchronizationStatus: _status, startDate, endDate, ...others } = filter;
  return { ...others, startDate: toDateISOString(startDate), endDate: toDateISOString(endDate) };
}

/** A test for records on the device; nothing when the filter lets every one pass. */
function searchFilter(
  filter: ObservedLocationFilter | null | undefined,
): ((record: ObservedLocation) => boolean) | undefined {
  if (!filter) return undefined;
  const { locationId } = filter;
  const start = fromDateISOString(filter.startDate);
  // A day after the instant that was chosen, as on the server.
  const end = fromDateISOString(filter.endDate)?.add(1, 'day');
  const tests = [
    ...rootFilterTests<ObservedLocation>(filter),
    isNotNil(locationId) && (({ location }: ObservedLocation) => location?.id === locationId),
    start &&
      (({ startDateTime, endDateTime }: ObservedLocation) =>
        !fromDateISOString(endDateTime ?? startDateTime)?.isBefore(start)),
    end &&
      (({ startDateTime }: ObservedLocation) => !!fromDateISOString(startDateTime)?.isBefore(end)),
  ].filter((test) => !!test);
  return tests.length ? (record) => tests.every((test) => test(record)) : undefined;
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
