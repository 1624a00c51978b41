import { inject, Injectable } from '@angular/core';
import { AppError, isNotNil } from '@core/functions';
import { EntitiesStorage, StoreChange } from '@core/storage/entities-storage';
import { NO_LONGER_ON_DEVICE, OF_OTHERS } from '@data/model/data-error-codes';
import { changesOfArrival, completionOf, isThere, isUnchanged } from './arrivals';
import { ArrivalWithChildren, DeviceRecords } from './device-records';
import { parentOf } from './named-records';
import type { Courier } from './outbox-couriers';
import { OutboxStore } from './outbox-store';
import {
  dateOf,
  identityOf,
  NOTHING_OPEN,
  numberOf,
  Saved,
  SendingNote,
  toChange,
  toPlain,
  UNKNOWN_DATE,
  Waiting,
} from './outbox-waiting';
import { CHANGED } from './refusal';
import { SentNumbers } from './sent-numbers';
import { SentRecords } from './sent-records';

/** What waits since a save, and what it has replaced. */
export interface Kept {
  entry: Waiting;
  before?: Waiting;
}

interface KeepOptions {
  /** Change in the same write. */
  others?: StoreChange[];
  /** Of an earlier try of its form. */
  note?: SendingNote;
  base?: Saved;
}

/** What becomes of an entry from the save of its record until the server has that. Each step is one write. */
@Injectable({ providedIn: 'root' })
export class OutboxSteps {
  private readonly store = inject(OutboxStore);
  private readonly entities = inject(EntitiesStorage);
  private readonly numbers = inject(SentNumbers);
  private readonly sent = inject(SentRecords);
  private readonly records = inject(DeviceRecords);

  /** The record is on the device when this settles. */
  async keep(courier: Courier, record: object, options: KeepOptions = {}): Promise<Kept> {
    const { type } = courier;
    const { others = [], note, base } = options;
    const numbered = { ...record, id: numberOf(record) ?? (await this.entities.nextValue(type)) };
    let before: Waiting | undefined;
    const [[entry]] = await this.store.write(async () => {
      const current = await this.catchUp(type, numbered);
      before = await this.store.find(type, current.id);
      const waiting = before?.sent ? undefined : before;
      if (waiting?.serverDate && dateOf(current) !== dateOf(waiting.record)) throw CHANGED;
      const kept: Waiting = {
        id: before?.id,
        type,
        ...this.store.author(),
        parentId: parentOf(type, current)?.id,
        parent: waiting?.parent,
        record: current,
        saves: (before?.saves ?? 0) + 1,
        known: before?.sent ?? before?.known,
        base: base ?? waiting?.base,
        formerDates: waiting?.formerDates,
        serverDate: waiting?.serverDate,
        note: waiting?.note ?? (note && noteOf(note, current.id)),
        toComplete: before?.toComplete && 'changed',
      };
      return [this.store.changeOf([kept]), ...others];
    });
    return { entry: entry as Waiting, before };
  }

  /** Its user sends a record that lies in the store of its type. Nothing when it is there no more. */
  async ask(
    courier: Courier,
    id: number,
    toComplete: boolean,
    note?: SendingNote,
  ): Promise<Waiting | undefined> {
    const { type } = courier;
    const record = await this.records.read(courier, id);
    if (!record) return undefined;
    // What its user has asked for stays as it was.
    if (!courier.ofDevice!.canUserWrite(record)) throw OF_OTHERS;
    return this.store.put(async () => {
      // It has arrived or was deleted while it was read.
      if (isNotNil(await this.numbers.find(type, id))) return undefined;
      const before = await this.store.find(type, id);
      // So may have what it names.
      const current = await this.numbers.nameAnew(type, record);
      return {
        id: before?.id,
        type,
        owner: this.store.ownerOfDevice,
        parentId: parentOf(type, current)?.id,
        record: current,
        saves: (before?.saves ?? 0) + 1,
        note: before?.note ?? (note && noteOf(note, id)),
        failures: before?.failures,
        ofDevice: 'asked',
        toComplete,
      };
    });
  }

  /** The record leaves in this form. Nothing when it was changed or deleted meanwhile, or somebody else has logged in. */
  note(entry: Waiting, prepared: object, before: number[]): Promise<Waiting | undefined> {
    return this.store.put(async () => {
      const latest = await this.store.load(entry.id!);
      if (!latest || !isStill(entry, latest)) return undefined;
      const { formerDates = [], note, serverDate } = latest;
      const ownDate = serverDate ? { updateDate: dateOf(entry.record) } : {};
      const record = toPlain({ ...prepared, id: entry.record.id, ...ownDate });
      const isSame = (sent: object) => JSON.stringify(sent) === JSON.stringify(record);
      const earlier = (note?.sent ?? []).filter((sent) => !isSame(sent));
      return {
        ...latest,
        // Nobody knows yet what becomes of it now.
        error: undefined,
        alike: undefined,
        record,
        serverDate: serverDate && dateOf(prepared),
        ofDevice: latest.ofDevice && 'left',
        // Changed before it could leave, it is no more what its user has sent as complete.
        toComplete: completionOf(latest, isUnchanged(latest.record, record)),
        formerDates: [...formerDates, dateOf(entry.record)],
        note: { before: [...(note?.before ?? []), ...before], sent: [...earlier, record] },
      };
    });
  }

