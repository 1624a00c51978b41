/*
 * Sends the queries and mutations for reference tables and keeps the caches in step with the
 * changes. List reads build their request in `listQuery`, where a joined filter turns caching off,
 * and pass the answer through `toLoadResult`, which sets the `entityName` before models are made.
 * Writes first check that their records share one table, then that the network is there, and only
 * then send a mutation. Its cache update drops the cached reference lists, and the cached programs
 * follow once the mutation has succeeded.
 */
import { inject, Injectable } from '@angular/core';
import type { ApolloCache } from '@apollo/client/core';
import { map, Observable } from 'rxjs';
import { ListArguments, LoadResult, SortDirection } from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { FetchPolicy } from '@core/graphql/graphql-options';
import { EntitySource, Referential, ReferentialUtils, StatusIds } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { requireOnline } from '@core/network/require-online';
import { DataServiceOptions, ListDataService, TableDataService } from '@core/services/data-service';
import { ResponseCache } from '@core/storage/response-cache';
import { ReferentialFilter } from '@core/model/referential-filter';
import { modelsOrPlain } from '@core/services/model-or-plain';
import { referentialError } from '@core/services/referential-error-codes';
import { dropCachedPrograms } from './cached-programs';
import { dropCachedReferenceLists } from './cached-reference-lists';
import { copySaved } from './copy-saved';
import { listQueryVariables } from './list-query-variables';
import { ReferentialMutations, ReferentialQueries } from './referential.queries';

export interface ReferentialReadOptions extends DataServiceOptions {
  /**
   * Only an explicit false leaves out the total; unset asks for it.
   */
  withTotal?: boolean;
  /** False: plain records, as the server sent them. */
  toEntity?: boolean;
  /**
   * False silences the timing message of `loadAll`; true can't switch it on while the service
   * itself is not in debug mode.
   */
  debug?: boolean;
}

export interface ReferentialWriteOptions extends DataServiceOptions {
  /** Called after the service's own work on the cache. */
  update?: (cache: ApolloCache, result: { data?: unknown }) => void;
}

/** A reference table and the one that holds its levels. */
export interface ReferentialType {
  id: string;
  level?: string | null;
}

type Source = EntitySource<Referential>;
interface ListResult {
  data?: Source[] | null;
  total?: number;
}

