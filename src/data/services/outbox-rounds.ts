import { DestroyRef, inject, Injectable } from '@angular/core';
import { AppError, appError, ErrorCodes, Turns } from '@core/functions';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { NetworkService } from '@core/network/network.service';
import { OF_OTHERS } from '@data/model/data-error-codes';
import { Completion } from './completion';
import { Couriers } from './couriers';
import { FormPatience } from './form-patience';
import { numberKey } from './named-records';
import { Courier } from './outbox-couriers';
import { OutboxMessages } from './outbox-messages';
import { OutboxSender } from './outbox-sender';
import { OutboxSteps } from './outbox-steps';
import { OutboxStore } from './outbox-store';
import { OutboxTrash } from './outbox-trash';
import { Saved, Waiting } from './outbox-waiting';
import { isLoggedOut, isUnanswered } from './refusal';
import { BUSY_MS } from './sending-journal';

const RETRY_MS = 60_000;

/** What came of a sending; neither when there was no answer. */
export interface Outcome {
  saved?: Saved;
  refusal?: AppError;
}

type Accepts = (entry: Waiting) => boolean;

/** Sends what waits, one record after the other, and again what got no answer. Of what no form waits for, it tells the user. */
@Injectable({ providedIn: 'root' })
export class OutboxRounds {
  private readonly lifetime = inject(DestroyRef);
  private readonly store = inject(OutboxStore);
  private readonly steps = inject(OutboxSteps);
  private readonly sender = inject(OutboxSender);
  private readonly completion = inject(Completion);
  private readonly trash = inject(OutboxTrash);
  private readonly couriers = inject(Couriers);
  private readonly network = inject(NetworkService);
  private readonly transport = inject(GraphqlTransport);
  private readonly messages = inject(OutboxMessages);
  private readonly patience = inject(FormPatience);
  private readonly busyMs = inject(BUSY_MS);

  /** One sending at a time: of two alike, each finds its own record again. */
  private readonly turns = new Turns();
  private readonly rounds = new Turns();
  private nextRound?: Promise<void>;
  private retry?: ReturnType<typeof setTimeout>;
  private readonly underWay = new Map<string, Promise<unknown>>();
  /** By type and number, and whether others were to send it meanwhile: see `withoutOthers`. */
  private readonly reserved = new Map<string, boolean>();

  /** Without a login, the server would refuse all that is sent. */
  get isConnected(): boolean {
    return this.network.online && !!this.transport.user;
  }

  /** All that waits for the current user and server, also what was refused before. Never fails. */
  sendAll(): Promise<void> {
    // A round under way doesn't know what was saved since it began, and may have passed by what waited for the network.
    this.nextRound ??= this.rounds.take(() => {
      this.nextRound = undefined;
      return this.sendWaiting(() => true);
    });
    return this.nextRound;
  }

  /** What was refused waits for its user. */
  sendUnrefused(): Promise<void> {
    return this.sendWaiting(({ error }) => !error);
  }

  async sendWaiting(accepts: Accepts): Promise<void> {
    try {
      if (!(await this.canSend())) return;
      const waiting = (await this.store.findWaiting()).filter(accepts);
      for (const entry of waiting.sort(parentsAndOldestFirst)) {
        await this.conclude(entry, await this.turns.take(() => this.sendUnlessReserved(entry)));
      }
      // What was typed below a record of the device since it left is known only now.
      const tried = new Set(waiting.map(({ id }) => id));
      const isNew = (entry: Waiting) => accepts(entry) && !tried.has(entry.id);
      if (waiting.some(({ ofDevice }) => ofDevice)) return await this.sendWaiting(isNew);
    } catch (error) {
      console.error('[outbox] Cannot send what waits', error);
    }
    void this.completeArrived();
  }

  send(entry: Waiting): Promise<Outcome> {
    return this.turns.take(() => this.sendOne(entry));
  }

  /** Nothing when the form has waited long enough. What comes later is told without it. */
  async sendForForm(entry: Waiting): Promise<Outcome | void> {
    const sending = this.send(entry);
    const outcome = await this.patience.waitFor(sending);
    if (!outcome) void sending.then((late) => this.concludeLate(entry, late));
    return outcome;
  }

  /** Changes in one message. What it leaves open can be sent by itself. */
  async sendTogether(courier: Courier, entries: Waiting[]): Promise<void> {
    try {
      await this.turns.take(() => this.sender.sendTogether(courier, entries));
    } catch (error) {
      console.warn('[outbox] What was to leave together leaves one by one', error);
    }
  }

  /** A change that is on its way can't be given up any more. */
  async untilSent(type: string, id: number): Promise<void> {
    await this.underWay.get(numberKey(type, id));
  }

