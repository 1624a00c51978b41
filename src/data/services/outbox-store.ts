import { inject, Injectable } from '@angular/core';
import { catchError, map, Observable, of, startWith, switchMap, throwError } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { AppError, appError, ErrorCodes, isNil, isNotNil, Turns } from '@core/functions';
import { GraphqlTransport } from '@core/graphql/graphql-transport';
import { personToString, PlainObject } from '@core/model';
import { EntitiesStorage, StoreChange } from '@core/storage/entities-storage';
import { LOCAL_STORAGE_TYPE_POLICIES } from '@core/storage/entity-store-policy';
import { NO_LONGER_ON_DEVICE, OF_OTHERS } from '@data/model/data-error-codes';
import { DeviceRecords, isUnchanged } from './device-records';
import { TrashNote } from './device-trash';
import type { Courier } from './outbox-couriers';
import { numberKey, Numbers, parentOf, rename } from './named-records';
import {
  byAge,
  dateOf,
  identityOf,
  NOTHING_OPEN,
  numberOf,
  ofAnotherTab,
  Owner,
  ownerOf,
  Saved,
  SendingNote,
  toChange,
  toConflict,
  toPlain,
  UNKNOWN_DATE,
  Waiting,
} from './outbox-waiting';
import { CHANGED } from './refusal';
import { SentNumbers } from './sent-numbers';

const STORE = { entityName: 'Waiting' };
/** Of each type. */
const KEPT_WHOLE = 200;
const KEPT_ROWS = 2000;
const LOOKS_ALIKE = appError('UNKNOWN_ERROR', 'NETWORK.ERROR.LOOKS_ALIKE');

type Accepts = (entry: Waiting) => boolean;

export interface Arrival {
  /** Whether the server has all of it; else, what was typed since is now a change. */
  isSent: Accepts;
  /** By others, before this device had an answer: what was typed here is no change of their text, but waits beside it. */
  isCorrected?: boolean;
}

interface KeepOptions {
  /** Change in the same write. */
  others?: StoreChange[];
  /** Of an earlier try of its form. */
  note?: SendingNote;
  base?: Saved;
}

/**
 * What the outbox has on the device: what waits, and what was sent last, since open pages still have its former number.
 * Entries of another user or server are there, too: their users are named, but nobody else sends them.
 */
@Injectable({ providedIn: 'root' })
export class OutboxStore {
  private readonly storage = inject(EntitiesStorage);
  private readonly transport = inject(GraphqlTransport);
  private readonly accounts = inject(AccountService);
  private readonly numbers = inject(SentNumbers);
  private readonly records = inject(DeviceRecords);
  private readonly policies = inject(LOCAL_STORAGE_TYPE_POLICIES, { optional: true });
  private readonly changes = new Turns();