/** Reads and edits the records of any reference table, which it is told by the filter's or the record's `entityName`. */
@Injectable({ providedIn: 'root' })
export class ReferentialService
  extends BaseGraphqlService
  implements
    TableDataService<Referential, ReferentialFilter>,
    ListDataService<Referential, ReferentialFilter>
{
  private readonly network = inject(NetworkService);
  /**
   * Holds the cached programs that have to go after a save or a delete.
   */
  private readonly responseCache = inject(ResponseCache);

  watchAll(
    ...args: ListArguments<ReferentialFilter, ReferentialReadOptions>
  ): Observable<LoadResult<Referential>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    // An empty `sortBy` also falls back to the label, because of `||`. A missing `entityName`
    // throws here, before there is an observable.
    const query = this.listQuery(offset, size, sortBy || 'label', sortDirection, filter, options);
    return this.graphql
      .watchQuery<ListResult>(query)
      .pipe(map((result) => toLoadResult(result, filter, options)));
  }

  async loadAll(
    ...args: ListArguments<ReferentialFilter, ReferentialReadOptions>
  ): Promise<LoadResult<Referential>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    // Unlike `watchAll`, this sorts by the searched attribute before it falls back to the label.
    const sort = sortBy || filter?.searchAttribute || 'label';
    const startTime = Date.now();
    const result = await this.graphql.query<ListResult>(
      this.listQuery(offset, size, sort, sortDirection, filter, options),
    );
    if (this._debug && options?.debug !== false) {
      const duration = Date.now() - startTime;
      console.debug(`${this._logPrefix} ${filter?.entityName} loaded in ${duration}ms`);
    }
    return toLoadResult(result, filter, options);
  }

  /** The records receive the identifiers and dates that the server gave them. */
  async saveAll(
    entities: Referential[],
    options?: ReferentialWriteOptions,
  ): Promise<Referential[]> {
    // Nothing to save needs no network: an empty or missing array comes straight back.
    if (!entities?.length) return entities;
    const [{ entityName }] = entities;
    if (!entityName)
      this.fail('SAVE_REFERENTIAL_ERROR', 'Could not save referential: missing entityName');
    // One Location among Gears refuses the whole batch, before any record has been changed or
    // sent.
    if (entities.some((entity) => entity.entityName !== entityName)) {
      this.fail(
        'SAVE_REFERENTIAL_ERROR',
        'Could not save referential: more than one entityName found in the array to save!',
      );
    }
    // Works on the caller's own objects, and has to come before `asObject()` so that the defaults
    // are sent too.
    entities.forEach((entity) => this.fillDefaultProperties(entity));
    // Rejects while offline, before the mutation exists, so that no change is left waiting to be
    // sent later.
    await requireOnline(this.network);
    await this.graphql.mutate<{ saveReferentials?: Source[] | null }>({
      mutation: ReferentialMutations.saveAll,
      variables: { referentials: entities.map((entity) => entity.asObject()) },
      error: referentialError('SAVE_REFERENTIAL_ERROR'),
      update: (cache, result) => {
        // New records are known by their label alone.
        const saved = result.data?.saveReferentials ?? [];
        // The server may answer in another order than it was asked, so position proves nothing.
        // The identifiers are in place before the caller's `update` runs, which can rely on them.
        copySaved(saved, entities, [(answer, entity) => answer.label === entity.label]);
        dropCachedReferenceLists(cache);
        options?.update?.(cache, result);
      },
    });
    // Reached only when the mutation succeeded. It is awaited, so a caller that reloads a program
    // after the save does not race with the clearing.
    await dropCachedPrograms(this.responseCache);
    return entities;
  }

  async save(entity: Referential, options?: ReferentialWriteOptions): Promise<Referential> {
    if (!entity.entityName) this.fail('SAVE_REFERENTIAL_ERROR', 'Missing entityName');
    // The record is completed in place, so the returned object is the one passed in.
    await this.saveAll([entity], options);
    return entity;
  }

  async deleteAll(entities: Referential[], options?: ReferentialWriteOptions): Promise<unknown> {
    // Records without an id were never stored and are skipped: of ids [1, none] only 1 is sent.
    const saved = entities.filter(({ id, entityName }) => id && entityName);
    // Comes before the network check, so dropping unsaved records also works offline.
    if (!saved.length) return undefined;
    const [{ entityName }] = saved;
    if (saved.some((entity) => entity.entityName !== entityName)) {
      this.fail(
        'DELETE_REFERENTIAL_ERROR',
        'Could not delete referentials: only one entityName is allowed',
      );
    }
    await requireOnline(this.network);
    const result = await this.graphql.mutate({
      mutation: ReferentialMutations.deleteAll,
      variables: { entityName, ids: saved.map(({ id }) => id) },
      error: referentialError('DELETE_REFERENTIAL_ERROR'),
      update: (cache, result) => {
        dropCachedReferenceLists(cache);
        options?.update?.(cache, result);
      },
    });
    await dropCachedPrograms(this.responseCache);
    return result;
  }

  /** Whether one of the records that the filter selects has the label. */
  async existsByLabel(
    label: string | null | undefined,
    filter: ReferentialFilter | null | undefined,
    options?: { fetchPolicy?: FetchPolicy },
  ): Promise<boolean> {
    if (!filter?.entityName || !label) {
      this.fail('LOAD_REFERENTIAL_ERROR', "Missing 'filter.entityName' or 'label'");
    }
    // The label given here replaces one that the filter may carry. The count comes from the server
    // unless the caller chooses another policy, and a missing total counts as 0, which means not
    // taken.
    const { total } = await this.graphql.query<{ total?: number }>({
      query: ReferentialQueries.count,
      variables: {
        entityName: filter.entityName,
        filter: ReferentialFilter.asPodObject({ ...filter, label }),
      },
      fetchPolicy: options?.fetchPolicy ?? 'network-only',
      error: referentialError('LOAD_REFERENTIAL_ERROR'),
    });
    return (total ?? 0) > 0;
  }

  /**
   * Stays open like any watched query; an answer without data becomes an empty array.
   */
  loadTypes(): Observable<ReferentialType[]> {
    return this.graphql
      .watchQuery<{ data?: ReferentialType[] | null }>({
        query: ReferentialQueries.loadTypes,
        error: referentialError('LOAD_REFERENTIAL_ERROR'),
      })
      .pipe(map((result) => result?.data ?? []));
  }

  async loadLevels(
    entityName: string,
    options?: { fetchPolicy?: FetchPolicy },
  ): Promise<Referential[]> {
    // Levels are taken from the cache when they are there, whereas lists ask the server by
    // default.
    const { data } = await this.graphql.query<ListResult>({
      query: ReferentialQueries.loadLevels,
      variables: { entityName },
      fetchPolicy: options?.fetchPolicy ?? 'cache-first',
      error: referentialError('LOAD_REFERENTIAL_LEVELS_ERROR'),
    });
    return (data ?? []).map((source) => ReferentialUtils.fromObject(source));
  }

  fillDefaultProperties(entity: Referential): void {
    // Fills in null and undefined only, so a status of 0 is kept.
    entity.statusId ??= StatusIds.ENABLE;
  }

  /**
   * Shared by `watchAll` and `loadAll`. As it throws directly, the first throws at the call while
   * the second, being async, rejects.
   */
  private listQuery(
    offset: number,
    size: number,
    sortBy: string,
    sortDirection: SortDirection | null | undefined,
    filter: ReferentialFilter | null | undefined,
    options: ReferentialReadOptions | undefined,
  ) {
    // `fail` returns `never`, which lets the compiler treat `filter` as present from here on.
    if (!filter?.entityName) this.fail('LOAD_REFERENTIAL_ERROR', 'Missing filter.entityName');
    const { loadAll, loadAllWithTotal } = ReferentialQueries;
    return {
      query: options?.withTotal === false ? loadAll : loadAllWithTotal,
      variables: {
        entityName: filter.entityName,
        ...listQueryVariables(offset, size, sortBy, sortDirection),
        filter: ReferentialFilter.asPodObject(filter),
      },
      fetchPolicy: fetchPolicyOf(filter, options?.fetchPolicy ?? 'network-only'),
      error: referentialError('LOAD_REFERENTIAL_ERROR'),
    };
  }

  /**
   * The reason goes to the console alone; callers get the error that belongs to the code.
   */
  private fail(name: Parameters<typeof referentialError>[0], reason: string): never {
    console.error(`${this._logPrefix} ${reason}`);
    throw referentialError(name);
  }
}

