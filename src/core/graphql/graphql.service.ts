import { Injectable } from '@angular/core';
import {
  ApolloCache,
  ApolloClient,
  ObservableQuery,
  OperationVariables,
} from '@apollo/client/core';
import {
  Observable,
  catchError,
  defer,
  distinctUntilChanged,
  filter,
  map,
  repeat,
  tap,
  throwError,
} from 'rxjs';
import { AppError, appError, ErrorCodes, ServerErrorCodes } from '@core/functions';
import {
  AddManyToCachedList,
  CachedItem,
  CachedList,
  InsertIntoCachedList,
  UpdateInCachedList,
  addManyToQueryCache,
  insertIntoQueryCache,
  removeFromQueryCache,
  updateToQueryCache,
} from './cached-lists';
import {
  createAppErrorByCode,
  getI18nErrorMessageByCode,
  isNetworkFailure,
  mapFailure,
  toAppError,
} from './error-mapping';
import { GraphqlClientService } from './graphql-client.service';
import {
  FetchPolicy,
  GraphqlMutateOptions,
  GraphqlQueryOptions,
  GraphqlSubscribeOptions,
  MutationContext,
} from './graphql-options';

/** The login may have ended in another tab, while something was typed in this one. */
const LOGIN_REQUIRED = appError('UNAUTHORIZED', 'ERROR.LOGIN_REQUIRED');

/** What data services ask of the server, and of the lists that the client keeps. */
@Injectable({ providedIn: 'root' })
export class GraphqlService extends GraphqlClientService {
  async query<T, V extends OperationVariables = OperationVariables>(
    options: GraphqlQueryOptions<V>,
  ): Promise<T> {
    if (!this.started) {
      if (this.debug) console.debug('[graphql] Waiting for the service to start');
      await this.whenStarted();
    }
    const { query, variables, timeout, withoutToken } = options;
    const fetchPolicy = this.hasFoundNothing(options) ? 'network-only' : this.fetchPolicy(options);
    const { stops } = this;
    const { peerUrl } = this.transport;
    const answer = this.requiredClient.query({
      query,
      variables,
      // The client refuses two answers to one question.
      fetchPolicy: fetchPolicy === 'cache-and-network' ? 'network-only' : fetchPolicy,
      context: { timeout, withoutToken },
    });
    try {
      return await this.settle<T>(answer, options.error);
    } catch (error) {
      // The network may come back while a page is loading: the client starts again, and the same server still answers.
      if (stops === this.stops) throw this.toReadFailure(error);
      await this.whenStarted();
      if (peerUrl !== this.transport.peerUrl) throw error;
      return this.query(options);
    }
  }

  watchQuery<T, V extends OperationVariables = OperationVariables>(
    options: GraphqlQueryOptions<V>,
  ): Observable<T> {
    return defer(() => this.queryRefValuesChanges(this.watchQueryRef<T, V>(options), options));
  }

  watchQueryRef<T, V extends OperationVariables = OperationVariables>(
    options: GraphqlQueryOptions<V>,
  ): ObservableQuery<T, V> {
    const { query, variables } = options;
    const fetchPolicy = this.fetchPolicy(options);
    return this.requiredClient.watchQuery({
      query,
      variables,
      fetchPolicy,
      context: { inPortions: fetchPolicy !== 'no-cache' },
      notifyOnNetworkStatusChange: true,
    } as ApolloClient.WatchQueryOptions<T, V>);
  }

  /** Without network, the failure of its second half would take away the list that the cache has given. */
  fetchPolicy({ fetchPolicy }: { fetchPolicy?: FetchPolicy }): FetchPolicy | undefined {
    const policy = fetchPolicy ?? this.environment.defaultFetchPolicy;
    return policy === 'cache-and-network' && this.network.offline ? 'cache-first' : policy;
  }

  /** Goes on after a restart of the client, which ends its watches. */
  queryRefValuesChanges<T, V extends OperationVariables = OperationVariables>(
    queryRef: ObservableQuery<T, V>,
    options?: {
      error?: AppError;
      newAnswerOnly?: boolean;
      onNewAnswer?: (answer: unknown) => void;
    },
  ): Observable<T> {
    let isAsked = false;
    return new Observable<ObservableQuery.Result<unknown>>((observer) =>
      queryRef.subscribe(observer),
    ).pipe(
      repeat({ delay: () => this.listsResumed }),
      tap(({ loading, data, error }) => {
        if (isAsked && !loading && !error) options?.onNewAnswer?.(data);
        isAsked = loading;
      }),
      filter(({ loading }) => !(loading && options?.newAnswerOnly)),
      map((result) => this.dataOf<T>(result, options?.error)),
      catchError((error) => throwError(() => this.toReadFailure(error))),
      // A query that loads for the first time has nothing to tell.
      filter((data) => data !== undefined),
      // Nor has one that loads again: until the answer is there, it repeats the last one.
      distinctUntilChanged(),
    );
  }

  /** Settles with the server's answer, also when the mutation is held back; `update` sees the offline answer first. */
  async mutate<T, V extends OperationVariables = OperationVariables>(
    options: GraphqlMutateOptions<T, V>,
  ): Promise<T> {
    const { offlineResponse, error, ...request } = options;
    const context: MutationContext = options.context ?? {};
    // A link from a mail opens its page before there is a client.
    if (!this.client) await this.whenStarted();
    if (this.network.offline && offlineResponse !== undefined) {
      request.optimisticResponse = await this.answerOffline(offlineResponse, context);
    }
    const answer = this.requiredClient.mutate({
      ...request,
      context,
    } as ApolloClient.MutateOptions);
    return this.settle<T>(answer, error).catch((failure) => {
      const isRefused = failure?.code === ServerErrorCodes.UNAUTHORIZED;
      throw isRefused && !this.transport.user ? LOGIN_REQUIRED : failure;
    });
  }

