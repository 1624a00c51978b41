/*
 * Reads, groups, filters and sorts arrays, many of them possibly absent. Grouping, dropping
 * duplicates and sorting leave the given array as it is and accept null or undefined. The two
 * removing functions need a real array and change it in place, so whoever else holds that array
 * sees the result.
 */
import { compareValues } from './comparators';
import { isNil, isNotNil } from './values';

export function isNotEmptyArray<A extends readonly unknown[]>(
  array: A | null | undefined,
): array is A {
  return isNotNil(array) && array.length > 0;
}

export function isEmptyArray(array: readonly unknown[] | null | undefined): boolean {
  return !isNotEmptyArray(array);
}

export function firstArrayValue<T>(array: readonly T[] | null | undefined): T | undefined {
  return array?.[0];
}

export function arraySize(array: readonly unknown[] | null | undefined): number {
  return array?.length ?? 0;
}

export function arrayGroupBy<T, K extends keyof T>(
  array: readonly T[] | null | undefined,
  property: K,
): Map<T[K], T[]> | null {
  if (isNil(array)) return null;
  const groups = new Map<T[K], T[]>();
  for (const item of array) {
    // A Map compares objects by identity, so two date objects of the same instant would open two
    // groups.
    const group = groups.get(item[property]);
    if (group) group.push(item);
    else groups.set(item[property], [item]);
  }
  return groups;
}

/** Keeps the first of the items that are identical, or that have the same value of the property. */
export function removeDuplicatesFromArray<T, N extends null | undefined = never>(
  array: T[] | N,
  property?: keyof NonNullable<T>,
): T[] | N {
  // An empty array comes back as the same object, not as a copy.
  if (!isNotEmptyArray(array)) return array;
  const seen = new Set<unknown>();
  return array.filter((item) => {
    if (isNil(item)) return false;
    // Items that lack the property share the key undefined, so only the first of them stays.
    const key = property === undefined ? item : (item as NonNullable<T>)[property];
    const isNew = !seen.has(key);
    seen.add(key);
    return isNew;
  });
}

/** Takes the matching elements out of the array itself and returns them. */
export function removeAll<T>(array: T[], predicate: (item: T) => boolean): T[] {
  const removed: T[] = [];
  const kept: T[] = [];
  for (const item of array) (predicate(item) ? removed : kept).push(item);
  // Writes only after the last predicate call, so a predicate that throws leaves the array
  // untouched. Removing the even numbers from 1 to 5 puts 1, 3, 5 in the first three places, and
  // the new length cuts off the rest.
  kept.forEach((item, index) => (array[index] = item));
  array.length = kept.length;
  return removed;
}

/** Takes the first matching element out of the array itself and returns it. */
export function remove<T>(array: T[], predicate: (item: T) => boolean): T | undefined {
  const index = array.findIndex((item) => predicate(item));
  return index < 0 ? undefined : array.splice(index, 1)[0];
}

export function sortByProperty<T, N extends null | undefined = never>(
  array: T[] | N,
  property: keyof T,
): T[] | N {
  if (!isNotEmptyArray(array)) return array;
  return array.slice().sort((a, b) => compareValues(a[property], b[property]));
}
