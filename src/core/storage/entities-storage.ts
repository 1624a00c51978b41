import { DestroyRef, inject, Injectable, Injector } from '@angular/core';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import {
  asyncScheduler,
  defer,
  filter,
  finalize,
  from,
  fromEvent,
  merge,
  Observable,
  observeOn,
  Subject,
  Subscription,
  switchMap,
  tap,
  throttleTime,
  timer,
} from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { pageHidden } from '@core/device/page-hidden';
import { appError, LoadResult } from '@core/functions';
import { ProgressBarService } from '@core/messages/progress-bar.service';
import { Toasts } from '@core/messages/toasts';
import { EntityUtils } from '@core/model';
import {
  DeviceForm,
  EntityStore,
  EntityStoreOptions,
  EntityStoreQuery,
  EntityStoreSaveAllOptions,
  idOf,
} from './entity-store';
import { LOCAL_STORAGE_TYPE_POLICIES } from './entity-store-policy';
import { EntityStores } from './entity-stores';
import { StorageService } from './storage.service';
import { TAB_LOCKS, TabLock } from './tab-lock';

const FIRST_WRITE_MS = 2000;
const WRITE_PERIOD_MS = 10_000;

export interface EntitiesStorageOptions extends EntityStoreOptions {
  /** Name of the store; by default that of the record's type. */
  entityName?: string;
}

export interface EntitiesStorageQuery<T> extends EntityStoreQuery<T> {
  /** Reads the trash of the type. */
  trash?: boolean;
}

export interface MoveToTrashOptions<T> extends EntitiesStorageOptions {
  /** Gives what the trash keeps of a whole record. */
  change?: (record: T) => T | Promise<T>;
}

/** What one event changes in one store. */
export interface StoreChange<T extends object = object> {
  /** Of a trash, too: `Trash#TripVO`. */
  entityName: string;
  save?: T[];
  /** New ones with numbers that were reserved for them: others name them. */
  add?: T[];
  delete?: number[];
}

/** A function reads first what they depend on. */
type StoreChanges = StoreChange[] | (() => Promise<StoreChange[]>);

interface Applied {
  stores: EntityStore<object>[];
  saved: object[][];
}

/**
 * The offline data: one store for each type of record, and a trash beside it. Changes are in memory at once. What exists
 * nowhere else goes to the device at each save, the rest in runs. One tab at a time owns the data.
 */
@Injectable({ providedIn: 'root' })
export class EntitiesStorage {
  static readonly TRASH_PREFIX = 'Trash#';
  static readonly REMOTE_PREFIX = 'Remote#';

  private readonly progress = inject(ProgressBarService);
  private readonly injector = inject(Injector);
  private readonly stores = new EntityStores(
    inject(StorageService),
    inject(LOCAL_STORAGE_TYPE_POLICIES, { optional: true }) ?? {},
  );
  private readonly lock = new TabLock(inject(TAB_LOCKS), 'brenthal-entities');
  private readonly debug = !inject(ENVIRONMENT).production;

  private _started = false;
  private starting: Promise<void> | null = null;
  private openElsewhere = false;
  private writing: Promise<void> | null = null;
  private writeLoop: Subscription | null = null;
  /** Changed, and awaited on the device. */
  private readonly urgent = new Set<EntityStore<object>>();
  private lastWrite: Promise<void> = Promise.resolve();
  private nextWrite: Promise<void> | null = null;
  private failing = false;
  private readonly saved = new Subject<void>();
  private readonly startEvents = new Subject<void>();

  readonly onStart: Observable<void> = this.startEvents.asObservable();
  private readonly takeOvers = new Subject<void>();
  /** The tab that had the data has been closed, and this one has opened them. */
  readonly onTakeOver: Observable<void> = this.takeOvers.asObservable();

  constructor() {
    inject(DestroyRef).onDestroy(() => this.writeLoop?.unsubscribe());
  }

  get started(): boolean {
    return this._started;
  }

  get dirty(): boolean {
    return this.stores.dirty;
  }

