import { StorageDriver } from './storage-driver';

/** Keeps values as JSON texts in the browser's local storage, for browsers without a database. */
export class LocalStorageDriver implements StorageDriver {
  readonly name = 'LocalStorage';
  private readonly prefix: string;

  constructor(storeName: string) {
    this.prefix = `${storeName}/`;
  }

  async get(key: string): Promise<unknown> {
    const text = localStorage.getItem(this.prefix + key);
    return text === null ? undefined : JSON.parse(text);
  }

  async set(key: string, value: unknown): Promise<void> {
    localStorage.setItem(this.prefix + key, JSON.stringify(value ?? null));
  }

  async remove(key: string): Promise<void> {
    localStorage.removeItem(this.prefix + key);
  }

  async keys(): Promise<string[]> {
    return Object.keys(localStorage)
      .filter((key) => key.startsWith(this.prefix))
      .map((key) => key.slice(this.prefix.length));
  }

  async drop(): Promise<void> {
    for (const key of await this.keys()) await this.remove(key);
  }
}
