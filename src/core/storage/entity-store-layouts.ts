import { KeyValueStorage } from './key-value-storage';

type Identified = { id: number };

/** Where the records of one store lie on the device. */
export interface StoreLayout<T> {
  /** Nothing when the device holds no store in this layout. */
  read(): Promise<T[] | null>;
  remove(): Promise<void>;
}

/** Fails for what is no list: taken for an empty store, it would be overwritten. */
async function readArray<V>(storage: KeyValueStorage, key: string): Promise<V[] | null> {
  const value = await storage.get<V[]>(key);
  if (value !== null && !Array.isArray(value)) throw new Error(`No list under ${key}`);
  return value;
}

function hasId<T extends Partial<Identified>>(record: T | null | undefined): record is T {
  return record?.id != null;
}

/** The whole store under one key. Positions of deleted records are empty. */
export class ArrayLayout<T extends Identified> implements StoreLayout<T> {
  constructor(
    private readonly storage: KeyValueStorage,
    private readonly key: string,
  ) {}

  async read(): Promise<T[] | null> {
    const positions = await readArray<T | null>(this.storage, this.key);
    return positions && positions.filter(hasId);
  }

  write(positions: (T | null)[]): Promise<void> {
    return positions.length ? this.storage.set(this.key, [...positions]) : this.remove();
  }

  remove(): Promise<void> {
    return this.storage.remove(this.key);
  }
}

/** One key for each record, and a list of identifiers that says which of them count. */
export class ByIdLayout<T extends Identified> implements StoreLayout<T> {
  readonly listKey: string;
  /** Records with a key on the device. */
  private readonly written = new Set<number>();

  constructor(
    private readonly storage: KeyValueStorage,
    private readonly key: string,
  ) {
    this.listKey = `${key}#ids`;
  }

  /** @param spares stand in for listed records that have no key: an interrupted change of layout left them behind */
  async read(spares?: Promise<T[] | null>): Promise<T[] | null> {
    const ids = await readArray<number>(this.storage, this.listKey);
    if (!ids) return null;
    ids.forEach((id) => this.written.add(id));
    const records = await Promise.all(ids.map((id) => this.readRecord(id)));
    const others = (await spares) ?? [];
    return records
      .map((record, i) => record ?? others.find((other) => other.id === ids[i]))
      .filter(hasId);
  }

  readRecord(id: number): Promise<T | null> {
    return this.storage.get<T>(this.keyOf(id));
  }

  /**
   * Writes what it can, then fails with the first error. Runs may overlap: each looks at what is held at that moment.
   * @param first the list makes this layout valid: it must not exist before all records do
   */
  async write(
    heldIds: () => number[],
    records: T[],
    first: boolean,
    onWritten: (record: T) => void,
  ): Promise<void> {
    const writeList = () => this.writeList(heldIds());
    const writeRecords = records.map((record) => async () => {
      await this.storage.set(this.keyOf(record.id), record);
      this.written.add(record.id);
      onWritten(record);
    });
    if (first) {
      await runAll(writeRecords);
      await writeList();
    } else {
      await runAll([writeList, ...writeRecords]);
    }
    const held = new Set(heldIds());
    await this.forgetAll([...this.written].filter((id) => !held.has(id)));
  }

  async forget(id: number): Promise<void> {
    await this.storage.remove(this.keyOf(id));
    this.written.delete(id);
  }

  /** The list goes last: it names the records that are still to be removed. */
  async remove(): Promise<void> {
    await this.forgetAll([...this.written]);
    await this.writeList([]);
  }

  private writeList(ids: number[]): Promise<void> {
    return ids.length ? this.storage.set(this.listKey, ids) : this.storage.remove(this.listKey);
  }

  private forgetAll(ids: number[]): Promise<void> {
    return runAll(ids.map((id) => () => this.forget(id)));
  }

  private keyOf(id: number): string {
    return `${this.key}#${id}`;
  }
}

/** Runs all tasks side by side to their end, whatever fails, then fails with the first error. */
async function runAll(tasks: (() => Promise<void>)[]): Promise<void> {
  const results = await Promise.allSettled(tasks.map((task) => task()));
  const failed = results.find((result) => result.status === 'rejected');
  if (failed) throw failed.reason;
}
