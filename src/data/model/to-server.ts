import { Entity, PlainObject, SAVE_AS_OBJECT_OPTIONS } from '@core/model';

/** Objects above the record, and what the server computes itself. */
const NOT_SENT = new Set(['trip', 'parent', 'parentGroup', 'mainProfile']);

/** A record as it is sent: no number of the device leaves it, under whatever name. */
export function toServer(record: Entity): PlainObject {
  return withoutLocalNumbers(record.asObject(SAVE_AS_OBJECT_OPTIONS)) as PlainObject;
}

/** What a service has written by itself is cleaned in the same way. */
export function withoutLocalNumbers(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutLocalNumbers);
  if (!isPlain(value)) return value;
  const target: PlainObject = {};
  for (const [name, member] of Object.entries(value)) {
    const isLocalNumber = /^id$|Id$/.test(name) && typeof member === 'number' && member < 0;
    if (!isLocalNumber && !NOT_SENT.has(name)) target[name] = withoutLocalNumbers(member);
  }
  return target;
}

function isPlain(value: unknown): value is PlainObject {
  return (
    typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype
  );
}
