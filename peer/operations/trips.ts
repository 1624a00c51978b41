/*
 * Answers queries about trips and saves, trashes and announces them. A trip record holds its
 * gears, sale and operation groups within itself, while operations and landings are records of
 * their own that point back through tripId. Saving therefore runs in a fixed order: checks on the
 * trip and its port visit, then gears, whose numbers the groups need, then the trip itself, and
 * last the operations and the landing, which need the number of the saved trip. Deletion gathers
 * the operations into the trashed copy and releases the landings. Reads share one selection, so a
 * list and its count follow the same filter.
 */
import { flattenTrees, numberChildren, requireRecord, type Child } from '../children';
import type { Context } from '../context';
import { Codes, codedError } from '../errors';
import { pageOf, type Page } from '../lists';
import { changesOf } from '../notifications';
import type { Input } from '../records';
import {
  qualityOperations,
  requireOpen,
  requireReader,
  requireWriter,
  rootFilter,
  saveRoot,
  type RootDoc,
  type RootFilter,
} from '../root-data';
import type { Doc, Reference } from '../store';
import { numberOperations, saveOperation, type Operation } from './fishing-operations';
import { requireLandingWriter, saveLanding, type Landing } from './landings';
import type { Pmfm } from './pmfms';
import { typeOf } from './strategy';
import { trashOf } from './messages';
import { withMarking } from './vessels';

export interface Gear extends Doc {
  gear: Reference;
  rankOrder: number;
}

export interface Trip extends RootDoc {
  vesselSnapshot: Reference;
  departureDateTime: string;
  returnDateTime?: string | null;
  departureLocation?: Reference;
  returnLocation?: Reference;
  gears: Gear[];
  sale?: (Doc & { products?: Doc[]; measurements?: Doc[] }) | null;
  operationGroups?: Doc[];
  observedLocationId?: number | null;
}

type TripInput = Input & {
  vesselSnapshot?: Reference | null;
  gears?: Child[] | null;
  measurements?: Child[] | null;
  sale?: (Child & { products?: Child[]; measurements?: Child[] }) | null;
  operations?: Input[] | null;
  operationGroups?: GroupInput[] | null;
  fishingArea?: Child | null;
  landing?: Input | null;
  observedLocationId?: number | null;
};
/**
 * A group may name its gear without a number, by kind and rank, because a gear that is new in the
 * same message has none yet. The keys of measurementValues are the numbers of pmfms.
 */
type GroupInput = Child &
  Partial<
    Record<'products' | 'samples' | 'packets' | 'fishingAreas' | 'gearMeasurements', Child[]>
  > & {
    physicalGear?: Partial<Gear> | null;
    measurementValues?: Record<string, string>;
  };

/**
 * Each flag says whether the message speaks for that part. With withOperation or
 * withOperationGroup set, an absent list counts as an empty one and clears what was stored;
 * without the flag, whatever was sent for that part is ignored.
 */
interface SaveOptions {
  withLanding?: boolean | null;
  withOperation?: boolean | null;
  withOperationGroup?: boolean | null;
}

interface TripFilter extends RootFilter {
  vesselId?: number | null;
  locationId?: number | null;
}

interface ListArgs extends Page {
  filter?: TripFilter | null;
  trash?: boolean | null;
}

export function operationsOf({ store }: Context, tripId: number): Operation[] {
  return store.all<Operation>('Operation').filter((operation) => operation.tripId === tripId);
}

/**
 * The right to read is checked before anything is selected, and it depends on whether the trash is
 * asked for. A location matches when the trip either left from it or returned to it.
 */
function select(context: Context, { filter, trash }: ListArgs): Trip[] {
  requireReader(context, trash);
  const { vesselId, locationId } = filter ?? {};
  const isFound = rootFilter<Trip>(
    context,
    filter,
    ({ departureDateTime }) => departureDateTime,
    ({ returnDateTime }) => returnDateTime,
  );
  return context.store
    .all<Trip>(trash ? trashOf('Trip') : 'Trip')
    .filter(
      (trip) =>
        (vesselId == null || trip.vesselSnapshot?.id === vesselId) &&
        (locationId == null ||
          [trip.departureLocation?.id, trip.returnLocation?.id].includes(locationId)) &&
        isFound(trip),
    );
}

