import { Page } from '@playwright/test';

/** Reads a value of the application's store on the device. */
export function stored(page: Page, key: string): Promise<unknown> {
  return page.evaluate(
    (key) =>
      new Promise((resolve, reject) => {
        const opening = indexedDB.open('brenthal');
        opening.onerror = () => reject(opening.error);
        opening.onupgradeneeded = () => {
          // The application has not made its store yet, and could not once an empty one is there.
          resolve(undefined);
          opening.transaction?.abort();
        };
        opening.onsuccess = () => {
          const values = opening.result.transaction('values').objectStore('values');
          const reading = values.get(key);
          reading.onsuccess = () => resolve(reading.result);
          opening.result.close();
        };
      }),
    key,
  );
}

/** Writes a value as an earlier run would have left it; without a value, removes it. */
export async function store(page: Page, key: string, value?: unknown): Promise<void> {
  await page.evaluate(
    ({ key, value }) =>
      new Promise<void>((resolve) => {
        const opening = indexedDB.open('brenthal');
        opening.onsuccess = () => {
          const transaction = opening.result.transaction('values', 'readwrite');
          const values = transaction.objectStore('values');
          if (value === undefined) values.delete(key);
          else values.put(value, key);
          transaction.oncomplete = () => resolve();
          opening.result.close();
        };
      }),
    { key, value },
  );
}
