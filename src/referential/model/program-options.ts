import { defineOptions } from '@core/config/define-options';
import { StatusIds } from '@core/model';
import { LocationLevelIds } from '@core/model/model-constants';
import type { Program } from './program';

/** The options of a program, in the order in which its editor lists them. Read them through the getters of `Program`. */
export const ProgramProperties = defineOptions({
  TRIP_SALE_ENABLE: {
    key: 'brenthal.trip.sale.enable',
    label: 'PROGRAM.OPTIONS.TRIP_SALE_ENABLE',
    type: 'boolean',
    defaultValue: 'true',
  },
  TRIP_OBSERVERS_ENABLE: {
    key: 'brenthal.trip.observers.enable',
    label: 'PROGRAM.OPTIONS.TRIP_OBSERVERS_ENABLE',
    type: 'boolean',
    defaultValue: 'true',
  },
  TRIP_METIERS_ENABLE: {
    key: 'brenthal.trip.metiers.enable',
    label: 'PROGRAM.OPTIONS.TRIP_METIERS_ENABLE',
    type: 'boolean',
    defaultValue: 'false',
  },
  TRIP_ON_BOARD_MEASUREMENTS_OPTIONAL: {
    key: 'brenthal.trip.onboard.measurements.optional',
    label: 'PROGRAM.OPTIONS.TRIP_ON_BOARD_MEASUREMENTS_OPTIONAL',
    type: 'boolean',
    defaultValue: 'false',
  },
  TRIP_PHYSICAL_GEAR_RANK_ORDER_ENABLE: {
    key: 'brenthal.trip.gear.rankOrder.enable',
    label: 'PROGRAM.OPTIONS.TRIP_PHYSICAL_GEAR_RANK_ORDER_ENABLE',
    type: 'boolean',
    defaultValue: 'false',
  },
  TRIP_MAP_ENABLE: {
    key: 'brenthal.trip.map.enable',
    label: 'PROGRAM.OPTIONS.TRIP_MAP_ENABLE',
    type: 'boolean',
    defaultValue: 'true',
  },
  TRIP_MAP_CENTER: {
    key: 'brenthal.trip.map.center',
    label: 'PROGRAM.OPTIONS.TRIP_MAP_CENTER',
    type: 'string',
    defaultValue: '46.879966,-10',
  },
  TRIP_MAP_ZOOM: {
    key: 'brenthal.trip.map.zoom',
    label: 'PROGRAM.OPTIONS.TRIP_MAP_ZOOM',
    type: 'integer',
    defaultValue: 5,
  },
  TRIP_BATCH_TAXON_NAME_ENABLE: {
    key: 'brenthal.trip.operation.batch.taxonName.enable',
    label: 'PROGRAM.OPTIONS.TRIP_BATCH_TAXON_NAME_ENABLE',
    type: 'boolean',
    defaultValue: 'true',
  },
  TRIP_BATCH_TAXON_GROUP_ENABLE: {
    key: 'brenthal.trip.operation.batch.taxonGroup.enable',
    label: 'PROGRAM.OPTIONS.TRIP_BATCH_TAXON_GROUP_ENABLE',
    type: 'boolean',
    defaultValue: 'true',
  },
  TRIP_BATCH_TAXON_GROUPS_NO_WEIGHT: {
    key: 'brenthal.trip.operation.batch.taxonGroups.noWeight',
    label: 'PROGRAM.OPTIONS.TRIP_BATCH_TAXON_GROUPS_NO_WEIGHT',
    type: 'string',
    defaultValue: '',
  },
  TRIP_BATCH_AUTO_FILL: {
    key: 'brenthal.trip.operation.batch.autoFill',
    label: 'PROGRAM.OPTIONS.TRIP_BATCH_AUTO_FILL',
    type: 'boolean',
    defaultValue: 'false',
  },
  TRIP_BATCH_INDIVIDUAL_COUNT_COMPUTE: {
    key: 'brenthal.trip.operation.batch.individualCount.compute',
    label: 'PROGRAM.OPTIONS.TRIP_BATCH_INDIVIDUAL_COUNT_COMPUTE',
    type: 'boolean',
    defaultValue: 'true',
  },
  TRIP_BATCH_MEASURE_INDIVIDUAL_COUNT_ENABLE: {
    key: 'brenthal.trip.operation.batch.individualCount.enable',
    label: 'PROGRAM.OPTIONS.TRIP_BATCH_MEASURE_INDIVIDUAL_COUNT_ENABLE',
    type: 'boolean',
    defaultValue: 'true',
  },
  TRIP_BATCH_MEASURE_RANK_ORDER_COMPUTE: {
    key: 'brenthal.trip.operation.batch.rankOrder.compute',
    label: 'PROGRAM.OPTIONS.TRIP_BATCH_MEASURE_RANK_ORDER_COMPUTE',
    type: 'boolean',
    defaultValue: 'false',
  },
  TRIP_SAMPLE_TAXON_NAME_ENABLE: {
    key: 'brenthal.trip.operation.sample.taxonName.enable',
    label: 'PROGRAM.OPTIONS.TRIP_SAMPLE_TAXON_NAME_ENABLE',
    type: 'boolean',
    defaultValue: 'true',
  },
  TRIP_SAMPLE_TAXON_GROUP_ENABLE: {
    key: 'brenthal.trip.operation.sample.taxonGroup.enable',
    label: 'PROGRAM.OPTIONS.TRIP_SAMPLE_TAXON_GROUP_ENABLE',
    type: 'boolean',
    defaultValue: 'true',
  },
  TRIP_SURVIVAL_TEST_TAXON_NAME_ENABLE: {
    key: 'brenthal.trip.operation.survivalTest.taxonName.enable',
    label: 'PROGRAM.OPTIONS.TRIP_SURVIVAL_TEST_TAXON_NAME_ENABLE',
    type: 'boolean',
    defaultValue: 'true',
  },
  TRIP_SURVIVAL_TEST_TAXON_GROUP_ENABLE: {
    key: 'brenthal.trip.operation.survivalTest.taxonGroup.enable',
    label: 'PROGRAM.OPTIONS.TRIP_SURVIVAL_TEST_TAXON_GROUP_ENABLE',
    type: 'boolean',
    defaultValue: 'true',
  },
  TRIP_LATITUDE_SIGN: {
    key: 'brenthal.trip.operation.latitude.defaultSign',
    label: 'PROGRAM.OPTIONS.TRIP_LATITUDE_DEFAULT_SIGN',
    type: 'enum',
    values: [
      { key: '+', value: 'N' },
      { key: '-', value: 'S' },
    ],
  },
  TRIP_LONGITUDE_SIGN: {
    key: 'brenthal.trip.operation.longitude.defaultSign',
    label: 'PROGRAM.OPTIONS.TRIP_LONGITUDE_DEFAULT_SIGN',
    type: 'enum',
    values: [
      { key: '+', value: 'E' },
      { key: '-', value: 'W' },
    ],
  },
  OBSERVED_LOCATION_END_DATE_TIME_ENABLE: {
    key: 'brenthal.observedLocation.endDateTime.enable',
    label: 'PROGRAM.OPTIONS.OBSERVED_LOCATION_END_DATE_TIME_ENABLE',
    type: 'boolean',
    defaultValue: 'false',
  },
  OBSERVED_LOCATION_LOCATION_LEVEL_IDS: {
    key: 'brenthal.observedLocation.location.level.ids',
    label: 'PROGRAM.OPTIONS.OBSERVED_LOCATION_LOCATION_LEVEL_IDS',
    type: 'string',
    get defaultValue() {
      return String(LocationLevelIds.PORT);
    },
  },
  OBSERVED_LOCATION_AGGREGATED_LANDINGS_ENABLE: {
    key: 'brenthal.observedLocation.aggregatedLandings.enable',
    label: 'PROGRAM.OPTIONS.OBSERVED_LOCATION_AGGREGATED_LANDINGS_ENABLE',
    type: 'boolean',
    defaultValue: 'false',
  },
  OBSERVED_LOCATION_AGGREGATED_LANDINGS_PROGRAM: {
    key: 'brenthal.observedLocation.aggregatedLandings.program',
    label: 'PROGRAM.OPTIONS.OBSERVED_LOCATION_AGGREGATED_LANDINGS_PROGRAM',
    type: 'string',
    defaultValue: '',
  },
  OBSERVED_LOCATION_AGGREGATED_LANDINGS_START_DAY: {
    key: 'brenthal.observedLocation.aggregatedLandings.startDay',
    label: 'PROGRAM.OPTIONS.OBSERVED_LOCATION_AGGREGATED_LANDINGS_START_DAY',
    type: 'integer',
    defaultValue: '1',
  },
  OBSERVED_LOCATION_AGGREGATED_LANDINGS_DAY_COUNT: {
    key: 'brenthal.observedLocation.aggregatedLandings.dayCount',
    label: 'PROGRAM.OPTIONS.OBSERVED_LOCATION_AGGREGATED_LANDINGS_DAY_COUNT',
    type: 'integer',
    defaultValue: '7',
  },
  OBSERVED_LOCATION_CREATE_VESSEL_ENABLE: {
    key: 'brenthal.observedLocation.createVessel.enable',
    label: 'PROGRAM.OPTIONS.OBSERVED_LOCATION_CREATE_VESSEL_ENABLE',
    type: 'boolean',
    defaultValue: 'true',
  },
  OBSERVED_LOCATION_SHOW_LANDINGS_HISTORY: {
    key: 'brenthal.observedLocation.createLanding.history.enable',
    label: 'PROGRAM.OPTIONS.OBSERVED_LOCATION_SHOW_LANDINGS_HISTORY',
    type: 'boolean',
    defaultValue: 'true',
  },
  VESSEL_TYPE_ENABLE: {
    key: 'brenthal.vessel.type.enable',
    label: 'PROGRAM.OPTIONS.VESSEL_TYPE_ENABLE',
    type: 'boolean',
    defaultValue: 'false',
  },
  LANDING_EDITOR: {
    key: 'brenthal.landing.editor',
    label: 'PROGRAM.OPTIONS.LANDING_EDITOR',
    type: 'enum',
    values: [
      { key: 'landing', value: 'PROGRAM.OPTIONS.LANDING_EDITOR_LANDING' },
      { key: 'control', value: 'PROGRAM.OPTIONS.LANDING_EDITOR_CONTROL' },
      { key: 'trip', value: 'PROGRAM.OPTIONS.LANDING_EDITOR_TRIP' },
      { key: 'sampling', value: 'PROGRAM.OPTIONS.LANDING_EDITOR_SAMPLING' },
    ],
    defaultValue: 'landing',
  },
  LANDING_DATE_TIME_ENABLE: {
    key: 'brenthal.landing.dateTime.enable',
    label: 'PROGRAM.OPTIONS.LANDING_DATE_TIME_ENABLE',
    type: 'boolean',
    defaultValue: 'false',
  },
  LANDING_CREATION_DATE_ENABLE: {
    key: 'brenthal.landing.creationDate.enable',
    label: 'PROGRAM.OPTIONS.LANDING_CREATION_DATE_ENABLE',
    type: 'boolean',
    defaultValue: 'false',
  },
  LANDING_RECORDER_PERSON_ENABLE: {
    key: 'brenthal.landing.recorderPerson.enable',
    label: 'PROGRAM.OPTIONS.LANDING_RECORDER_PERSON_ENABLE',
    type: 'boolean',
    defaultValue: 'false',
  },
  LANDING_VESSEL_BASE_PORT_LOCATION_ENABLE: {
    key: 'brenthal.landing.vesselBasePortLocation.enable',
    label: 'PROGRAM.OPTIONS.LANDING_VESSEL_BASE_PORT_LOCATION_ENABLE',
    type: 'boolean',
    defaultValue: 'false',
  },
  LANDING_LOCATION_ENABLE: {
    key: 'brenthal.landing.location.enable',
    label: 'PROGRAM.OPTIONS.LANDING_LOCATION_ENABLE',
    type: 'boolean',
    defaultValue: 'false',
  },
  LANDING_OBSERVERS_ENABLE: {
    key: 'brenthal.landing.observers.enable',
    label: 'PROGRAM.OPTIONS.LANDING_OBSERVERS_ENABLE',
    type: 'boolean',
    defaultValue: 'false',
  },
  LANDING_STRATEGY_ENABLE: {
    key: 'brenthal.landing.strategy.enable',
    label: 'PROGRAM.OPTIONS.LANDING_STRATEGY_ENABLE',
    type: 'boolean',
    defaultValue: 'false',
  },
  LANDING_ONE_TAB_ENABLE: {
    key: 'brenthal.landing.oneTab.enable',
    label: 'PROGRAM.OPTIONS.LANDING_ONE_TAB_ENABLE',
    type: 'boolean',
    defaultValue: 'false',
  },
  LANDED_TRIP_FISHING_AREA_LOCATION_LEVEL_IDS: {
    key: 'brenthal.landedTrip.fishingArea.locationLevel.ids',
    label: 'PROGRAM.OPTIONS.LANDED_TRIP_FISHING_AREA_LOCATION_LEVEL_IDS',
    type: 'entity',
    autocomplete: {
      filter: { entityName: 'LocationLevel', statusIds: [StatusIds.DISABLE, StatusIds.ENABLE] },
    },
    get defaultValue() {
      return String(LocationLevelIds.ICES_RECTANGLE);
    },
  },
  PROGRAM_STRATEGY_EDITOR: {
    key: 'brenthal.program.strategy.editor',
    label: 'PROGRAM.OPTIONS.PROGRAM_STRATEGY_EDITOR',
    type: 'enum',
    values: [
      { key: 'legacy', value: 'PROGRAM.OPTIONS.PROGRAM_STRATEGY_EDITOR_LEGACY' },
      { key: 'sampling', value: 'PROGRAM.OPTIONS.PROGRAM_STRATEGY_EDITOR_SAMPLING' },
    ],
    defaultValue: 'legacy',
  },
  I18N_SUFFIX: {
    key: 'brenthal.i18nSuffix',
    label: 'PROGRAM.OPTIONS.I18N_SUFFIX',
    type: 'enum',
    values: [
      { key: 'legacy', value: 'PROGRAM.OPTIONS.I18N_SUFFIX_LEGACY' },
      { key: 'SAMPLING.', value: 'PROGRAM.OPTIONS.I18N_SUFFIX_SAMPLING' },
    ],
    defaultValue: 'legacy',
  },
  MEASUREMENTS_MAX_VISIBLE_BUTTONS: {
    key: 'brenthal.measurements.maxVisibleButtons',
    label: 'PROGRAM.OPTIONS.MEASUREMENTS_MAX_VISIBLE_BUTTONS',
    type: 'integer',
    defaultValue: 10,
  },
});

/** Under which name the program's own texts stand: those of its strategies, for example. Most have none. */
export function i18nSuffixOf(program: Program | null | undefined): string {
  const suffix = program?.getProperty<string>(ProgramProperties.I18N_SUFFIX);
  return !suffix || suffix === 'legacy' ? '' : suffix;
}
