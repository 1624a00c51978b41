import { defineFilter, periodTests, RootFilter } from '@data/model/root-filter';
import { Trip } from './trip';

export interface TripFilter extends RootFilter {
  vesselId?: number | null;
  /** Of departure or return. */
  locationId?: number | null;
}

export const TripFilter = defineFilter<Trip, TripFilter>(
  {
    vesselId: (id) => (trip) => trip.vesselSnapshot?.id === id,
    locationId: (id) => (trip) =>
      [trip.departureLocation?.id, trip.returnLocation?.id].includes(id),
  },
  (filter) =>
    periodTests<Trip>(
      filter,
      ({ departureDateTime }) => departureDateTime,
      ({ returnDateTime }) => returnDateTime,
    ),
);
