import { isNil } from '@core/functions';
import { PlainObject } from '@core/model';
import { EntitiesStorage } from '@core/storage/entities-storage';
import type { Waiting } from './outbox-waiting';

/** By type and number on the device: `{ "LandingVO:-8": 77 }`, and 0 for what was deleted here. */
export type Numbers = Record<string, number>;

export interface RecordName {
  type: string;
  id: number;
}

const VESSEL = 'VesselVO';

/** What names what: where the records of a type have the numbers of others. */
const NAMES: Record<string, Record<string, string>> = {
  TripVO: {
    observedLocationId: 'ObservedLocationVO',
    'landing.id': 'LandingVO',
    'landing.observedLocationId': 'ObservedLocationVO',
    'landing.vesselSnapshot.id': VESSEL,
    'vesselSnapshot.id': VESSEL,
    'sale.vesselSnapshot.id': VESSEL,
  },
  LandingVO: {
    observedLocationId: 'ObservedLocationVO',
    tripId: 'TripVO',
    'vesselSnapshot.id': VESSEL,
  },
  OperationVO: { tripId: 'TripVO' },
};
const WAITING = 'Waiting';
/** Of an observed location and a trip, a landing belongs to the first. */
const PARENT_KEYS = ['observedLocationId', 'tripId'];

export function numberKey(type: string, id: number | string): string {
  return `${type}:${id}`;
}

export function typeOf(key: string): string {
  return key.slice(0, key.indexOf(':'));
}

/** Below which a record was made. */
export function parentOf(type: string, record: object): RecordName | undefined {
  const key = PARENT_KEYS.find((each) => !isNil((record as PlainObject)[each]));
  const parentType = key && NAMES[type]?.[key];
  return parentType ? { type: parentType, id: (record as PlainObject)[key] as number } : undefined;
}

/** The stores whose records may name one of these. */
export function findNamingStores(numbers: Numbers): string[] {
  const named = new Set(Object.keys(numbers).map(typeOf));
  const types = Object.keys(NAMES).filter((type) =>
    Object.values(NAMES[type]).some((other) => named.has(other)),
  );
  const stores = types.flatMap((type) => [type, EntitiesStorage.TRASH_PREFIX + type]);
  // What waits is for the server: it can't name what was restored on the device.
  const isSent = Object.values(numbers).some((id) => id > 0);
  return isSent && stores.length ? [...stores, WAITING] : stores;
}

/** Also of a record that memory holds only in part: a trip lacks its sale there, which names a vessel. */
export function mayName(store: string, record: object, numbers: Numbers): boolean {
  const isOfSale = store === 'TripVO' && Object.keys(numbers).some((key) => typeOf(key) === VESSEL);
  return isOfSale || rename(store, record, numbers) !== record;
}

/** The same record when it names none of these. */
export function rename<R extends object>(store: string, record: R, numbers: Numbers): R {
  if (store === WAITING) return renameEntry(record as unknown as Waiting, numbers) as unknown as R;
  const names = NAMES[store.replace(EntitiesStorage.TRASH_PREFIX, '')] ?? {};
  return Object.entries(names).reduce(
    (renamed, [path, type]) =>
      changeAt(renamed, path.split('.'), (id) => numbers[numberKey(type, id)] || id),
    record,
  );
}

/** What waits names others in its record. */
export function renameEntry(entry: Waiting, numbers: Numbers): Waiting {
  const { type, parentId } = entry;
  const record = rename(type, entry.record, numbers);
  if (record === entry.record) return entry;
  return {
    ...entry,
    record,
    parentId: isNil(parentId) ? undefined : parentOf(type, record)?.id,
  };
}

function changeAt<R extends object>(
  record: R,
  [key, ...rest]: string[],
  change: (id: number) => number,
): R {
  const value = (record as PlainObject)[key];
  if (isNil(value)) return record;
  const changed = rest.length ? changeAt(value, rest, change) : change(value as number);
  return changed === value ? record : { ...record, [key]: changed };
}
