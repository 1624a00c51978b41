import { isNotNil } from '@core/functions';
import { inTime } from './in-time';
import { Courier } from './outbox-couriers';
import { dateOf, numberOf, Saved, toPlain } from './outbox-waiting';
import { UNANSWERED } from './refusal';
import { isWhole } from './whole-answer';

/** As it was sent: nobody here knows the numbers of what is new in it. */
type Unread = Saved<{ isUnread?: boolean }>;

/**
 * What the server has saved. Where its answer lacks something, the record is read anew. If that fails, it is saved all the
 * same, and `readUnread` has to follow before it leaves again.
 */
export async function savedState(courier: Courier, sent: object, answer: object): Promise<Saved> {
  const isAnswered = isNotNil(numberOf(answer));
  if (isWhole(answer) && courier.isSame(sent, answer)) return toPlain(answer) as Saved;
  try {
    const stored = await inTime(courier.readStored((numberOf(answer) ?? numberOf(sent))!));
    // What others have corrected since has a date by which the next save would undo it.
    const isOwn = !!stored && courier.isSame(sent, stored);
    if (stored && (isOwn || isAnswered))
      return toPlain(isOwn ? stored : { ...stored, updateDate: dateOf(answer) }) as Saved;
  } catch (error) {
    console.warn('[outbox] Cannot read what the server has saved', error);
  }
  if (!isAnswered) throw UNANSWERED;
  return toPlain({ ...(courier.takeNumbers(sent, answer) as Unread), isUnread: true });
}

/** Gives the record as the server has saved it, with what had to wait for its numbers. */
export async function sendWhole(courier: Courier, record: object, owner: string): Promise<Saved> {
  const answer = await courier.send(record, owner);
  // The next try finds a new record by what it holds.
  if ((numberOf(answer) ?? numberOf(record) ?? -1) < 0) throw UNANSWERED;
  return sendRest(courier, record, await savedState(courier, record, answer), owner);
}

/** What has to wait for the numbers of a record may not have left when the answer with them was lost. */
export async function sendRest(
  courier: Courier,
  sent: object,
  saved: Unread,
  owner: string,
): Promise<Saved> {
  if (!courier.waitsForNumbers?.(sent)) return saved;
  const change = courier.takeNumbers(sent, saved);
  if (!courier.waitsForNumbers(change)) return saved;
  // The next try finds the record on the server, and goes on with that.
  if (saved.isUnread) throw UNANSWERED;
  return savedState(courier, change, await courier.send(change, owner));
}

/** With all its numbers. Nothing when they are known, or others have changed the record since. */
export async function readUnread(courier: Courier, known?: Unread): Promise<Saved | undefined> {
  if (!known?.isUnread) return undefined;
  const stored = await inTime(courier.readStored(known.id));
  return stored && dateOf(stored) === dateOf(known) ? (toPlain(stored) as Saved) : undefined;
}
