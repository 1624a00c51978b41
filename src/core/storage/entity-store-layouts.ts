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

/** Some phones can't read or write a value of many megabytes. */
const PART_SIZE = 1000;

interface Part<T> {
  records: readonly T[];
  /** The device has it like this for sure. */
  isWritten: boolean;
}

/**
 * A small store under one key. Of a larger one, that key lists the parts: each holds the records of a range of numbers, and
 * is written only when one of them has changed. Those made on the device are never beside those of the server.
 */
export class ArrayLayout<T extends Identified> implements StoreLayout<T> {
  /** By the lowest number of their ranges. */
  private readonly parts = new Map<number, Part<T>>();

  constructor(
    private readonly storage: KeyValueStorage,
    private readonly key: string,
  ) {}

  async read(): Promise<T[] | null> {
    // Earlier versions have left deleted records empty, and kept large stores whole, too.
    const entries = await readArray<T | number | null>(this.storage, this.key);
    if (!entries) return null;
    const lists = await Promise.all(
      entries.map((entry) => (typeof entry === 'number' ? this.readPart(entry) : [entry])),
    );
    return lists.flat().filter(hasId);
  }

  prepareWrite(positions: readonly (T | null)[]): PendingWrite {
    const records = positions.filter(hasId);
    const lists = records.length > PART_SIZE ? byRange(records) : new Map<number, T[]>();
    const changed = [...new Set([...lists.keys(), ...this.parts.keys()])]
      .map((start) => ({ start, records: lists.get(start) ?? [], isWritten: false }))
      .filter((part) => !this.isOnDevice(part.start, part.records));
    changed.forEach((part) => this.parts.set(part.start, part));
    return {
      values: [
        [this.key, valueOf(lists.size ? [...lists.keys()] : records)],
        ...changed.map((part): [string, unknown] => [
          this.keyOf(part.start),
          valueOf(part.records),
        ]),
      ],
      onWritten: () => changed.forEach((part) => (part.isWritten = true)),
    };
  }

  /** One that is missing must not pass for an empty one: the rest would be written as the whole. */
  private async readPart(start: number): Promise<T[]> {
    const records = await readArray<T>(this.storage, this.keyOf(start));
    if (!records) throw new Error(`Nothing under ${this.keyOf(start)}`);
    this.parts.set(start, { records, isWritten: true });
    return records;
  }

  /** Records are never changed, but replaced. */
  private isOnDevice(start: number, records: readonly T[]): boolean {
    const known = this.parts.get(start);
    return (
      !!known?.isWritten &&
      known.records.length === records.length &&
      known.records.every((record, i) => record === records[i])
    );
  }

  private keyOf(start: number): string {
    return `${this.key}#from#${start}`;
  }
}

function byRange<T extends Identified>(records: T[]): Map<number, T[]> {
  const lists = new Map<number, T[]>();
  for (const record of records) {
    const start = Math.floor(record.id / PART_SIZE) * PART_SIZE;
    const list = lists.get(start);
    if (list) list.push(record);
    else lists.set(start, [record]);
  }
  return lists;
}

/** An empty list has no key on the device. */
function valueOf(list: unknown[]): unknown[] | undefined {
  return list.length ? list : undefined;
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
