import { inject, Injectable } from '@angular/core';
import { isNotNil } from '@core/functions';
import { PlainObject } from '@core/model';
import { StoreChange } from '@core/storage/entities-storage';
import { LOCAL_STORAGE_TYPE_POLICIES } from '@core/storage/entity-store-policy';
import { ArrivalChanges } from './arrivals';
import { parentOf, renameEntry } from './named-records';
import type { Courier } from './outbox-couriers';
import { OutboxStore } from './outbox-store';
import { dateOf, Owner, ownerOf, Saved, Waiting } from './outbox-waiting';
import { SentNumbers } from './sent-numbers';

/** Of each type. */
const KEPT_WHOLE = 200;
const KEPT_ROWS = 2000;

/** The last state of the server's records that this device has seen: without network, lists and pages show it. */
@Injectable({ providedIn: 'root' })
export class SentRecords {
  private readonly store = inject(OutboxStore);
  private readonly numbers = inject(SentNumbers);
  private readonly policies = inject(LOCAL_STORAGE_TYPE_POLICIES, { optional: true });

  /** What waits stays as it is. */
  async keep(courier: Courier, answers: Saved[]): Promise<void> {
    const author = this.store.author();
    await this.store.write(async () => {
      const entries = answers.map((sent) => this.toEntry(courier, sent, author));
      return this.findChanges({ entries: await Promise.all(entries) }, author.owner);
    });
  }

  /** The server no longer has them. */
  async forget(type: string, ids: number[]): Promise<void> {
    const isForgotten = (entry: Waiting) =>
      this.store.isMine(entry) &&
      entry.type === type &&
      !!entry.sent &&
      ids.includes(entry.sent.id);
    await this.store.write(async () => [
      this.store.changeOf([], await this.store.findListed(isForgotten)),
    ]);
  }

  /** What lies above a record that waits, as it was read last. After a logout at sea, nothing else is left of it. */
  async findParent(type: string, id: number): Promise<PlainObject | undefined> {
    const entries = await this.store.findMine((entry) => {
      const name = parentOf(entry.type, entry.record);
      return name?.type === type && name.id === id;
    });
    const parents = entries.map(({ parent }) => parent).filter(isNotNil);
    return parents.sort((a, b) => dateOf(a).localeCompare(dateOf(b))).at(-1);
  }

  /** All that changes on the device, with whatever names the records. */
  async findChanges(
    { entries, numbers = {}, others = [] }: ArrivalChanges,
    owner: string,
  ): Promise<StoreChange[]> {
    const { rows, oldest } = await this.findOlder();
    // They may name each other.
    const save = [...rows, ...entries].map((entry) => renameEntry(entry, numbers));
    const renamed = await this.numbers.add(numbers, owner);
    return [...renamed, this.store.changeOf(save, oldest), ...others];
  }

  private async toEntry(courier: Courier, sent: Saved, author: Owner): Promise<Waiting> {
    const { type } = courier;
    const before = await this.store.find(type, sent.id);
    if (before && !before.sent) return { ...before, known: sent };
    const last = before ?? (await this.store.findSent(type, sent.id));
    // Completed or validated, the record is no other text: open pages may go on with the one of before.
    const isSameText = !!last?.sent && courier.isSame(last.sent, sent);
    const formerDates = isSameText ? [...(last.formerDates ?? []), dateOf(last.sent!)] : undefined;
    return { ...author, id: before?.id, type, record: sent, sent, formerDates };
  }

  /** Of what was sent longer ago, only rows stay: without network, no other list may have them. */
  private async findOlder(): Promise<{ rows: Waiting[]; oldest: Waiting[] }> {
    const sent = await this.store.findListed((entry) => !!entry.sent && !entry.toComplete);
    const types = [...new Set(sent.map(({ type }) => type))];
    const older = types.map((type) =>
      newestFirst(sent.filter((entry) => entry.type === type)).slice(KEPT_WHOLE),
    );
    const rows = older.flatMap((each) => each.slice(0, KEPT_ROWS)).filter(({ isRow }) => !isRow);
    return {
      rows: rows.map((entry) => this.toRow(entry)),
      oldest: older.flatMap((each) => each.slice(KEPT_ROWS)),
    };
  }

  private toRow(entry: Waiting): Waiting {
    const { id, type, record, sent } = entry;
    const hidden = this.policies?.[type]?.lightFieldsExcludes ?? [];
    const shown = (whole: Saved) =>
      Object.fromEntries(Object.entries(whole).filter(([key]) => !hidden.includes(key))) as Saved;
    return { ...ownerOf(entry), id, type, record: shown(record), sent: shown(sent!), isRow: true };
  }
}

function newestFirst(sent: Waiting[]): Waiting[] {
  const dates = new Map(sent.map((entry) => [entry, dateOf(entry.sent!)]));
  return sent.sort((a, b) => dates.get(b)!.localeCompare(dates.get(a)!));
}
