import type { ApolloCache } from '@apollo/client/core';

/** Fields of the schema that list, or count, what the administration of reference data edits. */
const LISTS = [
  'referentials',
  'referentialsCount',
  'referentialLevels',
  'pmfms',
  'taxonNames',
  'metiers',
  'analyticReferences',
  'persons',
  'personsCount',
  'programs',
  'programsCount',
  'strategies',
  'strategiesCount',
];

/**
 * Belongs into the cache update of every write of reference data: open lists ask the server again, and so does the next
 * search in a field.
 */
export function dropCachedReferenceLists(cache: ApolloCache): void {
  LISTS.forEach((fieldName) => cache.evict({ id: 'ROOT_QUERY', fieldName }));
}
