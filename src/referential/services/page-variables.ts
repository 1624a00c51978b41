import { SortDirection } from '@core/functions';

export interface PageVariables {
  offset: number;
  size: number;
  sortBy: string;
  sortDirection: SortDirection;
}

/** What every list query asks when the caller leaves something open. */
export function pageVariables(
  offset: number | null | undefined,
  size: number | null | undefined,
  sortBy: string | null | undefined,
  sortDirection: SortDirection | null | undefined,
): PageVariables {
  return {
    offset: offset || 0,
    size: size || 100,
    sortBy: sortBy || 'label',
    sortDirection: sortDirection || 'asc',
  };
}
