import { del, get, keys, promisifyRequest, set, UseStore } from 'idb-keyval';
import { StorageDriver } from './storage-driver';

const STORE_NAME = 'values';

/** Keeps values in the browser's database, as they are. */
export class IndexedDbDriver implements StorageDriver {
  readonly name = 'IndexedDB';
  private connection?: Promise<IDBDatabase>;

  constructor(private readonly databaseName: string) {}

  get(key: string): Promise<unknown> {
    return get(key, this.useStore);
  }

  set(key: string, value: unknown): Promise<void> {
    return set(key, value, this.useStore);
  }

  remove(key: string): Promise<void> {
    return del(key, this.useStore);
  }

  async setAll(values: ReadonlyMap<string, unknown>): Promise<void> {
    const database = await this.connect();
    const transaction = database.transaction(STORE_NAME, 'readwrite', { durability: 'strict' });
    const store = transaction.objectStore(STORE_NAME);
    try {
      for (const [key, value] of values) {
        if (value === undefined) store.delete(key);
        else store.put(value, key);
      }
    } catch (error) {
      // A value that can't be kept would else leave those before it on the device.
      transaction.abort();
      throw error;
    }
    transaction.commit();
    await new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error ?? new Error('Cannot write'));
    });
  }

  keys(): Promise<string[]> {
    return keys<string>(this.useStore);
  }

  async drop(): Promise<void> {
    (await this.connection)?.close();
    this.connection = undefined;
    await promisifyRequest(indexedDB.deleteDatabase(this.databaseName));
  }

  private readonly useStore: UseStore = async (mode, callback) => {
    const database = await this.connect();
    const transaction = database.transaction(STORE_NAME, mode);
    const result = callback(transaction.objectStore(STORE_NAME));
    // Nothing more is to come. Without this, a page that is being closed loses what it has just written. Safari also keeps
    // a page that is left while it reads, and its transaction with it: the next page would wait for the store for good.
    transaction.commit();
    return result;
  };

  private connect(): Promise<IDBDatabase> {
    this.connection ??= this.open().catch((error) => {
      this.connection = undefined;
      throw error;
    });
    return this.connection;
  }

  private async open(): Promise<IDBDatabase> {
    const request = indexedDB.open(this.databaseName);
    request.onupgradeneeded = () => request.result.createObjectStore(STORE_NAME);
    const database = await promisifyRequest(request);
    // Browsers close connections on their own account; the next access opens a new one.
    database.onclose = () => (this.connection = undefined);
    return database;
  }
}
