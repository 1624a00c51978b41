import { isNil, isNotEmptyArray, isNotNil, ObjectUtils, toDateISOString } from '@core/functions';
import { periodTests, RootFilter, rootFilterTests } from '@data/model/root-filter';
import { Landing } from './landing';

export interface LandingFilter extends RootFilter {
  observedLocationId?: number | null;
  tripId?: number | null;
  vesselId?: number | null;
  excludeVesselIds?: number[] | null;
  locationId?: number | null;
  locationIds?: number[] | null;
  /** Only the last landing of each vessel. */
  groupByVessel?: boolean;
}

export const LandingFilter = { isEmpty, toPodObject, searchFilter };

function isEmpty(filter: LandingFilter | null | undefined): boolean {
  const { synchronizationStatus: _status, groupByVessel: _group, ...others } = filter ?? {};
  return ObjectUtils.isEmpty(others, null, { blankStringLikeEmpty: true });
}

/** The filter as the server takes it. */
function toPodObject(filter: LandingFilter | null | undefined): object | null | undefined {
  if (!filter) return filter;
  const { synchronizationStatus: _status, groupByVessel: _group, ...others } = filter;
  const { startDate, endDate } = filter;
  return { ...others, startDate: toDateISOString(startDate), endDate: toDateISOString(endDate) };
}

/** A test for landings; nothing when the filter lets every landing pass. */
function searchFilter(
  filter: LandingFilter | null | undefined,
): ((landing: Landing) => boolean) | undefined {
  if (!filter || isEmpty(filter)) return undefined;
  const { observedLocationId, tripId, vesselId, locationId } = filter;
  const { excludeVesselIds, locationIds } = filter;
  // Imported landings are of their program already, and don't name it.
  const { programLabel: _label, ...common } = filter;
  const tests = [
    ...rootFilterTests<Landing>(common),
    ...periodTests<Landing>(filter, ({ dateTime }) => dateTime),
    isNotNil(observedLocationId) &&
      ((landing: Landing) => landing.observedLocationId === observedLocationId),
    isNotNil(tripId) && ((landing: Landing) => landing.tripId === tripId),
    isNotNil(vesselId) && ((landing: Landing) => landing.vesselSnapshot?.id === vesselId),
    isNotEmptyArray(excludeVesselIds) &&
      (({ vesselSnapshot }: Landing) =>
        !isNil(vesselSnapshot?.id) && !excludeVesselIds.includes(vesselSnapshot.id)),
    isNotNil(locationId) && ((landing: Landing) => landing.location?.id === locationId),
    isNotEmptyArray(locationIds) &&
      ((landing: Landing) => locationIds.includes(landing.location?.id ?? NaN)),
  ].filter((test) => test !== false);
  return tests.length ? (landing) => tests.every((test) => test(landing)) : undefined;
}
