/*
 * Runs nextQuestion from one shared earlier question, with a single change per case, and checks
 * what is kept and what starts over. The sheet, page, sorting and year are the parts at stake.
 */
import { ExtractionQuestion, nextQuestion } from './extraction-question';
import { ExtractionType } from './extraction-type';

/**
 * Builds a new object at each call, so the refreshed type counts as the same one by its label and
 * category, not by identity.
 */
const typeOf = (label: string, sheetNames?: string[]) =>
  ExtractionType.fromObject({ category: 'LIVE', label, sheetNames });
const type = typeOf('catches', ['OP', 'CT']);
const filter = { criteria: [{ name: 'gear', operator: '=' as const, value: 'OTB' }] };
const page = { offset: 40, size: 20, sortBy: 'gear' };
/**
 * Starts at offset 40: sorting by port brings it back to 0, while asking for offset 60 is kept.
 */
const previous: ExtractionQuestion = { type, sheetName: 'CT', filter, page, year: 2026 };

it.each<[string, Partial<ExtractionQuestion>, Partial<ExtractionQuestion>]>([
  ['the same again', {}, { sheetName: 'CT', page, year: 2026 }],
  ['a refreshed type', { type: typeOf('catches', ['OP', 'CT']) }, { sheetName: 'CT', page }],
  ['another page', { page: { ...page, offset: 60 } }, { page: { ...page, offset: 60 } }],
  [
    'another order',
    { page: { ...page, sortBy: 'port' } },
    { page: { offset: 0, size: 20, sortBy: 'port' } },
  ],
  ['other criteria', { filter: { criteria: [] } }, { page: { ...page, offset: 0 } }],
  [
    'another sheet',
    { sheetName: 'OP' },
    { sheetName: 'OP', page: { offset: 0, size: 20 }, year: undefined },
  ],
  ['a sheet that the type lacks', { sheetName: 'XX' }, { sheetName: 'OP' }],
  [
    'another type',
    { type: typeOf('sales', ['SL']) },
    { sheetName: 'SL', page: { offset: 0, size: 20 } },
  ],
])('after a question comes %s', (_title, change, expected) => {
  const next = nextQuestion(previous, { type, filter, ...change });
  // Compares just the keys that a case lists; an undefined year demands that the old one is gone.
  expect(next).toMatchObject(expected);
  expect(next.filter.sheetName).toBe(next.sheetName);
});
