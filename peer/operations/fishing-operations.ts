/*
 * Reads, saves and deletes the fishing operations of trips. A write first makes sure that the trip
 * exists, is open and may be written by the caller; then the operation is stored with its children
 * numbered and its trees flattened. Ranks within a trip depend on the times of its operations, so
 * saving and deleting both end by numbering the trip again. That step has to come after the store
 * has changed, because it reads the operations from there.
 */
import { flattenTrees, numberChildren, requireRecord, type Child } from '../children';
import type { Context } from '../context';
import { Codes, codedError } from '../errors';
import { pageOf, type Page } from '../lists';
import { changesOf } from '../notifications';
import type { Input } from '../records';
import {
  refuseLocalNumbers,
  requireOpen,
  requireWriter,
  saveBeneath,
  type RootDoc,
} from '../root-data';
import type { Reference } from '../store';
import { findGear, operationsOf, type Gear, type Trip } from './trips';

export interface Operation extends RootDoc {
  tripId: number;
  startDateTime: string;
  endDateTime?: string | null;
  rankOrderOnPeriod?: number;
  physicalGearId?: number;
}

/**
 * The catch arrives as one tree under `catchBatch` and is stored as a flat list under `batches`.
 * The gear may come as an id or as an object that describes it.
 */
type OperationInput = Input & {
  tripId?: number | null;
  physicalGearId?: number | null;
  physicalGear?: { id?: number | null; rankOrder?: number; gear?: Reference } | null;
} & Partial<Record<'positions' | 'measurements' | 'samples' | 'fishingAreas', Child[] | null>> & {
    catchBatch?: Child | null;
  };

interface Filter {
  tripId?: number | null;
  excludeId?: number | null;
}

function gearOf(
  { gears }: Trip,
  { physicalGear, physicalGearId }: OperationInput,
): Gear | undefined {
  // The plain id wins over that of the object. With neither id, the gear is looked up by what else
  // the object says; with no gear at all, the operation is stored without one.
  const id = physicalGearId ?? physicalGear?.id;
  if (id == null && !physicalGear) return undefined;
  const found = findGear(gears, { ...physicalGear, id: id ?? undefined });
  if (!found) throw codedError(Codes.BAD_REQUEST, 'The operation has a gear that its trip lacks');
  return found;
}

function requireOpenTrip(context: Context, id: number | null | undefined): Trip {
  const trip = requireRecord<Trip>(context, 'Trip', id);
  requireWriter(context, trip);
  requireOpen(trip);
  return trip;
}

/** By their ends, or else by their starts. Devices number those that they know alone. */
export function numberOperations(context: Context, tripId: number): void {
  const endOf = ({ startDateTime, endDateTime }: Operation) =>
    Date.parse(endDateTime ?? startDateTime);
  const startOf = ({ startDateTime }: Operation) => Date.parse(startDateTime);
  // Ends of 10:00 and 08:00 get the ranks 2 and 1, and equal ends are ordered by their starts.
  operationsOf(context, tripId)
    .sort((a, b) => endOf(a) - endOf(b) || startOf(a) - startOf(b))
    .forEach((operation, index) => {
      const rankOrderOnPeriod = index + 1;
      // An operation whose rank is right already isn't written again, so a save in the middle of a
      // trip touches just those that shift.
      if (operation.rankOrderOnPeriod === rankOrderOnPeriod) return;
      context.store.put('Operation', { ...operation, rankOrderOnPeriod });
    });
}

export function saveOperation(input: Input, context: Context): Operation {
  const { store } = context;
  const { physicalGear: _gear, catchBatch, ...operation } = input as OperationInput;
  refuseLocalNumbers(input);
  const stored = store.get<Operation>('Operation', operation.id);
  // The trip that the operation stands in now is checked as well as the one it is sent with.
  // Otherwise an operation could be moved out of a trip that is closed or that belongs to somebody
  // else.
  if (stored) requireOpenTrip(context, stored.tripId);
  const trip = requireOpenTrip(context, operation.tripId);
  // One time for the children of this save.
  const now = store.now(stored?.updateDate);
  // Both kinds are sent in one list and numbered together, then parted by the start of their
  // entity name. One without such a name stays with the ordinary measurements.
  const isOfGear = ({ entityName }: Child) => String(entityName).startsWith('Gear');
  const measurements = numberChildren(store, 'Measurement', operation.measurements, now);
  const { id } = saveBeneath<Operation>(context, 'Operation', {
    ...operation,
    physicalGearId: gearOf(trip, input as OperationInput)?.id,
    positions: numberChildren(store, 'VesselPosition', operation.positions, now),
    measurements: measurements.filter((measurement) => !isOfGear(measurement as Child)),
    gearMeasurements: measurements.filter((measurement) => isOfGear(measurement as Child)),
    samples: flattenTrees(store, 'Sample', operation.samples, now),
    batches: flattenTrees(store, 'Batch', catchBatch ? [catchBatch] : [], now),
    fishingAreas: numberChildren(store, 'FishingArea', operation.fishingAreas, now),
  });
  // A move from trip 11 to trip 12 leaves a gap in one and adds to the other, so both are
  // numbered. The set keeps an ordinary save from doing the same trip twice.
  new Set([trip.id, stored?.tripId ?? trip.id]).forEach((tripId) =>
    numberOperations(context, tripId),
  );
  // Read again, because the numbering may have stored a new rank after the save.
  return store.get<Operation>('Operation', id)!;
}

export const fishingOperations = {
  operation: ({ id }: Reference, { store }: Context) => store.get('Operation', id),

  operations({ filter, ...page }: Page & { filter?: Filter | null }, { store }: Context) {
    // A condition that is missing or null restricts nothing.
    const operations = store
      .all<Operation>('Operation')
      .filter(
        ({ id, tripId }) =>
          (filter?.tripId == null || tripId === filter.tripId) && id !== filter?.excludeId,
      );
    return pageOf(store, operations, page);
  },

  /** Answered in the order sent. */
  saveOperations: ({ operations }: { operations: Input[] }, context: Context) =>
    operations.map((operation) => saveOperation(operation, context)),

  deleteOperations({ ids }: { ids: number[] }, context: Context): boolean {
    for (const id of ids) {
      const operation = context.store.get<Operation>('Operation', id);
      // An id that is not stored is passed over, so deleting twice doesn't fail.
      if (!operation) continue;
      requireOpenTrip(context, operation.tripId);
      context.store.remove('Operation', id);
      // The ranks close up at once: with the first of three gone, 2 and 3 become 1 and 2.
      numberOperations(context, operation.tripId);
    }
    return true;
  },

  updateOperation: ({ id }: Reference, { store }: Context) =>
    changesOf(store, 'updateOperation', 'Operation', id),
};
