import { DestroyRef, inject, Injectable, Injector } from '@angular/core';
import { filter, firstValueFrom, map, Observable, Subject, switchMap, take } from 'rxjs';
import { AppError, appError, ErrorCodes, isNil, isNotNil, Turns } from '@core/functions';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { PlainObject } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { StoreChange } from '@core/storage/entities-storage';
import { NO_LONGER_ON_DEVICE, OF_OTHERS } from '@data/model/data-error-codes';
import { Completion } from './completion';
import { isUnchanged } from './device-records';
import { DeviceTrash, TrashNote } from './device-trash';
import { FormPatience } from './form-patience';
import { numberKey, parentOf } from './named-records';
import { Courier, COURIER_LOADERS } from './outbox-couriers';
import { OutboxMessages } from './outbox-messages';
import { OutboxSender } from './outbox-sender';
import { OutboxStore } from './outbox-store';
import { dateOf, newestOf, numberOf, Saved, SendingNote, toPlain, Waiting } from './outbox-waiting';
import { isGone, isLoggedOut, isUnanswered, refusalOf, UNANSWERED } from './refusal';
import { readUnread } from './saved-state';
import { BUSY_MS } from './sending-journal';
import { SentNumbers } from './sent-numbers';
import { UnkeptForms } from './unkept-forms';

const RETRY_MS = 60_000;

/** What waits since a save, and what it has replaced. */
interface Kept {
  entry: Waiting;
  before?: Waiting;
}

interface DeviceSendingOptions {
  isComplete?: boolean;
  isOfForm?: boolean;
  form?: object;
}

/** What came of a sending; neither when there was no answer. */
interface Outcome {
  saved?: Saved;
  refusal?: AppError;
}

/**
 * What was recorded under a parent of the server, or changed in a record of the server. It is on the device before it is
 * sent, and waits until the server has it. Records are plain, as `asObject` makes them.
 */
@Injectable({ providedIn: 'root' })
export class Outbox {
  private readonly injector = inject(Injector);
  private readonly lifetime = inject(DestroyRef);
  private readonly store = inject(OutboxStore);
  private readonly sender = inject(OutboxSender);
  private readonly completion = inject(Completion);
  private readonly numbers = inject(SentNumbers);
  private readonly unkept = inject(UnkeptForms);
  private readonly network = inject(NetworkService);
  private readonly transport = inject(GraphqlTransport);
  private readonly messages = inject(OutboxMessages);
  private readonly loaders = inject(COURIER_LOADERS);
  private readonly trash = inject(DeviceTrash);
  private readonly busyMs = inject(BUSY_MS);
  private readonly patience = inject(FormPatience);

  private readonly conflicts = new Subject<Waiting>();
  /** A page has saved a record that goes on waiting, since others have changed it meanwhile. */
  readonly onConflict: Observable<Waiting> = this.conflicts;

  private readonly couriers = new Map<string, Courier>();
  private readonly underWay = new Map<string, Promise<unknown>>();
  /** One sending at a time: of two alike, each finds its own record again. */
  private readonly turns = new Turns();
  private readonly rounds = new Turns();
  private nextRound?: Promise<void>;
  private retry?: ReturnType<typeof setTimeout>;
  private isCompleting = false;
  /** What forms have sent to a server that has failed then: it may be there. */
  private readonly openNotes = new WeakMap<object, SendingNote>();
  /** What the new records of forms were called here when they left last. */
  private readonly formNumbers = new WeakMap<object, number>();
  /** By type and number, and whether others were to send it meanwhile: see `withoutOthers`. */
  private readonly reserved = new Map<string, boolean>();

  join<R extends object>(courier: Courier<R>): void {
    this.couriers.set(courier.type, courier as unknown as Courier);
  }

  /**
   * Gives the record as the server has saved it, else as it waits. A refusal goes to the caller, whose form still has
   * the record.
   * @param form the same at each try to save one record
   */
  async save<R extends object>(type: string, record: R, form?: object): Promise<Saved<R>> {
    const courier = await this.findCourier(type);
    if (!courier) throw new Error(`[outbox] Nobody can send a ${type}`);
    const isKept = await this.canKeep(form);
    if (!isKept && this.network.offline) await this.store.requireAvailable();
    if (!isKept) return (await this.unkept.send(courier, toPlain(record), form)) as Saved<R>;
    const id = numberOf(record) ?? (await this.findArrived(type, form));
    const note = this.takeNote(form);
    const base = await this.readBase(courier, { ...record, id });
    const kept = await this.store.keep(courier, toPlain({ ...record, id }), { note, base });
    return (await this.sendKept(kept, form)) as Saved<R>;
  }

