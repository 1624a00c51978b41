import { isString } from '@core/functions';

type PartnerReference = string | { id?: unknown };

/**
 * The option that lists the partners of the home page, without one of them. Gives null when none is left, and nothing
 * when the text can't be read or doesn't name the partner.
 */
export function withoutPartner(option: string, id: number | undefined): string | null | undefined {
  const references = parse(option);
  if (!Array.isArray(references)) return undefined;
  const others = references.filter((reference) => !isPartner(reference, id));
  if (others.length === references.length) return undefined;
  return others.length ? JSON.stringify(others) : null;
}

/** Servers have written partners as "department:7", as a record, or as the text of one. */
function isPartner(reference: PartnerReference | null, id: number | undefined): boolean {
  if (isString(reference) && reference.startsWith('department:')) {
    return reference === `department:${id}`;
  }
  const record = isString(reference) ? parse(reference) : reference;
  return (record as { id?: unknown } | null | undefined)?.id === id;
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
