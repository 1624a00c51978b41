import { KeyValueStorage } from './key-value-storage';
import { PendingWrite } from './pending-write';

type Identified = { id: number };

/** Where the records of one store lie on the device. */
export interface StoreLayout<T> {
  /** Nothing when the device holds no store in this layout. */
  read(): Promise<T[] | null>;
  /**
   * Leaves nothing of an empty store on the device.
   * @param changed those of the records that the device does not have in their present form
   */
  prepareWrite(positions: readonly (T | null)[], changed: T[]): PendingWrite;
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

  prepareWrite(positions: readonly (T | null)[]): PendingWrite {
    const value = positions.length ? [...positions] : undefined;
    return { values: [[this.key, value]], onWritten: () => undefined };
  }
}

/** One key for each record, and a list of identifiers that says which of them count. */
export class ByIdLayout<T extends Identified> implements StoreLayout<T> {
  readonly listKey: string;
  /** Records that may have a key on the device. */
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

  prepareWrite(positions: readonly (T | null)[], changed: T[]): PendingWrite {
    const ids = positions.filter(hasId).map(({ id }) => id);
    const held = new Set(ids);
    const removed = [...this.written].filter((id) => !held.has(id));
    changed.forEach(({ id }) => this.written.add(id));
    return {
      values: [
        [this.listKey, ids.length ? ids : undefined],
        ...changed.map((record): [string, T] => [this.keyOf(record.id), record]),
        ...removed.map((id): [string, undefined] => [this.keyOf(id), undefined]),
      ],
      onWritten: () => removed.forEach((id) => this.written.delete(id)),
    };
  }

  private keyOf(id: number): string {
    return `${this.key}#${id}`;
  }
}
