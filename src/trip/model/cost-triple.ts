import { isNil, isNotNil, roundTwoDecimals } from '@core/functions';

export type CostField = 'quantity' | 'unitPrice' | 'total';

/** What something has cost. One of the values may follow from the two others: it is shown, but never stored. */
export interface CostTriple {
  quantity?: number;
  unitPrice?: number;
  total?: number;
  computed?: CostField;
}

const FIELDS = ['quantity', 'unitPrice', 'total'] as const;

/** Computes a value only when it alone is missing: three that don't fit, as after a discount, stay as they are. */
export function showTriple(stored: CostTriple): CostTriple {
  const typed = typedOf(stored);
  const [computed, ...others] = FIELDS.filter((field) => isNil(typed[field]));
  if (!computed || others.length) return typed;
  const { quantity = 0, unitPrice = 0, total = 0 } = typed;
  const value = {
    quantity: total / unitPrice,
    unitPrice: total / quantity,
    total: quantity * unitPrice,
  }[computed];
  return Number.isFinite(value)
    ? { ...typed, [computed]: roundTwoDecimals(value), computed }
    : typed;
}

/** The user has typed or emptied a value. The computed one follows, else the total, or the unit price of a typed total. */
export function changeTriple(
  triple: CostTriple,
  field: CostField,
  value?: number | null,
): CostTriple {
  const typed = { ...typedOf(triple), [field]: value ?? undefined };
  const isComplete = FIELDS.every((name) => isNotNil(typed[name]));
  if (isComplete) delete typed[field === 'total' ? 'unitPrice' : 'total'];
  return showTriple(typed);
}

function typedOf({ computed, ...triple }: CostTriple): CostTriple {
  const names = FIELDS.filter((name) => name !== computed && isNotNil(triple[name]));
  return Object.fromEntries(names.map((name) => [name, triple[name]]));
}
