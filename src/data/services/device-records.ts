import { inject, Injectable } from '@angular/core';
import { PlainObject } from '@core/model';
import { EntitiesStorage } from '@core/storage/entities-storage';
import {
  Arrival,
  arrivedEntries,
  ArrivalChanges,
  completionOf,
  isAsItLeft,
  isUnchanged,
} from './arrivals';
import { Courier } from './outbox-couriers';
import { numberKey, Numbers } from './named-records';
import { ownerOf, Saved, toPlain, Waiting } from './outbox-waiting';

type WithChildren = Saved & PlainObject;

/** The server has a record of the device, and these beneath it. */
export interface ArrivalWithChildren extends Arrival {
  storedChildren?: Saved[];
}

/** Records that were made here lie in the stores of their types, with others beneath them, until the server has them. */
@Injectable({ providedIn: 'root' })
export class DeviceRecords {
  private readonly entities = inject(EntitiesStorage);

  /** With all beneath it, as it is sent. */
  async read({ type, ofDevice }: Courier, id: number): Promise<WithChildren | undefined> {
    const record = await this.entities.load<WithChildren>(id, type);
    if (!record) return undefined;
    const { type: childType, parentKey, listKey } = ofDevice!.children;
    const filter = (child: PlainObject) => child[parentKey] === id;
    const { data } = await this.entities.loadAll(childType, { filter }, { fullLoad: true });
    return toPlain({ ...record, [listKey]: data });
  }

  /** The record leaves its store, with all that was sent with it. */
  async findArrivalChanges(
    courier: Courier,
    left: Waiting,
    latest: Waiting | undefined,
    arrival: ArrivalWithChildren,
  ): Promise<ArrivalChanges> {
    const { id } = left.record;
    const current = (await this.read(courier, id)) ?? (left.record as WithChildren);
    const { children, findNaming } = courier.ofDevice!;
    const { entries, numbers } = changesWithChildren(courier, left, current, arrival);
    const [parent, ...others] = entries;
    const isAsAsked = !arrival.isCorrected && (!latest || isUnchanged(latest.record, current));
    // Its user may have sent it while it was looked for.
    const toComplete = completionOf(latest ?? left, isAsAsked);
    const leaving = childrenOf(courier, current).map((child) => child.id);
    const naming = await findNaming?.(id, numbers);
    return {
      entries: [{ ...parent, toComplete }, ...others],
      numbers,
      others: [
        { entityName: courier.type, delete: [id] },
        { entityName: children.type, delete: leaving },
        ...(naming ? [naming] : []),
      ],
    };
  }
}

/** What others have changed of the record or beneath it stays there when it is deleted here. */
export function isAllAsSent(
  courier: Courier,
  left: object,
  sent: Saved,
  storedChildren: Saved[],
): boolean {
  const { childCourier } = courier.ofDevice!;
  const children = childrenBelow(courier, left, sent);
  return storedChildren.every((stored) =>
    children.some((child) => childCourier.isSame(child, stored)),
  );
}

function changesWithChildren(
  courier: Courier,
  entry: Waiting,
  current: Saved,
  arrival: ArrivalWithChildren,
): { entries: Waiting[]; numbers: Numbers } {
  const { sent, isCorrected, storedChildren = [] } = arrival;
  const { children, childCourier } = courier.ofDevice!;
  const left = childrenBelow(courier, entry.record, sent);
  const latest = childrenBelow(courier, current, sent);
  const matches = matchAll(courier, left, storedChildren);
  const before = [...matches.values()].map((match) => match.sent.id);
  const numbers = [...matches].map(([id, match]) => {
    const isDeleted = !latest.some((child) => child.id === id);
    return [numberKey(children.type, id), isDeleted ? 0 : match.sent.id];
  });
  const toEntry = (record: Saved): Waiting => {
    return { ...ownerOf(entry), type: children.type, parentId: sent.id, record, saves: 1 };
  };
  const isAdded = ({ id }: Saved) => !left.some((child) => child.id === id);
  return {
    numbers: { [numberKey(entry.type, entry.record.id)]: sent.id, ...Object.fromEntries(numbers) },
    entries: [
      ...entriesOfParent(courier, entry, current, arrival),
      ...left.flatMap((child) => {
        const now = latest.find(({ id }) => id === child.id);
        const note = { before, sent: [child], ended: 0 };
        const match = matches.get(child.id);
        // Where its user has judged the parent, nobody knows whether the child has ever arrived.
        if (!match && !isCorrected && now && isUnchanged(child, now)) return [];
        return entriesOfChild(childCourier, { ...toEntry(child), note }, now, match);
      }),
      ...latest.filter(isAdded).map(toEntry),
    ],
  };
}

function entriesOfParent(
  courier: Courier,
  entry: Waiting,
  current: Saved,
  arrival: Arrival,
): Waiting[] {
  const { id, type, parentId, saves, note } = entry;
  const toOwn = (record: Saved) => withoutChildren(courier, record);
  const left: Waiting = {
    ...ownerOf(entry),
    ...{ id, type, parentId, saves, record: toOwn(entry.record) },
    note: note && { ...note, sent: note.sent.map(toOwn) },
  };
  const latest = { ...left, record: toOwn(current) };
  const typed = isAsItLeft(left, latest, arrival) ? undefined : latest;
  return arrivedEntries(courier, left, typed, arrival);
}

/** What the server has of a child that left with its parent, and what was typed or deleted here since. */
function entriesOfChild(
  courier: Courier,
  left: Waiting,
  now: Saved | undefined,
  arrival: Arrival | undefined,
): Waiting[] {
  if (!arrival) return now ? [{ ...left, record: now }] : [];
  // Under the number that it has there: this device knows it for its own, and would not find it again.
  if (!now) return [{ ...left, record: { ...left.record, id: arrival.sent.id }, deleted: true }];
  const typed = isUnchanged(left.record, now) ? undefined : { ...left, record: now };
  return arrivedEntries(courier, left, typed, arrival);
}

/** Which record of the server each child is, by its number here. */
function matchAll({ ofDevice }: Courier, children: Saved[], stored: Saved[]): Map<number, Arrival> {
  const { childCourier, isLike = () => false } = ofDevice!;
  const matches = new Map<number, Arrival>();
  const free = new Set(stored);
  const match = (isCorrected: boolean, accepts: (child: Saved, other: Saved) => boolean) => {
    for (const child of children.filter(({ id }) => !matches.has(id))) {
      const found = [...free].find((other) => accepts(child, other));
      if (!found) continue;
      free.delete(found);
      matches.set(child.id, { sent: found, isCorrected });
    }
  };
  match(false, (child, other) => childCourier.isSame(child, other));
  match(true, isLike);
  return matches;
}

function childrenBelow(courier: Courier, record: object, { id }: Saved): Saved[] {
  const { parentKey } = courier.ofDevice!.children;
  return childrenOf(courier, record).map((child) => ({ ...child, [parentKey]: id }));
}

function withoutChildren({ ofDevice }: Courier, record: object): Saved {
  const { [ofDevice!.children.listKey]: _children, ...own } = record as WithChildren;
  return own as Saved;
}

function childrenOf({ ofDevice }: Courier, record: object | undefined): Saved[] {
  return ((record as WithChildren | undefined)?.[ofDevice!.children.listKey] ?? []) as Saved[];
}
