import { BehaviorSubject, map, Observable, switchMap } from 'rxjs';
import { appError, LoadResult, SortDirection } from '@core/functions';
import { EntityUtils, PlainObject } from '@core/model';
import { ArrayLayout, ByIdLayout, StoreLayout } from './entity-store-layouts';
import { EntityStoreTypePolicy } from './entity-store-policy';
import { KeyValueStorage } from './key-value-storage';
import { PendingWrite, writeTogether, Written } from './pending-write';

export interface EntityStoreQuery<T = PlainObject> {
  offset?: number | null;
  /** 0 asks only for the count; negative or absent means no limit. */
  size?: number | null;
  sortBy?: string | null;
  sortDirection?: SortDirection | null;
  filter?: ((record: T) => boolean) | null;
}

export interface EntityStoreOptions {
  /** False: watchers are not told. */
  emitEvent?: boolean;
  /** Whole records where memory holds light copies. */
  fullLoad?: boolean;
}

export interface EntityStoreSaveAllOptions extends EntityStoreOptions {
  /** The records become the whole content. */
  reset?: boolean;
}

type Held<T> = T & { id: number };

interface RecordStatus {
  position: number;
  /** The device does not have the record in its present form yet; memory then holds it whole. */
  changed: boolean;
  /** The device has the record, if in an older form. */
  isWritten: boolean;
}

/** What a restart would find of a record. */
export type DeviceForm = 'present' | 'older' | 'none';

const LARGE_STORE_SIZE = 1000;

/**
 * The records of one type, in memory and on the device. Those made offline exist nowhere else: memory gives up a whole
 * record only once the device has it, and the device an older layout only once the new one is complete.
 */
export class EntityStore<T extends object = PlainObject> implements Written {
  readonly isByIdMode: boolean;
  readonly storageKey: string;
  readonly storageKeyById: string;

  /** A deleted record leaves its position empty, so that the index stays valid. */
  private positions: (Held<T> | null)[] = [];
  private readonly index = new Map<number, RecordStatus>();
  /** The lowest local identifier ever used. It never rises: links to a deleted record must not lead to a new one. */
  private sequence = 0;
  private _version = 0;
  private writtenVersion = 0;

  private readonly changes = new BehaviorSubject<void>(undefined);
  private readonly emptyFields: Readonly<Record<string, undefined>> | null;
  private readonly arrayLayout: ArrayLayout<Held<T>>;
  private readonly byIdLayout: ByIdLayout<Held<T>>;
  /** Still on the device, until the store is complete in its own layout. */
  private olderLayout: StoreLayout<Held<T>> | null = null;

  constructor(
    readonly name: string,
    private readonly storage: KeyValueStorage,
    private readonly policy: EntityStoreTypePolicy = {},
  ) {
    this.isByIdMode = policy.mode === 'by-id';
    this.storageKey = `entities#${name}`;
    this.arrayLayout = new ArrayLayout(storage, this.storageKey);
    this.byIdLayout = new ByIdLayout(storage, this.storageKey);
    this.storageKeyById = this.byIdLayout.listKey;
    const excludes = (this.isByIdMode && policy.lightFieldsExcludes) || [];
    this.emptyFields = excludes.length
      ? Object.fromEntries(excludes.map((field) => [field, undefined]))
      : null;
  }

  get cache(): readonly (T | null)[] {
    return this.positions;
  }

  /** Raised by every change. */
  get version(): number {
    return this._version;
  }

  get dirty(): boolean {
    return this.version !== this.writtenVersion;
  }

  formOnDevice(id: number): DeviceForm {
    const { changed = false, isWritten = false } = this.index.get(id) ?? {};
    if (!isWritten) return 'none';
    return this.dirty && changed ? 'older' : 'present';
  }

  currentValue(): number {
    return this.sequence;
  }

  /** Identifiers down to this one were used before. */
  continueFrom(lowest: number): void {
    this.sequence = Math.min(this.sequence, lowest);
  }

  nextValue(): number {
    return --this.sequence;
  }

  /** Keeps a copy. A new identifier stands on the returned record, and on the given one unless that is frozen. */
  save<R extends T>(record: R, options?: EntityStoreOptions): R {
    const saved = this.put(record);
    this.markAsDirty(options);
    return saved;
  }

  /** Fills an empty store, or replaces the content with the option `reset`; else saves one by one. */
  saveAll<R extends T>(records: R[], options?: EntityStoreSaveAllOptions): R[] {
    if (!records.length && !options?.reset) return records;
    console.info(`[entity-store] Saving ${records.length} ${this.name}`);
    const saved =
      options?.reset || !this.positions.length
        ? this.replaceAll(records)
        : records.map((record) => this.put(record));
    this.markAsDirty(options);
    return saved;
  }

