import { isNil } from '@core/functions';
import type { StoreChange } from '@core/storage/entities-storage';
import { numberKey, Numbers } from './named-records';
import type { Courier } from './outbox-couriers';
import { NOTHING_OPEN, Saved, toChange, Waiting } from './outbox-waiting';

/** The server has a record. */
export interface Arrival {
  sent: Saved;
  /** By others, before this device had an answer: what was typed here is no change of their text, but waits beside it. */
  isCorrected?: boolean;
}

/** What that changes on the device. */
export interface ArrivalChanges {
  entries: Waiting[];
  /** What the server calls those that were made here. */
  numbers?: Numbers;
  others?: StoreChange[];
}

/** What was saved or completed anew without another text is unchanged. */
const STATES = new Set(['synchronizationStatus', 'updateDate']);

/** @param latest as it waits by now */
export function changesOfArrival(
  courier: Courier,
  left: Waiting,
  latest: Waiting | undefined,
  arrival: Arrival,
): ArrivalChanges {
  const { type, record } = left;
  const { sent } = arrival;
  const isAllThere =
    !latest || isThere(courier, latest.record, sent) || isAsItLeft(left, latest, arrival);
  return {
    entries: arrivedEntries(courier, left, isAllThere ? undefined : latest, arrival),
    numbers: record.id < 0 ? { [numberKey(type, record.id)]: sent.id } : {},
  };
}

/**
 * What is known of a record that the server has, and what waits of it.
 * @param typed since it left, if anything
 */
export function arrivedEntries(
  courier: Courier,
  left: Waiting,
  typed: Waiting | undefined,
  { sent, isCorrected }: Arrival,
): Waiting[] {
  const known = { ...left, ...NOTHING_OPEN, parent: undefined, sent, isCorrected };
  if (!typed) return [known];
  const change = toChange(typed, sent, courier, isCorrected);
  // Open pages may still have the number of the device.
  return left.record.id < 0 ? [change, { ...known, id: undefined }] : [change];
}

/** Whether the server has all that was typed. What waits for its numbers can't be compared. */
export function isThere(courier: Courier, typed: object, stored: object): boolean {
  return courier.isSame(typed, stored) && !courier.waitsForNumbers?.(typed);
}

export function isAsItLeft(left: Waiting, latest: Waiting, { isCorrected }: Arrival): boolean {
  // Nobody knows which try others have corrected.
  const tries = isCorrected ? left.note!.sent : [left.record];
  return tries.every((sent) => isUnchanged(sent, latest.record));
}

/** Whether its user has typed nothing in between. */
export function isUnchanged(before: object, after: object): boolean {
  return essenceOf(before) === essenceOf(after);
}

/** What was changed since its user has sent it as complete stays open. */
export function completionOf({ toComplete }: Waiting, isAsAsked: boolean): Waiting['toComplete'] {
  return isAsAsked ? toComplete : toComplete && 'changed';
}

function essenceOf(record: object): string {
  return JSON.stringify(record, (name, value) => {
    if (STATES.has(name) || isNil(value) || (Array.isArray(value) && !value.length)) {
      return undefined;
    }
    // Its texts are the vessel's own: they follow when that arrives.
    if (name === 'vesselSnapshot') return value.id;
    if (typeof value !== 'object' || Array.isArray(value)) return value;
    return Object.fromEntries(Object.entries(value).sort(([a], [b]) => a.localeCompare(b)));
  });
}
