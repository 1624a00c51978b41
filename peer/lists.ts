/*
 * Filters, searches, sorts and cuts lists of records from the store. filterOf turns a filter into
 * one test, to which textFilter adds the text search; pageOf orders the records it is given and
 * returns one slice of them. Search and sort both read their fields through valueAt, which follows
 * dotted paths across references and asks entityOf for the table to look in. The store is only
 * read here, and pageOf hands back the same record objects, not copies.
 */
import type { Doc, Store } from './store';
import { entityOf, LEVELS } from './kinds';

export interface Page {
  offset?: number | null;
  /** 100 by default; -1 for all. */
  size?: number | null;
  sortBy?: string | null;
  sortDirection?: string | null;
}

export interface ListFilter {
  id?: number | null;
  label?: string | null;
  name?: string | null;
  searchText?: string | null;
  searchAttribute?: string | null;
  searchAttributes?: string[] | null;
  levelId?: number | null;
  levelIds?: number[] | null;
  levelLabel?: string | null;
  levelLabels?: string[] | null;
  statusId?: number | null;
  statusIds?: number[] | null;
  includedIds?: number[] | null;
  excludedIds?: number[] | null;
}

type Test = (doc: Doc) => boolean;

/** The test that all criteria of a filter make together. */
export function filterOf(store: Store, kind: string, filter?: ListFilter | null): Test {
  if (!filter) return () => true;
  const tests: Test[] = [];
  // A single value wins over the list given beside it: levelId 3 with levelIds [4, 5] accepts only
  // 3. A missing or empty list adds no test, so includedIds [] lets every record through rather
  // than none.
  const isOneOf = (field: string, values?: unknown[] | null, value?: unknown) => {
    const accepted = value == null ? values : [value];
    if (accepted?.length) tests.push((doc) => accepted.includes(doc[field]));
  };
  isOneOf('id', null, filter.id);
  isOneOf('label', null, filter.label);
  isOneOf('name', null, filter.name);
  isOneOf('statusId', filter.statusIds, filter.statusId);
  isOneOf('levelId', filter.levelIds, filter.levelId);
  isOneOf('id', filter.includedIds);
  const { excludedIds } = filter;
  if (excludedIds?.length) tests.push((doc) => !excludedIds.includes(doc.id));
  const levelLabels = filter.levelLabel ? [filter.levelLabel] : filter.levelLabels;
  if (levelLabels?.length) {
    // A kind without a table of levels yields no ids, so a level label asked of it accepts no
    // record.
    const levels = LEVELS[kind] ? store.all(LEVELS[kind]) : [];
    const ids = levels.filter((level) => levelLabels.includes(level.label!)).map(({ id }) => id);
    tests.push((doc) => ids.includes(doc.levelId!));
  }
  const attributes = filter.searchAttribute ? [filter.searchAttribute] : filter.searchAttributes;
  tests.push(textFilter(store, filter.searchText, attributes));
  return (doc) => tests.every((test) => test(doc));
}

/**
 * Whether a text is found in one of the attributes: codes match from their start, other texts anywhere; "*" stands for
 * any run of characters, and case is ignored.
 */
export function textFilter(store: Store, text?: string | null, attributes?: string[] | null): Test {
  const words = text?.trim();
  if (!words || words === '*') return () => true;
  // The star is left out of the escaped characters so that the second step still finds it: "a.b*c"
  // becomes "a\.b.*c".
  const pattern = words.replace(/[.+?^${}()|[\]\\]/g, '\\$&').replace(/\*+/g, '.*');
  const start = new RegExp('^' + pattern, 'i');
  const anywhere = new RegExp(pattern, 'i');
  const searched = (attributes?.length ? attributes : ['label', 'name']).map((path) => ({
    path: path.split('.'),
    pattern: /(label|code)$/i.test(path) ? start : anywhere,
  }));
  return (doc) =>
    searched.some(({ path, pattern }) => pattern.test(String(valueAt(store, doc, path) ?? '')));
}

/** The value at a path, which may lead through references. */
export function valueAt(store: Store, doc: Doc, path: string[]): unknown {
  // For "location.name", the first step takes the id from location.id, else from locationId, and
  // fetches the full record; the last step reads the name there. The last key is followed as a
  // reference only when the record has no such field. A reference that the store does not hold
  // falls back to what the record itself carries.
  return path.reduce<unknown>((value, key, index) => {
    const record = value as Doc | null | undefined;
    const isLast = index === path.length - 1;
    if (record == null || (isLast && record[key] !== undefined)) return record?.[key];
    const id = (record[key] as Doc | undefined)?.id ?? record[key + 'Id'];
    return (id == null ? undefined : store.get(entityOf(key), id)) ?? record[key];
  }, doc);
}

/** A list is sorted by a reference as people read it: by its label, else its name. Of several, the first counts. */
function sortKey(store: Store, doc: Doc, path: string[]): unknown {
  // Flattening treats one value and an array alike; an empty array gives undefined, which sorts
  // with the missing values.
  const [value] = [valueAt(store, doc, path)].flat() as (Partial<Doc> | null | undefined)[];
  if (value === null || typeof value !== 'object') return value;
  const record = store.get(entityOf(path.at(-1)!), value.id) ?? value;
  return record.label ?? record.name ?? record['lastName'];
}

const collator = new Intl.Collator('en', { sensitivity: 'base' });

function compare(a: unknown, b: unknown): number {
  // Missing values come first in ascending order, and therefore last in descending order.
  if (a == null || b == null) return a == null ? (b == null ? 0 : -1) : 1;
  if (typeof a === 'number' && typeof b === 'number') return a - b;
  return collator.compare(String(a), String(b));
}

export function pageOf<T extends Doc>(store: Store, docs: T[], page: Page): T[] {
  const sortBy = page.sortBy || 'id';
  const path = (sortBy === 'status' ? 'statusId' : sortBy).split('.');
  const direction = page.sortDirection?.toLowerCase() === 'desc' ? -1 : 1;
  const offset = page.offset ?? 0;
  const size = page.size ?? 100;
  // Keys are read once per record, not at each comparison. Equal keys fall back to the id, so that
  // the order is the same for each page of an unchanged list. Offset 200 with size 100 gives
  // positions 200 to 299.
  return docs
    .map((doc) => ({ doc, key: sortKey(store, doc, path) }))
    .sort((a, b) => direction * (compare(a.key, b.key) || a.doc.id - b.doc.id))
    .slice(offset, size < 0 ? undefined : offset + size)
    .map(({ doc }) => doc);
}
