import { inject, Injectable, Injector } from '@angular/core';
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
import { AppError, ErrorCodes, LoadResult } from '@core/functions';
import { ProgressBarService } from '@core/messages/progress-bar.service';
import { Toasts } from '@core/messages/toasts';
import { EntityUtils } from '@core/model';
import { DeviceCopy } from './device-copy';
import { findStoreNames, isSpare, spareOf } from './entity-store-names';
import {
  EntityStore,
  EntityStoreOptions,
  EntityStoreQuery,
  EntityStoreSaveAllOptions,
  idOf,
} from './entity-store';
import { LOCAL_STORAGE_TYPE_POLICIES } from './entity-store-policy';
import { StorageService } from './storage.service';
import { TAB_LOCKS, TabLock } from './tab-lock';

const STORE_NAMES_KEY = 'entities';
const LOCAL_NUMBERS_KEY = 'local-numbers';
const UNREADABLE = 'ERROR.ENTITY_STORE_UNREADABLE';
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

/**
 * The offline data: one store for each type of record, and a trash beside it. Changes are in memory at once. What exists
 * nowhere else goes to the device at each save, the rest in runs. One tab at a time owns the data.
 */
@Injectable({ providedIn: 'root' })
export class EntitiesStorage {
  static readonly TRASH_PREFIX = 'Trash#';
  static readonly REMOTE_PREFIX = 'Remote#';

  private readonly storage = inject(StorageService);
  private readonly progress = inject(ProgressBarService);
  private readonly injector = inject(Injector);
  private readonly policies = inject(LOCAL_STORAGE_TYPE_POLICIES, { optional: true }) ?? {};
  private readonly lock = new TabLock(inject(TAB_LOCKS), 'brenthal-entities');
  private readonly debug = !inject(ENVIRONMENT).production;

  /** By the name that callers use; the store may be a spare one. */
  private readonly stores = new Map<string, EntityStore<object>>();
  /** Names of which this run could read neither the store nor the spare one: it must never write them. */
  private readonly unreadable = new Set<string>();
  /** Names for the device's list: only these stores are read at the next start. */
  private readonly listed = new Set<string>();
  private readonly list = new DeviceCopy(this.storage, STORE_NAMES_KEY, () => [...this.listed]);
  /** The lowest local identifier that each store has ever used. */
  private readonly lowestNumbers: Record<string, number> = {};
  /** Stands in for the numbers that are not known. */
  private lowestUnknown = 0;
  private readonly numbers = new DeviceCopy(this.storage, LOCAL_NUMBERS_KEY, () =>
    this.noteNumbers(),
  );

  private _started = false;
  private starting: Promise<void> | null = null;
  private openElsewhere = false;
  private writing: Promise<void> | null = null;
  private writeLoop: Subscription | null = null;
  /** The last write failed, and the user has been told. */
  private failing = false;
  private readonly saved = new Subject<void>();
  private readonly startEvents = new Subject<void>();

  readonly onStart: Observable<void> = this.startEvents.asObservable();
  private readonly takeOvers = new Subject<void>();
  /** The tab that had the data has been closed, and this one has opened them. */
  readonly onTakeOver: Observable<void> = this.takeOvers.asObservable();

  get started(): boolean {
    return this._started;
  }

