import { isNil } from '@core/functions';

/** What is known of any record, also by a server that answers a save with nothing else. */
const IDENTITY = /^(__typename|id|\w+Date)$/;

/**
 * Whether each record in the answer says more than its identity. A server may also repeat what was sent: that names others by
 * their number alone. Lines of a record may have no number at all.
 */
export function isWhole(answer: unknown): boolean {
  if (Array.isArray(answer)) return answer.every(isWhole);
  if (isNil(answer) || typeof answer !== 'object') return true;
  return (!('id' in answer) || saysMore(answer)) && Object.values(answer).every(isWhole);
}

/** Than its identity. */
export function saysMore(record: object): boolean {
  return Object.entries(record).some(([name, value]) => !IDENTITY.test(name) && !isEmpty(value));
}

function isEmpty(value: unknown): boolean {
  return isNil(value) || (Array.isArray(value) && !value.length);
}
