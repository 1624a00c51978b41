/*
 * Serves PMFMs to lists, editors and suggestions, and tells which PMFMs belong to a group of
 * parameter labels. Lists and suggestions pass through one function that chooses the document and
 * builds the variables. The question about groups goes to the server, or offline to the groups
 * that executeImport has put on the device. Its answers pass through the response cache under one
 * cache group, which saving and deleting clear.
 */
import { inject, Injectable } from '@angular/core';
import type { DocumentNode } from 'graphql';
import { EMPTY, map, Observable } from 'rxjs';
import { CryptoService } from '@core/account/crypto.service';
import {
  isNilOrBlank,
  isNotNil,
  JobUtils,
  ListArguments,
  LoadResult,
  SortDirection,
} from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { FetchPolicy } from '@core/graphql/graphql-options';
import { EntitySource, EntityUtils, MINIFY_REMOTE_OPTIONS, StatusIds } from '@core/model';
import { ParameterLabelGroups } from '@core/model/model-constants';
import { NetworkService } from '@core/network/network.service';
import { EditorDataService, ListDataService, TableDataService } from '@core/services/data-service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { ResponseCache, Unkept } from '@core/storage/response-cache';
import { Pmfm } from '@referential/model/pmfm';
import { ReferentialFilter } from '@core/model/referential-filter';
import { modelsOrPlain } from '@core/services/model-or-plain';
import { referentialError } from '@core/services/referential-error-codes';
import { dropCachedPrograms } from './cached-programs';
import { dropCachedReferenceLists } from './cached-reference-lists';
import { copySaved } from './copy-saved';
import { listQueryVariables } from './list-query-variables';
import { PmfmMutations, PmfmQueries } from './pmfm.queries';
import { ReferentialRefService } from './referential-ref.service';
import { fetchPolicyOf, ReferentialReadOptions, ReferentialService } from './referential.service';
import { suggestReferences } from './suggest-references';

/** `levelLabels` are labels of parameters: a PMFM's level is its parameter. */
export type PmfmFilter = ReferentialFilter;

/**
 * If several options are set, query wins over withDetails, and withDetails over withTotal.
 */
export interface PmfmListOptions extends ReferentialReadOptions {
  /** Replaces the service's own documents. */
  query?: DocumentNode;
  /** With parameter (and its values), matrix, fraction, method and unit. */
  withDetails?: boolean;
}

/** The server sorts by codes, and "INDIVIDUAL" comes after "BATCH". */
export const INDIVIDUALS_FIRST = { by: 'matrix', direction: 'desc' } as const;

/**
 * The cached identifiers are all filed under CACHE_GROUP, so they can be dropped together without
 * knowing which labels were asked for.
 */
export const PMFM_CACHE_KEYS = {
  CACHE_GROUP: 'pmfm',
  PMFM_IDS_BY_PARAMETER_LABEL: 'pmfmIdsByParameter',
} as const;

/**
 * The import writes under this name and the offline search reads under it, so both must use the
 * same one.
 */
const GROUP_STORE = 'ParameterGroupVO';

type Source = EntitySource<Pmfm>;
/** On the device, which can't tell what parameter a PMFM has. */
interface ImportedGroup {
  /**
   * Merely the position in the imported list. Groups are looked up by label.
   */
  id: number;
  label: string;
  pmfmIds: number[];
}
interface ListResult {
  data?: Source[] | null;
  total?: number;
}

