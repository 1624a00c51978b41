/*
 * Finds, saves and deletes landings, which may belong to an observed location, to a trip, to both
 * or to neither. The right to write comes from those parents, and each save or deletion checks it
 * before the store is changed. One selection serves the list, the count and the search for the
 * next free rank, so they agree on what a filter means. Ranks are kept twice, within the list that
 * a landing stands in and among the landings of its vessel.
 */
import { flattenTrees, requireRecord, type Child } from '../children';
import type { Context } from '../context';
import { pageOf, type Page } from '../lists';
import { changesOf } from '../notifications';
import type { Input } from '../records';
import {
  refuseLocalNumbers,
  requireOpen,
  requireWriter,
  rootFilter,
  saveBeneath,
  type RootDoc,
  type RootFilter,
} from '../root-data';
import type { Reference } from '../store';
import { withMarking } from './vessels';

export interface Landing extends RootDoc {
  vesselSnapshot: Reference;
  location?: Reference;
  dateTime?: string;
  rankOrder?: number;
  rankOrderOnVessel?: number;
  observedLocationId?: number | null;
  tripId?: number | null;
}

interface LandingFilter extends RootFilter {
  observedLocationId?: number | null;
  tripId?: number | null;
  vesselId?: number | null;
  excludeVesselIds?: number[] | null;
  locationId?: number | null;
  locationIds?: number[] | null;
}

type ListArgs = Page & { filter?: LandingFilter | null };

function select(context: Context, { filter }: ListArgs): Landing[] {
  const { observedLocationId, tripId, vesselId, excludeVesselIds, locationId } = filter ?? {};
  // A single location takes precedence over a list, and an empty list restricts nothing. Once
  // locations are asked for, a landing without one is left out: NaN stands in for its id and
  // equals no real one.
  const locationIds = locationId == null ? filter?.locationIds : [locationId];
  // A landing has one moment instead of a start and an end, so the same date serves for both.
  const dateOf = ({ dateTime }: Landing) => dateTime;
  const isFound = rootFilter<Landing>(context, filter, dateOf, dateOf);
  return context.store
    .all<Landing>('Landing')
    .filter(
      (landing) =>
        (observedLocationId == null || landing.observedLocationId === observedLocationId) &&
        (tripId == null || landing.tripId === tripId) &&
        (vesselId == null || landing.vesselSnapshot.id === vesselId) &&
        !excludeVesselIds?.includes(landing.vesselSnapshot.id) &&
        (!locationIds?.length || locationIds.includes(landing.location?.id ?? NaN)) &&
        isFound(landing),
    );
}

/**
 * Whoever may write the observed location and the trip may write what was landed there, whoever added it. A landing
 * beneath neither is its recorder's.
 */
export function requireLandingWriter(context: Context, landing: Partial<Landing>): void {
  const { observedLocationId, tripId } = landing;
  // A landing without parents and without an id is new and has no recorder yet, so there is nobody
  // to compare the caller with.
  if (observedLocationId == null && tripId == null && landing.id != null) {
    requireWriter(context, landing);
  }
  const parents = [
    observedLocationId != null &&
      requireRecord<RootDoc>(context, 'ObservedLocation', observedLocationId),
    tripId != null && requireRecord<RootDoc>(context, 'Trip', tripId),
  ];
  // With two parents, both must be writable and open. A parent that is named but not stored has
  // already failed above.
  for (const parent of parents) {
    if (!parent) continue;
    requireWriter(context, parent);
    requireOpen(parent);
  }
}

function nextRank(
  context: Context,
  filter: LandingFilter,
  rank: 'rankOrder' | 'rankOrderOnVessel',
) {
  // One more than the highest rank, so 1, 2 and 5 give 6 and gaps stay unfilled. The 0 makes the
  // first rank 1, since the maximum of nothing would be -Infinity.
  return Math.max(0, ...select(context, { filter }).map((landing) => landing[rank] ?? 0)) + 1;
}

/** What a client did not read, it does not send: that stays as it is. */
const KEPT = [
  'samples',
  'observers',
  'rankOrder',
  'rankOrderOnVessel',
  'observedLocationId',
  'tripId',
];

export function saveLanding(input: Input, context: Context): Landing {
  refuseLocalNumbers(input);
  const { store } = context;
  const landing = input as Partial<Landing>;
  // The vessel must be stored, as the rank on the vessel is worked out from it.
  const vesselId = requireRecord(context, 'Vessel', landing.vesselSnapshot?.id).id;
  const stored = store.get<Landing>('Landing', input.id);
  // Checked as it stands and then as it would be after the save. Without the first check a landing
  // could be taken away from a parent that the caller may not write; without the second it could
  // be put beneath one. Fields that aren't sent count with their stored values.
  if (stored) requireLandingWriter(context, stored);
  requireLandingWriter(context, { ...stored, ...landing });
  // Never true for a new landing, which thus gets a rank on its vessel. A change of vessel gives
  // the next rank on the new one, because the old number belongs to another series.
  const isSameVessel = stored?.vesselSnapshot.id === vesselId;
  const samples = landing['samples'] as Child[] | undefined;
  const { observedLocationId, tripId } = landing;
  // That of a landed trip stands in the list of its visit, too.
  const list = observedLocationId == null ? { tripId } : { observedLocationId };
  // A new landing without a rank, or with rank 0, goes to the end of its list. Samples are
  // flattened just when they are sent, so that leaving them out keeps the stored ones.
  return saveBeneath<Landing>(
    context,
    'Landing',
    {
      ...input,
      ...(!stored &&
        !landing.rankOrder && {
          rankOrder: nextRank(context, list, 'rankOrder'),
        }),
      rankOrderOnVessel: isSameVessel
        ? stored.rankOrderOnVessel
        : nextRank(context, { vesselId }, 'rankOrderOnVessel'),
      ...(samples && {
        samples: flattenTrees(store, 'Sample', samples, store.now(stored?.updateDate)),
      }),
    },
    KEPT,
  );
}

export function deleteLanding(context: Context, id: number): void {
  const landing = context.store.get<Landing>('Landing', id);
  // An id that is not stored is no error, so a repeated deletion passes.
  if (!landing) return;
  requireLandingWriter(context, landing);
  context.store.remove('Landing', id);
}

export const landingOperations = {
  landing: ({ id }: Reference, { store }: Context) => store.get('Landing', id),
  // The marking is looked up for the day of the landing, or for the present if it has no date. It
  // is added before paging, so it is there when the list is sorted.
  landings: (args: ListArgs, context: Context) =>
    pageOf(
      context.store,
      select(context, args).map((landing) =>
        withMarking(context.store, landing, landing.dateTime ?? context.store.now()),
      ),
      args,
    ),
  // Counts what the filter finds, whatever page is asked for.
  landingsCount: (args: ListArgs, context: Context) => select(context, args).length,

  saveLanding: ({ landing }: { landing: Input }, context: Context) => saveLanding(landing, context),
  // Saved one after the other, so each search for a rank sees the landings before it: two new ones
  // in an empty list get 1 and 2.
  saveLandings: ({ landings }: { landings: Input[] }, context: Context) =>
    landings.map((landing) => saveLanding(landing, context)),

  deleteLandings({ ids }: { ids: number[] }, context: Context): boolean {
    ids.forEach((id) => deleteLanding(context, id));
    return true;
  },

  updateLanding: ({ id }: Reference, { store }: Context) =>
    changesOf(store, 'updateLanding', 'Landing', id),
};
