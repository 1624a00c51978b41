import { inject, Injectable, Injector } from '@angular/core';
import { catchError, map, Observable, of, startWith, switchMap, throwError } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { AppError, ErrorCodes, ServerErrorCodes, sleep } from '@core/functions';
import { createAppErrorByCode } from '@core/graphql/error-mapping';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { personToString } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { Courier, COURIER_LOADERS } from './outbox-couriers';
import { OutboxMessages } from './outbox-messages';
import { dateOf, identityOf, numberOf, Saved, Waiting } from './outbox-waiting';
import { isUnanswered, SendingJournal } from './sending-journal';

export type { Courier } from './outbox-couriers';
export { withWaiting } from './outbox-waiting';
export type { Waiting } from './outbox-waiting';

const STORE = { entityName: 'Waiting' };
/** How long a form waits for the server. */
const FORM_PATIENCE_MS = 10_000;
/** How long the next record waits for the one before it. */
const SENDING_PATIENCE_MS = 120_000;
const RETRY_MS = 60_000;
const KEPT_SENDINGS = 200;

/** What came of a sending; neither when there was no answer. */
interface Outcome {
  saved?: Saved;
  refusal?: AppError;
}

/**
 * What was recorded under a parent of the server, or changed in a record of the server. It is on the device before it is
 * sent, and counts as waiting until the server has it. Records are plain, as `asObject` makes them.
 */
@Injectable({ providedIn: 'root' })
export class Outbox {
  private readonly injector = inject(Injector);
  private readonly storage = inject(EntitiesStorage);
  private readonly journal = inject(SendingJournal);
  private readonly network = inject(NetworkService);
  private readonly transport = inject(GraphqlTransport);
  private readonly accounts = inject(AccountService);
  private readonly messages = inject(OutboxMessages);
  private readonly loaders = inject(COURIER_LOADERS);

  private readonly couriers = new Map<string, Courier<object>>();
  /** Entries that are being deleted: none of them may leave meanwhile. */
  private readonly givenUp = new Set<string>();
  private lastChange: Promise<unknown> = Promise.resolve();
  private lastTurn: Promise<unknown> = Promise.resolve();
  private round?: { owner: string; end: Promise<void> };
  private retry?: ReturnType<typeof setTimeout>;

  join<R extends object>(courier: Courier<R>): void {
    this.couriers.set(courier.type, courier as unknown as Courier<object>);
  }

  /**
   * Gives the record as the server has saved it, else as it waits. A refusal goes to the caller, whose form still has
   * the record.
   */
  async save<R extends object>(type: string, record: R): Promise<Saved<R>> {
    const courier = await this.findCourier(type);
    if (!courier) throw new Error(`[outbox] Nobody can send a ${type}`);
    if (await this.isElsewhere()) return this.sendUnkept(courier, record);
    const { entry, before } = await this.change(() => this.keep(courier, toPlain(record)));
    if (this.network.online) {
      const sending = this.inTurn(() => this.sendOne(entry.id!));
      const outcome = await Promise.race([sending, sleep(FORM_PATIENCE_MS)]);
      if (!outcome) void sending.then((late) => this.conclude(entry, late));
      if (outcome?.refusal) {
        await this.change(() => this.putBack(entry, before));
        throw outcome.refusal;
      }
      if (outcome?.saved) return outcome.saved as Saved<R>;
    }
    return entry.record as Saved<R>;
  }

  /**
   * As it waits, or was sent last, under its former number or that of the server. What was sent may have changed again
   * since: that waits under the number in `sent`.
   */
  async load<R extends object>(type: string, id: number): Promise<Waiting<R> | undefined> {
    if (await this.isElsewhere()) return undefined;
    const entry =
      (await this.find(type, id)) ??
      (await this.findMine((other) => other.type === type && other.sent?.id === id)).at(-1);
    return entry as Waiting<R> | undefined;
  }

