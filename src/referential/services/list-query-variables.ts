import { SortDirection } from '@core/functions';

export interface ListQueryVariables {
  offset: number;
  size: number;
  sortBy: string;
  sortDirection: SortDirection;
}

/** What every list query asks when the caller leaves something open. */
export function listQueryVariables(
  offset: number | null | undefined,
  size: number | null | undefined,
  sortBy: string | null | undefined,
  sortDirection: SortDirection | null | undefined,
): ListQueryVariables {
  return {
    offset: offset || 0,
    size: size || 100,
    sortBy: sortBy || 'label',
    sortDirection: sortDirection || 'asc',
  };
}