  /** The last write failed, and the user has been told. */
  get isFull(): boolean {
    return this.failing;
  }

  /** False while some of the offline data can't be read: what is missing here may be on the device. */
  get isWhole(): boolean {
    return this.stores.isWhole;
  }

  ready(): Promise<void> {
    return this._started ? Promise.resolve() : this.start();
  }

  start(): Promise<void> {
    if (this._started) return Promise.resolve();
    this.starting ??= this.open();
    return this.starting;
  }

  async stop(): Promise<void> {
    this._started = false;
    this.starting = null;
    this.writeLoop?.unsubscribe();
    try {
      await this.writeChanges();
    } finally {
      this.lock.free();
    }
  }

  async restart(): Promise<void> {
    if (this._started) await this.stop();
    await this.start();
  }

  /** Settles once the device has everything that was saved before. */
  async persist(): Promise<void> {
    await this.available();
    await this.writeChanges();
  }

  watchAll<T extends object>(
    entityName: string,
    query?: EntitiesStorageQuery<T>,
    options?: EntityStoreOptions,
  ): Observable<LoadResult<T>> {
    return defer(() => {
      const endProgress = this.beginProgress();
      return from(this.available()).pipe(
        switchMap(() => {
          const name = query?.trash ? trashOf(entityName) : entityName;
          return this.stores.get<T>(name).watchAll(query, options);
        }),
        tap(endProgress),
        finalize(endProgress),
      );
    });
  }

  loadAll<T extends object>(
    entityName: string,
    query?: EntityStoreQuery<T>,
    options?: EntityStoreOptions,
  ): Promise<LoadResult<T>> {
    return this.run(async () => {
      const store = this.stores.find<T>(entityName);
      return store ? store.loadAll(query, options) : { data: [], total: 0 };
    });
  }

  /** What it returns belongs to the store: turn it into a model before changing it. */
  load<T extends object>(
    id: number,
    entityName: string,
    options?: EntityStoreOptions,
  ): Promise<T | undefined> {
    return this.run(() => this.stores.find<T>(entityName)?.load(id, options));
  }

  /** What a restart would find of a record: a full device refuses what was saved last. */
  formOnDevice(id: number, entityName: string): DeviceForm {
    return this.stores.find(entityName)?.formOnDevice(id) ?? 'none';
  }

  async nextValue(entityOrName: string | object): Promise<number> {
    return this.nextValues(entityOrName, 1);
  }

  /** Reserves identifiers, for good; returns the first, which is the highest. */
  async nextValues(entityOrName: string | object, count: number): Promise<number> {
    await this.available();
    const name = this.detectEntityName(entityOrName);
    const store = this.stores.get(name);
    const first = store.currentValue() - 1;
    for (let i = 0; i < count; i++) store.nextValue();
    await this.secure();
    if (this.debug) {
      console.debug(
        `[entities-storage] Reserving range [${first},${first - count + 1}] for ${name}'s sequence`,
      );
    }
    return first;
  }

  async currentValue(entityOrName: string | object): Promise<number> {
    await this.available();
    return this.stores.get(this.detectEntityName(entityOrName)).currentValue();
  }

  /**
   * The returned record carries the identifier, which may differ from the one given. One that exists nowhere else is on
   * the device by then, unless the device refuses it: the user is told, and later runs try again.
   */
  async save<T extends object>(entity: T, options?: EntitiesStorageOptions): Promise<T> {
    if (!entity) return entity;
    return this.run(async () => {
      const store = this.storeOf(entity, options);
      const saved = store.save(entity, options);
      await this.secureLocal(store, [saved]);
      this.saved.next();
      return saved;
    });
  }

  async saveAll<T extends object>(
    entities: T[],
    options?: EntitiesStorageOptions & EntityStoreSaveAllOptions,
  ): Promise<T[]> {
    if (!entities.length && !options?.reset) return entities;
    return this.run(async () => {
      const store = this.storeOf(entities[0], options);
      const saved = store.saveAll(entities, options);
      await this.secureLocal(store, saved);
      return saved;
    });
  }

