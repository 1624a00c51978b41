import { inject, Injectable } from '@angular/core';
import { filter, firstValueFrom, map, Observable, Subject, switchMap, take } from 'rxjs';
import { AppError, isNotNil } from '@core/functions';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { NetworkService } from '@core/network/network.service';
import { StoreChange } from '@core/storage/entities-storage';
import { Couriers } from './couriers';
import { DeviceRecords } from './device-records';
import { FormTries } from './form-tries';
import { Courier } from './outbox-couriers';
import { OutboxRounds } from './outbox-rounds';
import { OutboxSender } from './outbox-sender';
import { Kept, OutboxSteps } from './outbox-steps';
import { OutboxStore } from './outbox-store';
import { OutboxTrash } from './outbox-trash';
import { dateOf, newestOf, numberOf, Saved, toPlain, Waiting } from './outbox-waiting';
import { refusalOf } from './refusal';
import { readUnread } from './saved-state';
import { SentNumbers } from './sent-numbers';
import { SentRecords } from './sent-records';
import { UnkeptForms } from './unkept-forms';

/**
 * What was recorded under a parent of the server, or changed in a record of the server. It is on the device before it is
 * sent, and waits until the server has it. Records are plain, as `asObject` makes them.
 */
@Injectable({ providedIn: 'root' })
export class Outbox {
  private readonly store = inject(OutboxStore);
  private readonly steps = inject(OutboxSteps);
  private readonly rounds = inject(OutboxRounds);
  private readonly sender = inject(OutboxSender);
  private readonly sentRecords = inject(SentRecords);
  private readonly numbers = inject(SentNumbers);
  private readonly trash = inject(OutboxTrash);
  private readonly couriers = inject(Couriers);
  private readonly records = inject(DeviceRecords);
  private readonly forms = inject(FormTries);
  private readonly unkept = inject(UnkeptForms);
  private readonly network = inject(NetworkService);
  private readonly transport = inject(GraphqlTransport);

  private readonly conflicts = new Subject<Waiting>();
  /** A page has saved a record that goes on waiting, since others have changed it meanwhile. */
  readonly onConflict: Observable<Waiting> = this.conflicts;

  join<R extends object>(courier: Courier<R>): void {
    this.couriers.join(courier);
  }

  // ---- Saving

  /** False in a second tab, which can only send. */
  async canKeep(form?: object): Promise<boolean> {
    return (await this.store.isAvailable()) && !this.unkept.isOpen(form);
  }

  /**
   * Gives the record as the server has saved it, else as it waits. A refusal goes to the caller, whose form still has
   * the record.
   * @param form the same at each try to save one record
   */
  async save<R extends object>(type: string, record: R, form?: object): Promise<Saved<R>> {
    const courier = await this.couriers.require(type);
    const isKept = await this.canKeep(form);
    if (!isKept && this.network.offline) await this.store.requireAvailable();
    if (!isKept) return (await this.unkept.send(courier, toPlain(record), form)) as Saved<R>;
    const id = numberOf(record) ?? (await this.forms.findArrived(type, form));
    const note = this.forms.takeNote(form);
    const base = await this.readBase(courier, { ...record, id });
    const kept = await this.steps.keep(courier, toPlain({ ...record, id }), { note, base });
    return (await this.sendKept(kept, form)) as Saved<R>;
  }

  /**
   * Keeps a record that no form has, and sends it when it can. Refused, it goes on waiting.
   * @param others change in the same write
   */
  async add(type: string, record: object, others: StoreChange[]): Promise<void> {
    const courier = await this.couriers.require(type);
    const { entry } = await this.steps.keep(courier, toPlain(record), { others });
    void this.rounds.sendWaiting(({ id }) => id === entry.id);
  }

