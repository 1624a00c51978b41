import { isDate } from '@core/functions';

/** Fields that lead up from a record: to the one that holds it, or to the group that it belongs to. */
const PARENT_FIELDS = ['parent', 'parentGroup'];

/**
 * Copies data with everything in it, so that an edit can be taken back. Classes are kept, dates and other values
 * without own fields to change are shared, and so are the parents above the copied record.
 */
export function deepCopy<T>(value: T, copies = new Map<unknown, unknown>()): T {
  if (typeof value !== 'object' || value === null || isDate(value)) return value;
  if (copies.has(value)) return copies.get(value) as T;
  if (Array.isArray(value)) {
    const list: unknown[] = [];
    copies.set(value, list);
    value.forEach((item) => list.push(deepCopy(item, copies)));
    return list as T;
  }
  const copy = Object.create(Object.getPrototypeOf(value)) as Record<string, unknown>;
  copies.set(value, copy);
  for (const [key, field] of Object.entries(value)) {
    copy[key] = PARENT_FIELDS.includes(key)
      ? (copies.get(field) ?? field)
      : deepCopy(field, copies);
  }
  return copy as T;
}
