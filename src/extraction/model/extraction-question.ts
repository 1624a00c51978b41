import { AggregationStrata } from './aggregation-strata';
import { ExtractionFilter } from './extraction-filter';
import { ExtractionType } from './extraction-type';

/** What a page has asked the server. Whatever stands beside the answer is drawn from this, never from the form. */
export interface ExtractionQuestion<T extends ExtractionType = ExtractionType> {
  type: T;
  sheetName: string;
  filter: ExtractionFilter;
  /** Of a table. */
  page?: ExtractionPage;
  /** Of a map. */
  strata?: AggregationStrata;
  year?: number;
}

export interface ExtractionPage {
  offset: number;
  size: number;
  sortBy?: string;
  sortDirection?: 'asc' | 'desc';
}

export function isSameSheet(
  a: ExtractionQuestion | undefined,
  b: ExtractionQuestion | undefined,
): boolean {
  return ExtractionType.equals(a?.type, b?.type) && a?.sheetName === b?.sheetName;
}

export function hasSameCriteria(a: ExtractionFilter, b: ExtractionFilter): boolean {
  return JSON.stringify(a.criteria) === JSON.stringify(b.criteria);
}

/**
 * The question after another one: what is not changed stays, as far as it makes sense. Another sheet is shown from its
 * start and unsorted, other criteria or another order from the first page.
 */
export function nextQuestion<T extends ExtractionType>(
  previous: ExtractionQuestion<T> | undefined,
  change: Partial<ExtractionQuestion<T>> & Pick<ExtractionQuestion<T>, 'type' | 'filter'>,
): ExtractionQuestion<T> {
  const { type, filter } = change;
  const isSameType = ExtractionType.equals(type, previous?.type);
  const sheetName = findSheet(type, change.sheetName ?? (isSameType ? previous?.sheetName : ''));
  const next = { type, sheetName, filter: { ...filter, sheetName } };
  const page = change.page ?? previous?.page;
  if (!previous || !isSameSheet(previous, next)) {
    const { strata, year } = change;
    return { ...next, strata, year, page: page && { offset: 0, size: page.size } };
  }
  const isSameList =
    hasSameCriteria(previous.filter, filter) &&
    previous.page?.sortBy === page?.sortBy &&
    previous.page?.sortDirection === page?.sortDirection;
  return {
    ...previous,
    ...change,
    ...next,
    page: page && { ...page, offset: isSameList ? page.offset : 0 },
  };
}

/** The first sheet, unless the type has the wanted one. Some types don't tell their sheets. */
function findSheet({ sheetNames }: ExtractionType, wanted = ''): string {
  return !sheetNames?.length || sheetNames.includes(wanted) ? wanted : sheetNames[0];
}
