/*
 * Declares the settings that a program can store, each with a key, a type and usually a default,
 * and derives a text suffix from one of them. The definitions hold no program's value: `Program`
 * looks up the `key` in its own `properties` and falls back to `defaultValue`. Renaming a key
 * therefore cuts off the values stored under the old one, and the default applies again. In an
 * 'enum' option, the `key` of an entry is what gets stored and compared, not its `value`. The two
 * sign options have no default, so they read as undefined until a program stores one.
 */
import { defineNamedOptions, off, on } from '@core/config/define-options';
import { StatusIds } from '@core/model';
import { LocationLevelIds } from '@core/model/model-constants';
import type { Program } from './program';

/** The options of a program, in the order in which its editor lists them. Read them through the getters of `Program`. */
export const ProgramProperties = defineNamedOptions('PROGRAM.OPTIONS', {
  TRIP_SALE_ENABLE: on('brenthal.trip.sale.enable'),
  TRIP_OBSERVERS_ENABLE: on('brenthal.trip.observers.enable'),
  TRIP_METIERS_ENABLE: off('brenthal.trip.metiers.enable'),
  TRIP_ON_BOARD_MEASUREMENTS_OPTIONAL: off('brenthal.trip.onboard.measurements.optional'),
  TRIP_PHYSICAL_GEAR_RANK_ORDER_ENABLE: off('brenthal.trip.gear.rankOrder.enable'),
  TRIP_MAP_ENABLE: on('brenthal.trip.map.enable'),
  TRIP_MAP_CENTER: {
    key: 'brenthal.trip.map.center',
    type: 'string',
    defaultValue: '46.879966,-10',
  },
  TRIP_MAP_ZOOM: { key: 'brenthal.trip.map.zoom', type: 'integer', defaultValue: 5 },
  TRIP_BATCH_TAXON_NAME_ENABLE: on('brenthal.trip.operation.batch.taxonName.enable'),
  TRIP_BATCH_TAXON_GROUP_ENABLE: on('brenthal.trip.operation.batch.taxonGroup.enable'),
  TRIP_BATCH_TAXON_GROUPS_NO_WEIGHT: {
    key: 'brenthal.trip.operation.batch.taxonGroups.noWeight',
    type: 'string',
    defaultValue: '',
  },
  TRIP_BATCH_AUTO_FILL: off('brenthal.trip.operation.batch.autoFill'),
  TRIP_BATCH_INDIVIDUAL_COUNT_COMPUTE: on('brenthal.trip.operation.batch.individualCount.compute'),
  TRIP_BATCH_MEASURE_INDIVIDUAL_COUNT_ENABLE: on(
    'brenthal.trip.operation.batch.individualCount.enable',
  ),
  TRIP_BATCH_MEASURE_RANK_ORDER_COMPUTE: off('brenthal.trip.operation.batch.rankOrder.compute'),
  TRIP_SAMPLE_TAXON_NAME_ENABLE: on('brenthal.trip.operation.sample.taxonName.enable'),
  TRIP_SAMPLE_TAXON_GROUP_ENABLE: on('brenthal.trip.operation.sample.taxonGroup.enable'),
  TRIP_SURVIVAL_TEST_TAXON_NAME_ENABLE: on('brenthal.trip.operation.survivalTest.taxonName.enable'),
  TRIP_SURVIVAL_TEST_TAXON_GROUP_ENABLE: on(
    'brenthal.trip.operation.survivalTest.taxonGroup.enable',
  ),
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
  OBSERVED_LOCATION_END_DATE_TIME_ENABLE: off('brenthal.observedLocation.endDateTime.enable'),
  OBSERVED_LOCATION_LOCATION_LEVEL_IDS: {
    key: 'brenthal.observedLocation.location.level.ids',
    type: 'entities',
    autocomplete: {
      filter: { entityName: 'LocationLevel', statusIds: [StatusIds.DISABLE, StatusIds.ENABLE] },
    },
    // A getter, because `LocationLevelIds.PORT` can be reassigned after this module has loaded: a
    // plain property would keep the identifier known at import. The text has the form of a list
    // with one entry. With PORT set to 77, a program without a stored value gets '77' from
    // `getProperty` and [77] from `getPropertyAsNumbers`.
    get defaultValue() {
      return String(LocationLevelIds.PORT);
    },
  },
  OBSERVED_LOCATION_AGGREGATED_LANDINGS_ENABLE: off(
    'brenthal.observedLocation.aggregatedLandings.enable',
  ),
  OBSERVED_LOCATION_AGGREGATED_LANDINGS_PROGRAM: {
    key: 'brenthal.observedLocation.aggregatedLandings.program',
    type: 'entity',
    autocomplete: { filter: { entityName: 'Program', joinAttribute: 'label' } },
    defaultValue: '',
  },
  OBSERVED_LOCATION_AGGREGATED_LANDINGS_START_DAY: {
    key: 'brenthal.observedLocation.aggregatedLandings.startDay',
    type: 'integer',
    defaultValue: '1',
  },
  OBSERVED_LOCATION_AGGREGATED_LANDINGS_DAY_COUNT: {
    key: 'brenthal.observedLocation.aggregatedLandings.dayCount',
    type: 'integer',
    defaultValue: '7',
  },
  OBSERVED_LOCATION_CREATE_VESSEL_ENABLE: on('brenthal.observedLocation.createVessel.enable'),
  OBSERVED_LOCATION_SHOW_LANDINGS_HISTORY: on(
    'brenthal.observedLocation.createLanding.history.enable',
  ),
  VESSEL_TYPE_ENABLE: off('brenthal.vessel.type.enable'),
  LANDING_EDITOR: {
    key: 'brenthal.landing.editor',
    type: 'enum',
    values: [
      { key: 'landing', value: 'PROGRAM.OPTIONS.LANDING_EDITOR_LANDING' },
      { key: 'control', value: 'PROGRAM.OPTIONS.LANDING_EDITOR_CONTROL' },
      { key: 'trip', value: 'PROGRAM.OPTIONS.LANDING_EDITOR_TRIP' },
      { key: 'sampling', value: 'PROGRAM.OPTIONS.LANDING_EDITOR_SAMPLING' },
    ],
    defaultValue: 'landing',
  },
  LANDING_DATE_TIME_ENABLE: off('brenthal.landing.dateTime.enable'),
  LANDING_CREATION_DATE_ENABLE: off('brenthal.landing.creationDate.enable'),
  LANDING_RECORDER_PERSON_ENABLE: off('brenthal.landing.recorderPerson.enable'),
  LANDING_VESSEL_BASE_PORT_LOCATION_ENABLE: off('brenthal.landing.vesselBasePortLocation.enable'),
  LANDING_LOCATION_ENABLE: off('brenthal.landing.location.enable'),
  LANDING_OBSERVERS_ENABLE: off('brenthal.landing.observers.enable'),
  LANDING_STRATEGY_ENABLE: off('brenthal.landing.strategy.enable'),
  LANDING_ONE_TAB_ENABLE: off('brenthal.landing.oneTab.enable'),
  LANDED_TRIP_FISHING_AREA_LOCATION_LEVEL_IDS: {
    key: 'brenthal.landedTrip.fishingArea.locationLevel.ids',
    type: 'entities',
    autocomplete: {
      filter: { entityName: 'LocationLevel', statusIds: [StatusIds.DISABLE, StatusIds.ENABLE] },
    },
    // Computed at each read for the same reason as the default of the observed location levels:
    // the identifier must be the current one, not the one at import. `getProperty` comes here only
    // when the program stores nothing under the key, so a stored list replaces this level and is
    // not added to it.
    get defaultValue() {
      return String(LocationLevelIds.ICES_RECTANGLE);
    },
  },
  PROGRAM_STRATEGY_EDITOR: {
    key: 'brenthal.program.strategy.editor',
    type: 'enum',
    values: [
      { key: 'legacy', value: 'PROGRAM.OPTIONS.PROGRAM_STRATEGY_EDITOR_LEGACY' },
      { key: 'sampling', value: 'PROGRAM.OPTIONS.PROGRAM_STRATEGY_EDITOR_SAMPLING' },
    ],
    defaultValue: 'legacy',
  },
  I18N_SUFFIX: {
    key: 'brenthal.i18nSuffix',
    type: 'enum',
    values: [
      { key: 'legacy', value: 'PROGRAM.OPTIONS.I18N_SUFFIX_LEGACY' },
      { key: 'SAMPLING.', value: 'PROGRAM.OPTIONS.I18N_SUFFIX_SAMPLING' },
    ],
    defaultValue: 'legacy',
  },
  MEASUREMENTS_MAX_VISIBLE_BUTTONS: {
    key: 'brenthal.measurements.maxVisibleButtons',
    type: 'integer',
    defaultValue: 10,
  },
});

/** Under which name the program's own texts stand: those of its strategies, for example. Most have none. */
export function i18nSuffixOf(program: Program | null | undefined): string {
  // Without a program the chain yields undefined; with a program that stores nothing, it yields
  // the default 'legacy'. `getProperty` does not compare the value with the listed ones, as
  // `getPropertyAsChoice` would, so a stored text outside the list is returned by this function
  // unchanged.
  const suffix = program?.getProperty<string>(ProgramProperties.I18N_SUFFIX);
  // The key 'legacy' means no suffix and must not reach a text key itself. Undefined, an empty
  // text and 'legacy' all become '', so callers can join the result without testing it.
  // 'SAMPLING.' keeps its final dot and fits before another key part: 'A.' + 'SAMPLING.' + 'B'
  // gives 'A.SAMPLING.B'.
  return !suffix || suffix === 'legacy' ? '' : suffix;
}