  /**
   * Keeps a record that no form has, and sends it when it can. Refused, it goes on waiting.
   * @param others change in the same write
   */
  async add(type: string, record: object, others: StoreChange[]): Promise<void> {
    const courier = (await this.findCourier(type))!;
    const { entry } = await this.store.keep(courier, toPlain(record), { others });
    void this.sendWaiting(({ id }) => id === entry.id);
  }

  /** Changes of several records of the server, which leave in one message. Refused, they leave one by one. */
  async saveAll<R extends object>(type: string, records: R[]): Promise<Saved<R>[]> {
    const courier = (await this.findCourier(type))!;
    if (!(await this.store.isAvailable())) {
      return (await courier.sendAll!(records, this.transport.owner())) as Saved<R>[];
    }
    const kept: Kept[] = [];
    for (const record of records) kept.push(await this.store.keep(courier, toPlain(record)));
    if (this.isConnected) {
      const entries = kept.map(({ entry }) => entry);
      await this.turns
        .take(() => this.sender.sendTogether(courier, entries))
        .catch((error) =>
          console.warn('[outbox] What was to leave together leaves one by one', error),
        );
    }
    const results = await Promise.allSettled(kept.map((each) => this.sendKept(each)));
    return results.map((result) => {
      if (result.status === 'rejected') throw result.reason;
      return result.value as Saved<R>;
    });
  }

  /**
   * As it waits, or was sent last, under its former number or that of the server. What was sent may have changed again
   * since: that waits under the number in `sent`.
   */
  async load<R extends object>(type: string, id: number): Promise<Waiting<R> | undefined> {
    if (!(await this.store.isAvailable())) return undefined;
    const entry = (await this.store.find(type, id)) ?? (await this.store.findSent(type, id));
    return entry as Waiting<R> | undefined;
  }

  /**
   * The newest state of a record, also under its former number.
   * @param read asks the server, or the client's cache without network: that may be older than what was sent last
   */
  async loadNewest<R extends object>(
    type: string,
    id: number,
    read: (id: number) => Promise<R | undefined>,
  ): Promise<R | undefined> {
    const entry = await this.load<R>(type, id);
    if (entry && !entry.sent) return entry.record;
    const currentId = entry?.sent?.id ?? (await this.findNumber(type, id));
    return currentId === id
      ? this.loadSent(type, id, read)
      : this.loadNewest(type, currentId, read);
  }

  /** As `loadNewest`, but without what waits. */
  async loadSent<R extends object>(
    type: string,
    id: number,
    read: (id: number) => Promise<R | undefined>,
  ): Promise<R | undefined> {
    const entry = await this.load<R>(type, id);
    const sent = entry?.sent ?? entry?.known;
    try {
      const found = await read(id);
      return found && sent ? newestOf({ ...entry!, sent }, found) : found;
    } catch (error) {
      const last = sent ?? (await this.store.findParent(type, id));
      if (!last || this.network.online) throw error;
      return last as R;
    }
  }

  /** What the record is called by now: a page, an address or another record may have its number of the device. */
  async findNumber(type: string, id: number): Promise<number> {
    return (await this.store.isAvailable()) ? this.numbers.findLast(type, id) : id;
  }

  /** Emits once the server has a record that was made here, with its number there. */
  watchArrival(type: string, id: number): Observable<number> {
    return this.store
      .watch((entry) => entry.type === type)
      .pipe(
        switchMap(() => this.findNumber(type, id)),
        filter((current) => current >= 0),
        take(1),
      );
  }

  /** Keeps what the server has answered to others than the outbox. */
  async keepAnswers(type: string, answers: object[]): Promise<void> {
    if (!(await this.store.isAvailable())) return;
    await this.store.keepAnswers((await this.findCourier(type))!, answers.map(toPlain) as Saved[]);
  }

