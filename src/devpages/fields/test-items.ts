/*
 * Supplies three small records, plain or with long texts, along with the functions a choice field
 * needs to display, compare and search them. Callers receive copies, so changing a record leaves
 * the constant behind it as it was.
 */
import { LoadResult } from '@core/functions/load-result';
import { isNotNil, isNotNilOrBlank, suggestFromArray } from '@core/functions';

export interface TestItem {
  id: number;
  label: string;
  name: string;
  description?: string;
  comments?: string;
}

const ITEMS: TestItem[] = [
  { id: 1, label: 'AAA', name: 'Item A' },
  { id: 2, label: 'BBB', name: 'Item B' },
  { id: 3, label: 'CCC', name: 'Item C' },
];

/** New records on each call: fields must recognise them by their identifier. */
export function createTestItems(): TestItem[] {
  return ITEMS.map((item) => ({ ...item }));
}

export function createLargeTestItems(): TestItem[] {
  return ITEMS.map((item) => {
    const letter = item.name.slice(-1);
    return {
      ...item,
      description: `Very long description ${letter}`,
      comments: `Very very long comments... again for ${letter}`,
    };
  });
}

/**
 * The first record gives 'AAA - Item A'. A missing part takes its separator with it, and a null
 * item gives an empty text.
 */
export function entityToString(item: unknown): string {
  const { label, name } = (item ?? {}) as Partial<TestItem>;
  return [label, name].filter(isNotNilOrBlank).join(' - ');
}

export function compareWithFn(a: unknown, b: unknown): boolean {
  return isNotNil(a) && isNotNil(b) && (a as TestItem).id === (b as TestItem).id;
}

export async function suggestTestItems(
  items: TestItem[],
  value: unknown,
  filter?: object,
): Promise<LoadResult<TestItem>> {
  // The attributes come after the spread, so a filter cannot replace them.
  return suggestFromArray(items, value, { ...filter, searchAttributes: ['label', 'name'] });
}
