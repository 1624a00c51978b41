import { Directive, inject } from '@angular/core';
import type { ApolloCache, ObservableQuery, OperationVariables } from '@apollo/client/core';
import type { DocumentNode } from 'graphql';
import { Observable } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { CachedItem } from './cached-lists';
import { GraphqlQueryOptions } from './graphql-options';
import { GraphqlService } from './graphql.service';

export interface MutableWatchQueryOptions<
  T = unknown,
  V extends OperationVariables = OperationVariables,
> extends GraphqlQueryOptions<V> {
  queryName?: string;
  /** Field of the result that holds the list; a query without it is watched but never patched. */
  arrayFieldName?: string;
  totalFieldName?: string;
  /** Only items that pass are inserted into this list. */
  insertFilterFn?: (item: T) => boolean;
  sortFn?: (a: T, b: T) => number;
}

/** A list query that is being watched, and that saves and deletions patch. */
export interface MutableWatchQueryInfo {
  id?: string;
  query: DocumentNode;
  queryRef: ObservableQuery<unknown>;
  variables?: OperationVariables;
  arrayFieldName: string;
  totalFieldName?: string;
  insertFilterFn?: (item: unknown) => boolean;
  sortFn?: (a: unknown, b: unknown) => number;
}

/** Chooses watched lists: the first of the fields that is set decides. */
export interface FindMutableWatchQueriesOptions {
  queryName?: string;
  queryNames?: string[];
  query?: DocumentNode;
  queries?: DocumentNode[];
}

/**
 * Base of the services that talk GraphQL. It knows the lists being watched through it, so that a save or a deletion
 * shows in them at once.
 */
@Directive()
export abstract class BaseGraphqlService {
  protected readonly graphql = inject(GraphqlService);
  protected readonly environment = inject(ENVIRONMENT);
  protected readonly _debug = !this.environment.production;
  /** "[trip-service]" for TripService. */
  protected readonly _logPrefix: string = '';
  /** How many watched lists are patched; 0 or less for all. */
  protected _mutableWatchQueriesMaxCount = 3;

  mutableWatchQuery<T, V extends OperationVariables = OperationVariables, I = unknown>(
    _options: MutableWatchQueryOptions<I, V>,
  ): Observable<T> {
    throw new Error('to come');
  }

  insertIntoMutableCachedQuery<T extends CachedItem>(
    _cache: ApolloCache | null | undefined,
    _options: FindMutableWatchQueriesOptions & { data: T | T[] },
  ): void {
    throw new Error('to come');
  }

  /** The number of removed items, nothing when no watched list matches. */
  removeFromMutableCachedQueryByIds(
    _cache: ApolloCache | null | undefined,
    _options: FindMutableWatchQueriesOptions & { ids: number | string | (number | string)[] },
  ): number | undefined {
    throw new Error('to come');
  }

  refetchMutableQuery(
    _options: FindMutableWatchQueriesOptions & { variables?: OperationVariables },
  ): Promise<void> {
    throw new Error('to come');
  }

  protected computeMutableWatchQueryId(_options: MutableWatchQueryOptions<never>): string {
    throw new Error('to come');
  }

  protected findMutableWatchQueries(
    _options: FindMutableWatchQueriesOptions,
  ): MutableWatchQueryInfo[] {
    throw new Error('to come');
  }

  protected registerNewMutableWatchQuery(_entry: MutableWatchQueryInfo): void {
    throw new Error('to come');
  }
}
