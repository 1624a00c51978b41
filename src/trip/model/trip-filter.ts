import { isNotNil, ObjectUtils, toDateISOString } from '@core/functions';
import { periodTests, RootFilter, rootFilterTests } from '@data/model/root-filter';
import { Trip } from './trip';

export interface TripFilter extends RootFilter {
  vesselId?: number | null;
  /** Of departure or return. */
  locationId?: number | null;
}

export const TripFilter = { isEmpty, asPodObject, searchFilter };

function isEmpty(filter: TripFilter | null | undefined): boolean {
  const { synchronizationStatus: _status, ...others } = filter ?? {};
  return ObjectUtils.isEmpty(others, null, { blankStringLikeEmpty: true });
}

/** The filter as the server takes it. */
function asPodObject(filter: TripFilter | null | undefined): object | null | undefined {
  if (!filter) return filter;
  const { synchronizationStatus: _status, startDate, endDate, ...others } = filter;
  return { ...others, startDate: toDateISOString(startDate), endDate: toDateISOString(endDate) };
}

/** A test for trips on the device; nothing when the filter lets every trip pass. */
function searchFilter(
  filter: TripFilter | null | undefined,
): ((trip: Trip) => boolean) | undefined {
  if (!filter) return undefined;
  const { vesselId, locationId } = filter;
  const tests = [
    ...rootFilterTests<Trip>(filter),
    ...periodTests<Trip>(
      filter,
      ({ departureDateTime }) => departureDateTime,
      ({ returnDateTime }) => returnDateTime,
    ),
    isNotNil(vesselId) && ((trip: Trip) => trip.vesselSnapshot?.id === vesselId),
    isNotNil(locationId) &&
      ((trip: Trip) => [trip.departureLocation?.id, trip.returnLocation?.id].includes(locationId)),
  ].filter((test) => test !== false);
  return tests.length ? (trip) => tests.every((test) => test(trip)) : undefined;
}
