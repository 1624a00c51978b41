/*
 * Gives one set of operations for all kinds of reference records, with LEVELS as the list of kinds
 * that exist and the level above each. The name of a kind comes from the caller and passes through
 * table, which refuses unknown ones before the store is asked for them. Lists and counts share
 * select, so a join changes both in the same way. Deletions leave a time behind that
 * lastUpdateDate takes into account, because a removed record can no longer show its own.
 */
import type { Context } from '../context';
import { Codes, codedError } from '../errors';
import { entityOf, LEVELS } from '../kinds';
import { filterOf, pageOf, textFilter, type ListFilter, type Page } from '../lists';
import { changesOf } from '../notifications';
import { remove, save, type Input } from '../records';
import type { Doc } from '../store';
import { CONFIGURATION_ID } from './configuration';

type Filter = ListFilter & { searchJoin?: string | null };
type ListArgs = Page & { entityName?: string; filter?: Filter };

/**
 * The test is for the key and not its value, so kinds without a level above them are accepted too.
 */
function table(entityName?: string): string {
  if (!entityName || !(entityName in LEVELS)) {
    throw codedError(Codes.BAD_REQUEST, `No table of reference records named "${entityName}"`);
  }
  return entityName;
}

/** The records that a filter selects. One with a join is searched, and shown, by the label and name of the joined record. */
export function select({ store }: Context, kind: string, filter?: Filter | null): Doc[] {
  if (!filter?.searchJoin) return store.all(kind).filter(filterOf(store, kind, filter));
  const { searchJoin, searchText, searchAttribute, ...others } = filter;
  // Lowering the first letter turns a join such as "Location" into the field name "location", from
  // which "locationId" is built below.
  const field = searchJoin.charAt(0).toLowerCase() + searchJoin.slice(1);
  // The search text is meant for the joined record, so it is kept out of the filter on the records
  // themselves.
  const isFound = textFilter(store, searchText, searchAttribute ? [searchAttribute] : null);
  return store
    .all(kind)
    .filter(filterOf(store, kind, others))
    .flatMap((doc) => {
      // The record's own field comes first. Without it, levelId serves as the link, but only if
      // the joined kind is the level of this kind; otherwise levelId would point into an unrelated
      // table.
      const id = doc[`${field}Id`] ?? (LEVELS[kind] === entityOf(field) ? doc.levelId : null);
      const joined = store.get(entityOf(field), id);
      // Records without a joined record are left out. The others are returned as copies under
      // their own id, so the stored label and name stay unchanged and a caller can fetch the
      // original by id.
      return joined && isFound(joined) ? [{ ...doc, label: joined.label, name: joined.name }] : [];
    });
}

/** Before the login only departments can be read: a new account needs one. */
function requireReader(context: Context, entityName?: string): void {
  if (entityName !== 'Department') context.require('GUEST');
}

export const referentialOperations = {
  referentials({ entityName, filter, ...page }: ListArgs, context: Context) {
    requireReader(context, entityName);
    const kind = table(entityName);
    return pageOf(context.store, select(context, kind, filter), page);
  },

  referentialsCount({ entityName, filter }: ListArgs, context: Context) {
    requireReader(context, entityName);
    return select(context, table(entityName), filter).length;
  },

  referentialTypes: () => Object.entries(LEVELS).map(([id, level]) => ({ id, level })),

  referentialLevels({ entityName }: { entityName?: string }, { store }: Context) {
    const level = LEVELS[table(entityName)];
    // A kind that has no level above it gives an empty list and not an error.
    return level ? pageOf(store, store.all(level), { size: 1000, sortBy: 'label' }) : [];
  },

  /** Deletions count too: the table of deletions keeps the time of the last one. */
  lastUpdateDate(_args: unknown, { store }: Context) {
    // Dates are compared as text. Records without a date are passed over, and the result is an
    // empty text if none has one.
    return [...Object.keys(LEVELS), 'Deletion']
      .flatMap((kind) => store.all(kind))
      .reduce((last, { updateDate }) => (updateDate && updateDate > last ? updateDate : last), '');
  },

  // The kind is taken from each record, so one call can save records of several kinds.
  saveReferentials: ({ referentials }: { referentials: Input[] }, context: Context) =>
    referentials.map((input) => save(context, table(input['entityName'] as string), input)),

  /** Supervisors edit programs and their strategies; everything else is for administrators. */
  deleteReferentials(
    { entityName, ids }: { entityName?: string; ids: number[] },
    context: Context,
  ) {
    const kind = table(entityName);
    const isProgram = kind === 'Program' || kind === 'Strategy';
    context.require(isProgram ? 'SUPERVISOR' : 'ADMIN', true);
    // This comes before the first removal, so a list that includes the configuration is refused as
    // a whole.
    if (kind === 'Software' && ids.includes(CONFIGURATION_ID)) {
      throw codedError(Codes.DENY_DELETION, 'This record holds the configuration');
    }
    ids.forEach((id) => remove(context, kind, id));
    // Renewed after the removals, and also when the list of ids is empty.
    context.store.put('Deletion', { id: 1, updateDate: context.store.now() });
    return true;
  },

  updateReferential: ({ entityName, id }: { entityName: string; id: number }, { store }: Context) =>
    changesOf(store, 'updateReferential', table(entityName), id),
};
