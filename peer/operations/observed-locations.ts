/*
 * Lists, saves and deletes observed locations together with the landings made at them. Landings
 * are stored as records of their own that point back through observedLocationId, so landingsOf
 * finds them by scanning that kind. Saving can replace the whole set of landings, and deleting
 * moves the record with its landings into the trash as one document. The list and the count share
 * select, which keeps their filters and rights equal. Records that exist already must pass
 * requireOpen before they are changed or deleted.
 */
import { requireRecord } from '../children';
import type { Context } from '../context';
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
import type { Reference } from '../store';
import { deleteLanding, saveLanding, type Landing } from './landings';
import { trashOf } from './messages';

export interface ObservedLocation extends RootDoc {
  startDateTime: string;
  endDateTime?: string | null;
  location: Reference;
}

interface ListArgs extends Page {
  filter?: (RootFilter & { locationId?: number | null }) | null;
  trash?: boolean | null;
}

interface SaveArgs {
  observedLocation: Input & { location?: Reference | null; landings?: Input[] | null };
  options?: { withLanding?: boolean | null } | null;
}

function select(context: Context, { filter, trash }: ListArgs): ObservedLocation[] {
  // The check receives the trash flag because the same query serves live and trashed records, and
  // it runs before anything is read from the store.
  requireReader(context, trash);
  const isFound = rootFilter<ObservedLocation>(
    context,
    filter,
    ({ startDateTime }) => startDateTime,
    ({ endDateTime }) => endDateTime,
  );
  return context.store
    .all<ObservedLocation>(trash ? trashOf('ObservedLocation') : 'ObservedLocation')
    .filter(
      (record) =>
        (filter?.locationId == null || record.location.id === filter.locationId) && isFound(record),
    );
}

export function landingsOf({ store }: Context, observedLocationId: number): Landing[] {
  return store
    .all<Landing>('Landing')
    .filter((landing) => landing.observedLocationId === observedLocationId);
}

function saveObservedLocation({ observedLocation, options }: SaveArgs, context: Context) {
  // Landings are taken out of the input so that they are not stored inside the observed location;
  // without the withLanding option they are dropped here.
  const { landings, ...input } = observedLocation;
  const stored = context.store.get<ObservedLocation>('ObservedLocation', input.id);
  // The check looks at the stored record and not at the input, so what a caller sends cannot make
  // a closed record look open.
  if (stored) requireOpen(stored);
  requireRecord(context, 'Location', input.location?.id);
  const saved = saveRoot<ObservedLocation>(context, 'ObservedLocation', input);
  if (options?.withLanding) {
    // The observed location is saved first because a new one has no id before that, and its
    // landings need it. The sent list is then the full set: with landings 1, 2 and 3 stored,
    // sending 2 and a new one deletes 1 and 3. With the option set, a null or missing list deletes
    // them all.
    const sent = (landings ?? []).map((landing) =>
      saveLanding({ ...landing, observedLocationId: saved.id }, context),
    );
    landingsOf(context, saved.id)
      .filter(({ id }) => !sent.some((landing) => landing.id === id))
      .forEach(({ id }) => deleteLanding(context, id));
  }
  return saved;
}

function deleteObservedLocation(context: Context, id: number): void {
  const { store } = context;
  const record = store.get<ObservedLocation>('ObservedLocation', id);
  if (!record) return;
  requireWriter(context, record);
  requireOpen(record);
  // The landings are read before anything is removed, as the copy in the trash is the one place
  // that keeps them afterwards.
  const landings = landingsOf(context, id);
  const trash = trashOf('ObservedLocation');
  const updateDate = store.now(record.updateDate);
  // The copy gets an id from the trash's own numbering, so it differs from the id that the record
  // had. It is written before the removals below, which keeps the data in the store at every step.
  store.put(trash, { ...record, landings, updateDate, id: store.nextId(trash) });
  landings.forEach((landing) => store.remove('Landing', landing.id));
  store.remove('ObservedLocation', id);
}

export const observedLocationOperations = {
  observedLocation: ({ id }: Reference, { store }: Context) => store.get('ObservedLocation', id),
  observedLocations: (args: ListArgs, context: Context) =>
    pageOf(context.store, select(context, args), args),
  observedLocationsCount: (args: ListArgs, context: Context) => select(context, args).length,

  saveObservedLocation,
  ...qualityOperations('ObservedLocation'),

  deleteObservedLocations({ ids }: { ids: number[] }, context: Context): boolean {
    ids.forEach((id) => deleteObservedLocation(context, id));
    return true;
  },

  updateObservedLocation: ({ id }: Reference, { store }: Context) =>
    changesOf(store, 'updateObservedLocation', 'ObservedLocation', id),
};
