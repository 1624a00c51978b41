import { inject, Injectable } from '@angular/core';
import { AppError, appError, isNotNil } from '@core/functions';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { NetworkService } from '@core/network/network.service';
import { OF_OTHERS } from '@data/model/data-error-codes';
import { Arrival, isUnchanged } from './arrivals';
import { Courier } from './outbox-couriers';
import { DeviceRecords, isAllAsSent } from './device-records';
import { inTime } from './in-time';
import { OutboxSteps } from './outbox-steps';
import { OutboxStore } from './outbox-store';
import { dateOf, Saved, SendingNote, toPlain, Waiting, withServerDate } from './outbox-waiting';
import { hasFailed, isUnanswered, refusalOf, UNANSWERED } from './refusal';
import { readUnread, savedState, sendRest, sendWhole } from './saved-state';
import { BUSY_MS, SendingJournal } from './sending-journal';
import { SentNumbers } from './sent-numbers';

const LOOKS_ALIKE = appError('UNKNOWN_ERROR', 'NETWORK.ERROR.LOOKS_ALIKE');

interface Findings {
  /** What was sent: this is the answer that got lost. */
  answer?: Saved;
  /** The try that it answers. */
  sent?: Saved;
  /** The server may still be about to save it. */
  isBusy: boolean;
  /** Neither sent by this device nor there before. */
  alike: Saved[];
}

/**
 * Brings one record that waits to the server. It leaves with a note. Who finds one at the next try first looks for what the
 * last one has left there, and sends again only when the server can't be busy with it any more.
 */
@Injectable({ providedIn: 'root' })
export class OutboxSender {
  private readonly store = inject(OutboxStore);
  private readonly steps = inject(OutboxSteps);
  private readonly numbers = inject(SentNumbers);
  private readonly records = inject(DeviceRecords);
  private readonly transport = inject(GraphqlTransport);
  private readonly network = inject(NetworkService);
  private readonly journal = inject(SendingJournal);
  private readonly busyMs = inject(BUSY_MS);

  /** Gives the record as the server has it, or nothing when it goes on waiting. Fails when it is refused or unanswered. */
  async send(courier: Courier, entryId: number): Promise<Saved | undefined> {
    const entry = await this.store.load(entryId);
    if (!entry || entry.sent || this.network.offline) return entry?.sent;
    // What was typed since is theirs, too, also when the answer comes after a logout.
    const sender = this.store.senderOf(entry);
    if (entry.ofDevice && !courier.ofDevice!.canUserWrite(entry.record)) throw OF_OTHERS;
    const note = entry.note ?? (await this.takeOverNote(entry));
    if (note) {
      const { answer, sent, isBusy, alike } = await reading(this.look(courier, entry, note));
      if (entry.deleted) return this.deleteThere(courier, entry, answer, isBusy);
      if (answer) {
        const whole = await sendRest(courier, sent!, answer, sender.owner);
        await this.settle(courier, { ...entry, ...sender, record: sent! }, { sent: whole });
        // What was typed since is a change, which follows at once.
        return this.send(courier, entryId);
      }
      if (alike.length) return this.askWhetherSame(entry, alike);
      if (isBusy) return undefined;
    }
    if (entry.ofDevice && !(await inTime(this.mayLeave(courier, entry)))) return undefined;
    const noted = await inTime(this.prepare(courier, entry));
    // It was changed or deleted meanwhile.
    if (!noted) return this.send(courier, entryId);
    // A change is protected by its date.
    if (noted.record.id < 0 && !this.store.isNoted(noted)) return this.steps.takeBack(entry);
    return this.deliver(courier, { ...noted, ...sender }, !!note);
  }

  /** The server has it, with all that left with it. */
  async settle(courier: Courier, left: Waiting, arrival: Arrival): Promise<void> {
    const storedChildren = left.ofDevice
      ? await reading(courier.ofDevice!.readChildren(arrival.sent.id))
      : [];
    await this.steps.settle(courier, left, { ...arrival, storedChildren });
  }

