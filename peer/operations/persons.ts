/*
 * Searches, saves and deletes persons. The list, the count and the check for a free email all go
 * through select, so they agree on what matches. Saving refuses an email that another person
 * already has, with an error code of its own.
 */
import type { Context, Person } from '../context';
import { Codes, codedError } from '../errors';
import { pageOf, textFilter, type Page } from '../lists';
import { remove, save, type Input } from '../records';

interface PersonFilter {
  email?: string;
  pubkey?: string;
  searchText?: string;
  searchAttribute?: string;
  statusIds?: number[];
  userProfiles?: string[];
  excludedIds?: number[];
}

/**
 * Criteria add up, and one that is missing or empty restricts nothing: an empty statusIds list
 * lets all statuses through. For userProfiles, one shared profile is enough.
 */
function select({ store }: Context, filter: PersonFilter = {}): Person[] {
  const { email, pubkey, statusIds, userProfiles, excludedIds, searchAttribute } = filter;
  // A search attribute replaces the default three instead of joining them.
  const attributes = searchAttribute
    ? [searchAttribute]
    : ['lastName', 'firstName', 'department.name'];
  const isFound = textFilter(store, filter.searchText, attributes);
  return store
    .all<Person>('Person')
    .filter(
      (person) =>
        (!email || person.email?.toLowerCase() === email.toLowerCase()) &&
        (!pubkey || person.pubkey === pubkey) &&
        (!statusIds?.length || statusIds.includes(person.statusId!)) &&
        (!userProfiles?.length || person.profiles.some((held) => userProfiles.includes(held))) &&
        !excludedIds?.includes(person.id) &&
        isFound(person),
    );
}

function requireFreeEmail(context: Context, { id, email }: Input & { email?: string }): void {
  // The search ignores case, so "Ann@x" collides with "ann@x". A person's own record is left out
  // by id, which lets them be saved again with the same email; a new person has no id, so any
  // match is refused.
  if (email && select(context, { email }).some((person) => person.id !== id)) {
    throw codedError(Codes.ACCOUNT_ALREADY_EXISTS, `${email} belongs to another person`);
  }
}

export const personOperations = {
  persons: ({ filter, ...page }: Page & { filter?: PersonFilter }, context: Context) =>
    pageOf(context.store, select(context, filter ?? {}), page),

  personsCount: ({ filter }: { filter?: PersonFilter }, context: Context) =>
    select(context, filter ?? {}).length,

  savePersons: ({ persons }: { persons: Input[] }, context: Context) =>
    persons.map((person) => {
      // Check and save alternate person by person, so a later entry of the list is checked after
      // the earlier ones were saved.
      requireFreeEmail(context, person);
      return save(context, 'Person', person);
    }),

  deletePersons({ ids }: { ids?: number[] }, context: Context) {
    ids?.forEach((id) => remove(context, 'Person', id));
    return true;
  },
};
