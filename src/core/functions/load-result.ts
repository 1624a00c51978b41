/** One page of a list, with the number of all matching items when the query counts them. */
export interface LoadResult<T> {
  data: T[];
  total?: number;
  /** Set by the owner of a list in memory: the rows must be replaced, whatever is being edited. */
  reset?: boolean;
}

export type SortDirection = 'asc' | 'desc' | '';
