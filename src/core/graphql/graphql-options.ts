import type { ApolloCache, OperationVariables } from '@apollo/client/core';
import type { DocumentNode } from 'graphql';
import { AppError } from '@core/functions/app-error';

export type FetchPolicy = 'cache-first' | 'network-only' | 'cache-and-network' | 'no-cache';

export interface GraphqlQueryOptions<V extends OperationVariables = OperationVariables> {
  query: DocumentNode;
  variables?: V;
  fetchPolicy?: FetchPolicy;
  /** Stands for a failure that has no code of its own. */
  error?: AppError;
  /** Milliseconds after which a silent server counts as unreachable. */
  timeout?: number;
  /** For a question about the login itself: one whose time is over must not keep its user from the next one. */
  withoutToken?: boolean;
}

export type GraphqlSubscribeOptions<V extends OperationVariables = OperationVariables> = Omit<
  GraphqlQueryOptions<V>,
  'fetchPolicy' | 'timeout' | 'withoutToken'
>;

/** What a mutation tells the handlers on its way to the server. */
export interface MutationContext {
  /** Keep the mutation on the device until the server has accepted it. */
  tracked?: boolean;
  /** Server type name, ":" and identifier ("TripVO:12"): mutations of one record are sent one after another. */
  serializationKey?: string;
  /** How the user knows the record; shown when the server refuses a mutation that was held back. */
  recordName?: string;
  /** User and server for whom the record was made: it leaves only in this name. */
  owner?: string;
  [key: string]: unknown;
}

/** Called with the offline answer first, then with the server's. */
export type MutationUpdate<T = unknown> = (cache: ApolloCache, result: { data?: T | null }) => void;

export interface GraphqlMutateOptions<T, V extends OperationVariables = OperationVariables> {
  mutation: DocumentNode;
  variables?: V;
  context?: MutationContext;
  /** Answer given at once while offline; a function may also fill the context. */
  offlineResponse?: T | ((context: MutationContext) => Promise<T>);
  optimisticResponse?: T;
  update?: MutationUpdate<T>;
  /** The answer stays out of the client's cache, which would merge two records of one identifier. */
  fetchPolicy?: 'no-cache';
  refetchQueries?: { query: DocumentNode; variables?: OperationVariables }[];
  awaitRefetchQueries?: boolean;
  error?: AppError;
}
