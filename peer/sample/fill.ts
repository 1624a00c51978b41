import type { Doc, Store } from '../store';

/** When the sample data was made. */
export const SAMPLE_DATE = '2026-01-05T08:00:00.000Z';

/** Writes records of one kind; those without identifier are numbered from 1. */
export function fill(store: Store, kind: string, records: object[]): void {
  const common = {
    entityName: kind,
    statusId: 1,
    creationDate: SAMPLE_DATE,
    updateDate: SAMPLE_DATE,
  };
  records.forEach((record, index) =>
    store.put(kind, { id: index + 1, ...common, ...record } as Doc),
  );
}

/** One record for each line of text; its words are separated by "|" and named by the fields. */
export function lines(text: string, ...fields: string[]): Record<string, string>[] {
  return text
    .trim()
    .split('\n')
    .map((line) => {
      const words = line.split('|').map((word) => word.trim());
      return Object.fromEntries(fields.map((field, index) => [field, words[index]]));
    });
}

/** Finds the identifier behind a label; a label that is missing is a mistake in the sample data. */
export function idOf(store: Store, kind: string, label: string, levelId?: number): number {
  const found = store.find(
    kind,
    (doc) => doc.label === label && (levelId === undefined || doc.levelId === levelId),
  );
  if (!found) throw new Error(`The sample data has no ${kind} "${label}"`);
  return found.id;
}

/** Finds the identifier of a qualitative value of a quantity. */
export function valueOf(store: Store, pmfm: string, label: string): number {
  const { parameterId } = store.get('Pmfm', idOf(store, 'Pmfm', pmfm))!;
  return idOf(store, 'QualitativeValue', label, parameterId as number);
}
