import { inject, Injectable } from '@angular/core';
import { isNil } from '@core/functions';
import { PlainObject } from '@core/model';
import { EntitiesStorage, StoreChange } from '@core/storage/entities-storage';
import { Courier } from './outbox-couriers';
import { ownerOf, Saved, toChange, toConflict, toPlain, Waiting } from './outbox-waiting';
import { numberKey, Numbers } from './named-records';

type WithChildren = Saved & PlainObject;

/** What is on the device of a record and its children once the server has them. */
interface Departure {
  /** What is known of each, and what was typed since it left: that is a change now. */
  entries: Waiting[];
  numbers: Numbers;
}

interface Arrival {
  sent: Saved;
  storedChildren: Saved[];
  /** As the device has the record now. */
  current: WithChildren;
  /** By others: its user has said that it is the one of the server. */
  isCorrected: boolean;
}

interface Match {
  stored: Saved;
  /** By others: it is there, but not as it was sent. */
  isCorrected: boolean;
}

/** What was saved or completed anew without another text is unchanged. */
const STATES = new Set(['synchronizationStatus', 'updateDate']);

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
  async findDeparture(
    courier: Courier,
    entry: Waiting,
    sent: Saved,
    storedChildren: Saved[],
    isCorrected: boolean,
  ): Promise<Departure & { current: object; others: StoreChange[] }> {
    const { id } = entry.record;
    const current = (await this.read(courier, id)) ?? (entry.record as WithChildren);
    const { children, findNaming } = courier.ofDevice!;
    const departure = departureOf(courier, entry, {
      ...{ sent, storedChildren, current, isCorrected },
    });
    const leaving = childrenOf(courier, current).map((child) => child.id);
    const naming = await findNaming?.(id, departure.numbers);
    return {
      ...departure,
      current,
      others: [
        { entityName: courier.type, delete: [id] },
        { entityName: children.type, delete: leaving },
        ...(naming ? [naming] : []),
      ],
    };
  }
}

/** Whether its user has typed nothing in between. */
export function isUnchanged(before: object, after: object): boolean {
  return essenceOf(before) === essenceOf(after);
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

function departureOf(courier: Courier, entry: Waiting, arrival: Arrival): Departure {
  const { sent, current, isCorrected } = arrival;
  const { children, childCourier } = courier.ofDevice!;
  const left = childrenBelow(courier, entry.record, sent);
  const latest = childrenBelow(courier, current, sent);
  const matches = matchAll(courier, left, arrival.storedChildren);
  const before = [...matches.values()].map(({ stored }) => stored.id);
  const numbers = [...matches].map(([id, { stored }]) => {
    const isDeleted = !latest.some((child) => child.id === id);
    return [numberKey(children.type, id), isDeleted ? 0 : stored.id];
  });
  const toEntry = (record: Saved): Waiting => {
    return { ...ownerOf(entry), type: children.type, parentId: sent.id, record };
  };
  const isAdded = ({ id }: Saved) => !left.some((child) => child.id === id);
  return {
    numbers: { [numberKey(entry.type, entry.record.id)]: sent.id, ...Object.fromEntries(numbers) },
    entries: [
      ...entriesOfParent(courier, entry, arrival),
      ...left.flatMap((child) => {
        const now = latest.find(({ id }) => id === child.id);
        const note = { before, sent: [child], ended: 0 };
        const match = matches.get(child.id);
        // Where its user has judged the parent, nobody knows whether the child has ever arrived.
        if (!match && !isCorrected && now && isUnchanged(child, now)) return [];
        return entriesOfChild(childCourier, { ...toEntry(child), note }, now, match);
      }),
      ...latest.filter(isAdded).map((record) => ({ ...toEntry(record), saves: 1 })),
    ],
  };
}

function entriesOfParent(courier: Courier, entry: Waiting, arrival: Arrival): Waiting[] {
  const { sent, current, isCorrected } = arrival;
  const { id, type, parentId, note, saves } = entry;
  const root = { ...ownerOf(entry), type, parentId };
  const left = withoutChildren(courier, entry.record);
  const latest = withoutChildren(courier, current);
  const settled: Waiting = { ...root, record: left, sent, isCorrected };
  // Nobody knows which try others have corrected.
  const tries = isCorrected ? note!.sent.map((each) => withoutChildren(courier, each)) : [left];
  if (tries.every((each) => isUnchanged(each, latest))) return [{ ...settled, id }];
  const typed = { ...root, id, record: latest, saves };
  return [(isCorrected ? toConflict : toChange)(typed, sent, courier), settled];
}

/** What the server has of a child that left with its parent, and what was typed or deleted here since. */
function entriesOfChild(
  courier: Courier,
  left: Waiting,
  now: Saved | undefined,
  match: Match | undefined,
): Waiting[] {
  if (!match) return now ? [{ ...left, record: now, saves: 1 }] : [];
  // Under the number that it has there: this device knows it for its own, and would not find it again.
  if (!now) return [{ ...left, record: { ...left.record, id: match.stored.id }, deleted: true }];
  const { stored, isCorrected } = match;
  const known = { ...left, note: undefined, sent: stored, isCorrected };
  if (isUnchanged(left.record, now)) return [known];
  const typed = { ...left, record: now, saves: 1 };
  return [known, (isCorrected ? toConflict : toChange)(typed, stored, courier)];
}

/** Which record of the server each child is, by its number here. */
function matchAll({ ofDevice }: Courier, children: Saved[], stored: Saved[]): Map<number, Match> {
  const { childCourier, isLike = () => false } = ofDevice!;
  const matches = new Map<number, Match>();
  const free = new Set(stored);
  const match = (isCorrected: boolean, accepts: (child: Saved, other: Saved) => boolean) => {
    for (const child of children.filter(({ id }) => !matches.has(id))) {
      const found = [...free].find((other) => accepts(child, other));
      if (!found) continue;
      free.delete(found);
      matches.set(child.id, { stored: found, isCorrected });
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

function essenceOf(record: object): string {
  return JSON.stringify(record, (name, value) => {
    if (STATES.has(name) || isNil(value) || (Array.isArray(value) && !value.length)) {
      return undefined;
    }
    if (typeof value !== 'object' || Array.isArray(value)) return value;
    return Object.fromEntries(Object.entries(value).sort(([a], [b]) => a.localeCompare(b)));
  });
}