/** Reads, suggests and edits PMFMs, and finds those that measure a group of parameters. */
@Injectable({ providedIn: 'root' })
export class PmfmService
  extends BaseGraphqlService
  implements
    TableDataService<Pmfm, PmfmFilter>,
    ListDataService<Pmfm, PmfmFilter>,
    EditorDataService<Pmfm>
{
  private readonly referentials = inject(ReferentialService);
  private readonly referentialRefs = inject(ReferentialRefService);
  private readonly network = inject(NetworkService);
  private readonly cache = inject(ResponseCache);
  private readonly crypto = inject(CryptoService);
  private readonly entities = inject(EntitiesStorage);

  async existsByLabel(
    label: string | null | undefined,
    filter?: PmfmFilter | null,
  ): Promise<boolean> {
    // A blank label is answered here, without asking the server.
    if (isNilOrBlank(label)) return false;
    return this.referentials.existsByLabel(label, { ...filter, entityName: 'Pmfm' });
  }

  async load(id: number, options?: { fetchPolicy?: FetchPolicy }): Promise<Pmfm | undefined> {
    const { data } = await this.graphql.query<{ data?: Source | null }>({
      query: PmfmQueries.load,
      variables: { id },
      fetchPolicy: options?.fetchPolicy,
      error: referentialError('LOAD_REFERENTIAL_ERROR'),
    });
    return Pmfm.fromObject(data);
  }

  watchAll(...args: ListArguments<PmfmFilter, PmfmListOptions>): Observable<LoadResult<Pmfm>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    return this.graphql
      .watchQuery<ListResult>(listQuery(offset, size, sortBy, sortDirection, filter, options))
      .pipe(map((result) => modelsOrPlain(Pmfm, result)));
  }

  async loadAll(...args: ListArguments<PmfmFilter, PmfmListOptions>): Promise<LoadResult<Pmfm>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    const result = await this.graphql.query<ListResult>(
      listQuery(offset, size, sortBy, sortDirection, filter, options),
    );
    return modelsOrPlain(Pmfm, result, options);
  }

  /** PMFMs with their parameter, matrix, fraction, method and unit. */
  suggest(
    value: unknown,
    filter?: PmfmFilter | null,
    sort?: { by: string; direction: SortDirection },
  ): Promise<LoadResult<Pmfm>> {
    // Sorts by the caller's wish, else by the attribute that is searched: INDIVIDUALS_FIRST gives
    // "matrix", descending. The typed text overrides a searchText in the filter. The chosen
    // document has no count, so the answer carries no total from the server.
    return suggestReferences(value, (size, searchText) =>
      this.loadAll(
        0,
        size,
        sort?.by ?? filter?.searchAttribute,
        sort?.direction,
        { ...filter, searchText },
        { query: PmfmQueries.loadAllWithParts },
      ),
    );
  }

  /** The PMFM receives the identifier and dates that the server gave. */
  async save(pmfm: Pmfm): Promise<Pmfm> {
    // Must come before asObject() below, or the default status would be missing from what is sent.
    this.fillDefaultProperties(pmfm);
    await this.graphql.mutate<{ data?: Source | null }>({
      mutation: PmfmMutations.save,
      variables: { data: pmfm.asObject(MINIFY_REMOTE_OPTIONS) },
      error: referentialError('SAVE_REFERENTIAL_ERROR'),
      update: (cache, result) => {
        // The outer "data" is that of every GraphQL answer, the inner one the alias in the
        // mutation.
        this.copyIdAndUpdateDate(result.data?.data, pmfm);
        dropCachedReferenceLists(cache);
      },
    });
    // Reached only when the server has accepted the save; after a failure both caches stay. The
    // two don't depend on each other and run together.
    await Promise.all([this.clearCache(), dropCachedPrograms(this.cache)]);
    return pmfm;
  }

  async saveAll(pmfms: Pmfm[]): Promise<Pmfm[]> {
    // Sends one mutation for each PMFM, all at once. If one fails the promise rejects, though
    // others may be stored already. A missing list is returned as it is.
    return pmfms && Promise.all(pmfms.map((pmfm) => this.save(pmfm)));
  }

  async delete(pmfm: Pmfm): Promise<unknown> {
    pmfm.entityName = 'Pmfm';
    const result = await this.referentials.deleteAll([pmfm]);
    // Follows the deletion: cleared earlier, the cache could be filled again with the deleted
    // identifier while the server is still at work.
    await this.clearCache();
    return result;
  }

  async deleteAll(_pmfms: Pmfm[]): Promise<unknown> {
    throw new Error('Not implemented yet');
  }

  listenChanges(id: number): Observable<Pmfm> {
    console.warn(`${this._logPrefix} Changes of PMFM #${id} on the server are not followed`);
    return EMPTY;
  }

  /** For each group of parameter labels, the identifiers of the PMFMs that measure one of them. */
  async loadIdsGroupByParameterLabels(
    labelsByGroup: Record<string, string[]>,
    options?: { cache?: boolean },
  ): Promise<Record<string, number[]>> {
    // Without the cache, the answer is neither looked up there nor put there.
    if (options?.cache === false) return this.findIdsByGroup(labelsByGroup);
    // The digest gives each set of groups an entry of its own with a short key. It covers the JSON
    // text, so the same groups in another order make another entry.
    const digest = this.crypto.sha256(JSON.stringify(labelsByGroup)).substring(0, 8);
    return this.cache.getOrSet(
      `${PMFM_CACHE_KEYS.PMFM_IDS_BY_PARAMETER_LABEL}|${digest}`,
      () =>
        JobUtils.askAgain(async () => {
          // Read before the search starts, at the moment when findIdsByGroup chooses its source by
          // the same state. After the await the network may have changed, and an answer from the
          // device could pass for one from the server.
          const isLocal = this.network.offline;
          const ids = await this.findIdsByGroup(labelsByGroup);
          return isLocal ? new Unkept(ids) : ids;
        }),
      PMFM_CACHE_KEYS.CACHE_GROUP,
    );
  }

  /** Takes the groups onto the device by which fish are labelled and listed: without network, nothing else tells them. */
  async executeImport(): Promise<void> {
    // Asks the server directly and not through findIdsByGroup, which would offline return the very
    // groups that are to be replaced.
    const groups = await JobUtils.askAgain(() => this.askIdsByGroup(ParameterLabelGroups));
    // Groups A with 5 and 9 and B with none become two records: id 0, label A, pmfmIds 5 and 9;
    // and id 1, label B with an empty list.
    const data = Object.entries(groups).map(([label, pmfmIds], id): ImportedGroup => ({
      id,
      label,
      pmfmIds,
    }));
    // The reset matters because the numbering starts at 0 each time: records of a longer earlier
    // list would otherwise remain.
    await this.entities.saveAll(data, { entityName: GROUP_STORE, reset: true });
  }

  fillDefaultProperties(pmfm: Pmfm): void {
    pmfm.statusId ??= StatusIds.ENABLE;
  }

  copyIdAndUpdateDate(saved: Source | null | undefined, pmfm: Pmfm): void {
    // Without an answer the PMFM keeps what it had.
    if (!saved) return;
    EntityUtils.copyIdAndUpdateDate(saved, pmfm);
    // Unlike the saving of a parameter, this passes no rules for matching values by label or
    // place.
    copySaved((saved.qualitativeValues ?? []).filter(isNotNil), pmfm.qualitativeValues ?? [], []);
  }

  private async findIdsByGroup(
    labelsByGroup: Record<string, string[]>,
  ): Promise<Record<string, number[]>> {
    if (!this.network.offline) return this.askIdsByGroup(labelsByGroup);
    const { data } = await this.entities.loadAll<ImportedGroup>(GROUP_STORE);
    // A group that was not imported yields an empty list, not an error.
    const idsOf = (group: string) => data.find(({ label }) => label === group)?.pmfmIds ?? [];
    // Offline only the names of the groups count, and the labels under them are not looked at. A
    // name therefore has to be one from ParameterLabelGroups to find anything.
    return Object.fromEntries(Object.keys(labelsByGroup).map((group) => [group, idsOf(group)]));
  }

  private async askIdsByGroup(
    labelsByGroup: Record<string, string[]>,
  ): Promise<Record<string, number[]>> {
    // Plain objects are enough, since only the identifiers are read from them.
    const pmfmsByGroup = await this.referentialRefs.loadAllGroupByLevels(
      { entityName: 'Pmfm', statusIds: [StatusIds.ENABLE, StatusIds.TEMPORARY] },
      { levelLabels: labelsByGroup },
      // From the server alone: a network that is lost meanwhile must not pass for empty groups.
      { toEntity: false, fetchPolicy: 'network-only' },
    );
    // Keeps the names of the groups and reduces each PMFM to its identifier, leaving out those
    // that have none.
    return Object.fromEntries(
      Object.entries(pmfmsByGroup).map(([group, pmfms]) => [
        group,
        pmfms.map(({ id }) => id).filter(isNotNil),
      ]),
    );
  }

  private clearCache(): Promise<void> {
    return this.cache.clearGroup(PMFM_CACHE_KEYS.CACHE_GROUP);
  }
}

/**
 * Shared by watchAll and loadAll, and so by suggest. A missing filter is treated as an empty one,
 * and the filter also has a say in the fetch policy.
 */
function listQuery(...args: ListArguments<PmfmFilter, PmfmListOptions>) {
  const [offset, size, sortBy, sortDirection, filter, options] = args;
  return {
    query: options?.query ?? documentOf(options),
    variables: {
      ...listQueryVariables(offset, size, sortBy, sortDirection),
      filter: ReferentialFilter.asPodObject(filter ?? {}),
    },
    fetchPolicy: fetchPolicyOf(filter, options?.fetchPolicy),
    error: referentialError('LOAD_REFERENTIAL_ERROR'),
  };
}

/**
 * A total has to be asked for here, while the list of persons counts unless told not to. Details
 * come with a total in any case.
 */
function documentOf(options: PmfmListOptions | undefined): DocumentNode {
  if (options?.withDetails) return PmfmQueries.loadAllWithDetails;
  return options?.withTotal ? PmfmQueries.loadAllWithTotal : PmfmQueries.loadAll;
}
