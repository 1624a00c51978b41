import { inject, Injectable } from '@angular/core';
import { catchError, map, Observable, of, startWith, switchMap, throwError } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { AppError, ErrorCodes } from '@core/functions';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { personToString } from '@core/model';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { dateOf, identityOf, numberOf, Saved, Waiting } from './outbox-waiting';

const STORE = { entityName: 'Waiting' };
const KEPT_SENDINGS = 200;

type Accepts = (entry: Waiting) => boolean;

/**
 * What the outbox has on the device: what waits, and what was sent last, since open pages still have its former number.
 * Entries of another user or server are there, but not found.
 */
@Injectable({ providedIn: 'root' })
export class OutboxStore {
  private readonly storage = inject(EntitiesStorage);
  private readonly transport = inject(GraphqlTransport);
  private readonly accounts = inject(AccountService);
  private lastChange: Promise<unknown> = Promise.resolve();

  /** Fails with the reason when another tab has the offline data. */
  async requireAvailable(): Promise<void> {
    await this.storage.currentValue(STORE.entityName);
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

  async load(entryId: number): Promise<Waiting | undefined> {
    const entry = await this.read(entryId);
    return entry && this.isMine(entry) ? entry : undefined;
  }

  async find(type: string, id: number | undefined): Promise<Waiting | undefined> {
    if (id === undefined) return undefined;
    return (await this.findMine((entry) => entry.type === type && entry.record.id === id))[0];
  }

  /** By the number that the server has given. */
  async findSent(type: string, id: number): Promise<Waiting | undefined> {
    return (await this.findMine((entry) => entry.type === type && entry.sent?.id === id)).at(-1);
  }

  findWaiting(): Promise<Waiting[]> {
    return this.findMine((entry) => !entry.sent);
  }

  /** What other users have recorded for the present server. */
  findOfOthers(): Promise<Waiting[]> {
    const server = `@${this.transport.peerUrl}`;
    return this.findAll(
      (entry) => !entry.sent && !this.isMine(entry) && entry.owner.endsWith(server),
    );
  }

  /** The oldest first. Empty while another tab has the offline data. */
  watch(accepts: Accepts): Observable<Waiting[]> {
    const filter = (entry: Waiting) => this.isMine(entry) && accepts(entry);
    const entries = this.storage
      .watchAll<Waiting>(STORE.entityName, { filter, sortBy: 'id', sortDirection: 'desc' })
      .pipe(
        map(({ data }) => data),
        catchError((error) => (isUnavailable(error) ? of([]) : throwError(() => error))),
      );
    return this.storage.onStart.pipe(
      startWith(undefined),
      switchMap(() => entries),
    );
  }

  /** The record is on the device when this settles. `before` is what it replaces. */
  keep(
    type: string,
    record: object,
    parentOf: (record: object) => number | null | undefined,
  ): Promise<{ entry: Waiting; before?: Waiting }> {
    return this.change(async () => {
      const current = await this.catchUp(type, record);
      const before = await this.find(type, numberOf(current));
      const id = numberOf(current) ?? (await this.storage.nextValue(type));
      const entry = await this.put({
        id: before?.id,
        type,
        owner: this.transport.owner(),
        ownerName: personToString(this.accounts.person),
        parentId: parentOf(current) ?? undefined,
        record: { ...current, id },
        known: before?.sent ?? before?.known,
      });
      return { entry, before };
    });
  }

  /** What waits stays as it is. */
  keepAnswers(type: string, answers: Saved[]): Promise<void> {
    return this.change(async () => {
      for (const sent of answers) {
        const before = await this.find(type, sent.id);
        const isWaiting = before && !before.sent;
        await this.put(
          isWaiting
            ? { ...before, known: sent }
            : { id: before?.id, type, owner: this.transport.owner(), record: sent, sent },
        );
      }
      await this.forgetOldest();
    });
  }

  /** The server has the record, as it was when it left. */
  settle(entry: Waiting, sent: Saved): Promise<void> {
    return this.change(async () => {
      const latest = await this.read(entry.id!);
      if (latest && latest.record !== entry.record) {
        // What was typed since then is now a change of the server's record.
        await this.put({
          ...latest,
          record: { ...latest.record, ...identityOf(sent) },
          known: sent,
        });
        if (entry.record.id < 0) {
          await this.put({ ...entry, id: undefined, error: undefined, known: undefined, sent });
        }
      } else {
        await this.put({ ...entry, error: undefined, known: undefined, sent });
      }
      await this.forgetOldest();
    });
  }

  /** The reason stays with the record, unless that was changed since it left. */
  refuse(entry: Waiting, error: AppError): Promise<void> {
    return this.change(async () => {
      if (await this.isLatest(entry)) await this.put({ ...entry, error });
    });
  }

  /** As it was before a save, unless there was another one since. */
  putBack(entry: Waiting, before: Waiting | undefined): Promise<void> {
    return this.change(async () => {
      if (!(await this.isLatest(entry))) return;
      await (before ? this.put(before) : this.storage.deleteMany([entry.id!], STORE));
    });
  }

  /** False when nothing waits. */
  moveToTrash(type: string, id: number): Promise<boolean> {
    return this.change(async () => {
      const entry = await this.find(type, id);
      if (!entry || entry.sent) return false;
      // As all that is deleted on the device: without number, and with the date of the deletion.
      const copy = { ...entry.record, id: undefined, updateDate: new Date().toISOString() };
      await this.storage.saveToTrash(copy, { entityName: type });
      await this.storage.persist();
      await this.storage.deleteMany([entry.id!], STORE);
      return true;
    });
  }

  /** An open page has the number and the date from before its record was sent. */
  async catchUp<R extends object>(type: string, record: R): Promise<R> {
    const entry = await this.find(type, numberOf(record));
    if (!entry?.sent) return record;
    const wasNew = entry.record.id < 0;
    if (!wasNew && dateOf(entry.record) !== dateOf(record)) return record;
    const current = { ...record, ...identityOf(entry.sent) };
    return wasNew ? this.catchUp(type, current) : current;
  }

  private async isLatest({ id, record }: Waiting): Promise<boolean> {
    return (await this.read(id!))?.record === record;
  }

  private async forgetOldest(): Promise<void> {
    const sent = await this.findAll((entry) => !!entry.sent);
    if (sent.length <= KEPT_SENDINGS) return;
    const newestFirst = sent.sort((a, b) => dateOf(b.sent!).localeCompare(dateOf(a.sent!)));
    const ids = newestFirst.slice(KEPT_SENDINGS).map(({ id }) => id!);
    await this.storage.deleteMany(ids, STORE);
  }

  /** Also when somebody else has logged in since it left. */
  private read(entryId: number): Promise<Waiting | undefined> {
    return this.storage.load<Waiting>(entryId, STORE.entityName);
  }

  private findMine(accepts: Accepts): Promise<Waiting[]> {
    return this.findAll((entry) => this.isMine(entry) && accepts(entry));
  }

  private async findAll(filter: Accepts): Promise<Waiting[]> {
    return (await this.storage.loadAll<Waiting>(STORE.entityName, { filter })).data;
  }

  private isMine({ owner }: Waiting): boolean {
    return owner === this.transport.owner();
  }

  private put(entry: Waiting): Promise<Waiting> {
    return this.storage.save({ ...entry }, STORE);
  }

  /** One change at a time: each builds on what it has read. */
  private change<T>(task: () => Promise<T>): Promise<T> {
    const change = this.lastChange.then(task);
    this.lastChange = change.catch(() => undefined);
    return change;
  }
}

function isUnavailable(error: unknown): boolean {
  return (error as Partial<AppError> | null)?.code === ErrorCodes.ENTITY_STORAGE_UNAVAILABLE;
}
