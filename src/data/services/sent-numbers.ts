import { inject, Injectable } from '@angular/core';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { EntitiesStorage, StoreChange } from '@core/storage/entities-storage';
import { StorageService } from '@core/storage/storage.service';
import { findNamingStores, mayName, numberKey, Numbers, rename, typeOf } from './named-records';
import type { Waiting } from './outbox-waiting';

const STORE = 'SentNumbers';
/** What an earlier version has noted of vessels. */
const SENT_VESSELS_KEY = 'sentVessels';

/** Those of one server. */
interface NumberList {
  id?: number;
  server: string;
  numbers: Numbers;
}

/**
 * What the records of this device are called on the server, for good: open pages, addresses and other records go on naming
 * them as they were called here.
 */
@Injectable({ providedIn: 'root' })
export class SentNumbers {
  private readonly storage = inject(EntitiesStorage);
  private readonly olderStorage = inject(StorageService);
  private readonly transport = inject(GraphqlTransport);

  /** 0 for what was deleted here, nothing for what was never sent. */
  async find(type: string, id: number): Promise<number | undefined> {
    return id < 0 ? (await this.read()).numbers[numberKey(type, id)] : undefined;
  }

  /** What the record is called by now. One that was deleted leads to the one that was restored in its place. */
  async findLast(type: string, id: number): Promise<number> {
    const numbers =
      id < 0 ? (await this.read()).numbers : ((await this.readNoted())?.numbers ?? {});
    let last = id;
    for (let next = id; next; next = numbers[numberKey(type, next)]) last = next;
    return last;
  }

  /** The same record, which calls all that it names by their present numbers. */
  async nameAnew<R extends object>(type: string, record: R): Promise<R> {
    return rename(type, record, (await this.read()).numbers);
  }

  /** What the server calls the records of a type that were made here. */
  async findSentIds(type: string): Promise<Set<number>> {
    const { numbers } = await this.read();
    const own = Object.entries(numbers).filter(([key]) => key.startsWith(`${type}:`));
    return new Set(own.map(([, id]) => id));
  }

  /**
   * For the one write that has all else, too, which changes with it: whatever names the records calls them by their new
   * numbers. It comes first, since others of that write may be deleted by it.
   */
  async add(numbers: Numbers, owner = this.transport.owner()): Promise<StoreChange[]> {
    const list = await this.read(owner);
    const stores = findNamingStores(numbers);
    const renamed = await Promise.all(stores.map((store) => this.findRenamed(store, numbers)));
    const all = { ...list.numbers, ...numbers };
    // A server may give the number of a deleted record to the next one: that leads nowhere else.
    for (const [key, id] of Object.entries(numbers)) {
      if (id > 0) delete all[numberKey(typeOf(key), id)];
    }
    return [...renamed, { entityName: STORE, save: [{ ...list, numbers: all }] }];
  }

  private async findRenamed(entityName: string, numbers: Numbers): Promise<StoreChange> {
    const filter = (record: object) => mayName(entityName, record, numbers);
    const { data } = await this.storage.loadAll(entityName, { filter }, { fullLoad: true });
    const renamed = data.map((record) => rename(entityName, record, numbers));
    return { entityName, save: renamed.filter((record, index) => record !== data[index]) };
  }

  private async read(owner = this.transport.owner()): Promise<NumberList> {
    const server = serverOf(owner);
    return (await this.readNoted(server)) ?? { server, numbers: await this.takeOver(server) };
  }

  private async readNoted(server = serverOf(this.transport.owner())) {
    const filter = (list: NumberList) => list.server === server;
    return (await this.storage.loadAll<NumberList>(STORE, { filter })).data[0];
  }

  /** An earlier version has left them in what it had sent last: only what records were called on this device. */
  private async takeOver(server: string): Promise<Numbers> {
    const vessels = await this.olderStorage.get<Record<string, number>>(SENT_VESSELS_KEY);
    const filter = ({ owner, record, sent }: Waiting) =>
      serverOf(owner) === server && record.id < 0 && !!sent;
    const { data } = await this.storage.loadAll<Waiting>('Waiting', { filter });
    return Object.fromEntries([
      ...Object.entries(vessels ?? {}).map(([id, sentId]) => [numberKey('VesselVO', id), sentId]),
      ...data.map(({ type, record, sent }) => [numberKey(type, record.id), sent!.id]),
    ]);
  }
}

/** An owner is a user, "@" and the address of a server. */
function serverOf(owner: string): string {
  return owner.slice(owner.lastIndexOf('@') + 1);
}
