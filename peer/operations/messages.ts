/*
 * Keeps the messages between persons and gives access to the records in the trash. Messages are
 * listed by recipient, and changing or deleting a stored one first passes requireParty, which lets
 * through its issuer, its recipient and administrators. Both trash operations fetch their record
 * through trashed, so reading and deleting follow the same department rule. A record that is read
 * then goes through writeOut, which replaces references by the records themselves before the whole
 * is turned into JSON.
 */
import type { Context } from '../context';
import { Codes, codedError } from '../errors';
import { entityOf } from '../kinds';
import { pageOf, type Page } from '../lists';
import { save, type Input } from '../records';
import type { Doc, Store } from '../store';
import { vesselAtDate, type Vessel } from './vessels';

/** Recipient of the messages that are for the administrators. */
export const ADMINISTRATORS = 'SYSTEM';

interface UserEvent extends Doc {
  issuer: string;
  recipient: string;
}

/** Collected records that were deleted are kept under their own kind, one for each kind of record. */
export const trashOf = (entityName?: string) => `Trash ${entityName}`;

/**
 * Returns undefined for a record that is not in the trash, and callers treat that as nothing to
 * do. Supervisors reach the records of other departments; for anyone else the recorder's
 * department must have the same id as their own.
 */
function trashed({ entityName, id }: { entityName?: string; id?: string }, context: Context) {
  const doc = context.store.get(trashOf(entityName), id);
  const department = doc?.['recorderDepartment'] as { id: number } | undefined;
  if (doc && !context.has('SUPERVISOR') && department?.id !== context.person?.department?.id) {
    throw codedError(Codes.FORBIDDEN, 'This record belongs to another department');
  }
  return doc;
}

/** A record of the trash leaves as one text: the records to which it refers stand in it. */
function writeOut(store: Store, value: unknown, field = ''): unknown {
  if (Array.isArray(value)) return value.map((item) => writeOut(store, item, field));
  if (value === null || typeof value !== 'object') return value;
  const { id, ...others } = value as Partial<Doc>;
  // An object with an id and nothing else counts as a reference; any other object is copied field
  // by field. The field name travels down because it tells which kind to look up: { id: 5 } under
  // "location" becomes record 5 of the kind that entityOf gives for "location". Items of an array
  // keep the name of the array.
  if (id === undefined || Object.keys(others).length) {
    const fields = Object.entries(value).map(([name, held]) => [name, writeOut(store, held, name)]);
    return Object.fromEntries(fields);
  }
  const record = store.get(entityOf(field), id);
  // A reference that leads to no record stays as it was, so its id is not lost in the text.
  if (!record || field !== 'vesselSnapshot') return record ?? value;
  return vesselAtDate(record as Vessel, new Date().toISOString()).snapshot;
}

export const messageOperations = {
  userEvents({ filter, page }: { filter?: { recipient?: string }; page?: Page }, context: Context) {
    const own = context.pubkey;
    // The recipient in the filter counts for administrators alone. Others get their own messages
    // whatever they ask for, without an error.
    const recipient = context.has('ADMIN') ? (filter?.recipient ?? own) : own;
    const events = context.store.all<UserEvent>('UserEvent');
    return pageOf(
      context.store,
      events.filter((event) => event.recipient === recipient),
      page ?? {},
    );
  },

  saveUserEvent({ userEvent }: { userEvent: Input }, context: Context) {
    const stored = context.store.get<UserEvent>('UserEvent', userEvent.id);
    if (stored) requireParty(context, stored);
    // An empty recipient is replaced like a missing one, since || is used here and not ??.
    const recipient = userEvent['recipient'] || ADMINISTRATORS;
    // The issuer in the input is ignored: a stored message keeps its first issuer even when an
    // administrator saves it, and a new one gets the key of the sender.
    const issuer = stored?.issuer ?? context.pubkey;
    return save(context, 'UserEvent', { ...userEvent, recipient, issuer });
  },

  deleteUserEvents({ ids }: { ids?: number[] }, context: Context) {
    for (const id of ids ?? []) {
      const event = context.store.get<UserEvent>('UserEvent', id);
      // Unknown ids are skipped, so deleting the same message twice still succeeds.
      if (!event) continue;
      requireParty(context, event);
      context.store.remove('UserEvent', id);
    }
    return true;
  },

  trashEntity(args: { entityName?: string; id?: string }, context: Context) {
    const doc = trashed(args, context);
    return doc && JSON.stringify(writeOut(context.store, doc));
  },

  deleteTrashEntity(args: { entityName?: string; id?: string }, context: Context) {
    const doc = trashed(args, context);
    if (doc) context.store.remove(trashOf(args.entityName), doc.id);
    return true;
  },
};

function requireParty(context: Context, { issuer, recipient }: UserEvent): void {
  if (![issuer, recipient].includes(context.pubkey!) && !context.has('ADMIN')) {
    throw codedError(Codes.FORBIDDEN, 'This message belongs to others');
  }
}
