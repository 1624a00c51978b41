import type { OperationVariables } from '@apollo/client/core';
import type { DocumentNode } from 'graphql';

/** A list query whose result is in the client's cache. */
export interface CachedList {
  query: DocumentNode;
  variables?: OperationVariables;
  /** Field of the result that holds the list; "data" by default. */
  arrayFieldName?: string;
  /** Field of the result that holds the number of all items; no total is touched without it. */
  totalFieldName?: string;
}

/** A row of a cached list, as the server sent it. */
export interface CachedItem {
  id?: number | string | null;
  entityName?: string;
  __typename?: string;
}

export interface InsertIntoCachedList<T> extends CachedList {
  data: T;
  sortFn?: (a: T, b: T) => number;
}

export interface AddManyToCachedList<T> extends CachedList {
  data: T[];
  sortFn?: (a: T, b: T) => number;
  equalsFn?: (a: T, b: T) => boolean;
}

export interface UpdateInCachedList<T> extends CachedList {
  data: T;
  equalsFn?: (a: T, b: T) => boolean;
}
