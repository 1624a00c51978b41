import type { StorageDriver } from './storage-driver';

export interface CopyStorageOptions {
  /** All keys of the source unless given. */
  keys?: string[];
  deleteAfterCopy?: boolean;
}

export class StorageUtils {
  /** Copies every key that it can, then fails when there was one that it could not. */
  static async copy(
    from: StorageDriver,
    to: StorageDriver,
    options: CopyStorageOptions = {},
  ): Promise<void> {
    if (!from || !to || from === to) {
      throw new Error("Invalid 'from' or 'to' arguments. Must be not null storage");
    }
    const keys = options.keys ?? (await from.keys());
    if (!keys.length) return;
    const start = Date.now();
    console.info(
      `[storage-utils] Copying ${keys.length} keys from '${from.name}' to '${to.name}'... ` +
        `{deleteAfterCopy: ${!!options.deleteAfterCopy}}`,
    );
    let failures = 0;
    for (const key of keys) {
      try {
        await to.set(key, await from.get(key));
        if (options.deleteAfterCopy) await from.remove(key);
      } catch (error) {
        console.error(`[storage-utils] Error during migration of key '${key}'`, error);
        failures++;
      }
    }
    if (failures) throw new Error('ERROR.COPY_STORAGE_ERROR');
    console.info(`[storage-utils] Migrating data [OK] in ${Date.now() - start}ms`);
  }
}