  /** Records keep their identifiers, also those that `save` would take for handed out: other records name them. */
  takeOver(records: T[], options?: EntityStoreOptions): void {
    for (const record of records) {
      const id = idOf(record)!;
      this.keep(record, id, this.index.get(id)?.position ?? this.positions.length);
    }
    this.markAsDirty(options);
  }

  /** Changes a whole record as it is at that moment, however long it takes to read. It keeps its identifier. */
  async update<R extends T>(
    id: number,
    change: (record: R) => R | undefined,
  ): Promise<R | undefined> {
    const held = this.find(id);
    const whole = await this.load(id);
    if (this.find(id) !== held) return this.update(id, change);
    const changed = whole && change(whole as R);
    return changed && this.save({ ...changed, id });
  }

  delete(id: number, options?: EntityStoreOptions): T | undefined {
    return this.deleteMany([id], options)[0];
  }

  deleteMany(ids: number[], options?: EntityStoreOptions): T[] {
    const deleted = ids.map((id) => this.take(id)).filter((record) => record !== undefined);
    if (deleted.length) this.markAsDirty(options);
    return deleted;
  }

  async load(id: number, options?: EntityStoreOptions): Promise<T | undefined> {
    const held = this.find(id);
    if (!held || !this.emptyFields || options?.fullLoad === false) return held;
    if (this.index.get(id)?.changed) return held;
    const whole = await this.byIdLayout.readRecord(id);
    // Saved or deleted while the device was reading.
    if (this.find(id) !== held) return this.load(id, options);
    return whole ?? held;
  }

  async loadAll(query?: EntityStoreQuery<T>, options?: EntityStoreOptions): Promise<LoadResult<T>> {
    const result = this.reduceAndSort(this.positions, query);
    if (!options?.fullLoad || !this.emptyFields) return result;
    return { ...result, data: await this.loadWhole(result.data) };
  }

  watchAll(query?: EntityStoreQuery<T>, options?: EntityStoreOptions): Observable<LoadResult<T>> {
    if (options?.fullLoad && this.emptyFields) {
      console.warn(
        '[entity-store] WARN: Watching full entities, splited by id in entity store. This can be long! Please make sure you need full entities here.',
      );
      // A newer list cancels the full load of an older one, which could otherwise end last.
      return this.changes.pipe(switchMap(() => this.loadAll(query, options)));
    }
    return this.changes.pipe(map(() => this.reduceAndSort(this.positions, query)));
  }

  reduceAndSort(
    records: readonly (T | null)[],
    query?: EntityStoreQuery<T>,
  ): { data: T[]; total: number } {
    let data = records.filter((record) => record !== null);
    if (!query) return { data, total: data.length };
    const { filter, sortBy, size } = query;
    if (filter) data = data.filter(filter);
    const total = data.length;
    if (size === 0) return { data: [], total };
    const offset = Math.max(query.offset ?? 0, 0);
    const end = size && size > 0 ? offset + size : total;
    if (sortBy) {
      const direction = query.sortDirection || 'asc';
      // The list is turned round as a whole, also records that are alike.
      if (direction !== 'asc') data.reverse();
      data = EntityUtils.sortFirst(data, end, sortBy, direction);
    }
    return { data: data.slice(offset, end), total };
  }

  reset(options?: EntityStoreOptions): void {
    this.saveAll([], { ...options, reset: true });
  }

  /** Tells the watchers. */
  emit(options?: EntityStoreOptions): void {
    if (options?.emitEvent !== false) this.changes.next();
  }

  markAsDirty(options?: EntityStoreOptions): void {
    this._version++;
    this.emit(options);
  }

  markAsPristine(options?: EntityStoreOptions): void {
    // A start reads tens of thousands of records, and "Object.assign" takes several times as long.
    for (const status of this.index.values()) {
      status.changed = false;
      status.isWritten = true;
    }
    this.writtenVersion = this.version;
    this.emit(options);
  }

  prepareWrite(): PendingWrite {
    const { version, positions, isByIdMode, byIdLayout, arrayLayout } = this;
    const isChanged = (record: Held<T> | null): record is Held<T> =>
      !!record && !!this.index.get(record.id)?.changed;
    const changed = isByIdMode ? positions.filter(isChanged) : [];
    const written = isByIdMode ? changed : positions.filter((record) => record !== null);
    const layout = isByIdMode ? byIdLayout : arrayLayout;
    const writes = [layout.prepareWrite(positions, changed)];
    if (this.olderLayout) writes.push(this.olderLayout.prepareWrite([], []));
    return {
      values: writes.flatMap(({ values }) => values),
      onWritten: () => {
        writes.forEach((write) => write.onWritten());
        changed.forEach((record) => this.onWritten(record));
        for (const { id } of written) {
          const status = this.index.get(id);
          if (status) status.isWritten = true;
        }
        this.olderLayout = null;
        this.writtenVersion = Math.max(this.writtenVersion, version);
      },
    };
  }

