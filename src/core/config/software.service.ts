/*
 * Reads a record by identifier or by label through one query, and saves it through a mutation.
 * Both ways of reading go through loadQuery, which hands on the fetch policy and builds a Software
 * from the answer. Saving updates the caller's own object instead of building a new one.
 */
import { Injectable } from '@angular/core';
import type { OperationVariables } from '@apollo/client/core';
import type { DocumentNode } from 'graphql';
import { NEVER, Observable } from 'rxjs';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { FetchPolicy } from '@core/graphql/graphql-options';
import { EntityUtils } from '@core/model';
import { referentialError } from '@core/services/referential-error-codes';
import { Software, SoftwareSource } from './software';
import { SAVE_SOFTWARE_MUTATION, SOFTWARE_QUERY } from './software.queries';

export interface LoadSoftwareOptions {
  fetchPolicy?: FetchPolicy;
}

const LOAD_ERROR = referentialError('LOAD_SOFTWARE_ERROR', 'ERROR.LOAD_SOFTWARE_ERROR');
const SAVE_ERROR = referentialError('SAVE_SOFTWARE_ERROR', 'ERROR.SAVE_SOFTWARE_ERROR');

/** Reads and saves the options of one program that works with the server. */
@Injectable({ providedIn: 'root' })
export class SoftwareService<T extends Software = Software> extends BaseGraphqlService {
  load(id: number, options?: LoadSoftwareOptions): Promise<T | undefined> {
    // The cast is for the compiler alone: loadQuery builds a Software, so a subclass with a richer
    // T has to build its records by overriding loadQuery.
    return this.loadQuery(SOFTWARE_QUERY, { id }, options) as Promise<T | undefined>;
  }

  async existsByLabel(label: string): Promise<boolean> {
    // The cache could miss a label that was taken elsewhere since, so the server is asked.
    const options: LoadSoftwareOptions = { fetchPolicy: 'network-only' };
    const software = await this.loadQuery(SOFTWARE_QUERY, { label }, options);
    return EntityUtils.isNotEmpty(software, 'id');
  }

  /** The given record gets its identifier and update date from the server. */
  async save(entity: T): Promise<T> {
    const { saveSoftware } = await this.graphql.mutate<{ saveSoftware?: SoftwareSource }>({
      mutation: SAVE_SOFTWARE_MUTATION,
      variables: { software: entity.asObject() },
      error: SAVE_ERROR,
    });
    EntityUtils.copyIdAndUpdateDate(saveSoftware, entity);
    return entity;
  }

  delete(_entity: T): Promise<never> {
    throw new Error('Not implemented yet!');
  }

  /** Servers don't tell of these changes. */
  listenChanges(_id: number): Observable<T> {
    // Neither emits nor completes: a caller that waits for a first value waits until it
    // unsubscribes.
    return NEVER;
  }

  async loadQuery(
    query: DocumentNode,
    variables: OperationVariables,
    options?: LoadSoftwareOptions,
  ): Promise<Software | undefined> {
    const { software } = await this.graphql.query<{ software?: SoftwareSource | null }>({
      query,
      variables,
      fetchPolicy: options?.fetchPolicy,
      error: LOAD_ERROR,
    });
    // No record comes out as undefined, even where the reader gives null.
    return Software.fromObject(software) ?? undefined;
  }
}
