import { DateValue, fromDateISOString, isNil } from '@core/functions';

type Identifier = number | null | undefined;

/**
 * Two numbers of the same kind (both of the server, or both of the device) decide alone. Otherwise nothing is said: the
 * content tells whether a new or local record is the saved one.
 */
export function equalIdentifiers(a: Identifier, b: Identifier): boolean | undefined {
  if (isNil(a) || isNil(b) || a < 0 !== b < 0) return undefined;
  return a === b;
}

/** The same instant, or both missing. */
export function equalDates(
  a: DateValue | null | undefined,
  b: DateValue | null | undefined,
): boolean {
  return fromDateISOString(a)?.valueOf() === fromDateISOString(b)?.valueOf();
}

/** Both have it, and it is the same record. */
export function sameReference(
  a: { id?: number | null } | null | undefined,
  b: { id?: number | null } | null | undefined,
): boolean {
  return !isNil(a?.id) && a.id === b?.id;
}

/** Where one of both lacks the value, it says nothing. */
export function equalOrMissing<T>(a: T | null | undefined, b: T | null | undefined): boolean {
  return isNil(a) || isNil(b) || a === b;
}
