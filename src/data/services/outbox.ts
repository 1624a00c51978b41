import { inject, Injectable } from '@angular/core';
import { catchError, map, Observable, of, throwError } from 'rxjs';
import { AppError, ErrorCodes, ServerErrorCodes, sleep } from '@core/functions';
import { createAppErrorByCode } from '@core/graphql/error-mapping';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { isUnanswered, SendingJournal } from './sending-journal';

const STORE = { entityName: 'Waiting' };
/** How long a save waits for the server, and how long a sending does. */
export const PATIENCE = { save: 10_000, sending: 120_000 };

type Saved<R = OutboxRecord> = R & { id: number };
export type OutboxRecord = { id?: number | null; updateDate?: string | null };

/** A record that its server does not have in this form yet. */
export interface Waiting<R = OutboxRecord> {
  id?: number;
  type: string;
  /** Who recorded it, "@" and the server it is for. */
  owner: string;
  /** Of the server; none for a record that has no parent. */
  parentId?: number | null;
  /** A new one has a number of the device. */
  record: R & { id: number };
  /** Why the server refused it. */
  error?: Partial<AppError>;
  /** As the server has saved it. The record keeps its former number and date. */
  sent?: Saved<R>;
}

/**
 * A list of the server with what waits: changes in their rows, new records before them. Without network, the list may be
 * older than what was sent since.
 */
export function withWaiting<R extends OutboxRecord>(
  rows: R[],
  entries: Waiting<R>[],
  offline: boolean,
): R[] {
  const changes = new Map(
    entries.filter(({ sent }) => !sent).map(({ record }) => [record.id as unknown, record]),
  );
  const listed = new Set(rows.map(({ id }) => id));
  const added = entries
    .filter(({ record, sent }) => record.id < 0 && (!sent || (offline && !listed.has(sent.id))))
    .map(({ record, sent }) => sent ?? record);
  return [...added, ...rows.map((row) => changes.get(row.id) ?? row)];
}

/** How one type of record reaches the server. It sends, and saves nothing: the outbox would wait for itself. */
export interface Courier<R extends OutboxRecord = OutboxRecord> {
  readonly type: string;
  parentOf(record: R): number | null | undefined;
  /** New: what identifies it. Changed: its number and a hash of what is sent. */
  contentOf(record: R): unknown;
  /** New: the numbers of the records with this content. Changed: its own when the server has the content. */
  find(content: unknown): Promise<number[]>;
  /** Each mutation names the owner in its context. */
  send(record: R, owner: string, twin?: number): Promise<Saved<R>>;
}

/**
 * What was recorded under a parent of the server, or changed in a record of the server. It is on the device before it is
 * sent, and leaves it when the server has it.
 */
@Injectable({ providedIn: 'root' })
export class Outbox {
  private readonly storage = inject(EntitiesStorage);
  private readonly journal = inject(SendingJournal);
  private readonly network = inject(NetworkService);
  private readonly transport = inject(GraphqlTransport);
  private readonly couriers = new Map<string, Courier>();
  private lastTurn: Promise<unknown> = Promise.resolve();
  /** The record on its way. */
  private underWay?: { key: string; end: Promise<unknown> };

  join<R extends OutboxRecord>(courier: Courier<R>): void {
    this.couriers.set(courier.type, courier as unknown as Courier);
  }

  /** Gives the record as the server has it, else as it waits. A refusal goes to the caller, who still has the record. */
  async save<R extends OutboxRecord>(type: string, record: R): Promise<Saved<R>> {
    if (await this.isElsewhere()) return this.sendUnkept(type, record);
    const before = await this.find(type, record.id);
    const current = before?.sent ? takeOver(before, record) : record;
    const held = current.id === record.id ? before : await this.find(type, current.id);
    const id = current.id ?? (await this.storage.nextValue(type));
    const { record: kept } = await this.put({
      id: held?.id,
      type,
      owner: this.transport.owner(),
      parentId: this.courier(type).parentOf(current),
      record: { ...current, id },
    });
    if (this.network.online) {
      await Promise.race([this.inTurn(() => this.sendOne(type, id)), sleep(PATIENCE.save)]);
      const now = await this.find(type, id);
      if (now?.sent) return now.sent as Saved<R>;
      if (now?.error) {
        await (held && !held.sent ? this.put(held) : this.storage.deleteMany([now.id!], STORE));
        throw now.error;
      }
    }
    return kept as Saved<R>;
  }

  /** As it waits, or was sent last, under its former number or that of the server. */
  async load<R>(type: string, id: number): Promise<Waiting<R> | undefined> {
    if (await this.isElsewhere()) return undefined;
    const entry =
      (await this.find(type, id)) ??
      (await this.findAll(type, ({ sent }) => sent?.id === id)).at(-1);
    return entry as Waiting<R> | undefined;
  }

  /** The oldest first. Empty while another tab has the offline data. */
  watch<R>(type: string, parentId?: number): Observable<Waiting<R>[]> {
    const filter = (waiting: Waiting) =>
      waiting.type === type && (waiting.parentId ?? undefined) === parentId && this.isMine(waiting);
    return this.storage
      .watchAll<Waiting>(STORE.entityName, { filter, sortBy: 'id', sortDirection: 'desc' })
      .pipe(
        map(({ data }) => data as Waiting<R>[]),
        catchError((error) => (isUnavailable(error) ? of([]) : throwError(() => error))),
      );
  }