  subscribe<T, V extends OperationVariables = OperationVariables>(
    options: GraphqlSubscribeOptions<V>,
  ): Observable<T> {
    const { query, variables, error } = options;
    return defer(() => this.requiredClient.subscribe({ query, variables })).pipe(
      map((result) => this.dataOf<T>(result, error)),
    );
  }

  toAppError(value: unknown): AppError | string | undefined {
    return toAppError(value);
  }

  createAppErrorByCode(code: number): AppError | undefined {
    return createAppErrorByCode(code);
  }

  getI18nErrorMessageByCode(code: number): string | undefined {
    return getI18nErrorMessageByCode(code);
  }

  insertIntoQueryCache<T extends CachedItem>(
    cache: ApolloCache | null | undefined,
    options: InsertIntoCachedList<T>,
  ): void {
    this.patchCache(cache, 'updating', undefined, (patched) =>
      insertIntoQueryCache(patched, options),
    );
  }

  addManyToQueryCache<T extends CachedItem>(
    cache: ApolloCache | null | undefined,
    ...lists: AddManyToCachedList<T>[]
  ): void {
    this.patchCache(cache, 'updating', undefined, (patched) =>
      addManyToQueryCache(patched, ...lists),
    );
  }

  removeFromCachedQueryById(
    cache: ApolloCache | null | undefined,
    options: CachedList & { ids: number | string },
  ): boolean {
    return this.removeFromCachedQueryByIds(cache, { ...options, ids: [options.ids] }) > 0;
  }

  removeFromCachedQueryByIds(
    cache: ApolloCache | null | undefined,
    options: CachedList & { ids: (number | string)[] },
  ): number {
    return this.removeFromCachedQueries(cache, [options], options.ids);
  }

  /** The number of items removed from all these lists. */
  removeFromCachedQueries(
    cache: ApolloCache | null | undefined,
    lists: CachedList[],
    ids: (number | string)[],
  ): number {
    return this.patchCache(cache, 'removing from', 0, (patched) =>
      removeFromQueryCache(patched, lists, ({ id }) => ids.includes(id ?? '')),
    );
  }

  updateToQueryCache<T extends CachedItem>(
    cache: ApolloCache | null | undefined,
    options: UpdateInCachedList<T>,
  ): void {
    this.patchCache(cache, 'updating', undefined, (patched) =>
      updateToQueryCache(patched, options),
    );
  }

  private get requiredClient(): ApolloClient {
    if (!this.client) throw new Error('[graphql] The service has not started yet');
    return this.client;
  }

  /** By now, a colleague may have added what somebody looks for again. */
  private hasFoundNothing(options: GraphqlQueryOptions): boolean {
    const isKept = [undefined, 'cache-first'].includes(this.fetchPolicy(options));
    if (!isKept || this.network.offline) return false;
    const { query, variables } = options;
    const before = this.cache?.readQuery<{ data?: unknown }>({ query, variables });
    return Array.isArray(before?.data) && !before.data.length;
  }

  private async answerOffline<T>(
    response: T | ((context: MutationContext) => Promise<T>),
    context: MutationContext,
  ): Promise<T> {
    const isFunction = typeof response === 'function';
    const answer = isFunction
      ? await (response as (context: MutationContext) => Promise<T>)(context)
      : response;
    if (this.debug && isFunction) {
      console.debug('[graphql] [offline] Using an optimistic response: ', answer);
    }
    return answer;
  }

  private async settle<T>(
    answer: Promise<{ data?: unknown; error?: unknown }>,
    defaultError?: AppError,
  ): Promise<T> {
    const result = await answer.catch((error) => ({ data: undefined, error }));
    return this.dataOf<T>(result, defaultError);
  }

  /** Without network, only the device can answer. */
  private toReadFailure(error: unknown): unknown {
    const isMissing = (error as AppError)?.code === ErrorCodes.UNKNOWN_NETWORK_ERROR;
    return isMissing && this.network.offline
      ? { ...(error as AppError), message: 'ERROR.NOT_ON_DEVICE' }
      : error;
  }

  private dataOf<T>(result: { data?: unknown; error?: unknown }, defaultError?: AppError): T {
    if (result.error) throw this.toFailure(result.error, defaultError);
    return result.data as T;
  }

  private toFailure(failure: unknown, defaultError?: AppError): unknown {
    const error = this.mapFailure(failure, defaultError);
    if (isNetworkFailure(failure)) {
      console.error(`[graphql] original error: ${failure.message}`);
      this.networkErrors.next(error as AppError);
    }
    return error;
  }

  /** Without network there is often no login either, but that isn't what the user can mend. */
  private mapFailure(failure: unknown, defaultError?: AppError): unknown {
    const error = mapFailure(failure, defaultError);
    const isRefused = (error as Partial<AppError> | null)?.code === ServerErrorCodes.UNAUTHORIZED;
    return isRefused && this.network.offline
      ? createAppErrorByCode(ErrorCodes.UNKNOWN_NETWORK_ERROR)
      : error;
  }

  /** A list that can't be patched is at worst out of date: its readers never see the failure. */
  private patchCache<R>(
    cache: ApolloCache | null | undefined,
    action: string,
    neutralResult: R,
    patch: (cache: ApolloCache) => R,
  ): R {
    try {
      return patch(cache ?? this.requiredClient.cache);
    } catch (error) {
      if (this.debug) console.error(`[graphql] Error while ${action} cache: `, error);
      return neutralResult;
    }
  }
}