  get dirty(): boolean {
    return (
      this.list.outdated ||
      this.numbers.outdated ||
      [...this.stores.values()].some((store) => store.dirty)
    );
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
          return this.getEntityStore<T>(name).watchAll(query, options);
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
      const store = this.getEntityStore<T>(entityName, { create: false });
      return store ? store.loadAll(query, options) : { data: [], total: 0 };
    });
  }

  /** What it returns belongs to the store: turn it into a model before changing it. */
  load<T extends object>(
    id: number,
    entityName: string,
    options?: EntityStoreOptions,
  ): Promise<T | undefined> {
    return this.run(() => this.getEntityStore<T>(entityName, { create: false })?.load(id, options));
  }

  async nextValue(entityOrName: string | object): Promise<number> {
    return this.nextValues(entityOrName, 1);
  }

  /** Reserves identifiers, for good; returns the first, which is the highest. */
  async nextValues(entityOrName: string | object, count: number): Promise<number> {
    await this.available();
    const name = this.detectEntityName(entityOrName);
    const store = this.getEntityStore(name);
    const first = store.currentValue() - 1;
    for (let i = 0; i < count; i++) store.nextValue();
    await this.tryToWrite(name, () => this.numbers.write());
    if (this.debug) {
      console.debug(
        `[entities-storage] Reserving range [${first},${first - count + 1}] for ${name}'s sequence`,
      );
    }
    return first;
  }

  async currentValue(entityOrName: string | object): Promise<number> {
    await this.available();
    return this.getEntityStore(this.detectEntityName(entityOrName)).currentValue();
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
      await this.secure(store, [saved]);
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
      await this.secure(store, saved);
      return saved;
    });
  }

  async delete<T extends object>(
    entity: T,
    options?: EntitiesStorageOptions,
  ): Promise<T | undefined> {
    const id = entity && idOf(entity);
    if (id == null) return undefined;
    return this.deleteById(id, {
      ...options,
      entityName: options?.entityName ?? this.detectEntityName(entity),
    });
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
      const store = this.getEntityStore<T>(name, { create: false });
      if (!store) return [];
      const deleted = store.deleteMany(ids, options);
      await this.secure(store, deleted);
      if (deleted.length) this.saved.next();
      return deleted;
    });
  }

  /** The record receives its identifier in the trash. */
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
    return this.run(async () => {
      const store = this.getEntityStore<T>(name, { create: false });
      if (!store) return [];
      const loaded = await Promise.all(ids.map((id) => store.load(id)));
      const records = loaded.filter((record) => record !== undefined);
      const { change = (record: T) => record } = options;
      const moved = await this.fillTrash(name, await Promise.all(records.map(change)), options);
      await this.secure(store, store.deleteMany(ids, options));
      if (moved.length) this.saved.next();
      return moved;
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
    return this.deleteFromTrashById(id, {
      ...options,
      entityName: options?.entityName ?? this.detectEntityName(entity),
    });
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
    const trash = this.getEntityStore(trashOf(entityName), { create: false });
    if (!trash) return;
    trash.reset();
    this.saved.next();
  }

  getEntityStore<T extends object>(name: string): EntityStore<T>;
  getEntityStore<T extends object>(
    name: string,
    options: { create?: boolean },
  ): EntityStore<T> | undefined;
  getEntityStore<T extends object>(
    name: string,
    options?: { create?: boolean },
  ): EntityStore<T> | undefined {
    if (this.unreadable.has(name)) {
      throw createError(UNREADABLE);
    }
    let store = this.stores.get(name);
    if (!store && options?.create !== false) {
      store = this.createStore(name);
      this.stores.set(name, store);
    }
    return store as unknown as EntityStore<T> | undefined;
  }

  detectEntityName(value: string | object | null | undefined): string {
    if (typeof value === 'string') return value;
    const model = value?.constructor as { TYPENAME?: string } | undefined;
    const name = (value as { __typename?: string } | null)?.__typename || model?.TYPENAME;
    if (!name) throw new Error(`Unable to detect entityName of object: ${value}`);
    return name;
  }

  /** @param storeName where the device keeps the records */
  private createStore(name: string, storeName = name): EntityStore<object> {
    const store = new EntityStore<object>(storeName, this.storage, this.policies[name]);
    store.continueFrom(this.lowestNumber(name));
    return store;
  }

  private storeOf<T extends object>(entity: T, options?: EntitiesStorageOptions): EntityStore<T> {
    return this.getEntityStore<T>(options?.entityName ?? this.detectEntityName(entity));
  }

  /** Records of the server can wait for the next run: they can be read again. */
  private async secure<T extends object>(store: EntityStore<T>, changed: T[]): Promise<void> {
    if (!changed.some(EntityUtils.isLocal)) return;
    await this.tryToWrite(store.name, () => this.writeStore(store, () => store.persistTogether()));
  }

  /** When the device refuses, the user is told, and later runs try again. */
  private async tryToWrite(name: string, write: () => Promise<void>): Promise<void> {
    try {
      await write();
    } catch (error) {
      console.error(`[entities-storage] Error while persisting ${name}`, error);
      this.onWriteFailed();
    }
  }

  /** The copies must be on the device before their originals may leave it. */
  private async fillTrash<T extends object>(
    entityName: string,
    records: T[],
    options: EntitiesStorageOptions,
  ): Promise<T[]> {
    const trash = this.getEntityStore<T>(trashOf(entityName));
    const moved = trash.saveAll(records.map(withoutId), options);
    try {
      await this.writeStore(trash);
    } catch (error) {
      trash.deleteMany(moved.map((record) => idOf(record)!));
      throw error;
    }
    return moved;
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
    if (this.openElsewhere) throw createError('ERROR.OFFLINE_DATA_IN_OTHER_TAB');
  }

  private async open(): Promise<void> {
    console.info('[entities-storage] Starting entity storage...');
    const startTime = Date.now();
    this.openElsewhere = !(await this.lock.acquire(() => this.takeOver()));
    if (this.openElsewhere) {
      console.warn('[entities-storage] The offline data is open in another tab');
    } else {
      await this.restoreLocally();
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

  private async restoreLocally(): Promise<void> {
    const [names] = await Promise.all([this.readNames(), this.restoreNumbers()]);
    names.forEach((name) => this.listed.add(name));
    const problems = await Promise.all(
      names.filter((name) => !isSpare(name)).map((name) => this.restoreStore(name)),
    );
    const problem = problems.find((message) => message);
    if (problem) this.showError(problem);
  }

  /** A store that the list no longer named would be overwritten by the next save. */
  private async readNames(): Promise<string[]> {
    try {
      const names = await this.list.read();
      if (Array.isArray(names)) return names;
    } catch (error) {
      console.error('[entities-storage] Cannot read the list of stores', error);
    }
    return findStoreNames(this.storage);
  }

  private async restoreNumbers(): Promise<void> {
    try {
      Object.assign(this.lowestNumbers, await this.numbers.read());
    } catch (error) {
      console.error('[entities-storage] Cannot read the numbers in use', error);
      // Numbers are used up more slowly than seconds go by.
      this.lowestUnknown = -Math.floor(Date.now() / 1000);
    }
    for (const [name, store] of this.stores) store.continueFrom(this.lowestNumber(name));
  }

  private lowestNumber(name: string): number {
    return this.lowestNumbers[name] ?? this.lowestUnknown;
  }

  private noteNumbers(): Record<string, number> {
    for (const [name, store] of this.stores) {
      if (store.currentValue()) this.lowestNumbers[name] = store.currentValue();
    }
    return this.lowestNumbers;
  }

  /** Gives the text for the user when the store has a problem. */
  private async restoreStore(name: string): Promise<string | undefined> {
    const store = this.getEntityStore(name);
    try {
      const count = await store.restore();
      if (this.debug) console.debug(`[entities-storage] ${count} ${name} restored`);
      if (this.listed.has(spareOf(name)) && store.name === name) await this.emptySpare(store);
      return undefined;
    } catch (error) {
      console.error(`[entities-storage] Cannot restore ${name}`, error);
      // After a failed change of layout, the records are there and will be written again.
      if (store.dirty) return (error as AppError).message;
      await this.replaceBySpare(name);
      return UNREADABLE;
    }
  }

  /** What cannot be read is never written over: work goes on in a store beside it. */
  private async replaceBySpare(name: string): Promise<void> {
    const spare = this.createStore(name, spareOf(name));
    try {
      await spare.restore();
      this.stores.set(name, spare);
    } catch (error) {
      console.error(`[entities-storage] Cannot restore ${spare.name}`, error);
      this.stores.delete(name);
      this.unreadable.add(name);
    }
  }

  /** The store can be read again: it takes what was saved beside it. On a failure, the next start tries again. */
  private async emptySpare(store: EntityStore<object>): Promise<void> {
    const spare = this.createStore(store.name, spareOf(store.name));
    try {
      await spare.restore();
      const { data } = await spare.loadAll(undefined, { fullLoad: true });
      store.takeOver(data);
      await store.persist();
      spare.reset();
      this.stores.set(spare.name, spare);
    } catch (error) {
      console.error(`[entities-storage] Cannot empty ${spare.name}`, error);
    }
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
    for (const store of this.stores.values()) {
      this.writeStore(store).catch((error) => {
        console.error(`[entities-storage] Error while persisting ${store.name}`, error);
      });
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
      this.failing = false;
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

  /** A store that fails does not keep the others from the device. */
  private async writeStores(): Promise<void> {
    let failure: unknown;
    for (const store of this.stores.values()) {
      try {
        await this.writeStore(store);
        if (!store.cache.length) this.listed.delete(store.name);
      } catch (error) {
        console.error(`[entities-storage] Error while persisting ${store.name}`, error);
        failure ??= error;
      }
    }
    await Promise.all([this.list.write(), this.numbers.write()]);
    if (failure) throw failure;
  }

  /** With the store go its name and its numbers: what is written will be found again, and never taken for another. */
  private async writeStore(
    store: Pick<EntityStore<object>, 'name' | 'cache' | 'persist'>,
    write = () => store.persist(),
  ): Promise<void> {
    if (store.cache.length) this.listed.add(store.name);
    await Promise.all([this.list.write(), this.numbers.write(), write()]);
  }

  private showError(message: string): void {
    Toasts.show(this.injector.get(ToastController), this.injector.get(TranslateService), {
      type: 'error',
      message,
      showCloseButton: true,
    }).catch((error) => console.error('[entities-storage] Cannot show an error', error));
  }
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

function createError(message: string): AppError {
  return { code: ErrorCodes.ENTITY_STORAGE_UNAVAILABLE, message };
}
