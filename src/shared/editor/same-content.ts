import { SERVER_FIELDS } from '@core/model';
import { isSameValue } from '@shared/table/same-value';

const IGNORED = new Set([...SERVER_FIELDS, 'synchronizationStatus']);

/** Whether two states of a record hold the same, whenever and by whomever they were saved. */
export function isSameContent(a: object, b: object): boolean {
  return isSameValue(contentOf(a), contentOf(b));
}

function contentOf(record: object): unknown {
  return JSON.parse(
    JSON.stringify(record, (name, value) => (IGNORED.has(name) ? undefined : toContent(value))),
  );
}

/** The server gives the parts of a record in an order of its own. */
function toContent(value: unknown): unknown {
  if (!Array.isArray(value)) return value;
  if (!value.length) return undefined;
  return value.every((item) => item?.id) ? [...value].sort((a, b) => a.id - b.id) : value;
}
