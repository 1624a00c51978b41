import { isDate } from '@core/functions';

/** Whether two values of a form say the same: an emptied field equals one that was never filled. */
export function isSameValue(
  a: unknown,
  b: unknown,
  compared = new Map<unknown, unknown>(),
): boolean {
  if (a === b || (isEmpty(a) && isEmpty(b))) return true;
  if (!isObject(a) || !isObject(b)) return false;
  if (isDate(a) || isDate(b)) return isDate(a) && isDate(b) && a.valueOf() === b.valueOf();
  // Records may lead back to those that hold them.
  if (compared.get(a) === b) return true;
  compared.set(a, b);
  const keys = new Set([...Object.keys(a), ...Object.keys(b)]);
  return [...keys].every((key) => isSameValue(a[key], b[key], compared));
}

function isEmpty(value: unknown): boolean {
  return value === undefined || value === null || value === '';
}

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}