  constructor() {
    this.storage.onTakeOver.subscribe(() => this.takeOver());
  }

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
    const accepts = (entry: Waiting) =>
      entry.type === type && entry.record.id === id && !entry.deleted;
    // Found on the server's list while its answer was lost, a record may have been changed under both its numbers.
    return (await this.findMine(accepts)).sort(byAge).at(-1);
  }

  /** By the number that the server has given. */
  async findSent(type: string, id: number): Promise<Waiting | undefined> {
    return (await this.findMine((entry) => entry.type === type && entry.sent?.id === id)).at(-1);
  }

  /** What lies above a record that waits, as it was read last. After a logout at sea, nothing else is left of it. */
  async findParent(type: string, id: number): Promise<PlainObject | undefined> {
    const entries = await this.findMine((entry) => {
      const name = parentOf(entry.type, entry.record);
      return name?.type === type && name.id === id;
    });
    const parents = entries.map(({ parent }) => parent).filter(isNotNil);
    return parents.sort((a, b) => dateOf(a).localeCompare(dateOf(b))).at(-1);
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

  /** Who is logged in, or was last. */
  user(owner = this.transport.owner()): Owner {
    const { person } = this.accounts;
    return { owner, ownerName: personToString(person), ownerId: person?.id };
  }

  /** What the same person has recorded or sent before a new password. */
  takeOverOwn(): Promise<void> {
    return this.changes.take(async () => {
      const { peerUrl, user } = this.transport;
      const { owner, ownerId } = this.user();
      if (isNil(ownerId) || !user) return;
      const own = await this.findListed(
        (entry) =>
          entry.ownerId === ownerId && entry.owner !== owner && entry.owner.endsWith(`@${peerUrl}`),
      );
      const save = own.map((entry) => ({ ...entry, owner }));
      if (save.length) await this.storage.saveTogether([{ ...STORE, save }]);
    });
  }

  /** The oldest first. Empty while another tab has the offline data. */
  watch(accepts: Accepts): Observable<Waiting[]> {
    const filter = (entry: Waiting) => this.isMine(entry) && !entry.deleted && accepts(entry);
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
    courier: Courier,
    record: object,
    { others = [], note, base }: KeepOptions = {},
  ): Promise<{ entry: Waiting; before?: Waiting }> {
    const { type } = courier;
    return this.changes.take(async () => {
      const current = await this.catchUp(type, record);
      const before = await this.find(type, numberOf(current));
      if (before?.serverDate && dateOf(current) !== dateOf(before.record)) throw CHANGED;
      const id = numberOf(current) ?? (await this.storage.nextValue(type));
      const kept: Waiting = {
        id: before?.id,
        type,
        ...this.user(this.transport.author()),
        parentId: parentOf(type, current)?.id,
        record: { ...current, id },
        saves: (before?.saves ?? 0) + 1,
        known: before?.sent ?? before?.known,
        ...(before && !before.sent
          ? {
              formerDates: before.formerDates,
              serverDate: before.serverDate,
              note: before.note,
            }
          : { note: note && noteOf(note, id) }),
        base: base ?? (before?.sent ? undefined : before?.base),
        parent: before?.parent,
        toComplete: before?.toComplete && 'changed',
      };
      const [[entry]] = await this.storage.saveTogether([{ ...STORE, save: [kept] }, ...others]);
      return { entry: entry as Waiting, before };
    });
  }

  /** Its user sends a record that lies in the store of its type. */
  ask(
    courier: Courier,
    id: number,
    toComplete: boolean,
    note?: SendingNote,
  ): Promise<Waiting | undefined> {
    const { type } = courier;
    return this.changes.take(async () => {
      const before = await this.find(type, id);
      const record = await this.records.read(courier, id);
      if (!record) return undefined;
      // What its user has asked for stays as it was.
      if (!courier.ofDevice!.canUserWrite(record)) throw OF_OTHERS;
      return this.put({
        id: before?.id,
        type,
        owner: this.ownerOfDevice,
        parentId: parentOf(type, record)?.id,
        record,
        saves: (before?.saves ?? 0) + 1,
        note: before?.note ?? (note && noteOf(note, id)),
        failures: before?.failures,
        ofDevice: 'asked',
        toComplete,
      });
    });
  }

  /** What waits stays as it is. */
  keepAnswers(courier: Courier, answers: Saved[]): Promise<void> {
    const { type } = courier;
    const user = this.user(this.transport.author());
    return this.changes.take(async () => {
      const entries: Waiting[] = [];
      for (const sent of answers) {
        const before = await this.find(type, sent.id);
        const isWaiting = before && !before.sent;
        const last = before ?? (await this.findSent(type, sent.id));
        // Completed or validated, the record is no other text: open pages may go on with the one of before.
        const isSameText = !!last?.sent && courier.isSame(last.sent, sent);
        const formerDates = isSameText
          ? [...(last.formerDates ?? []), dateOf(last.sent!)]
          : undefined;
        entries.push(
          isWaiting
            ? { ...before, known: sent }
            : { ...user, id: before?.id, type, record: sent, sent, formerDates },
        );
      }
      await this.write(entries);
    });
  }

  /** The record leaves in this form. Nothing when it was changed or deleted meanwhile, or somebody else has logged in. */
  note(entry: Waiting, prepared: object, before: number[]): Promise<Waiting | undefined> {
    return this.changes.take(async () => {
      const latest = await this.load(entry.id!);
      if (!latest || latest.deleted || latest.saves !== entry.saves) return undefined;
      const { formerDates = [], note, serverDate } = latest;
      const ownDate = serverDate ? { updateDate: dateOf(entry.record) } : {};
      const record = toPlain({ ...prepared, id: entry.record.id, ...ownDate });
      const isSame = (sent: object) => JSON.stringify(sent) === JSON.stringify(record);
      const earlier = (note?.sent ?? []).filter((sent) => !isSame(sent));
      return this.put({
        ...latest,
        record,
        serverDate: serverDate && dateOf(prepared),
        ofDevice: latest.ofDevice && 'left',
        formerDates: [...formerDates, dateOf(entry.record)],
        note: { before: [...(note?.before ?? []), ...before], sent: [...earlier, record] },
      });
    });
  }

  /** False on a full device: it would take the record for one that has never left. */
  isNoted({ id, type, record, ofDevice }: Waiting): boolean {
    const noted = this.storage.formOnDevice(id!, STORE.entityName);
    const kept = ofDevice ? this.storage.formOnDevice(record.id, type) : noted;
    // What it has nothing of can't leave again.
    return noted === 'present' || (noted === 'none' && kept === 'none');
  }

  /** It has not left after all. */
  takeBack(entry: Waiting): Promise<undefined> {
    return this.changeLatest(entry, (latest) =>
      latest.saves === entry.saves && !latest.deleted ? entry : undefined,
    );
  }

  setNote(entry: Waiting, note: SendingNote | undefined): Promise<void> {
    return this.changeLatest(entry, (latest) => ({ ...latest, note }));
  }

  /** The server has the record. */
  settle(
    entry: Waiting,
    sent: Saved,
    courier: Courier,
    { isSent, isCorrected }: Arrival,
  ): Promise<void> {
    return this.changes.take(async () => {
      const { type, record, owner } = entry;
      const latest = await this.read(entry.id!);
      if (latest?.deleted) {
        // The next look finds it there.
        await this.put(withOpenNote(latest));
        return;
      }
      const nothingOpen = { ...NOTHING_OPEN, known: undefined, parent: undefined };
      const settled = { ...entry, ...nothingOpen, sent, isCorrected };
      const isNew = record.id < 0;
      const numbers = isNew ? { [numberKey(type, record.id)]: sent.id } : {};
      if (!latest || isSent(latest)) return this.write([settled], numbers, owner);
      const typed = (isCorrected ? toConflict : toChange)(latest, sent, courier);
      const entries = isNew ? [typed, { ...settled, id: undefined }] : [typed];
      return this.write(entries, numbers, owner);
    });
  }

  /** The server has a record that lies in the store of its type, with all beneath it. */
  settleWithChildren(
    entry: Waiting,
    sent: Saved,
    courier: Courier,
    storedChildren: Saved[],
    { isCorrected = false }: Arrival,
  ): Promise<void> {
    return this.changes.take(async () => {
      const { owner } = entry;
      await this.storage.saveTogether(async () => {
        const latest = await this.read(entry.id!);
        // The next look finds it there.
        if (latest?.deleted) return [{ ...STORE, save: [withOpenNote(latest)] }];
        const departure = await this.records.findDeparture(
          courier,
          entry,
          sent,
          storedChildren,
          isCorrected,
        );
        const [first, ...others] = departure.entries;
        const { numbers, current } = departure;
        const isAsAsked = !isCorrected && (!latest || isUnchanged(latest.record, current));
        const arrived: Waiting = {
          ...first,
          // Its user may have sent it while it was looked for.
          toComplete: (latest ?? entry).toComplete && (isAsAsked || 'changed'),
        };
        return [
          ...(await this.numbers.add(numbers, owner)),
          await this.changeWith([arrived, ...others], numbers),
          ...departure.others,
        ];
      });
    });
  }

  /** Something else has answered in the place of the server. */
  countFailure(entryId: number, status: number): Promise<undefined> {
    return this.changeLatest({ id: entryId } as Waiting, (latest) =>
      latest.sent
        ? undefined
        : { ...latest, failures: { status, count: (latest.failures?.count ?? 0) + 1 } },
    );
  }

  keepParent(entry: Waiting, parent: PlainObject): Promise<undefined> {
    return this.changeLatest(entry, (latest) => ({ ...latest, parent }));
  }

  /** Only the user can say whether the record is one of these. */
  askWhetherSame(entry: Waiting, alike: Saved[]): Promise<undefined> {
    return this.changeLatest(entry, (latest) => ({ ...latest, alike, error: LOOKS_ALIKE }));
  }

  /** The reason stays with the record, unless that was changed since it left. */
  refuse(entry: Waiting, error: AppError): Promise<void> {
    return this.changeLatest(entry, (latest) =>
      latest.saves === entry.saves ? { ...latest, error } : undefined,
    );
  }

  /** None of those that were shown to the user is the record. */
  distinguish(entry: Waiting): Promise<void> {
    return this.changeLatest(entry, ({ alike = [], note, ...latest }) => ({
      ...latest,
      error: undefined,
      note: note && { ...note, before: [...note.before, ...alike.map(({ id }) => id)] },
    }));
  }

  /** Its user sends a record as complete that has arrived by itself. */
  async askToComplete(type: string, id: number): Promise<Waiting | undefined> {
    const entry = await this.findSent(type, id);
    if (entry)
      await this.changeLatest(entry, (latest) => ({
        ...latest,
        toComplete: latest.toComplete || true,
      }));
    return entry;
  }

  findToComplete(): Promise<Waiting[]> {
    return this.findMine(({ sent, toComplete }) => !!sent && !!toComplete);
  }

  takeAsCompleted(entry: Waiting): Promise<void> {
    return this.changeLatest(entry, (latest) => ({ ...latest, toComplete: undefined }));
  }

  /** Of a record that lies in the store of its type. What may be on the server is looked for there. */
  async findDeletion(type: string, id: number): Promise<StoreChange[]> {
    const entry = await this.find(type, id);
    const deleted = entry?.note ? [toDeletion(entry)] : [];
    const changes = await this.numbers.add({ [numberKey(type, id)]: 0 });
    if (!entry) return changes;
    return [...changes, { ...STORE, save: deleted, delete: deleted.length ? [] : [entry.id!] }];
  }

  forget(type: string, ids: number[]): Promise<unknown> {
    return this.changes.take(async () => {
      const entries = await this.findListed(
        (entry) =>
          this.isMine(entry) && entry.type === type && !!entry.sent && ids.includes(entry.sent.id),
      );
      await this.storage.deleteMany(
        entries.map(({ id }) => id!),
        STORE,
      );
    });
  }

  remove(entryId: number): Promise<unknown> {
    return this.changes.take(() => this.storage.deleteMany([entryId], STORE));
  }

  /** Others of the type that may be on the server. */
  findNoted(type: string, entryId: number): Promise<Waiting[]> {
    return this.findAll((entry) => entry.type === type && !!entry.note && entry.id !== entryId);
  }

  findSentIds(type: string): Promise<Set<number>> {
    return this.numbers.findSentIds(type);
  }

  /** As it was before a save, unless there was another one since. Gives what is open of one that waits no more. */
  putBack(
    entry: Waiting,
    before: Waiting | undefined,
    courier: Courier,
  ): Promise<SendingNote | undefined> {
    return this.changes.take(async () => {
      const latest = await this.read(entry.id!);
      if (!latest || latest.saves !== entry.saves) return undefined;
      const { note } = latest;
      const former = hasArrivedSince(entry, latest) ? toArrived(latest, before, courier) : before;
      if (former && !former.sent) {
        await this.put({ ...former, note });
        return undefined;
      }
      await (former ? this.put(former) : this.storage.deleteMany([entry.id!], STORE));
      return note;
    });
  }

  /** A record of the device that its form takes back. */
  async takeNote(type: string, id: number): Promise<SendingNote | undefined> {
    const entry = await this.find(type, id);
    if (entry?.note) await this.setNote(entry, undefined);
    return entry?.note;
  }

  /**
   * The user has seen a newer state of the server, which this record replaces.
   * @param change leaves in place of what waits, unless that was saved again meanwhile
   */
  replace(entry: Waiting, seen: Saved, courier: Courier, change?: Saved): Promise<void> {
    return this.changeLatest(entry, (latest) =>
      latest.sent || (change && latest.saves !== entry.saves)
        ? undefined
        : toChange({ ...latest, record: change ?? latest.record }, seen, courier),
    );
  }

  /** False when nothing waits. */
  moveToTrash(type: string, id: number, trash?: TrashNote): Promise<boolean> {
    return this.changes.take(async () => {
      const entry = await this.find(type, id);
      if (!entry || entry.sent) return false;
      // As all that is deleted on the device: without number, and with the date of the deletion.
      const updateDate = new Date().toISOString();
      const copy = { ...entry.record, id: undefined, updateDate, trash };
      const numbers: Numbers = id < 0 ? { [numberKey(type, id)]: 0 } : {};
      const mayBeThere = id < 0 && !!entry.note;
      await this.storage.saveTogether(async () => [
        ...(await this.numbers.add(numbers)),
        { entityName: EntitiesStorage.TRASH_PREFIX + type, save: [copy] },
        mayBeThere ? { ...STORE, save: [toDeletion(entry)] } : { ...STORE, delete: [entry.id!] },
      ]);
      return true;
    });
  }

  /** An open page has the number and the date from before its record was sent. */
  async catchUp<R extends object>(type: string, record: R): Promise<R> {
    const id = numberOf(record);
    if (id === undefined) return record;
    const entry = await this.find(type, id);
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

  private takeOver(): Promise<unknown> {
    return this.changes.take(async () => {
      const entries = await this.findAll(({ record }) => record.id >= 0);
      await this.storage.saveTogether([{ ...STORE, save: entries.map(ofAnotherTab) }]);
    });
  }

  private changeLatest(
    { id }: Waiting,
    change: (latest: Waiting) => Waiting | undefined,
  ): Promise<undefined> {
    return this.changes.take(async () => {
      await this.storage.update<Waiting>(id!, STORE.entityName, change);
      return undefined;
    });
  }

  /** All that an answer changes on the device, at once: cut off in between, the record would be sent again. */
  private async write(
    entries: Waiting[],
    numbers: Numbers = {},
    owner = this.transport.author(),
  ): Promise<void> {
    await this.storage.saveTogether(async () => [
      ...(await this.numbers.add(numbers, owner)),
      await this.changeWith(entries, numbers),
    ]);
  }

  /** Of what was sent longer ago, only rows stay: without network, no other list may have them. */
  private async changeWith(entries: Waiting[], numbers: Numbers): Promise<StoreChange> {
    const sent = await this.findListed((entry) => !!entry.sent && !entry.toComplete);
    const types = [...new Set(sent.map(({ type }) => type))];
    const older = types.map((type) =>
      newestFirst(sent.filter((entry) => entry.type === type)).slice(KEPT_WHOLE),
    );
    const rows = older.flatMap((each) => each.slice(0, KEPT_ROWS)).filter(({ isRow }) => !isRow);
    const oldest = older.flatMap((each) => each.slice(KEPT_ROWS));
    const save = renameAll([...rows.map((entry) => this.toRow(entry)), ...entries], numbers);
    return { ...STORE, save, delete: oldest.map(({ id }) => id!) };
  }

  private toRow(entry: Waiting): Waiting {
    const { id, type, record, sent } = entry;
    const hidden = this.policies?.[type]?.lightFieldsExcludes ?? [];
    const shown = (whole: Saved) =>
      Object.fromEntries(Object.entries(whole).filter(([key]) => !hidden.includes(key))) as Saved;
    return {
      ...ownerOf(entry),
      ...{ id, type, record: shown(record), sent: shown(sent!), isRow: true as const },
    };
  }

  /** Also when somebody else has logged in since it left. */
  private read(entryId: number): Promise<Waiting | undefined> {
    return this.storage.load<Waiting>(entryId, STORE.entityName);
  }

  private findMine(accepts: Accepts): Promise<Waiting[]> {
    return this.findAll((entry) => this.isMine(entry) && accepts(entry));
  }

  private findAll(accepts: Accepts): Promise<Waiting[]> {
    return this.findListed((entry) => !entry.isRow && accepts(entry));
  }

  /** Also what is there only as a row. */
  private async findListed(filter: Accepts): Promise<Waiting[]> {
    return (await this.storage.loadAll<Waiting>(STORE.entityName, { filter })).data;
  }

  private isMine({ owner }: Waiting): boolean {
    return owner === this.transport.author() || owner === this.ownerOfDevice;
  }

  private get ownerOfDevice(): string {
    return `@${this.transport.peerUrl}`;
  }

  private put(entry: Waiting): Promise<Waiting> {
    return this.storage.save({ ...entry }, STORE);
  }
}

/** Only what it may have left on the server matters still: nobody is asked about it any more. */
function toDeletion(entry: Waiting): Waiting {
  return { ...entry, ...NOTHING_OPEN, note: entry.note, deleted: true };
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
  const isOpen = before && !before.sent && !courier.isSame(before.record, known);
  if (isOpen) return toChange({ ...before, formerDates }, known, courier);
  const settled = { ...NOTHING_OPEN, record: known, sent: known, known: undefined };
  return { ...latest, ...settled, formerDates };
}

/** A form saves its record under another number each time. */
function noteOf(note: SendingNote, id: number): SendingNote {
  return { ...note, sent: note.sent.map((each) => ({ ...each, id })) };
}

function newestFirst(sent: Waiting[]): Waiting[] {
  const dates = new Map(sent.map((entry) => [entry, dateOf(entry.sent!)]));
  return sent.sort((a, b) => dates.get(b)!.localeCompare(dates.get(a)!));
}

/** They may name each other. */
function renameAll(entries: Waiting[], numbers: Numbers): Waiting[] {
  return entries.map((entry) => rename(STORE.entityName, entry, numbers));
}

function withOpenNote(entry: Waiting): Waiting {
  return { ...entry, note: { ...entry.note!, ended: 0 } };
}

function isUnavailable(error: unknown): boolean {
  return (error as Partial<AppError> | null)?.code === ErrorCodes.ENTITY_STORAGE_UNAVAILABLE;
}