  /** Gives the change up. False when there is none, or the server has it by now. */
  async delete(type: string, id: number): Promise<boolean> {
    if (this.underWay?.key === keyOf(type, id)) await this.underWay.end;
    const waiting = await this.load(type, id);
    if (!waiting || waiting.sent) return false;
    await this.storage.saveToTrash({ ...waiting.record }, { entityName: type });
    await this.storage.deleteMany([waiting.id!], STORE);
    return true;
  }

  /** After each connection and login, and when this tab takes the offline data over. */
  async sendAll(): Promise<void> {
    if (await this.isElsewhere()) return;
    const filter = (waiting: Waiting) => !waiting.sent && this.isMine(waiting);
    const query = { filter, sortBy: 'id', sortDirection: 'desc' as const };
    const { data } = await this.storage.loadAll<Waiting>(STORE.entityName, query);
    for (const { type, record } of data) await this.inTurn(() => this.sendOne(type, record.id));
  }

  /** Never fails: what came of it stands in the entry. */
  private async sendOne(type: string, id: number): Promise<void> {
    // Looked up again: it may have been changed, sent or deleted since.
    const waiting = await this.find(type, id);
    if (!waiting || waiting.sent || this.network.offline) return;
    const end = this.send(waiting).catch((error) => this.refuse(waiting, error));
    this.underWay = { key: keyOf(type, id), end };
    await end;
    this.underWay = undefined;
  }

  private send(waiting: Waiting): Promise<Saved> {
    const { type, record, owner } = waiting;
    const courier = this.courier(type);
    return this.journal.send(
      keyOf(type, record.id),
      courier.contentOf(record),
      (content) => courier.find(content),
      async (twin) => {
        const saved = await inTime(courier.send(record, owner, twin));
        // Before the journal forgets the sending: cut off between them, the record is found, not sent again.
        await this.settle(waiting, saved);
        return saved;
      },
      record.id < 0,
    );
  }

  private async settle(waiting: Waiting, sent: Saved): Promise<void> {
    const { type, record } = waiting;
    const latest = await this.find(type, record.id);
    const isNew = record.id < 0;
    // What was typed during the sending is now a change of the server's record.
    if (latest && latest.record !== record) {
      await this.put({
        ...latest,
        id: isNew ? undefined : latest.id,
        record: { ...latest.record, ...identityOf(sent) },
      });
      if (!isNew) return;
    }
    await this.put({ ...waiting, error: undefined, sent });
  }

  private async refuse({ type, record }: Waiting, error: unknown): Promise<void> {
    if (isUnanswered(error) || isLoggedOut(error)) return;
    const latest = await this.find(type, record.id);
    if (latest?.record === record) await this.put({ ...latest, error: error as AppError });
  }

  /** Another tab has the offline data: the record can be sent, but not kept. */
  private async sendUnkept<R extends OutboxRecord>(type: string, record: R): Promise<Saved<R>> {
    // The reason why it can't wait.
    if (this.network.offline) await this.storage.currentValue(STORE.entityName);
    const courier = this.courier(type);
    const content = courier.contentOf(record);
    const saved = await this.journal.send(
      keyOf(type, record.id ?? JSON.stringify(content)),
      content,
      (sought) => courier.find(sought),
      (twin) => courier.send(record, this.transport.owner(), twin),
      record.id == null,
    );
    return saved as Saved<R>;
  }

  private async find(type: string, id: number | null | undefined): Promise<Waiting | undefined> {
    if (id == null) return undefined;
    return (await this.findAll(type, ({ record }) => record.id === id))[0];
  }

  private async findAll(type: string, accepts: (waiting: Waiting) => boolean): Promise<Waiting[]> {
    const filter = (waiting: Waiting) =>
      waiting.type === type && this.isMine(waiting) && accepts(waiting);
    return (await this.storage.loadAll<Waiting>(STORE.entityName, { filter })).data;
  }

  private put(waiting: Waiting): Promise<Waiting> {
    return this.storage.save({ ...waiting }, STORE);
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

  private courier(type: string): Courier {
    return this.couriers.get(type)!;
  }

  /** One sending at a time: of two alike, each finds its own record again. */
  private inTurn(task: () => Promise<void>): Promise<void> {
    const turn = this.lastTurn.then(task);
    this.lastTurn = turn.catch(() => undefined);
    return turn;
  }
}

function keyOf(type: string, id: number | string): string {
  return `${type}:${id}`;
}

/** The page still has the record as it was before it was sent. */
function takeOver<R extends OutboxRecord>({ record, sent }: Waiting, current: R): R {
  const isSame = record.id < 0 || record.updateDate === current.updateDate;
  return isSame && sent ? { ...current, ...identityOf(sent) } : current;
}

function identityOf({ id, updateDate }: Saved): Saved {
  return { id, updateDate };
}

async function inTime<T>(answer: Promise<T>): Promise<T> {
  const silence = Promise.resolve(sleep(PATIENCE.sending)).then(() => {
    throw createAppErrorByCode(ErrorCodes.UNKNOWN_NETWORK_ERROR);
  });
  return Promise.race([answer, silence]);
}

function isUnavailable(error: unknown): boolean {
  return (error as AppError).code === ErrorCodes.ENTITY_STORAGE_UNAVAILABLE;
}

function isLoggedOut(error: unknown): boolean {
  return (error as AppError).code === ServerErrorCodes.UNAUTHORIZED;
}