  /** Changes in one message. What that leaves open, for whatever reason, can be sent by itself. */
  async sendTogether(courier: Courier, entries: Waiting[]): Promise<void> {
    const noted: Waiting[] = [];
    for (const entry of entries) {
      const current = await this.steps.note(entry, entry.record, []);
      if (current) noted.push(current);
    }
    if (!noted.length) return;
    const records = noted.map(withServerDate);
    const answers = await courier.sendAll!(records, noted[0].owner);
    for (const [index, entry] of noted.entries()) {
      const sent = await savedState(courier, entry.record, answers[index]);
      await this.settle(courier, entry, { sent });
    }
  }

  /** Changed since its user has sent it, a record of the device waits until that is done again. */
  private async mayLeave(courier: Courier, { record, ofDevice }: Waiting): Promise<boolean> {
    if (!(await courier.ofDevice!.prepare(record.id))) return false;
    const latest = await this.records.read(courier, record.id);
    if (!latest) return false;
    const leavesByItself = latest['synchronizationStatus'] === 'SYNC';
    return ofDevice === 'asked' || leavesByItself || isUnchanged(record, latest);
  }

  /** What preparing has found out goes into the record: the message is what its note tells of. */
  private async prepare(courier: Courier, entry: Waiting): Promise<Waiting | undefined> {
    const { record } = entry;
    const prepared = entry.ofDevice
      ? await this.records.read(courier, record.id)
      : await this.prepareChange(courier, entry);
    if (!prepared) return undefined;
    const before = record.id < 0 ? await courier.findAlike!(prepared) : [];
    return this.steps.note(entry, prepared, before);
  }

  private async prepareChange(courier: Courier, entry: Waiting): Promise<object> {
    const { type, known } = entry;
    const record = withServerDate(entry);
    const last = known ?? (await this.store.findSent(type, record.id))?.sent;
    const stored = await readUnread(courier, last);
    const isOfThisState = !!stored && dateOf(stored) === dateOf(record);
    const change = isOfThisState ? courier.takeNumbers(record, stored) : record;
    return (await courier.prepare?.(change)) ?? change;
  }

  /** @param isSentAgain an earlier try may have arrived */
  private async deliver(
    courier: Courier,
    entry: Waiting,
    isSentAgain: boolean,
  ): Promise<Saved | undefined> {
    let answer: Saved;
    try {
      answer = await sendWhole(courier, withServerDate(entry), entry.owner);
    } catch (error) {
      const refusal = refusalOf(error as AppError);
      const stored = refusal !== 'other' && (await this.readTheirs(courier, entry));
      const isCorrected = !!stored && !courier.isSame(entry.base!, stored);
      if (stored && courier.isSame(entry.record, entry.base!)) {
        // Nothing was changed here.
        await this.settle(courier, entry, { sent: stored, isCorrected });
        return undefined;
      }
      // Once the change may have arrived, others may have undone it.
      if (stored && !isCorrected && !isSentAgain && refusal === 'changed') {
        await this.steps.replace(entry, stored, courier);
        return this.send(courier, entry.id!);
      }
      answer = await this.findDespite(error as AppError, courier, entry);
    }
    await this.settle(courier, entry, { sent: answer });
    const isDeleted = !!(await this.store.load(entry.id!))?.deleted;
    return isDeleted ? this.send(courier, entry.id!) : answer;
  }

  /**
   * The newer state of a record of which it is known what was typed on. Whoever completes or validates it, or takes that back,
   * gives it no more than a later date.
   */
  private async readTheirs(courier: Courier, entry: Waiting): Promise<Saved | undefined> {
    const stored = entry.base && (await reading(courier.readStored(entry.record.id)));
    const isNewer = !!stored && dateOf(stored) !== dateOf(withServerDate(entry));
    return isNewer ? (toPlain(stored) as Saved) : undefined;
  }

  private async findDespite(error: AppError, courier: Courier, entry: Waiting): Promise<Saved> {
    const note = entry.note!;
    const isOpen = isUnanswered(error) || hasFailed(error);
    // The browser may have sent a change twice: the first time has made the second one out of date.
    const isOutOfDate = refusalOf(error) === 'changed';
    const { answer, sent } = isOutOfDate ? await this.look(courier, entry, note) : {};
    if (answer) return sendRest(courier, sent!, answer, entry.owner);
    const ended = hasFailed(error) ? 0 : Date.now();
    await this.setNote(entry, isOpen ? { ...note, ended } : undefined);
    throw error;
  }