/** Gears without a number are those of the same kind and rank that the trip has already. */
function gearsOf(context: Context, stored: Trip | undefined, gears: Child[], now: string): Gear[] {
  // A sent gear of kind 8 and rank 1 without a number takes number 5 if the stored trip has gear 5
  // of that kind and rank. With rank 2 it would match nothing, become a new gear, and leave gear 5
  // among the removed ones.
  const known = gears.map((gear) => {
    const { id } = (gear['gear'] ?? {}) as Partial<Reference>;
    requireRecord(context, 'Gear', id);
    const same = stored?.gears.find(
      (other) => other.gear.id === id && other.rankOrder === gear['rankOrder'],
    );
    return { ...gear, id: gear.id ?? same?.id };
  });
  const saved = numberChildren(context.store, 'PhysicalGear', known, now) as Gear[];
  const removed = stored?.gears.filter(({ id }) => !saved.some((gear) => gear.id === id)) ?? [];
  // Operations are read only when a gear is gone. They are those stored before this message, since
  // saveTrip replaces operations later.
  const operations = removed.length && stored ? operationsOf(context, stored.id) : [];
  // With gears 1 and 2 stored and only 1 sent, an operation whose physicalGearId is 2 stops the
  // whole save here, before the trip is written. Otherwise that operation would point to a gear
  // that no trip holds.
  if (operations.some(({ physicalGearId }) => removed.some(({ id }) => id === physicalGearId))) {
    throw codedError(Codes.DENY_DELETION, 'A gear is in use by an operation of the trip');
  }
  return saved;
}

/** By its number, else by what it is: a gear of a new trip gets its number with the trip. */
export function findGear(gears: Gear[], { id, gear, rankOrder }: Partial<Gear>): Gear | undefined {
  // A given number decides alone: if no gear has it, the result is undefined, without a second try
  // by kind and rank.
  return gears.find((other) =>
    id == null ? other.gear.id === gear?.id && other.rankOrder === rankOrder : other.id === id,
  );
}

/** What was measured comes as a map, and is kept and read as a list. */
function measurementsOf(context: Context, values: Record<string, string> = {}): Child[] {
  // JavaScript lists whole-number keys in ascending order, whatever order they were sent in. So
  // values for 12 and 7 come out as 7 with rank 1 and 12 with rank 2.
  return Object.entries(values).map(([id, value], index) => {
    const pmfm = requireRecord<Pmfm>(context, 'Pmfm', Number(id));
    const type = String(typeOf(pmfm, context));
    // All four forms are built and the type picks one. A type outside this table falls through to
    // the number below: "12.5" of type double becomes numericalValue 12.5, while "true" of type
    // boolean becomes 1.
    const held = {
      qualitative_value: { qualitativeValue: { id: Number(value) } },
      string: { alphanumericalValue: value },
      date: { alphanumericalValue: value },
      boolean: { numericalValue: value === 'true' ? 1 : 0 },
    }[type];
    return {
      pmfmId: pmfm.id,
      rankOrder: index + 1,
      ...(held ?? { numericalValue: Number(value) }),
    };
  });
}

function groupOf(context: Context, input: GroupInput, gears: Gear[], now: string): Doc {
  const { store } = context;
  const { physicalGear, measurementValues, ...group } = input;
  // The group is numbered first because its children carry that number as operationId, just as
  // those of an operation do.
  const [saved] = numberChildren(store, 'OperationGroup', [group], now);
  const operationId = saved.id;
  const own = (kind: string, children?: Child[] | null) =>
    numberChildren(store, kind, children, now).map((child) => ({ ...child, operationId }));
  // The sent gearMeasurements serve only to tell which pmfms belong to the gear. The values
  // themselves come from measurementValues, and are split into the two lists below by this test.
  const isOfGear = ({ pmfmId }: Child) =>
    !!group.gearMeasurements?.some((measurement) => measurement.pmfmId === pmfmId);
  const measurements = own('Measurement', measurementsOf(context, measurementValues));
  return {
    ...saved,
    physicalGearId: physicalGear && findGear(gears, physicalGear)?.id,
    measurements: measurements.filter((measurement) => !isOfGear(measurement)),
    gearMeasurements: measurements.filter(isOfGear),
    products: own('Product', group.products),
    packets: own('Packet', group.packets),
    samples: flattenTrees(store, 'Sample', group.samples, now).map((sample) => ({
      ...sample,
      operationId,
    })),
    fishingAreas: own('FishingArea', group.fishingAreas),
  };
}

