import { inject, Injectable } from '@angular/core';
import { catchError, map, Observable, of, startWith, switchMap, throwError } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { AppError, ErrorCodes, isNil, Turns } from '@core/functions';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { personToString } from '@core/model';
import { EntitiesStorage, StoreChange } from '@core/storage/entities-storage';
import { byAge, ofAnotherTab, Owner, ownerOf, Waiting } from './outbox-waiting';

const STORE = 'Waiting';

type Accepts = (entry: Waiting) => boolean;

/**
 * The entries of the outbox on the device: what waits, and what was sent last. Those of another user or server are there,
 * too: their users are named, but nobody else sends them.
 */
@Injectable({ providedIn: 'root' })
export class OutboxStore {
  private readonly storage = inject(EntitiesStorage);
  private readonly transport = inject(GraphqlTransport);
  private readonly accounts = inject(AccountService);
  private readonly changes = new Turns();

  constructor() {
    // Another tab has typed all this.
    this.storage.onTakeOver.subscribe(
      () => void this.changeAll(({ record, isRow }) => record.id >= 0 && !isRow, ofAnotherTab),
    );
  }

  /** Fails with the reason when another tab has the offline data. */
  async requireAvailable(): Promise<void> {
    await this.storage.currentValue(STORE);
  }

  async isAvailable(): Promise<boolean> {
    try {
      await this.requireAvailable();
      return true;
    } catch (error) {
      if (isUnavailable(error)) return false;
      throw error;
    }
  }

  /** Who is logged in, or was last. */
  private user(owner = this.transport.owner()): Owner {
    const { person } = this.accounts;
    return { owner, ownerName: personToString(person), ownerId: person?.id };
  }

  /** Whose text stands on open pages. */
  author(): Owner {
    return this.user(this.transport.author());
  }

  /** In whose name it leaves: whoever is logged in sends a record of the device. */
  senderOf(entry: Waiting): Owner {
    return entry.ofDevice ? this.user() : ownerOf(entry);
  }

  /** Of the records of the device. */
  get ownerOfDevice(): string {
    return `@${this.transport.peerUrl}`;
  }

  async load(entryId: number): Promise<Waiting | undefined> {
    const entry = await this.read(entryId);
    return entry && this.isMine(entry) ? entry : undefined;
  }

  /** Also when somebody else has logged in since it left. */
  read(entryId: number): Promise<Waiting | undefined> {
    return this.storage.load<Waiting>(entryId, STORE);
  }

  async find(type: string, id: number | undefined): Promise<Waiting | undefined> {
    if (id === undefined) return undefined;
    const accepts = (entry: Waiting) =>
      entry.type === type && entry.record.id === id && !entry.deleted;
    // Found on the server's list while its answer was lost, a record may have been changed under both its numbers.
    return (await this.findMine(accepts)).sort(byAge).at(-1);
  }

  /** By the number that the server has given. */
  async findSent(type: string, id: number): Promise<Waiting | undefined> {
    return (await this.findMine((entry) => entry.type === type && entry.sent?.id === id)).at(-1);
  }

  /** As it waits, or was sent last, under its former number or that of the server. */
  async findNewest(type: string, id: number): Promise<Waiting | undefined> {
    return (await this.find(type, id)) ?? (await this.findSent(type, id));
  }

  /** Also what was deleted, as long as the server may have it. */
  findWaiting(): Promise<Waiting[]> {
    return this.findMine((entry) => !entry.sent);
  }

  /** What other users have recorded for the present server. */
  async findOfOthers(): Promise<Waiting[]> {
    const entries = await this.findOfServer(this.transport.peerUrl);
    return entries.filter((entry) => !this.isMine(entry));
  }

  /** Records of the device can be sent to any server. */
  findOfServer(peerUrl: string): Promise<Waiting[]> {
    return this.findAll(
      ({ owner, sent, ofDevice }) => !sent && !ofDevice && owner.endsWith(`@${peerUrl}`),
    );
  }

