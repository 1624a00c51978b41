import { Directive, inject } from '@angular/core';
import type { ApolloCache, ObservableQuery, OperationVariables } from '@apollo/client/core';
import type { DocumentNode } from 'graphql';
import { Observable, Subscription } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { EntityUtils } from '@core/model/entity-utils';
import { CachedItem } from './cached-lists';
import { FetchPolicy, GraphqlQueryOptions } from './graphql-options';
import { GraphqlService } from './graphql.service';

export interface MutableWatchQueryOptions<
  T = unknown,
  V extends OperationVariables = OperationVariables,
> extends GraphqlQueryOptions<V> {
  queryName?: string;
  /** Field of the result that holds the list; a query without it is watched but never patched. */
  arrayFieldName?: string;
  totalFieldName?: string;
  /** Otherwise a list that was watched before begins with its last answer, until the new one is there. */
  newAnswerOnly?: boolean;
  /** Called with each answer that the server gives now, not with what the cache has. */
  onNewAnswer?: (answer: unknown) => void;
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
  protected readonly _logPrefix = `[${toKebabCase(this.constructor.name)}]`;
  /** How many watched lists are patched; 0 or less for all. */
  protected _mutableWatchQueriesMaxCount = 3;
  /** Oldest first. */
  private _mutableWatchQueries: MutableWatchQueryInfo[] = [];
  private cacheResets?: Subscription;

  /** Watchers of the same list with the same variables share one query. */
  mutableWatchQuery<T, V extends OperationVariables = OperationVariables, I = unknown>(
    options: MutableWatchQueryOptions<I, V>,
  ): Observable<T> {
    if (!options.arrayFieldName) return this.graphql.watchQuery<T, V>(options);
    const id = this.computeMutableWatchQueryId(options);
    const known = this._mutableWatchQueries.find(
      (entry) => entry.id === id && entry.query === options.query,
    );
    const queryRef = known ? this.reuse(known, options) : this.watchAnew(id, options);
    return this.graphql.queryRefValuesChanges(queryRef as ObservableQuery<T, V>, options);
  }

  insertIntoMutableCachedQuery<T extends CachedItem>(
    cache: ApolloCache | null | undefined,
    options: FindMutableWatchQueriesOptions & { data: T | T[] },
  ): void {
    const data = [options.data].flat() as T[];
    const lists = this.findMutableWatchQueries(options).map((entry) => {
      if (this._debug) console.debug(`${this._logPrefix} Inserting into cached query: ${entry.id}`);
      return { ...entry, data: entry.insertFilterFn ? data.filter(entry.insertFilterFn) : data };
    });
    this.graphql.addManyToQueryCache(cache, ...lists);
  }

  /** The number of removed items, nothing when no watched list matches. */
  removeFromMutableCachedQueryByIds(
    cache: ApolloCache | null | undefined,
    options: FindMutableWatchQueriesOptions & { ids: number | string | (number | string)[] },
  ): number | undefined {
    const entries = this.findMutableWatchQueries(options);
    if (!entries.length) return undefined;
    return this.graphql.removeFromCachedQueries(cache, entries, [options.ids].flat());
  }

  /** Of the lists that somebody watches; the others are asked for again with their next watcher. */
  async refetchMutableQuery(
    options: FindMutableWatchQueriesOptions & { variables?: OperationVariables },
  ): Promise<void> {
    const entries = this.findMutableWatchQueries(options).filter(({ queryRef }) =>
      queryRef.hasObservers(),
    );
    try {
      await Promise.all(
        entries.map(({ queryRef, variables }) => queryRef.refetch(options.variables ?? variables)),
      );
    } catch (error) {
      console.error(`${this._logPrefix} Error while refetching mutable watch queries`, error);
    }
  }

  protected computeMutableWatchQueryId<T>(options: MutableWatchQueryOptions<T>): string {
    const { queryName, arrayFieldName, variables } = options;
    return [queryName ?? '', arrayFieldName, variables && JSON.stringify(variables)].join('|');
  }

  protected findMutableWatchQueries(
    options: FindMutableWatchQueriesOptions,
  ): MutableWatchQueryInfo[] {
    const { queryName, queryNames, query, queries } = options;
    if (queryName) {
      return this._mutableWatchQueries.filter(({ id }) => id?.startsWith(`${queryName}|`));
    }
    if (queryNames) {
      return queryNames.flatMap((name) => this.findMutableWatchQueries({ queryName: name }));
    }
    if (query) return this._mutableWatchQueries.filter((entry) => entry.query === query);
    if (queries) return queries.flatMap((other) => this.findMutableWatchQueries({ query: other }));
    throw new Error('Invalid options: only one property must be set');
  }

  protected registerNewMutableWatchQuery(entry: MutableWatchQueryInfo): void {
    if (this._debug) console.debug(`${this._logPrefix} Adding mutable watch query: ${entry.id}`);
    const { sortBy, sortDirection } = entry.variables ?? {};
    const sortFn =
      entry.sortFn ??
      (sortBy ? EntityUtils.sortComparator(sortBy, sortDirection ?? 'asc') : undefined);
    this.makeRoom();
    this._mutableWatchQueries.push({ ...entry, sortFn });
  }

  /** Whoever watches a forgotten list keeps receiving it, but it is no longer patched. */
  private makeRoom(): void {
    const max = this._mutableWatchQueriesMaxCount;
    if (max <= 0 || this._mutableWatchQueries.length < max) return;
    const removed = this._mutableWatchQueries.splice(0, this._mutableWatchQueries.length - max + 1);
    const ids = removed.map(({ id }) => id).join(', ');
    console.warn(
      `${this._logPrefix} Removing older mutable watching queries (stack exceed max of ${max}): ${ids}`,
    );
  }

  /** An emptied cache may be another user's from now on, but a query would begin with its last result. */
  private followCacheResets(): void {
    this.cacheResets ??= this.graphql.cache?.onReset.subscribe(() => {
      this._mutableWatchQueries = this._mutableWatchQueries.filter(({ queryRef }) =>
        queryRef.hasObservers(),
      );
    });
  }

  private watchAnew<I, V extends OperationVariables>(
    id: string,
    options: MutableWatchQueryOptions<I, V>,
  ): ObservableQuery<unknown> {
    const { query, variables, arrayFieldName = '', totalFieldName } = options;
    this.followCacheResets();
    const queryRef = this.graphql.watchQueryRef(options) as ObservableQuery<unknown>;
    this.registerNewMutableWatchQuery({
      id,
      query,
      queryRef,
      variables,
      arrayFieldName,
      totalFieldName,
      insertFilterFn: options.insertFilterFn as MutableWatchQueryInfo['insertFilterFn'],
      sortFn: options.sortFn as MutableWatchQueryInfo['sortFn'],
    });
    return queryRef;
  }

  private reuse(
    { id, queryRef, variables }: MutableWatchQueryInfo,
    options: { fetchPolicy?: FetchPolicy },
  ): ObservableQuery<unknown> {
    if (this._debug) console.debug(`${this._logPrefix} Reusing mutable watch query: ${id}`);
    const fetchPolicy = this.graphql.fetchPolicy(options);
    const answer =
      fetchPolicy === 'cache-first'
        ? queryRef.reobserve({ fetchPolicy })
        : fetchPolicy && queryRef.refetch(variables);
    // A failure reaches the watchers as a result.
    answer?.catch(() => {});
    return queryRef;
  }
}

/** A decorated class can have a leading "_" in its name. */
function toKebabCase(className: string): string {
  return className
    .replace(/^_/, '')
    .replace(/([a-z])(?=[A-Z])/g, '$1-')
    .toLowerCase();
}
