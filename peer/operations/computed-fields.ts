/*
 * Supplies the fields of GraphQL types that are worked out on reading instead of being taken as
 * stored. The table at the end maps a type and a field to a function that receives the record and
 * the context. Most of these functions look up related records in the store or leave that to the
 * operations of the related kind. Two helpers, image and vesselOn, build such functions for a
 * given field name, so that several types can share them.
 */
import type { Context } from '../context';
import type { Doc } from '../store';
import { partnersOf } from './configuration';
import { valuesOf, type Pmfm } from './pmfms';
import { strategiesOf } from './programs';
import { completeName, denormalizedPmfms, typeOf, type Strategy } from './strategy';
import { namesOfGroup } from './taxa';
import type { Landing } from './landings';
import { landingsOf } from './observed-locations';
import type { Operation } from './fishing-operations';
import { operationsOf, type Trip } from './trips';
import { vesselAtDate, type Vessel } from './vessels';

/**
 * The parameter is never so that each function may declare the record type it needs, such as Trip
 * or Pmfm, and still fit this one type.
 */
type Field = (doc: never, context: Context) => unknown;

/** Images of the peer itself are kept as paths. */
const image =
  (field: string): Field =>
  (doc: Doc, { peer }) => {
    // A path such as "/logo.png" gets the current address of the peer in front; a text that does
    // not start with a slash is returned unchanged.
    const absolute = (path: string) => (path.startsWith('/') ? peer.url() + path : path);
    const held = doc[field] as string | string[] | undefined;
    return Array.isArray(held) ? held.map(absolute) : held && absolute(held);
  };

/** The vessel as it was on the day of the record. */
const vesselOn =
  (dateField: string): Field =>
  (doc: Doc, { store }) => {
    // The snapshot sent with the record serves for its id, and as the answer when the store has no
    // such vessel.
    const sent = doc['vesselSnapshot'] as { id: number } | undefined;
    const vessel = store.get<Vessel>('Vessel', sent?.id);
    return vessel ? vesselAtDate(vessel, String(doc[dateField])).snapshot : sent;
  };

/** Fields that are computed from the record, or from others, when they are read. */
export const computedFields: Record<string, Record<string, Field>> = {
  AggregatedLandingVO: { vesselSnapshot: vesselOn('dateTime') },
  ConfigurationVO: {
    smallLogo: image('smallLogo'),
    largeLogo: image('largeLogo'),
    backgroundImages: image('backgroundImages'),
    partners: (configuration: Doc, context) => partnersOf(context, configuration),
  },
  DepartmentVO: { logo: image('logo') },
  LandingVO: { vesselSnapshot: vesselOn('dateTime') },
  MetierVO: {
    // The level of a metier is its gear, as LEVELS also has it, so levelId is looked up among the
    // gears.
    gear: ({ levelId }: Doc, { store }) => store.get('Gear', levelId),
  },
  ObservedLocationVO: {
    landings: ({ id }: Doc, context) => landingsOf(context, id),
  },
  OperationGroupVO: {
    // The group is searched for inside the trips, since it is kept within one of them; the gear is
    // then taken from that same trip. Without such a trip or gear the field is undefined.
    physicalGear: ({ id, physicalGearId }: Operation, { store }) =>
      store
        .find<Trip>(
          'Trip',
          ({ operationGroups }) => !!operationGroups?.some((group) => group.id === id),
        )
        ?.gears.find((gear) => gear.id === physicalGearId),
  },
  OperationVO: {
    // Gears are held by the trip, so the operation reaches its own by way of tripId.
    physicalGear: ({ tripId, physicalGearId }: Operation, { store }) =>
      store.get<Trip>('Trip', tripId)?.gears.find(({ id }) => id === physicalGearId),
  },
  ParameterVO: {
    qualitativeValues: ({ id }: Doc, context) => valuesOf(context, id),
  },
  PmfmVO: {
    type: typeOf,
    completeName,
    unitLabel: ({ unitId }: Pmfm, { store }) => store.get('Unit', unitId)?.label,
  },
  ProgramVO: {
    strategies: ({ id }: Doc, context) => strategiesOf(context, id),
  },
  TripVO: {
    vesselSnapshot: vesselOn('departureDateTime'),
    landing: ({ id }: Trip, { store }) =>
      store.find<Landing>('Landing', ({ tripId }) => tripId === id),
    // Operations already present on the trip are used as they are, even an empty list; only null
    // or undefined leads to the lookup by trip id.
    operations: ({ id, ...trip }: Trip, context) => trip['operations'] ?? operationsOf(context, id),
  },
  StrategyVO: {
    denormalizedPmfms: (strategy: Strategy, context) => denormalizedPmfms(strategy, context),
  },
  TaxonGroupVO: {
    taxonNames: ({ id }: Doc, context) => namesOfGroup(context, id),
  },
};