  /**
   * Nobody else sends the record until what came of it is settled: refused, its form has it again, and would make a second
   * one of what had arrived in between. What goes on waiting then is sent as soon as others have tried to: the network may
   * have returned meanwhile.
   */
  async withoutOthers<T>(type: string, id: number, work: () => Promise<T>): Promise<T> {
    const key = numberKey(type, id);
    if (this.reserved.has(key)) return work();
    this.reserved.set(key, false);
    try {
      return await work();
    } finally {
      const isAwaited = this.reserved.get(key);
      this.reserved.delete(key);
      if (isAwaited) void this.sendWaiting((entry) => !entry.error && keyOf(entry) === key);
    }
  }

  /** What lies beneath a record of the server may have to follow its change. Never fails: the user is told. */
  async letFollow(type: string, sent: Saved): Promise<void> {
    try {
      await (await this.couriers.find(type))?.afterArrival?.(sent);
    } catch (error) {
      this.messages.leftBehind(error as AppError);
    }
  }

  private async canSend(): Promise<boolean> {
    return this.isConnected && (await this.store.isAvailable()) && !this.lifetime.destroyed;
  }

  private async completeArrived(): Promise<void> {
    if (!(await this.canSend())) return;
    // Until the server has answered for each of them.
    if (!(await this.completion.completeAll())) this.tryAgainLater();
  }

  private async sendUnlessReserved(entry: Waiting): Promise<Outcome> {
    const key = keyOf(entry);
    if (!this.reserved.has(key)) return this.sendOne(entry);
    this.reserved.set(key, true);
    return {};
  }

  private async sendOne(entry: Waiting): Promise<Outcome> {
    const key = keyOf(entry);
    const sending = this.trySending(entry);
    this.underWay.set(key, sending);
    const outcome = await sending;
    this.underWay.delete(key);
    return outcome;
  }

  private async trySending(entry: Waiting): Promise<Outcome> {
    if (!this.transport.user) {
      this.messages.waitForLogin();
      return {};
    }
    try {
      const courier = this.lifetime.destroyed ? undefined : await this.couriers.find(entry.type);
      if (!courier) return {};
      const saved = await this.sender.send(courier, entry.id!);
      if (!saved) this.tryAgainLater();
      return { saved };
    } catch (error) {
      if (isLoggedOut(error)) return {};
      if (!isUnanswered(error)) return { refusal: toReason(error) };
      const { status } = error as AppError;
      if (status) await this.countFailure(entry, status).catch(() => undefined);
      this.tryAgainLater();
      return {};
    }
  }

  /** Something else has answered in the place of the server. */
  private countFailure(entry: Waiting, status: number): Promise<undefined> {
    return this.store.change(entry, (latest) => {
      const count = (latest.failures?.count ?? 0) + 1;
      return latest.sent ? undefined : { ...latest, failures: { status, count } };
    });
  }

  /** What no answer came for is tried again as long as there is a network; each connection sends it anyway. */
  private tryAgainLater(): void {
    if (this.lifetime.destroyed) return;
    this.retry ??= setTimeout(
      () => {
        this.retry = undefined;
        void this.sendUnrefused();
      },
      Math.min(RETRY_MS, this.busyMs),
    );
  }

  /** The entry holds the reason, and the user is told once. */
  private async conclude(entry: Waiting, { saved, refusal }: Outcome): Promise<void> {
    if (saved && entry.record.id >= 0) await this.letFollow(entry.type, saved);
    // It goes on waiting for its own user.
    if (!refusal || refusal.message === OF_OTHERS.message) return;
    if (await this.trash.rescue(entry, refusal)) return;
    const { error } = entry;
    await this.steps.refuse(entry, refusal);
    const isKnown = error?.message === refusal.message && error.details === refusal.details;
    if (!isKnown) this.messages.refused(await this.couriers.nameOf(entry), refusal);
  }

  /** What was typed beneath it since has waited for its number. */
  private async concludeLate(entry: Waiting, outcome: Outcome): Promise<void> {
    await this.conclude(entry, outcome);
    if (outcome.saved) await this.sendUnrefused();
  }
}

function keyOf({ type, record }: Waiting): string {
  return numberKey(type, record.id);
}

function parentsAndOldestFirst(a: Waiting, b: Waiting): number {
  const rank = ({ parentId }: Waiting) => (parentId === undefined ? 0 : 1);
  return rank(a) - rank(b) || b.id! - a.id!;
}

/** What the device can keep of an error. */
function toReason(error: unknown): AppError {
  if (typeof error === 'string') return appError('UNKNOWN_ERROR', error);
  const { code, message, messageParams, serverCode, details } = (error ?? {}) as Partial<AppError>;
  // Without a code, it is an error that holds what the server has said.
  const reason = (details as Partial<Error> | undefined)?.message ?? details;
  return {
    code: code ?? ErrorCodes.UNKNOWN_ERROR,
    message: message || 'ERROR.SAVE_ERROR',
    ...(messageParams ? { messageParams } : {}),
    ...(serverCode ? { serverCode } : {}),
    ...(typeof reason === 'string' ? { details: reason } : {}),
  };
}
