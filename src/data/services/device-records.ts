import { inject, Injectable } from '@angular/core';
import { isNil } from '@core/functions';
import { PlainObject } from '@core/model';
import { EntitiesStorage, StoreChange } from '@core/storage/entities-storage';
import { Courier } from './outbox-couriers';
import { Saved, toChange, toPlain, UNKNOWN_DATE, Waiting } from './outbox-waiting';
import { numberKey, Numbers } from './sent-numbers';

type WithChildren = Saved & PlainObject;

/** What is on the device of a record and its children once the server has them. */
interface Departure {
  /** What is known of each, and what was typed since it left: that is a change now. */
  entries: Waiting[];
  numbers: Numbers;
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
    isSent: (latest: Waiting) => boolean,
  ): Promise<Departure & { others: StoreChange[] }> {
    const { id } = entry.record;
    const current = (await this.read(courier, id)) ?? (entry.record as WithChildren);
    const { children, findNaming } = courier.ofDevice!;
    const departure = departureOf(courier, entry, {
      ...{ sent, storedChildren, current },
      isAsSent: isSent(entry),
    });
    const leaving = childrenOf(courier, current).map((child) => child.id);
    const naming = await findNaming?.(id, sent.id, departure.numbers);
    return {
      ...departure,
      others: [
        { entityName: courier.type, delete: [id] },
        { entityName: children.type, delete: leaving },
        ...(naming ?? []),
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
  sent: object,
  { id }: Saved,
  storedChildren: Saved[],
): boolean {
  const { childCourier, children } = courier.ofDevice!;
  const own = childrenOf(courier, sent).map((child) => ({ ...child, [children.parentKey]: id }));
  return storedChildren.every((stored) => own.some((child) => childCourier.isSame(child, stored)));
}

function departureOf(
  courier: Courier,
  entry: Waiting,
  state: { sent: Saved; storedChildren: Saved[]; current: WithChildren; isAsSent: boolean },
): Departure {
  const { sent, storedChildren, current, isAsSent } = state;
  const { children, childCourier, isLike } = courier.ofDevice!;
  const { owner, record } = entry;
  const { [children.listKey]: _sent, ...left } = record as WithChildren;
  const { [children.listKey]: _current, ...latest } = current;
  const own = { type: entry.type, owner, parentId: entry.parentId };
  const settled: Waiting = { ...own, record: left as Saved, sent };
  const typed = { ...own, id: entry.id, record: latest as Saved, saves: 1 };
  const entries =
    isAsSent && isUnchanged(left, latest)
      ? [{ ...settled, id: entry.id }]
      : [toChange(typed, sent, courier), settled];
  const numbers: Numbers = { [numberKey(entry.type, record.id)]: sent.id };

  const beneath = (child: Saved): Saved => ({ ...child, [children.parentKey]: sent.id });
  const sentChildren = childrenOf(courier, record).map(beneath);
  const currentChildren = childrenOf(courier, current).map(beneath);
  const free = [...storedChildren];
  const matchAll = (accepts: (own: Saved, stored: Saved) => boolean) =>
    new Map(
      sentChildren.flatMap((child) => {
        const index = free.findIndex((stored) => accepts(child, stored));
        return index < 0 ? [] : [[child.id, free.splice(index, 1)[0]] as const];
      }),
    );
  const same = matchAll((own, stored) => childCourier.isSame(own, stored));
  const corrected = matchAll((own, stored) => !same.has(own.id) && !!isLike?.(own, stored));
  for (const [id, stored] of [...same, ...corrected]) {
    numbers[numberKey(children.type, id)] = stored.id;
  }

  const child = { type: children.type, owner, parentId: sent.id };
  const before = [...same.values()].map(({ id }) => id);
  for (const was of sentChildren) {
    const now = currentChildren.find(({ id }) => id === was.id);
    const stored = same.get(was.id) ?? corrected.get(was.id);
    if (stored) entries.push({ ...child, record: was, sent: stored });
    // Where its user has judged the parent, nobody knows whether the child has ever arrived.
    if (now && isUnchanged(was, now) && (stored || isAsSent)) continue;
    const note = { before, sent: [was], ended: 0 };
    if (!now) entries.push({ ...child, record: was, note: { ...note, before: [] }, deleted: true });
    else if (!stored) entries.push({ ...child, record: now, note, saves: 1 });
    else {
      const typed = toChange({ ...child, record: now, saves: 1 }, stored, childCourier);
      // Over what others have corrected, only its user can send it.
      const record = { ...typed.record, updateDate: UNKNOWN_DATE };
      entries.push(same.has(was.id) ? typed : { ...typed, record });
    }
  }
  const isNew = ({ id }: Saved) => !sentChildren.some((was) => was.id === id);
  const added = currentChildren.filter(isNew);
  entries.push(...added.map((record) => ({ ...child, record, saves: 1 })));
  return { entries, numbers };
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