  /** Changes of several records of the server, which leave in one message. Refused, they leave one by one. */
  async saveAll<R extends object>(type: string, records: R[]): Promise<Saved<R>[]> {
    const courier = await this.couriers.require(type);
    if (!(await this.store.isAvailable())) {
      return (await courier.sendAll!(records, this.transport.owner())) as Saved<R>[];
    }
    const kept: Kept[] = [];
    for (const record of records) kept.push(await this.steps.keep(courier, toPlain(record)));
    if (this.rounds.isConnected) {
      const entries = kept.map(({ entry }) => entry);
      await this.rounds.sendTogether(courier, entries);
    }
    const results = await Promise.allSettled(kept.map((each) => this.sendKept(each)));
    return results.map((result) => {
      if (result.status === 'rejected') throw result.reason;
      return result.value as Saved<R>;
    });
  }

  private sendKept(kept: Kept, form?: object): Promise<Saved> {
    const { type, record } = kept.entry;
    return this.rounds.withoutOthers(type, record.id, () => this.trySendingKept(kept, form));
  }

  private async trySendingKept(kept: Kept, form?: object): Promise<Saved> {
    const { entry } = kept;
    const { record } = entry;
    if (record.id < 0) this.forms.keepNumber(form, record.id);
    if (this.network.offline) {
      await this.trash.keepParent(entry);
      return record;
    }
    const { saved, refusal } = (await this.rounds.sendForForm(entry)) ?? {};
    if (refusal) await this.takeBack(kept, refusal, form);
    else if (!saved) void this.trash.keepParent(entry);
    return saved ?? record;
  }

  /** Its form still has what was refused, and is told why, unless it waits on the device in any case. */
  private async takeBack(kept: Kept, refusal: AppError, form?: object): Promise<void> {
    const { entry, before } = kept;
    if (before && !before.sent && refusalOf(refusal) !== 'other') {
      // Put back, it would be refused again at each save.
      await this.steps.refuse(entry, refusal);
      this.conflicts.next({ ...entry, error: refusal });
      return;
    }
    await this.trash.keepParent(entry);
    if (await this.trash.rescue(entry, refusal)) return;
    const courier = await this.couriers.require(entry.type);
    this.forms.keepNote(form, await this.steps.putBack(kept, courier));
    throw refusal;
  }

  private async readBase(courier: Courier, record: object): Promise<Saved | undefined> {
    if (this.network.online || (numberOf(record) ?? -1) < 0) return undefined;
    const base = await courier.readBase?.(record).catch(() => undefined);
    return base && dateOf(base) === dateOf(record) ? (toPlain(base) as Saved) : undefined;
  }

  /** All that waits for the current user and server, also what was refused before. Never fails. */
  sendAll(): Promise<void> {
    return this.rounds.sendAll();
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

  // ---- Reading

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
   * As it waits, or was sent last, under its former number or that of the server. What was sent may have changed again
   * since: that waits under the number in `sent`.
   */
  async load<R extends object>(type: string, id: number): Promise<Waiting<R> | undefined> {
    if (!(await this.store.isAvailable())) return undefined;
    return (await this.store.findNewest(type, id)) as Waiting<R> | undefined;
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
      const last = sent ?? (await this.sentRecords.findParent(type, id));
      if (!last || this.network.online) throw error;
      return last as R;
    }
  }

  /** What the record is called by now: a page, an address or another record may have its number of the device. */
  async findNumber(type: string, id: number): Promise<number> {
    return (await this.store.isAvailable()) ? this.numbers.findLast(type, id) : id;
  }

