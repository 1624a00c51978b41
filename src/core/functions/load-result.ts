/** One page of a list, with the number of all matching items when the query counts them. */
export interface LoadResult<T> {
  data: T[];
  total?: number;
  /** Set by the owner of a list in memory: the rows must be replaced, whatever is being edited. */
  reset?: boolean;
}

export type SortDirection = 'asc' | 'desc' | '';

/** Which page of a list is asked for, in which order, what of it, and how. */
export type ListArguments<F = unknown, O = unknown> = [
  offset: number,
  size: number,
  sortBy?: string | null,
  sortDirection?: SortDirection | null,
  filter?: F | null,
  options?: O,
];