  findMine(accepts: Accepts): Promise<Waiting[]> {
    return this.findAll((entry) => this.isMine(entry) && accepts(entry));
  }

  findAll(accepts: Accepts): Promise<Waiting[]> {
    return this.findListed((entry) => !entry.isRow && accepts(entry));
  }

  /** Also what is there only as a row. */
  async findListed(filter: Accepts): Promise<Waiting[]> {
    return (await this.storage.loadAll<Waiting>(STORE, { filter })).data;
  }

  /** The oldest first. Empty while another tab has the offline data. */
  watch(accepts: Accepts): Observable<Waiting[]> {
    const filter = (entry: Waiting) => this.isMine(entry) && !entry.deleted && accepts(entry);
    const entries = this.storage
      .watchAll<Waiting>(STORE, { filter, sortBy: 'id', sortDirection: 'desc' })
      .pipe(
        map(({ data }) => data),
        catchError((error) => (isUnavailable(error) ? of([]) : throwError(() => error))),
      );
    return this.storage.onStart.pipe(
      startWith(undefined),
      switchMap(() => entries),
    );
  }

  isMine({ owner }: Waiting): boolean {
    return owner === this.transport.author() || owner === this.ownerOfDevice;
  }

  /** What changes in a write that has other stores, too. */
  changeOf(save: Waiting[], deleted: Waiting[] = []): StoreChange {
    return { entityName: STORE, save, delete: deleted.map(({ id }) => id!) };
  }

  /**
   * All that one event changes on the device, at once: cut off in between, a record would be sent again. Events come one
   * after the other.
   * @param read may run anew: see `EntitiesStorage.saveTogether`
   */
  write(read: () => Promise<StoreChange[]>): Promise<object[][]> {
    return this.changes.take(() => this.storage.saveTogether(read));
  }

  /** Gives the entry as it is kept; nothing when `read` leaves all as it is. */
  async put(read: () => Promise<Waiting | undefined>): Promise<Waiting | undefined> {
    const [saved] = await this.write(async () => {
      const entry = await read();
      return entry ? [this.changeOf([entry])] : [];
    });
    return saved?.[0] as Waiting | undefined;
  }

  /** The entry as it is at that moment; `change` gives nothing to leave it as it is. */
  change({ id }: Waiting, change: (latest: Waiting) => Waiting | undefined): Promise<undefined> {
    return this.changes.take(async () => {
      await this.storage.update<Waiting>(id!, STORE, change);
      return undefined;
    });
  }

  async remove(entry: Waiting): Promise<void> {
    await this.write(async () => [this.changeOf([], [entry])]);
  }

  /** False on a full device: it would take the record for one that has never left. */
  isNoted({ id, type, record, ofDevice }: Waiting): boolean {
    const noted = this.storage.formOnDevice(id!, STORE);
    const kept = ofDevice ? this.storage.formOnDevice(record.id, type) : noted;
    // What it has nothing of can't leave again.
    return noted === 'present' || (noted === 'none' && kept === 'none');
  }

  /** What the same person has recorded or sent before a new password. */
  async takeOverOwn(): Promise<void> {
    const { peerUrl, user } = this.transport;
    const { owner, ownerId } = this.user();
    if (isNil(ownerId) || !user) return;
    await this.changeAll(
      (entry) =>
        entry.ownerId === ownerId && entry.owner !== owner && entry.owner.endsWith(`@${peerUrl}`),
      (entry) => ({ ...entry, owner }),
    );
  }

  private async changeAll(accepts: Accepts, change: (entry: Waiting) => Waiting): Promise<void> {
    await this.write(async () => {
      const entries = await this.findListed(accepts);
      return entries.length ? [this.changeOf(entries.map(change))] : [];
    });
  }
}

function isUnavailable(error: unknown): boolean {
  return (error as Partial<AppError> | null)?.code === ErrorCodes.ENTITY_STORAGE_UNAVAILABLE;
}