  /** Settles once the device has what the store holds now. */
  persist(): Promise<void> {
    return writeTogether(this.storage, [this]);
  }

  /** Reads the store from the device; returns the number of records. */
  async restore(options?: EntityStoreOptions): Promise<number> {
    const readingArray = this.arrayLayout.read();
    const [array, byId] = await Promise.all([readingArray, this.byIdLayout.read(readingArray)]);
    const [current, older] = this.isByIdMode ? [byId, array] : [array, byId];
    // Nobody else has what was just read: it needs no copy.
    this.startWith(current ?? older ?? []).forEach((record, i) => this.hold(record, i));
    const count = this.index.size;
    if (count >= LARGE_STORE_SIZE) {
      console.warn(
        `[entity-store] ${count} ${this.name} restored. Check if not too many elements?!`,
      );
    }
    if (older) {
      await this.migrate();
    } else {
      this.markAsPristine({ emitEvent: false });
      if (this.emptyFields) {
        this.positions = this.positions.map((record) => record && this.toLightCopy(record));
      }
    }
    this.emit(options);
    return count;
  }

  /** A failure leaves the records in use and the older layout on the device; the next write tries again. */
  private async migrate(): Promise<void> {
    console.warn(
      `[entity-store] Moving ${this.name} to ${this.isByIdMode ? 'one key for each record' : 'one array'}`,
    );
    this.olderLayout = this.isByIdMode ? this.arrayLayout : this.byIdLayout;
    this.markAsDirty({ emitEvent: false });
    try {
      await this.persist();
    } catch (details) {
      console.error(`[entity-store] Cannot move ${this.name}`, details);
      throw { ...appError('ENTITY_STORAGE_MIGRATION_FAILED'), details };
    }
  }

  private onWritten(record: Held<T>): void {
    const status = this.index.get(record.id);
    if (!status || this.positions[status.position] !== record) return;
    status.changed = false;
    this.positions[status.position] = this.toLightCopy(record);
  }

  private toLightCopy(record: Held<T>): Held<T> {
    return this.emptyFields ? Object.freeze(Object.assign({}, record, this.emptyFields)) : record;
  }

  private loadWhole(rows: T[]): Promise<T[]> {
    return Promise.all(rows.map(async (row) => (await this.load(idOf(row)!)) ?? row));
  }

  private find(id: number): Held<T> | undefined {
    const status = this.index.get(id);
    return (status && this.positions[status.position]) ?? undefined;
  }

  private put<R extends T>(record: R): R {
    const id = this.identify(record);
    const position = this.index.get(id)?.position ?? this.positions.length;
    return this.keep(record, id, position);
  }

  private identify(record: T): number {
    const id = idOf(record);
    if (id == null) return this.nextValue();
    if (this.index.has(id)) return id;
    if (id < 0 && id > this.sequence) {
      console.warn(
        '[entity-store] Trying to save a local entity with an id > sequence. Will replace id by sequence next value',
      );
      return this.nextValue();
    }
    this.sequence = Math.min(this.sequence, id);
    return id;
  }

  private replaceAll<R extends T>(records: R[]): R[] {
    return this.startWith(records).map((record, position) =>
      this.keep(record, idOf(record) ?? this.nextValue(), position),
    );
  }

  /** Empties the store for these records; returns those of them that it may hold. */
  private startWith<R extends T>(records: R[]): R[] {
    const { skipNonLocalEntities } = this.policy;
    const chosen = records.filter(
      (record) => record && !(skipNonLocalEntities && (idOf(record) ?? -1) >= 0),
    );
    this.positions = [];
    this.index.clear();
    this.sequence = chosen.reduce((low, record) => Math.min(low, idOf(record) ?? 0), this.sequence);
    return chosen;
  }

  private keep<R extends T>(record: R, id: number, position: number): R {
    // The build turns spread syntax into something several times slower.
    const copy = Object.assign({}, record) as Held<R>;
    copy.id = id;
    this.hold(copy, position);
    const known = idOf(record) === id || Reflect.set(record, 'id', id);
    return known ? record : copy;
  }

  private hold(record: Held<T>, position: number): void {
    this.positions[position] = Object.freeze(record);
    const isWritten = this.index.get(record.id)?.isWritten ?? false;
    this.index.set(record.id, { position, changed: true, isWritten });
  }

  private take(id: number): T | undefined {
    const record = this.find(id);
    if (!record) return undefined;
    this.positions[this.index.get(id)!.position] = null;
    this.index.delete(id);
    return record;
  }
}

export function idOf(record: object): number | null | undefined {
  return (record as { id?: number | null }).id;
}
