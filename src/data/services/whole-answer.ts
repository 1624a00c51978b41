import { isNil } from '@core/functions';

/** What is known of any record, also by a server that answers a save with nothing else. */
const IDENTITY = /^(__typename|id|\w+Date)$/;

/** Whether each record in the answer has its number, and says more than that. A server may also repeat what was sent. */
export function isWhole(answer: unknown): boolean {
  if (Array.isArray(answer)) return answer.every(isWhole);
  if (isNil(answer) || typeof answer !== 'object') return true;
  const fields = Object.entries(answer);
  const saysMore = fields.some(([name, value]) => !IDENTITY.test(name) && !isEmpty(value));
  const isRecord = 'id' in answer;
  if (isRecord && (isNil(answer.id) || !saysMore)) return false;
  return fields.every(([, value]) => isWhole(value));
}

function isEmpty(value: unknown): boolean {
  return isNil(value) || (Array.isArray(value) && !value.length);
}
