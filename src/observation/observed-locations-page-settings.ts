import { OBSERVED_LOCATION_FEATURE_NAME } from '@core/config/trip-config';

/** Where the device keeps the filter of the list, from which a new observed location takes its defaults. */
export const ObservedLocationsPageSettingsEnum = {
  PAGE_ID: 'observedLocations',
  FILTER_KEY: 'filter',
  FEATURE_ID: OBSERVED_LOCATION_FEATURE_NAME,
} as const;
