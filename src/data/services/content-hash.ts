import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { compareValues, isNilOrBlank } from '@core/functions';
import { SERVER_FIELDS } from '@core/model';

const IGNORED = new Set([
  ...SERVER_FIELDS,
  // Of a new parent, nobody but the server knows the number. Where a record hangs shows in the tree.
  'parentId',
  'operationId',
  'saleId',
  'landingId',
]);

/** As a measured value is typed, or as a server writes the number that it has made of it. */
const DECIMAL_TEXT = /^-?\d+\.\d+$/;

/**
 * Equal for a record as it was sent and as its server keeps it. The children named get numbers there; any other record
 * inside is a reference, of which the number counts. Their order is the server's.
 */
export function contentHash(record: unknown, childNames: ReadonlySet<string>): string {
  const text = JSON.stringify(essenceOf(record, childNames, true));
  return bytesToHex(sha256(utf8ToBytes(text))).slice(0, 16);
}

function essenceOf(value: unknown, childNames: ReadonlySet<string>, isChild: boolean): unknown {
  if (Array.isArray(value)) {
    const items = value.map((item) => essenceOf(item, childNames, isChild));
    return value.some((item) => typeof item === 'object') ? sorted(items) : items;
  }
  if (typeof value === 'string') return DECIMAL_TEXT.test(value) ? String(Number(value)) : value;
  if (typeof value !== 'object' || value === null) return value;
  const { id } = value as { id?: unknown };
  if (!isChild && id !== undefined) return id;
  return Object.entries(value)
    .filter(([name]) => !IGNORED.has(name) && !/^id$/.test(name))
    .map(([name, member]) => [name, essenceOf(member, childNames, childNames.has(name))] as const)
    .filter(([, member]) => !isEmpty(member))
    .sort(([a], [b]) => a.localeCompare(b));
}

function sorted(items: unknown[]): unknown[] {
  const texts = new Map(items.map((item) => [item, JSON.stringify(item)]));
  return items.sort((a, b) => compareValues(texts.get(a), texts.get(b)));
}

function isEmpty(value: unknown): boolean {
  return isNilOrBlank(value) || (Array.isArray(value) && !value.length);
}
