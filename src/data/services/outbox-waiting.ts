import { AppError, DateValue, fromDateISOString } from '@core/functions';
import { PlainObject } from '@core/model';
import type { Courier } from './outbox-couriers';
import { isWhole, saysMore } from './whole-answer';

export type Saved<R extends object = object> = R & { id: number };

/** What was sent without an answer may be on the server. */
export interface SendingNote<R extends object = object> {
  /** The server's records that looked alike before a try: none of them is this one. */
  before: number[];
  /** As it left, the last time last. */
  sent: Saved<R>[];
  /** When the last try ended here. Nothing when nobody knows: the application has ended before. */
  ended?: number;
}

/** A record that its server does not have in this form yet, or has had for a short time. */
export interface Waiting<R extends object = object> {
  id?: number;
  type: string;
  /** None for a record that has no parent: those leave first. Parents of two types can have the same number. */
  parentId?: number;
  /** As it was read last. */
  parent?: PlainObject;
  /** Who recorded it, "@" and the server it is for. No user for a record of the device: whoever logs in finds it. */
  owner: string;
  /** How other users of the device know the owner. */
  ownerName?: string;
  /** The owner's account on the server: a new password gives its user another key. */
  ownerId?: number;
  /** A new one has a number of the device. */
  record: Saved<R>;
  /**
   * Its newest text is in the store of its type, and here it is as it was sent, with all beneath it. "asked": its user has
   * sent it, and it has not left since.
   */
  ofDevice?: 'asked' | 'left';
  /** Its user has sent it as complete: so it becomes there, too, unless it was changed since, which its user is told. */
  toComplete?: boolean | 'changed';
  /** Counts how often it was saved here. */
  saves?: number;
  /** Why the server refused it. */
  error?: AppError;
  note?: SendingNote<R>;
  /** What has answered to the tries since the last save in the place of the server. */
  failures?: { status: number; count: number };
  /** Records of the server of which only the user can say whether one of them is this one. */
  alike?: Saved<R>[];
  /** By its user, who never sees it again. The server may have it. */
  deleted?: true;
  /** As the server has saved it. The record keeps its former number and date. */
  sent?: Saved<R>;
  /** Sent longer ago: the device has only what lists show of it. */
  isRow?: true;
  /** By others, before this device had an answer: open pages show an older state. */
  isCorrected?: boolean;
  /** Of what waits: as the server had it last. */
  known?: Saved<R>;
  /** What was changed without network, as the server had it. */
  base?: Saved<R>;
  /** Earlier dates of what was typed here: open pages may still have them. */
  formerDates?: string[];
  /**
   * Of a change that another tab has made, and that waits here: the server's date of the state that was typed on. The record
   * has a date of its own: by that, it is known which open page shows the change.
   */
  serverDate?: string;
}

/** Who has typed what waits. */
export type Owner = Pick<Waiting, 'owner' | 'ownerName' | 'ownerId'>;

export function ownerOf({ owner, ownerName, ownerId }: Waiting): Owner {
  return { owner, ownerName, ownerId };
}

/** Each time, something else has answered in the place of the server. Once, that can be a restart of it. */
export function isStoppedBefore({ failures }: Waiting): boolean {
  return !!failures && failures.count > 1;
}

/**
 * What waits, else the newer of what the server has answered to the outbox and what the client has read: that may be no more
 * than the answer to a save.
 */
export function newestOf<R extends object>({ record, sent }: Waiting<R>, read: R): R {
  if (!sent) return record;
  const isNewer = dateOf(read) > dateOf(sent);
  const isAsNew = dateOf(read) === dateOf(sent);
  return (isNewer && saysMore(read)) || (isAsNew && isWhole(read)) ? read : sent;
}

/**
 * A list of the server with what waits: changes in their rows, new records before them. Without network, the list may be
 * older than what was sent since.
 */
export function withWaiting<R extends object>(
  rows: R[],
  entries: Waiting<R>[],
  offline: boolean,
): R[] {
  const shown = entries.filter(({ sent }) => offline || !sent);
  const newest = new Map(shown.toSorted(byAge).map((entry) => [contentOf(entry).id, entry]));
  const listed = new Set(rows.map(numberOf));
  // Without any row, the list was never read: those that were changed are all that there is, too.
  const isAdded = ({ record }: Waiting<R>) => record.id < 0 || !rows.length;
  const added = new Set(shown.filter(isAdded).map((entry) => contentOf(entry).id));
  const changed = rows.map((row) => {
    const entry = newest.get(numberOf(row)!);
    return entry ? newestOf(entry, row) : row;
  });
  const missing = [...added].filter((id) => !listed.has(id));
  return [...missing.map((id) => contentOf(newest.get(id)!)), ...changed];
}

export function numberOf(record: object): number | undefined {
  return (record as { id?: number | null }).id ?? undefined;
}

/** Compares as text, however the server writes its dates. */
export function dateOf(record: object): string {
  const { updateDate } = record as { updateDate?: DateValue | null };
  return fromDateISOString(updateDate)?.toISOString() ?? '';
}

/** What changes when the server saves a record. */
export function identityOf(sent: Saved): { id: number; updateDate: unknown } {
  return { id: sent.id, updateDate: (sent as { updateDate?: unknown }).updateDate };
}

function contentOf<R extends object>({ sent, record }: Waiting<R>): Saved<R> {
  return sent ?? record;
}

/** What still waits is newer than all that the server has. */
export function byAge(a: Waiting, b: Waiting): number {
  if (!a.sent || !b.sent) return Number(!a.sent) - Number(!b.sent);
  return dateOf(a.sent).localeCompare(dateOf(b.sent));
}

/** Older than any: the server then compares what it has with what is sent, and refuses it. */
export const UNKNOWN_DATE = new Date(0).toISOString();
/** Of a record that waits no more, or waits as another one. */
export const NOTHING_OPEN = {
  error: undefined,
  note: undefined,
  alike: undefined,
  failures: undefined,
  serverDate: undefined,
  base: undefined,
  known: undefined,
};

/**
 * What was typed on an older state becomes a change of this one. Open pages still have the date of before.
 * @param isCorrected by others, what was typed on: only its user can send it over that
 */
export function toChange(
  typed: Waiting,
  stored: Saved,
  courier: Courier,
  isCorrected = false,
): Waiting {
  const { record, formerDates = [] } = typed;
  const change = toPlain(courier.takeNumbers(record, stored));
  return {
    ...typed,
    ...NOTHING_OPEN,
    record: { ...change, ...(isCorrected ? { updateDate: UNKNOWN_DATE } : {}) } as Saved,
    known: stored,
    formerDates: [...formerDates, dateOf(record)],
  };
}

/** Another tab has typed all this: an open page of this one that has a former date shows an older state. */
export function ofAnotherTab(entry: Waiting): Waiting {
  const { sent, record, serverDate = dateOf(record) } = entry;
  if (sent || !serverDate) return { ...entry, record: sent ?? record, formerDates: undefined };
  const updateDate = new Date(Date.parse(dateOf(record)) + 1).toISOString();
  return {
    ...entry,
    record: { ...record, updateDate } as Saved,
    serverDate,
    formerDates: undefined,
  };
}

/** As it leaves: by the date of its state, the server protects what others have done. */
export function withServerDate({ record, serverDate }: Waiting): Saved {
  return serverDate ? ({ ...record, updateDate: serverDate } as Saved) : record;
}

/** Apart from the page that goes on editing it, and in a form that every device can store. */
export function toPlain<T extends object>(record: T): T {
  return JSON.parse(JSON.stringify(record));
}
