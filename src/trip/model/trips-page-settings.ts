import { TRIP_FEATURE_NAME } from '@core/config/trip-config';

/** Where the device keeps the filter of the list of trips, from which a new trip takes its defaults. */
export const TripsPageSettingsEnum = {
  PAGE_ID: 'trips',
  FILTER_KEY: 'filter',
  FEATURE_ID: TRIP_FEATURE_NAME,
} as const;