  /**
   * Changes a record as it is at that moment, whole; gives it as saved. `change` gives nothing to leave it as it is, and
   * runs anew when the record was saved while it was read.
   */
  update<T extends object>(
    id: number,
    entityName: string,
    change: (record: T) => T | undefined,
  ): Promise<T | undefined> {
    return this.run(async () => {
      const store = this.stores.find<T>(entityName);
      const saved = await store?.update(id, change);
      if (!store || !saved) return undefined;
      await this.secureLocal(store, [saved]);
      this.saved.next();
      return saved;
    });
  }

  /**
   * The device has all of it, or nothing. Gives the saved records, with their numbers, for each change. When the device
   * refuses, the user is told, and later runs write it, again together.
   * @param changes a function runs anew when any record was changed meanwhile: it must change none itself
   */
  saveTogether(changes: StoreChanges): Promise<object[][]> {
    return this.run(async () => {
      const { stores, saved } = await this.applyAll(changes);
      await this.secure(...stores);
      this.saved.next();
      return saved;
    });
  }

  async delete<T extends object>(
    entity: T,
    options?: EntitiesStorageOptions,
  ): Promise<T | undefined> {
    const id = entity && idOf(entity);
    if (id == null) return undefined;
    const entityName = options?.entityName ?? this.detectEntityName(entity);
    return this.deleteById(id, { ...options, entityName });
  }

  async deleteById<T extends object>(
    id: number,
    options: EntitiesStorageOptions,
  ): Promise<T | undefined> {
    if (!options?.entityName) throw new Error("Missing argument 'opts' or 'entityName'");
    const [deleted] = await this.deleteMany<T>([id], options);
    return deleted;
  }

  async deleteMany<T extends object>(ids: number[], options: EntitiesStorageOptions): Promise<T[]> {
    const name = options?.entityName;
    if (!name) throw new Error("Missing argument 'opts' or 'opts.entityName'");
    return this.run(async () => {
      const store = this.stores.find<T>(name);
      if (!store) return [];
      const deleted = store.deleteMany(ids, options);
      await this.secureLocal(store, deleted);
      if (deleted.length) this.saved.next();
      return deleted;
    });
  }

  /** The record receives its identifier in the trash. When the device refuses that, the record stays where it was. */
  async moveToTrash<T extends object>(entity: T, options?: EntitiesStorageOptions): Promise<T> {
    if (!entity) return entity;
    const entityName = options?.entityName ?? this.detectEntityName(entity);
    const id = idOf(entity);
    const [moved] = await this.moveManyToTrash<T>(id == null ? [] : [id], {
      ...options,
      entityName,
    });
    return moved ? shareId(moved, entity) : this.saveToTrash(entity, { ...options, entityName });
  }

  async moveManyToTrash<T extends object>(
    ids: number[],
    options: MoveToTrashOptions<T>,
  ): Promise<T[]> {
    const name = options?.entityName;
    if (!name) throw new Error("Missing argument 'opts.entityName'");
    const { change = (record: T) => record } = options;
    return this.run(async () => {
      let records: T[] = [];
      const { stores, saved } = await this.applyAll(async () => {
        const loaded = await Promise.all(ids.map((id) => this.stores.find<T>(name)?.load(id)));
        records = loaded.filter((record) => record !== undefined);
        const copies = await Promise.all(records.map(change));
        return [
          { entityName: trashOf(name), save: copies.map(withoutId) },
          { entityName: name, delete: records.map((record) => idOf(record)!) },
        ];
      });
      try {
        await this.stores.write(stores);
      } catch (error) {
        const [trash, store] = stores;
        trash.deleteMany(saved[0].map((record) => idOf(record)!));
        store.takeOver(records);
        throw error;
      }
      return saved[0] as T[];
    });
  }

  async saveToTrash<T extends object>(entity: T, options?: EntitiesStorageOptions): Promise<T> {
    if (!entity) return entity;
    const entityName = trashOf(options?.entityName ?? this.detectEntityName(entity));
    // A local identifier is that of another store: here, it may be another record's.
    const copy = EntityUtils.isLocal(entity) ? withoutId(entity) : entity;
    return shareId(await this.save(copy, { ...options, entityName }), entity);
  }

