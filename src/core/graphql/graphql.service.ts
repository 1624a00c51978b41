import { Injectable } from '@angular/core';
import type {
  ApolloCache,
  ApolloClient,
  InMemoryCache,
  ObservableQuery,
  OperationVariables,
} from '@apollo/client/core';
import { Observable, Subject } from 'rxjs';
import { AppError } from '@core/functions/app-error';
import {
  AddManyToCachedList,
  CachedItem,
  CachedList,
  InsertIntoCachedList,
  UpdateInCachedList,
} from './cached-lists';
import {
  GraphqlMutateOptions,
  GraphqlQueryOptions,
  GraphqlSubscribeOptions,
} from './graphql-options';

/**
 * The application's one GraphQL client. It lives as long as the application and is pointed at a server each time the
 * connection is made anew.
 */
@Injectable({ providedIn: 'root' })
export class GraphqlService {
  /**
   * The client speaks to its server, nobody is authenticated yet. What needs the login joins the connection sequence
   * instead, as the account service does.
   */
  readonly onStart: Observable<void> = new Subject<void>();
  readonly onNetworkError: Observable<AppError> = new Subject<AppError>();

  get started(): boolean {
    throw new Error('to come');
  }

  get client(): ApolloClient | undefined {
    throw new Error('to come');
  }

  get cache(): InMemoryCache | undefined {
    throw new Error('to come');
  }

  start(): Promise<void> {
    throw new Error('to come');
  }

  ready(): Promise<void> {
    throw new Error('to come');
  }

  stop(): Promise<void> {
    throw new Error('to come');
  }

  restart(): Promise<void> {
    throw new Error('to come');
  }

  setAuthToken(_token: string | null | undefined): void {
    throw new Error('to come');
  }

  setAuthBasic(_credentials: string | null | undefined): void {
    throw new Error('to come');
  }

  /**
   * Public key of who is logged in, online or offline; nothing after a logout. Mutations that are held back belong to
   * their user, and are sent when the same one is there again.
   */
  setUser(_pubkey: string | null | undefined): void {
    throw new Error('to come');
  }

  clearCache(_client?: ApolloClient): Promise<void> {
    throw new Error('to come');
  }

  resetClient(_client?: ApolloClient): Promise<void> {
    throw new Error('to come');
  }

  query<T, V extends OperationVariables = OperationVariables>(
    _options: GraphqlQueryOptions<V>,
  ): Promise<T> {
    throw new Error('to come');
  }

  watchQuery<T, V extends OperationVariables = OperationVariables>(
    _options: GraphqlQueryOptions<V>,
  ): Observable<T> {
    throw new Error('to come');
  }

  watchQueryRef<T, V extends OperationVariables = OperationVariables>(
    _options: GraphqlQueryOptions<V>,
  ): ObservableQuery<T, V> {
    throw new Error('to come');
  }

  queryRefValuesChanges<T, V extends OperationVariables = OperationVariables>(
    _queryRef: ObservableQuery<T, V>,
    _options?: { error?: AppError },
  ): Observable<T> {
    throw new Error('to come');
  }

  /** Settles with the server's answer, also when the mutation is held back; `update` sees the offline answer first. */
  mutate<T, V extends OperationVariables = OperationVariables>(
    _options: GraphqlMutateOptions<T, V>,
  ): Promise<T> {
    throw new Error('to come');
  }

  subscribe<T, V extends OperationVariables = OperationVariables>(
    _options: GraphqlSubscribeOptions<V>,
  ): Observable<T> {
    throw new Error('to come');
  }

  toAppError(_value: unknown): AppError | string | undefined {
    throw new Error('to come');
  }

  createAppErrorByCode(_code: number): AppError | undefined {
    throw new Error('to come');
  }

  getI18nErrorMessageByCode(_code: number): string | undefined {
    throw new Error('to come');
  }

  insertIntoQueryCache<T extends CachedItem>(
    _cache: ApolloCache | null | undefined,
    _options: InsertIntoCachedList<T>,
  ): void {
    throw new Error('to come');
  }

  addManyToQueryCache<T extends CachedItem>(
    _cache: ApolloCache | null | undefined,
    _options: AddManyToCachedList<T>,
  ): void {
    throw new Error('to come');
  }

  removeFromCachedQueryById(
    _cache: ApolloCache | null | undefined,
    _options: CachedList & { ids: number | string },
  ): boolean {
    throw new Error('to come');
  }

  removeFromCachedQueryByIds(
    _cache: ApolloCache | null | undefined,
    _options: CachedList & { ids: (number | string)[] },
  ): number {
    throw new Error('to come');
  }

  updateToQueryCache<T extends CachedItem>(
    _cache: ApolloCache | null | undefined,
    _options: UpdateInCachedList<T>,
  ): void {
    throw new Error('to come');
  }
}