  /** The oldest first; of one parent, or all. Empty while another tab has the offline data. */
  watch<R extends object>(type: string, parentId?: number): Observable<Waiting<R>[]> {
    const filter = (entry: Waiting) =>
      entry.type === type &&
      (parentId === undefined || entry.parentId === parentId) &&
      this.isMine(entry);
    const entries = this.storage
      .watchAll<Waiting>(STORE.entityName, { filter, sortBy: 'id', sortDirection: 'desc' })
      .pipe(
        map(({ data }) => data as Waiting<R>[]),
        catchError((error) => (isUnavailable(error) ? of([]) : throwError(() => error))),
      );
    return this.storage.onStart.pipe(
      startWith(undefined),
      switchMap(() => entries),
    );
  }

  /**
   * Gives up what waits: it goes into the trash. False when the server has the record, or nothing waits; without network
   * it is then no longer listed.
   */
  async delete(type: string, id: number): Promise<boolean> {
    if (await this.isElsewhere()) return false;
    const key = keyOf({ type, record: { id } });
    this.givenUp.add(key);
    try {
      await this.journal.settled(key);
      return await this.change(() => this.discard(type, id));
    } finally {
      this.givenUp.delete(key);
    }
  }

  /** All that waits for the current user and server, also what was refused before. Never fails. */
  sendAll(): Promise<void> {
    const owner = this.transport.owner();
    if (this.round?.owner !== owner) {
      const round = { owner, end: this.sendWaiting(() => true) };
      this.round = round;
      void round.end.then(() => {
        if (this.round === round) this.round = undefined;
      });
    }
    return this.round!.end;
  }

  /** What other users of this device have recorded for the present server. */
  async loadOfOthers(): Promise<Waiting[]> {
    if (await this.isElsewhere()) return [];
    const server = `@${this.transport.peerUrl}`;
    return this.findAll(
      (entry) => !entry.sent && !this.isMine(entry) && entry.owner.endsWith(server),
    );
  }

  private async sendWaiting(accepts: (entry: Waiting) => boolean): Promise<void> {
    try {
      if (this.network.offline || (await this.isElsewhere())) return;
      const waiting = await this.findMine((entry) => !entry.sent && accepts(entry));
      for (const entry of waiting.sort(parentsAndOldestFirst)) {
        const outcome = await this.inTurn(() => this.sendOne(entry.id!));
        await this.conclude(entry, outcome);
      }
    } catch (error) {
      console.error('[outbox] Cannot send what waits', error);
    }
  }

  private async sendOne(entryId: number): Promise<Outcome> {
    try {
      return { saved: await inTime(this.sendLatest(entryId)) };
    } catch (error) {
      if (isLoggedOut(error)) return {};
      if (!isUnanswered(error)) return { refusal: toReason(error) };
      this.tryAgainLater();
      return {};
    }
  }

  /** Nothing when it need not be sent any more, or can't be now. */
  private async sendLatest(entryId: number): Promise<Saved | undefined> {
    // A sending that took too long may still be under way.
    const earlier = await this.loadEntry(entryId);
    if (earlier) await this.journal.settled(keyOf(earlier));
    const courier = earlier && (await this.findCourier(earlier.type));
    const entry = await this.loadEntry(entryId);
    if (!entry || !courier || !this.isMine(entry)) return undefined;
    if (entry.sent) return entry.sent;
    if (this.network.offline || this.givenUp.has(keyOf(entry))) return undefined;
    return this.send(courier, entry);
  }

  private send(courier: Courier<object>, entry: Waiting): Promise<Saved> {
    const { record, owner } = entry;
    return this.journal.send(
      keyOf(entry),
      courier.contentOf(record),
      (content) => courier.find(content),
      async (twin) => {
        const saved = toPlain(await courier.send(record, owner, twin)) as Saved;
        // Before the journal forgets the sending: cut off between them, the record is found, not sent again.
        await this.change(() => this.settle(entry, saved));
        return saved;
      },
      record.id < 0,
    );
  }

  /** What no answer came for is tried again as long as there is a network; each connection sends it anyway. */
  private tryAgainLater(): void {
    this.retry ??= setTimeout(() => {
      this.retry = undefined;
      void this.sendWaiting(({ error }) => !error);
    }, RETRY_MS);
  }