  async deleteFromTrash<T extends object>(
    entity: T,
    options?: EntitiesStorageOptions,
  ): Promise<T | undefined> {
    const id = entity && idOf(entity);
    if (id == null) return undefined;
    const entityName = options?.entityName ?? this.detectEntityName(entity);
    return this.deleteFromTrashById(id, { ...options, entityName });
  }

  async deleteFromTrashById<T extends object>(
    id: number,
    options: EntitiesStorageOptions,
  ): Promise<T | undefined> {
    if (!options?.entityName) throw new Error("Missing argument 'opts' or 'entityName'");
    return this.deleteById(id, { ...options, entityName: trashOf(options.entityName) });
  }

  async clearTrash(entityName: string): Promise<void> {
    await this.available();
    const trash = this.stores.find(trashOf(entityName));
    if (!trash) return;
    trash.reset();
    this.saved.next();
  }

  detectEntityName(value: string | object | null | undefined): string {
    if (typeof value === 'string') return value;
    const model = value?.constructor as { TYPENAME?: string } | undefined;
    const name = (value as { __typename?: string } | null)?.__typename || model?.TYPENAME;
    if (!name) throw new Error(`Unable to detect entityName of object: ${value}`);
    return name;
  }

  private storeOf<T extends object>(entity: T, options?: EntitiesStorageOptions): EntityStore<T> {
    return this.stores.get<T>(options?.entityName ?? this.detectEntityName(entity));
  }

  /** Nothing else happens between the last look at the records and their change. */
  private async applyAll(changes: StoreChanges): Promise<Applied> {
    if (typeof changes !== 'function') return this.apply(changes);
    const { version } = this.stores;
    const prepared = await changes();
    return version === this.stores.version ? this.apply(prepared) : this.applyAll(changes);
  }

  /** Watchers hear of it when all stores hold theirs. */
  private apply(changes: StoreChange[]): Applied {
    const silently = { emitEvent: false };
    // One that can't be read fails before any is changed.
    const stores = changes.map(({ entityName }) => this.stores.get(entityName));
    const versions = stores.map(({ version }) => version);
    const saved = changes.map(({ save = [], add = [], delete: ids = [] }, i) => {
      stores[i].deleteMany(ids, silently);
      if (add.length) stores[i].takeOver(add, silently);
      return save.map((record) => stores[i].save(record, silently));
    });
    const changed = new Set(stores.filter(({ version }, i) => version !== versions[i]));
    this.stores.bind([...changed]);
    changed.forEach((store) => store.emit());
    return { stores, saved };
  }

  /** Records of the server can wait for the next run: they can be read again. */
  private async secureLocal<T extends object>(store: EntityStore<T>, changed: T[]): Promise<void> {
    if (changed.some(EntityUtils.isLocal))
      await this.secure(store as unknown as EntityStore<object>);
  }

  /**
   * Settles when the device has the stores, or has refused: the user is told then, and later runs try again. Calls that
   * come while it writes share the next write.
   */
  private secure(...stores: EntityStore<object>[]): Promise<void> {
    stores.forEach((store) => this.urgent.add(store));
    this.nextWrite ??= this.lastWrite.then(() => {
      this.nextWrite = null;
      const written = this.writeStores([...this.urgent]);
      this.urgent.clear();
      this.lastWrite = written.catch(() => this.onWriteFailed());
      return this.lastWrite;
    });
    return this.nextWrite;
  }

  private async run<R>(task: () => R | Promise<R>): Promise<R> {
    const endProgress = this.beginProgress();
    try {
      await this.available();
      return await task();
    } finally {
      endProgress();
    }
  }

  private beginProgress(): () => void {
    let running = true;
    this.progress.increase();
    return () => {
      if (running) this.progress.decrease();
      running = false;
    };
  }

  private async available(): Promise<void> {
    await this.ready();
    if (this.openElsewhere)
      throw appError('ENTITY_STORAGE_UNAVAILABLE', 'ERROR.OFFLINE_DATA_IN_OTHER_TAB');
  }

