import type { InMemoryCache } from '@apollo/client/cache';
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

interface CachedResult<T, L> {
  list: L;
  result: Record<string, unknown>;
  items: readonly T[];
}

interface ListChange<T> {
  items: readonly T[];
  /** The total changes by their number. */
  added?: readonly T[];
  removed?: readonly T[];
}

/** These say where an item stands in a list, not whether it belongs to it. */
const PAGE_VARIABLES = ['offset', 'size', 'sortBy', 'sortDirection', 'page'];

/** With which arguments the lists of this field were asked for, as far as the cache has the answers. */
export function argumentsOfCachedLists<A>(
  cache: Pick<InMemoryCache, 'extract'> | undefined,
  fieldName: string,
): A[] {
  const start = `${fieldName}(`;
  return Object.keys(cache?.extract()['ROOT_QUERY'] ?? {})
    .filter((name) => name.startsWith(start))
    .map((name) => JSON.parse(name.slice(start.length, -1)) as A);
}

/** Appends the item, sorts, and cuts the list back to its page size. */
export function insertIntoQueryCache<T extends CachedItem>(
  cache: ApolloCache,
  list: InsertIntoCachedList<T>,
): void {
  const item = { ...list.data };
  patchLists<T>(cache, [list], ({ items }) => ({
    items: toPage([...items, item], list),
    added: [item],
  }));
}

/** Appends to each list those of its items that it does not hold yet. */
export function addManyToQueryCache<T extends CachedItem>(
  cache: ApolloCache,
  ...lists: AddManyToCachedList<T>[]
): void {
  patchLists<T, AddManyToCachedList<T>>(cache, lists, ({ items, list }) => {
    const equals = list.equalsFn ?? isSameReference;
    const added = list.data.filter((item) => !items.some((other) => equals(item, other)));
    return { items: toPage([...items, ...added], list), added };
  });
}

/**
 * The number of items removed from these lists. Their records leave the cache, and with them the rows of every other
 * list that shows them.
 */
export function removeFromQueryCache<T extends CachedItem>(
  cache: ApolloCache,
  lists: CachedList[],
  isRemoved: (item: T) => boolean,
): number {
  const removed: T[] = [];
  const update = () => {
    patchLists<T>(cache, lists, ({ items }) => {
      const removedHere = items.filter(isRemoved);
      removed.push(...removedHere);
      return { items: items.filter((item) => !removedHere.includes(item)), removed: removedHere };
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
  if (!readList(cache, list)) return;
  patchLists<T>(cache, [list], ({ items }) => {
    const index = items.findIndex((item) => equalsFn(item, data));
    return index < 0
      ? { items: [...items, data], added: [data] }
      : { items: items.with(index, data) };
  });
}

/**
 * Lets every watch of the lists see their new items. All lists are read before the first is written: they can have
 * their total in common, which must not change twice for one item.
 */
function patchLists<T extends CachedItem, L extends CachedList = CachedList>(
  cache: ApolloCache,
  lists: L[],
  change: (cached: CachedResult<T, L>) => ListChange<T>,
): void {
  const changes = lists
    .flatMap((list) => readList<T, L>(cache, list) ?? warnUnknownPart(list.arrayFieldName))
    .map((cached) => ({ cached, ...change(cached) }))
    .filter(({ cached, items, added }) => added?.length || !hasSameItems(items, cached.items));
  for (const { cached, items } of changes) {
    const { query, variables, arrayFieldName = 'data', totalFieldName } = cached.list;
    const data = { ...cached.result, [arrayFieldName]: items };
    if (totalFieldName) {
      const total = cached.result[totalFieldName];
      const sharing = changes.filter((other) => sharesTotal(other.cached.list, cached.list));
      if (typeof total === 'number') data[totalFieldName] = total + countChange(sharing);
      else warnUnknownPart(totalFieldName);
    }
    cache.writeQuery({ query, variables, data, overwrite: true });
  }
}

function readList<T, L extends CachedList>(
  cache: ApolloCache,
  list: L,
): CachedResult<T, L> | undefined {
  const { query, variables, arrayFieldName = 'data' } = list;
  const { result } = cache.diff<Record<string, unknown>>({
    query,
    variables,
    optimistic: false,
    returnPartialData: false,
  });
  const held = result?.[arrayFieldName];
  // A server may have nothing for an empty list.
  const items = held === null ? [] : held;
  return result && Array.isArray(items) ? { list, result, items } : undefined;
}

function sharesTotal(a: CachedList, b: CachedList): boolean {
  const content = ({ variables }: CachedList) =>
    JSON.stringify(variables, (key, value) => (PAGE_VARIABLES.includes(key) ? undefined : value));
  return a.query === b.query && content(a) === content(b);
}

function countChange(changes: ListChange<CachedItem>[]): number {
  const count = (items: CachedItem[]) => new Set(items.map(({ id }) => id)).size;
  return (
    count(changes.flatMap(({ added = [] }) => added)) -
    count(changes.flatMap(({ removed = [] }) => removed))
  );
}

function hasSameItems(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a.length === b.length && a.every((item, index) => item === b[index]);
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

function warnUnknownPart(fieldName = 'data'): [] {
  console.warn(`[graphql] Unable to update cached query. Unknown result part: ${fieldName}`);
  return [];
}