  /**
   * Sends a record that lies in the store of its type, with all beneath it. Gives it as the server has it, or nothing when
   * no answer came: it goes on by itself then.
   * @param options.isComplete so it becomes on the server, too, whenever it arrives
   * @param options.isOfForm a form has just made it: it does not wait for long
   * @param options.form as for `save`
   */
  sendOfDevice<R extends object>(
    type: string,
    id: number,
    options: DeviceSendingOptions = {},
  ): Promise<Saved<R> | undefined> {
    return this.withoutOthers(type, id, () => this.trySendingOfDevice<R>(type, id, options));
  }

  /** Its user has sent a record as complete that had arrived by itself since he saw it on the device. */
  async completeArrival(type: string, id: number): Promise<void> {
    const courier = (await this.findCourier(type))!;
    const entry = await this.store.askToComplete(type, id);
    if (entry) await this.completion.complete(courier, entry.id!);
  }

  private async trySendingOfDevice<R extends object>(
    type: string,
    id: number,
    { isComplete = false, isOfForm = false, form }: DeviceSendingOptions,
  ): Promise<Saved<R> | undefined> {
    const courier = (await this.findCourier(type))!;
    const entry = await this.store.ask(courier, id, isComplete, this.takeNote(form));
    if (!entry) throw NO_LONGER_ON_DEVICE;
    if (form) this.formNumbers.set(form, id);
    const sending = this.turns.take(() => this.sendOne(entry));
    const outcome = await (isOfForm ? this.patience.waitFor(sending) : sending);
    if (!outcome) void sending.then((late) => this.concludeLate(entry, late));
    const { saved, refusal } = outcome ?? {};
    if (refusal) await this.store.refuse(entry, refusal);
    const { error, note, ofDevice } = (await this.store.load(entry.id!)) ?? {};
    // A server that has failed may have it all the same. Once it has arrived, only the entry holds what was typed since.
    if (refusal && ofDevice && !note && !isOfForm) await this.store.remove(entry.id!);
    if (refusal || (error && !isOfForm)) throw refusal ?? error;
    if (!saved) return undefined;
    if (isComplete) await this.completion.complete(courier, entry.id!);
    // What was typed since follows.
    void this.sendWaiting((waiting) => !waiting.error);
    return ((await this.load<R>(type, saved.id))?.sent ?? saved) as Saved<R>;
  }

  /**
   * Nobody else sends the record until what came of it is settled: refused, its form has it again, and would make a second
   * one of what had arrived in between. What goes on waiting then is sent as soon as others have tried to: the network may
   * have returned meanwhile.
   */
  async withoutOthers<T>(type: string, id: number, work: () => Promise<T>): Promise<T> {
    const key = numberKey(type, id);
    const isFirst = !this.reserved.has(key);
    if (isFirst) this.reserved.set(key, false);
    try {
      return await work();
    } finally {
      if (isFirst) this.release(key);
    }
  }

  private release(key: string): void {
    const isAwaited = this.reserved.get(key);
    this.reserved.delete(key);
    if (isAwaited) void this.sendWaiting((entry) => !entry.error && keyOf(entry) === key);
  }

  /** A form has its record again, which leaves the device. The server may have it: the next save of the form goes on with that. */
  async giveBack(type: string, id: number, form: object | undefined): Promise<void> {
    this.keepNote(form, await this.store.takeNote(type, id));
  }

  /** What a new record was called here that had arrived when its form took it back: an earlier try was found there. */
  async findArrived(type: string, form: object | undefined): Promise<number | undefined> {
    const id = form && this.formNumbers.get(form);
    return id && (await this.findNumber(type, id)) > 0 ? id : undefined;
  }

  /** How others know who has recorded what waits on this device for that person alone. */
  async findOtherOwner(type: string, id: number): Promise<string | undefined> {
    const entries = (await this.store.isAvailable()) ? await this.store.findOfOthers() : [];
    const entry = entries.find((each) => each.type === type && each.record.id === id);
    return entry && (entry.ownerName ?? '?');
  }

  /** What changes here when a record of the device is deleted there: it never leaves, or is looked for on the server. */
  async findDeletionOf(type: string, id: number): Promise<StoreChange[]> {
    return this.store.findDeletion(type, id);
  }

  /** The number and date that a record has by now, when an open page has those from before it was sent. */
  async catchUp<R extends object>(type: string, record: R): Promise<R> {
    return (await this.store.isAvailable()) ? this.store.catchUp(type, record) : record;
  }

