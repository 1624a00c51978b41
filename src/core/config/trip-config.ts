import { TypePolicies } from '@apollo/client';
import { defineOptions } from './define-options';
import { ADDED_FIELD } from './graphql-type-policies';
import { EntityStoreTypePolicies } from '@core/storage/entity-store-policy';
import { FormFieldValue } from '@core/form/form-field-definition';

const titles = (...keys: string[]): FormFieldValue[] => keys.map((key) => ({ key, value: key }));

/** Names under which the device remembers what was imported for work without network. */
export const TRIP_FEATURE_NAME = 'trip';
export const OBSERVED_LOCATION_FEATURE_NAME = 'observedLocation';

/** Options of trips and observations, kept by the server. */
export const TripConfigOptions = defineOptions({
  TRIP_ENABLE: { key: 'brenthal.trip.enable', label: 'TRIP.OPTIONS.ENABLE', type: 'boolean' },
  OBSERVED_LOCATION_NEW_NAME: {
    key: 'brenthal.observedLocation.new.name',
    label: 'OBSERVED_LOCATION.OPTIONS.NEW_NAME',
    type: 'enum',
    values: titles(
      'OBSERVED_LOCATION.NEW.TITLE',
      'OBSERVED_LOCATION.NEW.SAMPLING.TITLE',
      'AUCTION_CONTROL.NEW.TITLE',
    ),
    defaultValue: 'OBSERVED_LOCATION.NEW.TITLE',
  },
  OBSERVED_LOCATION_ENABLE: {
    key: 'brenthal.observedLocation.enable',
    label: 'OBSERVED_LOCATION.OPTIONS.ENABLE',
    type: 'boolean',
  },
  OBSERVED_LOCATION_NAME: {
    key: 'brenthal.observedLocation.name',
    label: 'OBSERVED_LOCATION.OPTIONS.NAME',
    type: 'enum',
    values: titles('MENU.OBSERVED_LOCATIONS', 'MENU.OCCASION', 'MENU.AUCTION_OCCASION'),
    defaultValue: 'MENU.OBSERVED_LOCATIONS',
  },
});

/** Options of trips and observations, kept by the device. */
export const TripSettingsOptions = defineOptions({
  SAMPLE_BURST_MODE_ENABLE: {
    key: 'brenthal.sample.modal.enableBurstMode',
    label: 'TRIP.SAMPLE.SETTINGS.BURST_MODE_ENABLE',
    type: 'boolean',
    defaultValue: 'false',
  },
});

export const TRIP_GRAPHQL_TYPE_POLICIES: TypePolicies = {
  VesselFeaturesVO: { fields: { qualityFlagId: ADDED_FIELD } },
  // A list of operations reads none: one that a desk has added must not close its operation at sea.
  VesselPositionVO: { fields: { recorderDepartment: ADDED_FIELD } },
  MeasurementVO: { keyFields: ['entityName', 'id'] },
  // The vessel as it was at the time of each trip: with a key, all trips would show the name that was read last.
  VesselSnapshotVO: { keyFields: false },
  // Its identifier is that of its vessel, which is in many calendars.
  AggregatedLandingVO: { keyFields: false },
};

/** How the device keeps what was recorded offline, by store. */
export const TRIP_LOCAL_STORAGE_TYPE_POLICIES: EntityStoreTypePolicies = {
  TripVO: {
    mode: 'by-id',
    skipNonLocalEntities: true,
    lightFieldsExcludes: ['measurements', 'sale', 'gears', 'operationGroups', 'operations'],
  },
  OperationVO: {
    mode: 'by-id',
    skipNonLocalEntities: true,
    lightFieldsExcludes: [
      'trip',
      'measurements',
      'samples',
      'batches',
      'catchBatch',
      'gearMeasurements',
      'fishingAreas',
    ],
  },
  ObservedLocationVO: { mode: 'by-id', skipNonLocalEntities: true },
  LandingVO: { mode: 'by-id', skipNonLocalEntities: true, lightFieldsExcludes: ['samples'] },
  'Remote#LandingVO': { skipNonLocalEntities: false },
  Waiting: { mode: 'by-id' },
};