  private async look(courier: Courier, entry: Waiting, note: SendingNote): Promise<Findings> {
    const { type, record } = entry;
    const isNew = record.id < 0;
    // What the server saves while its lists are on their way is in none of them.
    const asked = Date.now();
    const ids = isNew ? await this.findNew(courier, type, note) : [record.id];
    const stored = (await Promise.all(ids.map((id) => courier.readStored(id)))).filter(isNotNil);
    const findSent = async (sent: object) => {
      // What is dated by its parent may have moved with it.
      const moved = (await courier.prepare?.(sent)) ?? sent;
      return stored.find((other) => [sent, moved].some((own) => courier.isSame(own, other)));
    };
    const found = await Promise.all(note.sent.map(findSent));
    // What left last comes first: an older state may be another one's.
    const answer = found.findLast(isNotNil) as Saved | undefined;
    const sent = note.sent[found.lastIndexOf(answer)];
    if (!isNew) return { answer, sent, isBusy: false, alike: [] };

    const others = await this.store.findAll(
      (other) => other.type === type && !!other.note && other.id !== entry.id,
    );
    const twinsOf = (other: object) =>
      others.filter(({ note: its }) => its!.sent.some((sent) => courier.isSame(sent, other)));
    const isBusy = await this.isBusy(entry, note, asked);
    // Of records equal in all they hold, each is known only when the server has saved all of them.
    const twins = answer ? twinsOf(answer) : [];
    const areBusy = await Promise.all(twins.map((twin) => this.isBusy(twin, twin.note!, asked)));
    if (twins.length && (isBusy || areBusy.includes(true))) return { isBusy: true, alike: [] };
    const alike = stored.filter((other) => !twinsOf(other).length) as Saved[];
    return { answer, sent, isBusy, alike };
  }

  private async findNew(courier: Courier, type: string, note: SendingNote): Promise<number[]> {
    const own = await this.numbers.findSentIds(type);
    const lists = await Promise.all(note.sent.map((sent) => courier.findAlike!(sent)));
    return [...new Set(lists.flat())].filter((id) => !note.before.includes(id) && !own.has(id));
  }

  /** After a restart, the time begins with the first look; after a change of the clock, anew. */
  private async isBusy(entry: Waiting, note: SendingNote, asked: number): Promise<boolean> {
    const { ended } = note;
    if (ended !== undefined && ended <= asked) return asked - ended < this.busyMs;
    await this.setNote(entry, { ...note, ended: asked });
    return true;
  }

  /** What others have changed stays there. */
  private async deleteThere(
    courier: Courier,
    entry: Waiting,
    answer: Saved | undefined,
    isBusy: boolean,
  ): Promise<undefined> {
    const { owner, note, ofDevice } = entry;
    if (answer && ofDevice) {
      const children = await courier.ofDevice!.readChildren(answer.id);
      const isWhole = note!.sent.some((sent) => isAllAsSent(courier, sent, answer, children));
      if (isWhole) await courier.delete!(answer.id, this.transport.owner());
    } else if (answer) await courier.delete!(answer.id, owner);
    if (answer || !isBusy) await this.store.remove(entry);
  }

  private setNote(entry: Waiting, note: SendingNote | undefined): Promise<undefined> {
    return this.store.change(entry, (latest) => ({ ...latest, note }));
  }

  /** Only the user can say whether the record is one of these. */
  private askWhetherSame(entry: Waiting, alike: Saved[]): Promise<undefined> {
    return this.store.change(entry, (latest) => ({ ...latest, alike, error: LOOKS_ALIKE }));
  }

  /** An earlier version has noted what identifies the record, not what it held: that has hardly changed since. */
  private async takeOverNote(entry: Waiting): Promise<SendingNote | undefined> {
    const key = `${entry.type}:${entry.record.id}`;
    const former = await this.journal.findNote(key);
    if (!former) return undefined;
    const note = { before: former.known, sent: [entry.record] };
    await this.setNote(entry, note);
    await this.journal.forget(key);
    return note;
  }
}

/** What can't be read says nothing about the record: it is no refusal. */
function reading<T>(answer: Promise<T>): Promise<T> {
  return inTime(answer).catch((error) => {
    console.warn('[outbox] Cannot look for a record on the server', error);
    throw isUnanswered(error) ? error : UNANSWERED;
  });
}
