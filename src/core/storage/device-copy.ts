import { KeyValueStorage } from './key-value-storage';
import { PendingWrite, Written } from './pending-write';

/** Keeps a small value of memory on the device as well; an empty one has no key there. */
export class DeviceCopy<T extends object> implements Written {
  /** What the device has for sure, as text; nothing while it is being written. */
  private written: string | null = '';
  private lastWrite?: PendingWrite;

  constructor(
    private readonly storage: KeyValueStorage,
    private readonly key: string,
    private readonly current: () => T,
  ) {}

  get dirty(): boolean {
    return textOf(this.current()) !== this.written;
  }

  async read(): Promise<T | null> {
    const value = await this.storage.get<T>(this.key);
    this.written = textOf(value);
    return value;
  }

  prepareWrite(): PendingWrite {
    const text = textOf(this.current());
    const write: PendingWrite = {
      values: [[this.key, text ? JSON.parse(text) : undefined]],
      onWritten: () => {
        if (this.lastWrite === write) this.written = text;
      },
    };
    this.lastWrite = write;
    this.written = null;
    return write;
  }
}

function textOf(value: object | null): string {
  return value && Object.keys(value).length ? JSON.stringify(value) : '';
}