/** The lines of a sale come only with what was landed. Sent without a vessel, it is that of its trip. */
function saleOf(
  { store }: Context,
  trip: TripInput,
  stored: Trip | undefined,
  now: string,
  whole: boolean,
) {
  // No sale in the message means none on the trip: the undefined result overwrites the stored one
  // when saveTrip spreads the children.
  if (!trip.sale) return undefined;
  const { vesselSnapshot, program } = trip as Partial<Trip>;
  const [sale] = numberChildren(store, 'Sale', [trip.sale], now);
  // Without withLanding the sent lines are not looked at, and the stored products and measurements
  // stay under the updated sale.
  const { products = [], measurements = [] } = stored?.sale ?? {};
  return {
    ...sale,
    vesselSnapshot: sale['vesselSnapshot'] ?? vesselSnapshot,
    program: sale['program'] ?? program,
    products: whole
      ? numberChildren(store, 'Product', trip.sale.products, now).map((product) => ({
          ...product,
          saleId: sale.id,
        }))
      : products,
    measurements: whole
      ? numberChildren(store, 'Measurement', trip.sale.measurements, now)
      : measurements,
  };
}

/** Lines name packets of their trip: no other one can be sent, and those of a removed packet go with it. */
function checkPackets({ sale, operationGroups }: Trip, isSent: boolean): void {
  const packets = (operationGroups ?? []).flatMap(({ packets }) => packets as Doc[]);
  // A line without a batchId belongs to no packet and passes. With packets 4 and 5, a line that
  // names 6 is refused if it was just sent, but quietly dropped if it was kept from the stored
  // sale.
  const isFound = ({ batchId }: Doc) => batchId == null || packets.some(({ id }) => id === batchId);
  if (isSent && !sale?.products?.every(isFound)) {
    throw codedError(Codes.BAD_REQUEST, 'A sale names a packet that the trip does not have');
  }
  // This changes the sale in place. The caller's merged trip is a shallow copy that shares this
  // object with the children about to be saved, so the shortened list reaches the store.
  if (sale) sale.products = sale.products?.filter(isFound);
}

function requireOpenVisit({ store }: Context, trip?: Pick<Trip, 'observedLocationId'>): void {
  const visit = store.get<RootDoc>('ObservedLocation', trip?.observedLocationId);
  if (visit) requireOpen(visit);
}

function saveTrip(
  { trip, options }: { trip: TripInput; options?: SaveOptions | null },
  context: Context,
): Trip {
  const { store } = context;
  const { withLanding, withOperation, withOperationGroup } = options ?? {};
  const stored = store.get<Trip>('Trip', trip.id);
  if (stored) requireOpen(stored);
  // Both visits have to be open, the one the trip belongs to and the one it is sent with;
  // otherwise a trip could be moved out of a closed visit or into one.
  requireOpenVisit(context, stored);
  requireOpenVisit(context, trip);
  requireRecord(context, 'Vessel', trip.vesselSnapshot?.id);
  const now = store.now(stored?.updateDate);
  // These parts are taken out of the input so that they reach the record only through the flags,
  // or are saved as records of their own.
  const { operations, landing, operationGroups, fishingArea, observedLocationId, ...input } = trip;
  const gears = gearsOf(context, stored, trip.gears ?? [], now);
  const children = {
    gears,
    measurements: numberChildren(store, 'Measurement', trip.measurements, now),
    sale: saleOf(context, trip, stored, now, !!withLanding),
    ...(withOperationGroup && {
      operationGroups: operationGroups?.map((group) => groupOf(context, group, gears, now)) ?? [],
    }),
    ...(withLanding && {
      observedLocationId,
      fishingArea: fishingArea && numberChildren(store, 'FishingArea', [fishingArea], now)[0],
    }),
  };
  // Sent parts lie over the stored ones, so groups that this message does not carry are checked as
  // they are stored.
  checkPackets({ ...stored, ...children } as Trip, !!withLanding && !!trip.sale);
  const saved = saveRoot<Trip>(context, 'Trip', { ...input, ...children }, [
    ...(withOperationGroup ? [] : ['operationGroups']),
    ...(withLanding ? [] : ['fishingArea', 'observedLocationId']),
  ]);
  // From here on the trip has its number, also when it is new, and the records that point to it
  // can be written.
  if (withOperation) replaceOperations(context, saved, operations ?? []);
  if (withLanding && landing) linkLanding(context, saved, landing);
  return saved;
}

