import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { isNilOrBlank } from '@core/functions';
import { SERVER_FIELDS } from '@core/model';

const IGNORED = new Set([
  ...SERVER_FIELDS,
  // Of a new parent, nobody but the server knows the number. Where a record hangs shows in the tree.
  'parentId',
  'operationId',
  'saleId',
  'landingId',
]);

/**
 * Equal for a record as it was sent and as its server keeps it. The children named get numbers there; any other record
 * inside is a reference, of which the number counts.
 */
export function contentHash(record: unknown, childNames: ReadonlySet<string>): string {
  const text = JSON.stringify(essenceOf(record, childNames, true));
  return bytesToHex(sha256(utf8ToBytes(text))).slice(0, 16);
}

function essenceOf(value: unknown, childNames: ReadonlySet<string>, isChild: boolean): unknown {
  if (Array.isArray(value)) return value.map((item) => essenceOf(item, childNames, isChild));
  if (typeof value !== 'object' || value === null) return value;
  const { id } = value as { id?: unknown };
  if (!isChild && id !== undefined) return id;
  return Object.entries(value)
    .filter(([name]) => !IGNORED.has(name) && !/^id$/.test(name))
    .map(([name, member]) => [name, essenceOf(member, childNames, childNames.has(name))] as const)
    .filter(([, member]) => !isEmpty(member))
    .sort(([a], [b]) => a.localeCompare(b));
}

function isEmpty(value: unknown): boolean {
  return isNilOrBlank(value) || (Array.isArray(value) && !value.length);
}
