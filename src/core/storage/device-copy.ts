import { KeyValueStorage } from './key-value-storage';

/** Keeps a small value of memory on the device as well; an empty one has no key there. */
export class DeviceCopy<T extends object> {
  /** What the device has for sure, as text. */
  private written = '';

  constructor(
    private readonly storage: KeyValueStorage,
    private readonly key: string,
    private readonly current: () => T,
  ) {}

  get outdated(): boolean {
    return textOf(this.current()) !== this.written;
  }

  async read(): Promise<T | null> {
    const value = await this.storage.get<T>(this.key);
    this.written = textOf(value);
    return value;
  }

  async write(): Promise<void> {
    if (!this.outdated) return;
    const value = this.current();
    const text = textOf(value);
    await (text ? this.storage.set(this.key, value) : this.storage.remove(this.key));
    this.written = text;
  }
}

function textOf(value: object | null): string {
  return value && Object.keys(value).length ? JSON.stringify(value) : '';
}