  /** The record is on the device when this settles. */
  private async keep(
    courier: Courier<object>,
    record: object,
  ): Promise<{ entry: Waiting; before?: Waiting }> {
    const { type } = courier;
    const current = await this.catchUp(type, record);
    const before = await this.find(type, numberOf(current));
    const id = numberOf(current) ?? (await this.storage.nextValue(type));
    const entry = await this.put({
      id: before?.id,
      type,
      owner: this.transport.owner(),
      ownerName: personToString(this.accounts.person),
      parentId: courier.parentOf(current) ?? undefined,
      record: { ...current, id },
    });
    return { entry, before };
  }

  /** An open page has the number and the date from before its record was sent. */
  private async catchUp(type: string, record: object): Promise<object> {
    const entry = await this.find(type, numberOf(record));
    if (!entry?.sent) return record;
    const wasNew = entry.record.id < 0;
    if (!wasNew && dateOf(entry.record) !== dateOf(record)) return record;
    const current = { ...record, ...identityOf(entry.sent) };
    return wasNew ? this.catchUp(type, current) : current;
  }

  /** The server has the record, as it was when it left. */
  private async settle(entry: Waiting, sent: Saved): Promise<void> {
    const latest = await this.loadEntry(entry.id!);
    if (latest && latest.record !== entry.record) {
      // What was typed since then is now a change of the server's record.
      await this.put({ ...latest, record: { ...latest.record, ...identityOf(sent) } });
      if (entry.record.id < 0) await this.put({ ...entry, id: undefined, error: undefined, sent });
    } else {
      await this.put({ ...entry, error: undefined, sent });
    }
    await this.forgetOldest();
  }

  private async forgetOldest(): Promise<void> {
    const sent = await this.findAll((entry) => !!entry.sent);
    if (sent.length <= KEPT_SENDINGS) return;
    const byDate = sent.sort((a, b) => dateOf(b.sent!).localeCompare(dateOf(a.sent!)));
    const ids = byDate.slice(KEPT_SENDINGS).map(({ id }) => id!);
    await this.storage.deleteMany(ids, STORE);
  }

  /** Of what no form waits for, the entry holds the reason, and the user is told once. */
  private async conclude(entry: Waiting, { refusal }: Outcome): Promise<void> {
    if (!refusal) return;
    const { type, record } = entry;
    const name = this.nameOf(entry);
    if (isGone(refusal)) {
      if (await this.delete(type, record.id)) this.messages.movedToTrash(name);
      return;
    }
    const isKnown = entry.error?.message === refusal.message;
    await this.change(async () => {
      const latest = await this.loadEntry(entry.id!);
      if (latest?.record === record) await this.put({ ...latest, error: refusal });
    });
    if (!isKnown) this.messages.refused(name, refusal);
  }

  /** As it was before a save that the server has refused, unless there was another one since. */
  private async putBack(entry: Waiting, before: Waiting | undefined): Promise<void> {
    const latest = await this.loadEntry(entry.id!);
    if (latest?.record !== entry.record) return;
    await (before ? this.put(before) : this.storage.deleteMany([entry.id!], STORE));
  }

  private async discard(type: string, id: number): Promise<boolean> {
    const entry = await this.find(type, id);
    if (entry && !entry.sent) {
      // As all that is deleted on the device: without number, and with the date of the deletion.
      const copy = { ...entry.record, id: undefined, updateDate: new Date().toISOString() };
      await this.storage.saveToTrash(copy, { entityName: type });
      await this.storage.persist();
      await this.storage.deleteMany([entry.id!], STORE);
      return true;
    }
    const serverId = entry?.sent?.id ?? id;
    const sent = await this.findMine((other) => other.type === type && other.sent?.id === serverId);
    await this.storage.deleteMany(
      sent.map((other) => other.id!),
      STORE,
    );
    return false;
  }

  /** Another tab has the offline data: the record can be sent, but not kept. */
  private async sendUnkept<R extends object>(courier: Courier<object>, record: R) {
    // Fails with the reason why it can't wait.
    if (this.network.offline) await this.storage.currentValue(STORE.entityName);
    const id = numberOf(record);
    const content = courier.contentOf(record);
    const owner = this.transport.owner();
    const saved = await this.journal.send(
      keyOf({ type: courier.type, record: { id: id ?? JSON.stringify(content) } }),
      content,
      (sought) => courier.find(sought),
      (twin) => courier.send(record, owner, twin),
      id === undefined || id < 0,
    );
    return saved as Saved<R>;
  }

