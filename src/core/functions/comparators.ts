import { getPropertyByPath } from './objects';
import { isNil } from './values';

/**
 * Orders any two values, whatever their types: absent ones (and NaN) first, then numbers and dates, then texts by their
 * code units, then records, which all count as equal.
 */
export function compareValues(a: unknown, b: unknown): -1 | 0 | 1 {
  if (typeof a === 'string' && typeof b === 'string') return a < b ? -1 : a > b ? 1 : 0;
  const [rankA, valueA] = sortKey(a);
  const [rankB, valueB] = sortKey(b);
  if (rankA !== rankB) return rankA < rankB ? -1 : 1;
  return valueA < valueB ? -1 : valueA > valueB ? 1 : 0;
}

function sortKey(value: unknown): [rank: number, value: number | string] {
  // Dates give their instant.
  const primitive = value?.valueOf();
  if (isNil(primitive) || Number.isNaN(primitive)) return [0, 0];
  if (typeof primitive === 'number' || typeof primitive === 'boolean') {
    return [1, Number(primitive)];
  }
  return typeof primitive === 'string' ? [2, primitive] : [3, 0];
}

/** What a sorted copy of the list begins with. The other items are only compared with the last of these. */
export function firstSorted<T>(
  list: readonly T[],
  count: number,
  compare: (a: T, b: T) => number,
): T[] {
  if (count >= list.length) return list.slice().sort(compare);
  const first: T[] = [];
  for (const item of list) {
    if (first.length === count && compare(item, first[count - 1]) >= 0) continue;
    let [low, high] = [0, first.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (compare(item, first[middle]) < 0) high = middle;
      else low = middle + 1;
    }
    first.splice(low, 0, item);
    first.length = Math.min(first.length, count);
  }
  return first;
}

/** Ascending; items without the property count as having the default value. */
export function propertyComparator<T>(
  property: keyof T,
  defaultValue?: unknown,
): (a: T, b: T) => number {
  const read = (item: T) => (item[property] === undefined ? defaultValue : item[property]);
  return (a, b) => compareValues(read(a), read(b));
}

/** Ascending on several paths: the first whose values differ decides. */
export function propertiesPathComparator<T = unknown>(
  paths: readonly string[],
  defaultValues?: readonly unknown[],
): (a: T, b: T) => number {
  if (!paths?.length || (defaultValues && defaultValues.length < paths.length)) {
    throw new Error("Invalid arguments: missing 'keys' or array 'defaultValues' has a bad length");
  }
  const read = (item: T, index: number) =>
    getPropertyByPath(item, paths[index]) ?? defaultValues?.[index];
  return (a, b) => {
    for (let index = 0; index < paths.length; index++) {
      const order = compareValues(read(a, index), read(b, index));
      if (order !== 0) return order;
    }
    return 0;
  };
}