  /** It has not left after all. */
  takeBack(entry: Waiting): Promise<undefined> {
    return this.store.change(entry, (latest) => (isStill(entry, latest) ? entry : undefined));
  }

  /** The server has the record. What was typed since it left is a change now. */
  async settle(courier: Courier, left: Waiting, arrival: ArrivalWithChildren): Promise<void> {
    await this.store.write(async () => {
      const latest = await this.store.read(left.id!);
      // The next look finds it there.
      if (latest?.deleted) return [this.store.changeOf([withOpenNote(latest)])];
      const changes = left.ofDevice
        ? await this.records.findArrivalChanges(courier, left, latest, arrival)
        : changesOfArrival(courier, left, latest, arrival);
      return this.sent.findChanges(changes, left.owner);
    });
  }

  /** The reason stays with the record, unless that was changed since it left. */
  refuse(entry: Waiting, error: AppError): Promise<undefined> {
    return this.store.change(entry, (latest) =>
      latest.saves === entry.saves ? { ...latest, error } : undefined,
    );
  }

  /** The user has seen a newer state of the server, which this record replaces. */
  replace(entry: Waiting, seen: Saved, courier: Courier): Promise<undefined> {
    return this.store.change(entry, (latest) =>
      latest.sent ? undefined : toChange(latest, seen, courier),
    );
  }

  /** As it was before a save, unless there was another one since. Gives what is open of one that waits no more. */
  async putBack({ entry, before }: Kept, courier: Courier): Promise<SendingNote | undefined> {
    let open: SendingNote | undefined;
    await this.store.write(async () => {
      open = undefined;
      const latest = await this.store.read(entry.id!);
      if (!latest || latest.saves !== entry.saves) return [];
      const { note } = latest;
      const former = hasArrivedSince(entry, latest) ? toArrived(latest, before, courier) : before;
      if (former && !former.sent) return [this.store.changeOf([{ ...former, note }])];
      open = note;
      return [former ? this.store.changeOf([former]) : this.store.changeOf([], [entry])];
    });
    return open;
  }

  /** An open page has the number and the date from before its record was sent. */
  async catchUp<R extends object>(type: string, record: R): Promise<R> {
    const id = numberOf(record);
    if (id === undefined) return record;
    const entry = await this.store.find(type, id);
    if (!entry) {
      const sentId = await this.numbers.find(type, id);
      if (sentId === 0) throw NO_LONGER_ON_DEVICE;
      return sentId
        ? this.catchUp(type, { ...record, id: sentId, updateDate: UNKNOWN_DATE })
        : record;
    }
    const dates = [dateOf(entry.record), ...(entry.formerDates ?? [])];
    if (id >= 0 && !dates.includes(dateOf(record))) return record;
    const current = { ...record, ...identityOf(entry.sent ?? entry.record) };
    // With the date, the page would overwrite the correction.
    if (entry.isCorrected) current.updateDate = UNKNOWN_DATE;
    return numberOf(current) === id ? current : this.catchUp(type, current);
  }
}

/** Neither changed nor deleted since. */
function isStill(entry: Waiting, latest: Waiting): boolean {
  return latest.saves === entry.saves && !latest.deleted;
}

/** An earlier try was found on the server: what was saved since has become a change of that. */
function hasArrivedSince({ record }: Waiting, { record: latest, known }: Waiting): boolean {
  return !!known && dateOf(known) === dateOf(latest) && dateOf(known) !== dateOf(record);
}

/** Without the change that was refused. What waited before it is one of what has arrived. */
function toArrived(latest: Waiting, before: Waiting | undefined, courier: Courier): Waiting {
  const known = latest.known!;
  // The form still has the date of its first try.
  const formerDates = [...(before?.formerDates ?? []), ...(latest.formerDates ?? [])];
  const isOpen = before && !before.sent && !isThere(courier, before.record, known);
  if (isOpen) return toChange({ ...before, formerDates }, known, courier);
  return { ...latest, ...NOTHING_OPEN, record: known, sent: known, formerDates };
}

function withOpenNote(entry: Waiting): Waiting {
  return { ...entry, note: { ...entry.note!, ended: 0 } };
}

/** A form saves its record under another number each time. */
function noteOf(note: SendingNote, id: number): SendingNote {
  return { ...note, sent: note.sent.map((each) => ({ ...each, id })) };
}
