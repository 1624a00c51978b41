import type { ApolloCache, OperationVariables } from '@apollo/client/core';
import type { DocumentNode } from 'graphql';

/** A list query whose result is in the client's cache. */
export interface CachedList {
  query: DocumentNode;
  variables?: OperationVariables;
  /** Field of the result that holds the list; "data" by default. */
  arrayFieldName?: string;
  /** Field of the result that holds the number of all items; no total is touched without it. */
  totalFieldName?: string;
}

/** A row of a cached list, as the server sent it. */
export interface CachedItem {
  id?: number | string | null;
  entityName?: string;
  __typename?: string;
}

export interface InsertIntoCachedList<T> extends CachedList {
  data: T;
  sortFn?: (a: T, b: T) => number;
}

export interface AddManyToCachedList<T> extends CachedList {
  data: T[];
  sortFn?: (a: T, b: T) => number;
  equalsFn?: (a: T, b: T) => boolean;
}

export interface UpdateInCachedList<T> extends CachedList {
  data: T;
  equalsFn?: (a: T, b: T) => boolean;
}

interface ListChange<T> {
  items: T[];
  /** Added to the total. */
  count: number;
}

/** Appends the item, sorts, and cuts the list back to its page size. */
export function insertIntoQueryCache<T>(cache: ApolloCache, list: InsertIntoCachedList<T>): void {
  patchList<T>(cache, list, (items) => ({
    items: toPage([...items, { ...list.data }], list),
    count: 1,
  }));
}

/** Appends those items that the list does not hold yet. */
export function addManyToQueryCache<T extends CachedItem>(
  cache: ApolloCache,
  list: AddManyToCachedList<T>,
): void {
  const equals = list.equalsFn ?? isSameReference;
  if (!list.data?.length) return;
  patchList<T>(cache, list, (items) => {
    const added = list.data.filter((item) => !items.some((other) => equals(item, other)));
    return { items: toPage([...items, ...added], list), count: added.length };
  });
}

/**
 * The number of removed items. Their records leave the cache, and with them the rows of every other list that shows
 * them.
 */
export function removeFromQueryCache<T extends CachedItem>(
  cache: ApolloCache,
  list: CachedList,
  isRemoved: (item: T) => boolean,
): number {
  let removed: T[] = [];
  const update = () => {
    patchList<T>(cache, list, (items) => {
      removed = items.filter(isRemoved);
      return { items: items.filter((item) => !removed.includes(item)), count: -removed.length };
    });
    removed.forEach((item) => cache.evict({ id: cache.identify({ ...(item as object) }) }));
  };
  cache.batch({ update });
  return removed.length;
}

/** Replaces the equal item, else appends the new one; neither sorts nor cuts. */
export function updateToQueryCache<T extends CachedItem>(
  cache: ApolloCache,
  list: UpdateInCachedList<T>,
): void {
  const { data, equalsFn = isSameId } = list;
  const change = (items: readonly T[]) => {
    const index = items.findIndex((item) => equalsFn(item, data));
    return index < 0
      ? { items: [...items, data], count: 1 }
      : { items: items.with(index, data), count: 0 };
  };
  patchList<T>(cache, list, change, { optional: true });
}

/** Lets every watch of the list see its new items. */
function patchList<T>(
  cache: ApolloCache,
  { query, variables, arrayFieldName = 'data', totalFieldName }: CachedList,
  change: (items: readonly T[]) => ListChange<T>,
  { optional = false } = {},
): void {
  const result = cache.readQuery<Record<string, unknown>>({ query, variables });
  const items = result?.[arrayFieldName];
  if (!Array.isArray(items)) {
    if (!optional) warnUnknownPart(arrayFieldName);
    return;
  }
  const changed = change(items);
  if (changed.count === 0 && changed.items.every((item, index) => item === items[index])) return;
  const data = { ...result, [arrayFieldName]: changed.items };
  if (totalFieldName) {
    const total = result?.[totalFieldName];
    if (typeof total === 'number') data[totalFieldName] = total + changed.count;
    else warnUnknownPart(totalFieldName);
  }
  cache.writeQuery({ query, variables, data, overwrite: true });
}

function toPage<T>(
  items: T[],
  { sortFn, variables }: { sortFn?: (a: T, b: T) => number; variables?: OperationVariables },
): T[] {
  if (sortFn) items.sort(sortFn);
  const size = variables?.['size'];
  return typeof size === 'number' && size > 0 ? items.slice(0, size) : items;
}

function isSameId(a: CachedItem, b: CachedItem): boolean {
  return a.id === b.id;
}

function isSameReference(a: CachedItem, b: CachedItem): boolean {
  return isSameId(a, b) && a.entityName === b.entityName;
}

function warnUnknownPart(fieldName: string): void {
  console.warn(`[graphql] Unable to update cached query. Unknown result part: ${fieldName}`);
}
