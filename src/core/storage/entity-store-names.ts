import { KeyValueStorage } from './key-value-storage';

const KEY_PREFIX = 'entities#';
const IDS_SUFFIX = '#ids';
const SPARE_SUFFIX = '#2';
const RECORD_KEY = /#-?\d+$/;

/** Name of the store that takes new records while the one of this name cannot be read. */
export function spareOf(name: string): string {
  return name + SPARE_SUFFIX;
}

export function isSpare(name: string): boolean {
  return name.endsWith(SPARE_SUFFIX);
}

/** The names of all stores of which the device has something. */
export async function findStoreNames(storage: KeyValueStorage): Promise<string[]> {
  const names = new Set<string>();
  for (const key of await storage.keys()) {
    if (!key.startsWith(KEY_PREFIX)) continue;
    const name = key.slice(KEY_PREFIX.length);
    if (name.endsWith(IDS_SUFFIX)) names.add(name.slice(0, -IDS_SUFFIX.length));
    else if (!RECORD_KEY.test(name) || (await isSpareList(storage, key))) names.add(name);
  }
  return [...names];
}

/** The record 2 of a store has the same key as a spare store, but is no list. */
async function isSpareList(storage: KeyValueStorage, key: string): Promise<boolean> {
  return isSpare(key) && Array.isArray(await storage.get(key).catch(() => null));
}
