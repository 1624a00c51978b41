import { defineFilter, periodTests, RootFilter } from '@data/model/root-filter';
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

const { isEmpty, asPodObject, searchFilter } = defineFilter<Landing, LandingFilter>(
  {
    // A landing may leave it to its observed location to name the program.
    programLabel:
      (label) =>
      ({ program }) =>
        !program?.label || program.label === label,
    observedLocationId: (id) => (landing) => landing.observedLocationId === id,
    tripId: (id) => (landing) => landing.tripId === id,
    vesselId: (id) => (landing) => landing.vesselSnapshot?.id === id,
    excludeVesselIds:
      (ids) =>
      ({ vesselSnapshot }) =>
        !!vesselSnapshot?.id && !ids.includes(vesselSnapshot.id),
    locationId: (id) => (landing) => landing.location?.id === id,
    locationIds: (ids) => (landing) => ids.includes(landing.location?.id ?? NaN),
    groupByVessel: () => undefined,
  },
  (filter) => periodTests<Landing>(filter, ({ dateTime }) => dateTime),
  ['groupByVessel'],
);

export const LandingFilter = {
  isEmpty,
  toPodObject: asPodObject,
  searchFilter: (filter: LandingFilter | null | undefined) =>
    isEmpty(filter) ? undefined : searchFilter(filter),
};