  private async open(): Promise<void> {
    console.info('[entities-storage] Starting entity storage...');
    const startTime = Date.now();
    this.openElsewhere = !(await this.lock.acquire(() => this.takeOver()));
    if (this.openElsewhere) {
      console.warn('[entities-storage] The offline data is open in another tab');
    } else {
      const problem = await this.stores.restore();
      if (problem) this.showError(problem);
      this.writeLoop = this.watchChanges();
    }
    this._started = true;
    this.starting = null;
    console.info(`[entities-storage] Starting [OK] in ${Date.now() - startTime}ms`);
    this.startEvents.next();
  }

  private takeOver(): void {
    console.info('[entities-storage] The other tab has been closed');
    this._started = false;
    this.start()
      .then(() => this.takeOvers.next())
      .catch((error) => console.error('[entities-storage] Cannot start', error));
  }

  /** A save is written at once when nothing was written in the last ten seconds. */
  private watchChanges(): Subscription {
    const changes = merge(
      this.saved.pipe(observeOn(asyncScheduler)),
      timer(FIRST_WRITE_MS, WRITE_PERIOD_MS),
    ).pipe(
      filter(() => this.dirty),
      throttleTime(WRITE_PERIOD_MS, asyncScheduler, { leading: true, trailing: true }),
    );
    const leaving = merge(pageHidden, fromEvent(document, 'pause'), fromEvent(window, 'pagehide'));
    const subscription = changes.subscribe(() => {
      this.writeChanges().catch(() => console.warn('[entities-storage] Will try again'));
    });
    subscription.add(leaving.subscribe(() => this.writeAtOnce()));
    return subscription;
  }

  /** The page may end within this very task: no write waits for another. */
  private writeAtOnce(): void {
    for (const group of this.stores.findUnwritten()) {
      this.stores.write(group).catch((error) => logFailure(group, error));
    }
  }

  /** Waits for the run under way, which may have begun before the last change. */
  private async writeChanges(): Promise<void> {
    await this.writing?.catch(() => undefined);
    while (this.dirty) {
      this.writing ??= this.storeLocally().finally(() => (this.writing = null));
      await this.writing;
    }
  }

  private async storeLocally(): Promise<void> {
    const endProgress = this.beginProgress();
    try {
      await this.writeStores();
    } catch (error) {
      this.onWriteFailed();
      throw error;
    } finally {
      endProgress();
    }
  }

  private onWriteFailed(): void {
    if (!this.failing) this.showError('ERROR.ENTITY_STORAGE_PERSIST_FAILED');
    this.failing = true;
  }

  /** A store that fails keeps only those from the device that belong to it. */
  private async writeStores(among?: EntityStore<object>[]): Promise<void> {
    const failures: unknown[] = [];
    for (const group of this.stores.findUnwritten(among)) {
      try {
        await this.stores.write(group);
      } catch (error) {
        logFailure(group, error);
        failures.push(error);
      }
    }
    await this.stores.write([]);
    if (failures.length) throw failures[0];
    if (!this.dirty) this.failing = false;
  }

  private showError(message: string): void {
    Toasts.show(this.injector.get(ToastController), this.injector.get(TranslateService), {
      type: 'error',
      message,
      showCloseButton: true,
    }).catch((error) => console.error('[entities-storage] Cannot show an error', error));
  }
}

function logFailure(stores: EntityStore<object>[], error: unknown): void {
  const names = stores.map(({ name }) => name).join(', ');
  console.error(`[entities-storage] Error while persisting ${names}`, error);
}

function trashOf(entityName: string): string {
  return EntitiesStorage.TRASH_PREFIX + entityName;
}

function withoutId<T extends object>(record: T): T {
  return { ...record, id: undefined };
}

/** Gives the caller's own object the identifier of the saved one, unless it is frozen. */
function shareId<T extends object>(saved: T, entity: T): T {
  return Reflect.set(entity, 'id', idOf(saved)) ? entity : saved;
}
