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

  /** A value for which there is no room takes those before it back. */
  async setAll(values: ReadonlyMap<string, unknown>): Promise<void> {
    const texts = [...values].map(([key, value]): [string, string | null] => [
      this.prefix + key,
      value === undefined ? null : JSON.stringify(value),
    ]);
    const before = texts.map(([key]): [string, string | null] => [key, localStorage.getItem(key)]);
    try {
      putAll(texts);
    } catch (error) {
      before.forEach(([key]) => localStorage.removeItem(key));
      putAll(before);
      throw error;
    }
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

function putAll(texts: [key: string, text: string | null][]): void {
  for (const [key, text] of texts) {
    if (text === null) localStorage.removeItem(key);
    else localStorage.setItem(key, text);
  }
}