  /** False in a second tab, which can only send. */
  async canKeep(form?: object): Promise<boolean> {
    return (await this.store.isAvailable()) && !this.unkept.isOpen(form);
  }

  /** The oldest first. Empty while another tab has the offline data. */
  watch<R extends object>(
    type: string,
    accepts: (record: R) => boolean = () => true,
  ): Observable<Waiting<R>[]> {
    return this.store
      .watch((entry) => entry.type === type && accepts(entry.record as Saved<R>))
      .pipe(map((entries) => entries as Waiting<R>[]));
  }

  /**
   * Gives up what waits: it goes into the trash. False when the server has the record, under the number in `sent` of
   * `load`. What may be there after a lost answer is deleted there, too, when it is found.
   * @param gaveWay the user has taken the server's text in its place
   */
  async delete(type: string, id: number, gaveWay?: boolean): Promise<boolean> {
    if (!(await this.store.isAvailable())) return false;
    // A change that is on its way can't be given up any more.
    if (id >= 0) await this.underWay.get(numberKey(type, id));
    return this.moveToTrash(type, id, { gaveWay });
  }

  /**
   * A list of the server may show what got no answer here: until that is found there, it stands in the list twice. What was
   * validated may be open again: nobody has told this device.
   */
  async lookForUnanswered(type: string): Promise<void> {
    const entries = await firstValueFrom(this.watch(type));
    const mayBeOpen = ({ error }: Waiting) => !!error && refusalOf(error) === 'validated';
    const isToSend = (entry: Waiting) => !entry.sent && !entry.alike;
    if (entries.some((entry) => isToSend(entry) && (entry.note || mayBeOpen(entry))))
      await this.sendAll();
  }

  /** Others have deleted what had arrived before a whole list was asked for, and is not in it. */
  async forgetMissing(type: string, before: Waiting[], listed: readonly object[]): Promise<void> {
    const ids = new Set(listed.map(numberOf));
    const sent = before.map((entry) => entry.sent?.id).filter(isNotNil);
    const missing = sent.filter((id) => !ids.has(id));
    if (missing.length) await this.store.forget(type, missing);
  }

  /** The server no longer has them. What was changed in them goes into the trash, and no list shows them any more. */
  async forget(type: string, ids: number[]): Promise<void> {
    if (!(await this.store.isAvailable())) return;
    for (const id of ids) await this.delete(type, id);
    await this.store.forget(type, ids);
  }

  /**
   * Answers the question about `alike`: the record is that one, which others have corrected. What was typed here since it
   * left waits for its user's choice.
   */
  async isSame(entry: Waiting, stored: Saved): Promise<void> {
    const courier = (await this.findCourier(entry.type))!;
    // What lies below a record of the device may never have left.
    const left = entry.ofDevice
      ? { ...entry, ...this.store.user(), record: entry.note!.sent.at(-1)! }
      : entry;
    await this.sender.settle(courier, left, stored, {
      isSent: ({ record, note }) =>
        courier.isSame(record, stored) || note!.sent.every((sent) => isUnchanged(sent, record)),
      isCorrected: true,
    });
    await this.sendAll();
  }

  /** Answers the question about `alike`: it is none of them. */
  async isAnother(entry: Waiting): Promise<void> {
    await this.store.distinguish(entry);
    await this.sendAll();
  }

  /** How its user knows it. */
  async nameOf({ type, record }: Waiting): Promise<string> {
    return (await this.findCourier(type))?.nameOf?.(record) ?? String(record.id);
  }

  /** As the server has it now, in the form in which records wait. */
  async readStored({
    type,
    record,
  }: Pick<Waiting, 'type' | 'record'>): Promise<object | undefined> {
    return (await this.findCourier(type))?.readStored(record.id);
  }

  /** What was saved last, if its answer has said too little of it and it could not be read yet. */
  async readUnread(type: string, id: number): Promise<object | undefined> {
    const sent = (await this.load(type, id))?.sent;
    return sent && readUnread((await this.findCourier(type))!, sent);
  }

  /** Whether the server no longer has a record that it had. */
  async isDeleted(type: string, id: number): Promise<boolean> {
    const courier = await this.findCourier(type);
    try {
      return !!courier && !(await courier.readStored(id));
    } catch (error) {
      if (isGone(error as AppError)) return true;
      throw error;
    }
  }