function replaceOperations(context: Context, { id }: Trip, operations: Input[]): void {
  // The tripId comes last in the spread, so an operation is tied to this trip whatever the client
  // sent in that field.
  const sent = operations.map((operation) => saveOperation({ ...operation, tripId: id }, context));
  // Runs after the saves, when new operations have their numbers too. If 1 and 2 are stored, and 2
  // is sent with a new one that becomes 3, only 1 is removed.
  operationsOf(context, id)
    .filter((operation) => !sent.some((other) => other.id === operation.id))
    .forEach((operation) => context.store.remove('Operation', operation.id));
  numberOperations(context, id);
}

/** What was seen in the port names the trip that it ended. */
function linkLanding(context: Context, trip: Trip, landing: Input): void {
  const { id: tripId, observedLocationId, vesselSnapshot, program, returnLocation } = trip;
  // A landing that exists already gets nothing but the link; its other sent fields are left aside.
  // It has its own right to write, which is checked apart from that of the trip.
  if (landing.id != null) {
    const stored = requireRecord<Landing>(context, 'Landing', landing.id);
    requireLandingWriter(context, stored);
    context.store.put('Landing', { ...stored, tripId });
    return;
  }
  const dateTime = trip.returnDateTime ?? trip.departureDateTime;
  const defaults = { vesselSnapshot, program, location: returnLocation, dateTime };
  // Fields present in the landing win over the defaults from the trip, but the two links to trip
  // and visit win over both.
  saveLanding({ ...defaults, ...landing, tripId, observedLocationId }, context);
}

function deleteTrip(context: Context, id: number): void {
  const { store } = context;
  const trip = store.get<Trip>('Trip', id);
  // An unknown number is passed over without an error, so deleting a trip twice does no harm.
  if (!trip) return;
  requireWriter(context, trip);
  requireOpen(trip);
  requireOpenVisit(context, trip);
  const operations = operationsOf(context, id);
  const trash = trashOf('Trip');
  const updateDate = store.now(trip.updateDate);
  // The copy gets a number from the trash's own sequence, and takes the operations along because
  // their records are removed next.
  store.put(trash, { ...trip, operations, updateDate, id: store.nextId(trash) });
  operations.forEach((operation) => store.remove('Operation', operation.id));
  // Landings outlive the trip and only lose their link to it.
  store
    .all<Landing>('Landing')
    .filter(({ tripId }) => tripId === id)
    .forEach((landing) => store.put('Landing', { ...landing, tripId: undefined }));
  store.remove('Trip', id);
}

interface GearFilter {
  vesselId?: number | null;
  startDate?: string | null;
  endDate?: string | null;
  tripId?: number | null;
}

export const tripOperations = {
  trip: ({ id }: Reference, { store }: Context) => store.get('Trip', id),
  // The exterior marking is added before paging, so that the page can be sorted by it.
  trips: (args: ListArgs, context: Context) =>
    pageOf(
      context.store,
      select(context, args).map((trip) => withMarking(context.store, trip, trip.departureDateTime)),
      args,
    ),
  tripsCount: (args: ListArgs, context: Context) => select(context, args).length,

  /** Those that a vessel used on trips that ended before a date. */
  physicalGears({ filter, ...page }: Page & { filter?: GearFilter | null }, context: Context) {
    const { vesselId, startDate, endDate, tripId } = filter ?? {};
    const gears = context.store
      .all<Trip>('Trip')
      .filter((trip) => {
        // A trip without a return date counts as ended at its departure. The start date is
        // included and the end date is not: a trip that ended exactly at endDate is left out.
        const end = trip.returnDateTime ?? trip.departureDateTime;
        return (
          (vesselId == null || trip.vesselSnapshot.id === vesselId) &&
          (tripId == null || trip.id === tripId) &&
          (!startDate || end >= startDate) &&
          (!endDate || end < endDate)
        );
      })
      .flatMap((trip) => trip.gears.map((gear) => ({ ...gear, trip, tripId: trip.id })));
    return pageOf(context.store, gears, page);
  },

  saveTrip,
  ...qualityOperations('Trip'),

  deleteTrips({ ids }: { ids: number[] }, context: Context): boolean {
    ids.forEach((id) => deleteTrip(context, id));
    return true;
  },

  updateTrip: ({ id }: Reference, { store }: Context) => changesOf(store, 'updateTrip', 'Trip', id),
};
