import { KeyValueStorage } from './key-value-storage';

const ASKED_KEY = 'persistence-asked';

/** A browser whose disk is nearly full deletes what it was not asked to keep. Some ask their user: once is enough. */
export async function askToKeepStorage(storage: KeyValueStorage): Promise<void> {
  if (!navigator.storage?.persist || (await storage.get(ASKED_KEY))) return;
  await storage.set(ASKED_KEY, true);
  await navigator.storage.persist();
}
