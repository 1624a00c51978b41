import { AppError, appError } from '@core/functions';
import { DeviceCopy } from './device-copy';
import { EntityStore } from './entity-store';
import { findStoreNames, isSpare, spareOf } from './entity-store-names';
import { EntityStoreTypePolicies } from './entity-store-policy';
import { KeyValueStorage } from './key-value-storage';
import { writeTogether } from './pending-write';

const STORE_NAMES_KEY = 'entities';
const LOCAL_NUMBERS_KEY = 'local-numbers';
const UNREADABLE = 'ERROR.ENTITY_STORE_UNREADABLE';

/**
 * All stores of the device, with the list of their names and the numbers in use. What cannot be read is never written
 * over: a spare store takes its place until it can be. Stores that were changed together are written together.
 */
export class EntityStores {
  /** By the name that callers use; the store may be a spare one. */
  private readonly stores = new Map<string, EntityStore<object>>();
  /** Names of which this run could read neither the store nor the spare one: it must never write them. */
  private readonly unreadable = new Set<string>();
  /** Stores with a common change that the device does not have yet. */
  private readonly bonds = new Set<EntityStore<object>[]>();
  /** Names for the device's list: only these stores are read at the next start. */
  private readonly listed = new Set<string>();
  private readonly list: DeviceCopy<string[]>;
  /** The lowest local identifier that each store has ever used. */
  private readonly lowestNumbers: Record<string, number> = {};
  /** Stands in for the numbers that are not known. */
  private lowestUnknown = 0;
  private readonly numbers: DeviceCopy<Record<string, number>>;

  constructor(
    private readonly storage: KeyValueStorage,
    private readonly policies: EntityStoreTypePolicies,
  ) {
    this.list = new DeviceCopy(storage, STORE_NAMES_KEY, () => [...this.listed]);
    this.numbers = new DeviceCopy(storage, LOCAL_NUMBERS_KEY, () => this.noteNumbers());
  }

  get dirty(): boolean {
    return [this.list, this.numbers, ...this.stores.values()].some(({ dirty }) => dirty);
  }

  /** Raised by every change of a record. */
  get version(): number {
    return [...this.stores.values()].reduce((sum, { version }) => sum + version, 0);
  }

  /** False while the device has a store that can't be read: what is not in memory may be there all the same. */
  get isWhole(): boolean {
    const hasSpare = [...this.stores].some(([name, store]) => store.name !== name);
    return !hasSpare && !this.unreadable.size;
  }

  /** Nothing when there is no such store yet. */
  find<T extends object>(name: string): EntityStore<T> | undefined {
    if (this.unreadable.has(name)) {
      throw appError('ENTITY_STORAGE_UNAVAILABLE', UNREADABLE);
    }
    return this.stores.get(name) as unknown as EntityStore<T> | undefined;
  }

  get<T extends object>(name: string): EntityStore<T> {
    const known = this.find<T>(name);
    if (known) return known;
    const store = this.create(name);
    this.stores.set(name, store);
    return store as unknown as EntityStore<T>;
  }

  /** Reads everything from the device. Gives the text for the user when a store has a problem. */
  async restore(): Promise<string | undefined> {
    const [names] = await Promise.all([this.readNames(), this.restoreNumbers()]);
    names.forEach((name) => this.listed.add(name));
    const problems = await Promise.all(
      names.filter((name) => !isSpare(name)).map((name) => this.restoreStore(name)),
    );
    return problems.find((message) => message);
  }

  /** Until the device has what they hold now, none of them is written without the others. */
  bind(stores: EntityStore<object>[]): void {
    if (stores.length > 1) this.bonds.add(stores);
  }

  /** Those that the device does not have as they are, each beside all that is written with it. */
  findUnwritten(
    among: Iterable<EntityStore<object>> = this.stores.values(),
  ): EntityStore<object>[][] {
    const groups: Set<EntityStore<object>>[] = [];
    for (const store of among) {
      const isKnown = groups.some((group) => group.has(store));
      if (store.dirty && !isKnown) groups.push(this.withBound([store]));
    }
    return groups.map((group) => [...group]);
  }

  /** With the stores go their names and numbers: what is written will be found again, and never taken for another. */
  async write(stores: EntityStore<object>[]): Promise<void> {
    const group = this.withBound(stores);
    const bonds = [...this.bonds].filter(([store]) => group.has(store));
    for (const { name, cache } of group) if (cache.length) this.listed.add(name);
    await writeTogether(this.storage, [this.list, this.numbers, ...group]);
    bonds.forEach((bond) => this.bonds.delete(bond));
    for (const { name, cache, dirty } of group) {
      if (!cache.length && !dirty) this.listed.delete(name);
    }
  }

  private withBound(stores: EntityStore<object>[]): Set<EntityStore<object>> {
    const group = new Set(stores);
    // The loop also comes to what is added on its way.
    for (const store of group) {
      for (const bond of this.bonds) {
        if (bond.includes(store)) bond.forEach((other) => group.add(other));
      }
    }
    return group;
  }

  /** @param storeName where the device keeps the records */
  private create(name: string, storeName = name): EntityStore<object> {
    const store = new EntityStore<object>(storeName, this.storage, this.policies[name]);
    store.continueFrom(this.lowestNumber(name));
    return store;
  }

  /** A store that the list no longer named would be overwritten by the next save. */
  private async readNames(): Promise<string[]> {
    try {
      const names = await this.list.read();
      if (Array.isArray(names) && names.every((name) => typeof name === 'string')) return names;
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
    const store = this.get<object>(name);
    try {
      await store.restore();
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

  private async replaceBySpare(name: string): Promise<void> {
    const spare = this.create(name, spareOf(name));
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
    const spare = this.create(store.name, spareOf(store.name));
    try {
      await spare.restore();
      const { data } = await spare.loadAll(undefined, { fullLoad: true });
      store.takeOver(data);
      spare.reset();
      this.stores.set(spare.name, spare);
      this.bind([store, spare]);
    } catch (error) {
      console.error(`[entities-storage] Cannot empty ${spare.name}`, error);
    }
  }
}