  /** Sends what waits over the state of the server that the user has seen, not over a later one. */
  async replace(entry: Waiting, seen: object): Promise<void> {
    const courier = (await this.findCourier(entry.type))!;
    await this.store.replace(entry, seen as Saved, courier);
    await this.sendWaiting(({ id }) => id === entry.id);
    const sent = (await this.store.load(entry.id!))?.sent;
    if (sent) await this.couriers.get(entry.type)?.afterReplacing?.(sent);
  }

  /** What lies beneath a record of the server may have to follow its change. Never fails: the user is told. */
  async letFollow(type: string, sent: Saved): Promise<void> {
    try {
      await (await this.findCourier(type))?.afterArrival?.(sent);
    } catch (error) {
      this.messages.leftBehind(error as AppError);
    }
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

  private async sendWaiting(accepts: (entry: Waiting) => boolean): Promise<void> {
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

  private async canSend(): Promise<boolean> {
    return this.isConnected && (await this.store.isAvailable()) && !this.lifetime.destroyed;
  }

  /** Without a login, the server would refuse all that is sent. */
  private get isConnected(): boolean {
    return this.network.online && !!this.transport.user;
  }

  /** What their user has sent as complete, and that has arrived by itself. */
  private async completeArrived(): Promise<void> {
    if (this.isCompleting || !(await this.canSend())) return;
    this.isCompleting = true;
    try {
      for (const { id, type } of await this.store.findToComplete()) {
        const courier = await this.findCourier(type);
        if (courier) await this.completion.complete(courier, id!);
      }
      // Until the server has answered for each of them.
      if ((await this.store.findToComplete()).length) this.tryAgainLater();
    } catch (error) {
      console.warn('[outbox] What has arrived is completed later', error);
    } finally {
      this.isCompleting = false;
    }
  }

  private sendKept(kept: Kept, form?: object): Promise<Saved> {
    const { type, record } = kept.entry;
    return this.withoutOthers(type, record.id, () => this.trySendingKept(kept, form));
  }

  private async trySendingKept({ entry, before }: Kept, form?: object): Promise<Saved> {
    if (form && entry.record.id < 0) this.formNumbers.set(form, entry.record.id);
    if (this.network.offline) {
      await this.keepParent(entry);
      return entry.record;
    }
    const sending = this.turns.take(() => this.sendOne(entry));
    const outcome = await this.patience.waitFor(sending);
    if (!outcome) void sending.then((late) => this.conclude(entry, late));
    if (outcome?.refusal) {
      if (before && !before.sent && refusalOf(outcome.refusal) !== 'other') {
        // Put back, it would be refused again at each save.
        await this.store.refuse(entry, outcome.refusal);
        this.conflicts.next({ ...entry, error: outcome.refusal });
        return entry.record;
      }
      await this.keepParent(entry);
      if (await this.rescue(entry, outcome.refusal)) return entry.record;
      const courier = this.couriers.get(entry.type)!;
      this.keepNote(form, await this.store.putBack(entry, before, courier));
      throw outcome.refusal;
    }
    if (outcome?.saved) return outcome.saved;
    void this.keepParent(entry);
    return entry.record;
  }

  private async readBase(courier: Courier, record: object): Promise<Saved | undefined> {
    if (this.network.online || (numberOf(record) ?? -1) < 0) return undefined;
    const base = await courier.readBase?.(record).catch(() => undefined);
    return base && dateOf(base) === dateOf(record) ? (toPlain(base) as Saved) : undefined;
  }

  private keepNote(form: object | undefined, note: SendingNote | undefined): void {
    if (form && note) this.openNotes.set(form, note);
  }

  private takeNote(form: object | undefined): SendingNote | undefined {
    const note = form && this.openNotes.get(form);
    if (note) this.openNotes.delete(form);
    return note;
  }

  private async sendUnlessReserved(entry: Waiting): Promise<Outcome> {
    const key = keyOf(entry);
    if (!this.reserved.has(key)) return this.sendOne(entry);
    this.reserved.set(key, true);
    return {};
  }

  private async sendOne(entry: Waiting): Promise<Outcome> {
    const key = keyOf(entry);
    const sending = this.trySending(entry.type, entry.id!);
    this.underWay.set(key, sending);
    const outcome = await sending;
    this.underWay.delete(key);
    return outcome;
  }

  private async trySending(type: string, entryId: number): Promise<Outcome> {
    if (!this.transport.user) {
      this.messages.waitForLogin();
      return {};
    }
    try {
      const courier = this.lifetime.destroyed ? undefined : await this.findCourier(type);
      if (!courier) return {};
      const saved = await this.sender.send(courier, entryId);
      if (!saved) this.tryAgainLater();
      return { saved };
    } catch (error) {
      if (isLoggedOut(error)) return {};
      if (!isUnanswered(error)) return { refusal: toReason(error) };
      const { status } = error as AppError;
      if (status) await this.store.countFailure(entryId, status).catch(() => undefined);
      this.tryAgainLater();
      return {};
    }
  }

  private async moveToTrash(type: string, id: number, reason: TrashNote): Promise<boolean> {
    const entry = await this.store.find(type, id);
    if (!entry || entry.sent) return false;
    const { number, parent = entry.parent } = await this.trash.noteOf(entry.record as PlainObject);
    return this.store.moveToTrash(type, id, { number, parent, ...reason });
  }

  /** Once others have deleted it, nobody can read it any more. */
  private async keepParent(entry: Waiting): Promise<void> {
    const parent = await this.trash.findParent(entry.record as PlainObject);
    if (parent) await this.store.keepParent(entry, parent).catch(() => undefined);
  }

  /** Others have deleted the trip or observed location below which the record was made. */
  private async hasLostParent({ type, parentId, record }: Waiting): Promise<boolean> {
    const parent = isNil(parentId) ? undefined : parentOf(type, record);
    return !!parent && this.isDeleted(parent.type, parent.id).catch(() => false);
  }

  /** What no answer came for is tried again as long as there is a network; each connection sends it anyway. */
  private tryAgainLater(): void {
    if (this.lifetime.destroyed) return;
    this.retry ??= setTimeout(
      () => {
        this.retry = undefined;
        void this.sendWaiting(({ error }) => !error);
      },
      Math.min(RETRY_MS, this.busyMs),
    );
  }

  /** Of what no form waits for, the entry holds the reason, and the user is told once. */
  private async conclude(entry: Waiting, { saved, refusal }: Outcome): Promise<void> {
    if (saved && entry.record.id >= 0) await this.letFollow(entry.type, saved);
    // It goes on waiting for its own user.
    if (!refusal || refusal.message === OF_OTHERS.message) return;
    if (await this.rescue(entry, refusal)) return;
    const { error } = entry;
    await this.store.refuse(entry, refusal);
    const isKnown = error?.message === refusal.message && error.details === refusal.details;
    if (!isKnown) this.messages.refused(await this.nameOf(entry), refusal);
  }

  /** What was typed beneath it since has waited for its number. */
  private async concludeLate(entry: Waiting, outcome: Outcome): Promise<void> {
    await this.conclude(entry, outcome);
    if (outcome.saved) await this.sendWaiting(({ error }) => !error);
  }

  /** What others have deleted, or the parent of, could never be sent: the trash gives both back. False for all else. */
  private async rescue(entry: Waiting, refusal: AppError): Promise<boolean> {
    if (entry.ofDevice) return false;
    const { type, record } = entry;
    const isOrphan = await this.hasLostParent(entry);
    if (!isOrphan && !isGone(refusal)) return false;
    const name = await this.nameOf(entry);
    if (await this.moveToTrash(type, record.id, { isOrphan }))
      this.messages.movedToTrash(name, isOrphan);
    return true;
  }

  private async findCourier(type: string): Promise<Courier | undefined> {
    if (!this.couriers.has(type)) {
      // Its code may be out of reach, as the server is.
      const service = await this.loaders[type]?.().catch(() => Promise.reject(UNANSWERED));
      if (service) this.injector.get(service);
    }
    const courier = this.couriers.get(type);
    if (!courier) console.error(`[outbox] No service sends records of the type ${type}`);
    return courier;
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
  return {
    code: code ?? ErrorCodes.UNKNOWN_ERROR,
    message: message || 'ERROR.SAVE_ERROR',
    ...(messageParams ? { messageParams } : {}),
    ...(serverCode ? { serverCode } : {}),
    ...(typeof details === 'string' ? { details } : {}),
  };
}