  private async findCourier(type: string): Promise<Courier<object> | undefined> {
    if (!this.couriers.has(type)) {
      const service = await this.loaders[type]?.();
      if (service) this.injector.get(service);
    }
    const courier = this.couriers.get(type);
    if (!courier) console.error(`[outbox] No service sends records of the type ${type}`);
    return courier;
  }

  private nameOf({ type, record }: Waiting): string {
    return this.couriers.get(type)?.nameOf?.(record) ?? String(record.id);
  }

  private loadEntry(id: number): Promise<Waiting | undefined> {
    return this.storage.load<Waiting>(id, STORE.entityName);
  }

  private async find(type: string, id: number | undefined): Promise<Waiting | undefined> {
    if (id === undefined) return undefined;
    return (await this.findMine((entry) => entry.type === type && entry.record.id === id))[0];
  }

  private findMine(accepts: (entry: Waiting) => boolean): Promise<Waiting[]> {
    return this.findAll((entry) => this.isMine(entry) && accepts(entry));
  }

  private async findAll(filter: (entry: Waiting) => boolean): Promise<Waiting[]> {
    return (await this.storage.loadAll<Waiting>(STORE.entityName, { filter })).data;
  }

  private put(entry: Waiting): Promise<Waiting> {
    return this.storage.save({ ...entry }, STORE);
  }

  private async isElsewhere(): Promise<boolean> {
    try {
      await this.storage.currentValue(STORE.entityName);
      return false;
    } catch (error) {
      if (isUnavailable(error)) return true;
      throw error;
    }
  }

  private isMine({ owner }: Waiting): boolean {
    return owner === this.transport.owner();
  }

  /** One change of the entries at a time: each builds on what it has read. */
  private change<T>(task: () => Promise<T>): Promise<T> {
    const change = this.lastChange.then(task);
    this.lastChange = change.catch(() => undefined);
    return change;
  }

  /** One sending at a time: of two alike, each finds its own record again. */
  private inTurn<T>(task: () => Promise<T>): Promise<T> {
    const turn = this.lastTurn.then(task);
    this.lastTurn = turn.catch(() => undefined);
    return turn;
  }
}

function keyOf({ type, record }: { type: string; record: { id: number | string } }): string {
  return `${type}:${record.id}`;
}

/** Apart from the page that goes on editing it, and in a form that every device can store. */
function toPlain<T extends object>(record: T): T {
  return JSON.parse(JSON.stringify(record));
}

function parentsAndOldestFirst(a: Waiting, b: Waiting): number {
  const rank = ({ parentId }: Waiting) => (parentId === undefined ? 0 : 1);
  return rank(a) - rank(b) || b.id! - a.id!;
}

async function inTime<T>(answer: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const silence = new Promise<never>((_, reject) => {
    const error = createAppErrorByCode(ErrorCodes.UNKNOWN_NETWORK_ERROR);
    timer = setTimeout(() => reject(error), SENDING_PATIENCE_MS);
  });
  return Promise.race([answer, silence]).finally(() => clearTimeout(timer));
}

/** What the device can keep of an error. */
function toReason(error: unknown): AppError {
  if (typeof error === 'string') return { code: ErrorCodes.UNKNOWN_ERROR, message: error };
  const { code, message, serverCode, details } = (error ?? {}) as Partial<AppError>;
  return {
    code: code ?? ErrorCodes.UNKNOWN_ERROR,
    message: message || 'ERROR.SAVE_ERROR',
    ...(serverCode ? { serverCode } : {}),
    ...(typeof details === 'string' ? { details } : {}),
  };
}

function isUnavailable(error: unknown): boolean {
  return (error as Partial<AppError> | null)?.code === ErrorCodes.ENTITY_STORAGE_UNAVAILABLE;
}

function isLoggedOut(error: unknown): boolean {
  return (error as Partial<AppError> | null)?.code === ServerErrorCodes.UNAUTHORIZED;
}

/** The server no longer has the record, or its parent. */
function isGone({ code, serverCode = code }: AppError): boolean {
  return serverCode === ServerErrorCodes.NOT_FOUND;
}