  /** The number and date that a record has by now, when an open page has those from before it was sent. */
  async catchUp<R extends object>(type: string, record: R): Promise<R> {
    return (await this.store.isAvailable()) ? this.steps.catchUp(type, record) : record;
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

  /** How others know who has recorded what waits on this device for that person alone. */
  async findOtherOwner(type: string, id: number): Promise<string | undefined> {
    const entries = (await this.store.isAvailable()) ? await this.store.findOfOthers() : [];
    const entry = entries.find((each) => each.type === type && each.record.id === id);
    return entry && (entry.ownerName ?? '?');
  }

  /** How its user knows it. */
  nameOf(entry: Waiting): Promise<string> {
    return this.couriers.nameOf(entry);
  }

  /** As this device has it now, with all beneath it: what was typed since it left is not in its entry. */
  async readHere(entry: Waiting): Promise<object> {
    const { type, record, ofDevice, sent } =
      (await this.load(entry.type, entry.record.id)) ?? entry;
    if (sent || !ofDevice) return sent ?? record;
    return (await this.records.read(await this.couriers.require(type), record.id)) ?? record;
  }

  /** As the server has it now, in the form in which records wait. */
  async readStored({
    type,
    record,
  }: Pick<Waiting, 'type' | 'record'>): Promise<object | undefined> {
    return (await this.couriers.find(type))?.readStored(record.id);
  }

  /** What was saved last, if its answer has said too little of it and it could not be read yet. */
  async readUnread(type: string, id: number): Promise<object | undefined> {
    const sent = (await this.load(type, id))?.sent;
    return sent && readUnread(await this.couriers.require(type), sent);
  }

  /** Whether the server no longer has a record that it had. */
  isDeleted(type: string, id: number): Promise<boolean> {
    return this.couriers.isDeleted(type, id);
  }

  // ---- What others than the outbox have learnt from the server

  /** What the server has answered to them. */
  async keepAnswers(type: string, answers: object[]): Promise<void> {
    if (!(await this.store.isAvailable())) return;
    await this.sentRecords.keep(await this.couriers.require(type), answers.map(toPlain) as Saved[]);
  }

  /** Others have deleted what had arrived before a whole list was asked for, and is not in it. */
  async forgetMissing(type: string, before: Waiting[], listed: readonly object[]): Promise<void> {
    const ids = new Set(listed.map(numberOf));
    const sent = before.map((entry) => entry.sent?.id).filter(isNotNil);
    const missing = sent.filter((id) => !ids.has(id));
    if (missing.length) await this.sentRecords.forget(type, missing);
  }

  /** The server no longer has them. What was changed in them goes into the trash, and no list shows them any more. */
  async forget(type: string, ids: number[]): Promise<void> {
    if (!(await this.store.isAvailable())) return;
    for (const id of ids) await this.delete(type, id);
    await this.sentRecords.forget(type, ids);
  }

  /** What lies beneath a record of the server may have to follow its change. Never fails: the user is told. */
  letFollow(type: string, sent: Saved): Promise<void> {
    return this.rounds.letFollow(type, sent);
  }

  // ---- What its user decides

  /**
   * Gives up what waits: it goes into the trash. False when the server has the record, under the number in `sent` of
   * `load`. What may be there after a lost answer is deleted there, too, when it is found.
   * @param gaveWay the user has taken the server's text in its place
   */
  async delete(type: string, id: number, gaveWay?: boolean): Promise<boolean> {
    if (!(await this.store.isAvailable())) return false;
    if (id >= 0) await this.rounds.untilSent(type, id);
    return this.trash.move(type, id, { gaveWay });
  }

  /** Sends what waits over the state of the server that the user has seen, not over a later one. */
  async replace(entry: Waiting, seen: object): Promise<void> {
    const courier = await this.couriers.require(entry.type);
    await this.steps.replace(entry, seen as Saved, courier);
    await this.rounds.sendWaiting(({ id }) => id === entry.id);
    const sent = (await this.store.load(entry.id!))?.sent;
    if (sent) await courier.afterReplacing?.(sent);
  }

  /**
   * Answers the question about `alike`: the record is that one, which others have corrected. What was typed here since it
   * left waits for its user's choice.
   */
  async isSame(entry: Waiting, stored: Saved): Promise<void> {
    const courier = await this.couriers.require(entry.type);
    // What lies below a record of the device may never have left.
    const left = { ...entry, ...this.store.senderOf(entry), record: entry.note!.sent.at(-1)! };
    await this.sender.settle(courier, left, { sent: stored, isCorrected: true });
    await this.sendAll();
  }

  /** Answers the question about `alike`: it is none of them. */
  async isAnother(entry: Waiting): Promise<void> {
    await this.store.change(entry, ({ alike = [], note, ...latest }) => ({
      ...latest,
      error: undefined,
      note: note && { ...note, before: [...note.before, ...alike.map(({ id }) => id)] },
    }));
    await this.sendAll();
  }
}