/**
 * The server shows a joined record's label and name in place of the record's own: such answers must stay out of the
 * cache, which would show them in all other lists.
 */
export function fetchPolicyOf<P extends FetchPolicy | undefined>(
  filter: ReferentialFilter | null | undefined,
  fetchPolicy: P,
): P | 'no-cache' {
  // The join wins over the policy that the caller asked for.
  return filter?.searchJoin ? 'no-cache' : fetchPolicy;
}

/** Records found through a join are told apart from the plain ones: "MetierTaxonGroup". */
export function joinedEntityName({ entityName, searchJoin }: ReferentialFilter): string {
  // 'Location' joined with 'TaxonGroup' gives 'LocationTaxonGroup'; without a join the name stays
  // 'Location'.
  return `${entityName}${searchJoin ?? ''}`;
}

function toLoadResult(
  result: ListResult | null | undefined,
  filter: ReferentialFilter | null | undefined,
  options: ReferentialReadOptions | undefined,
): LoadResult<Referential> {
  const entityName = joinedEntityName(filter ?? {});
  // A record that needs another name is copied first, because results from Apollo are shared with
  // its cache and must not be changed.
  const data = (result?.data ?? []).map((source) =>
    source.entityName === entityName ? source : { ...source, entityName },
  );
  return modelsOrPlain(ReferentialUtils, { data, total: result?.total }, options);
}
