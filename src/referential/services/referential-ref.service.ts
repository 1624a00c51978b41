/*
 * Serves reference records to forms and copies whole tables onto the device. A read takes one of
 * two ways, chosen by readsLocally: the GraphQL server, or EntitiesStorage while the network is
 * off. Both start from the same page variables and end in modelsOrPlain, so callers get one shape.
 * An import fetches a table page by page, then replaces the copy on the device under the name that
 * storeOf computes when reading. Taxon names have their own query and filter, and therefore their
 * own methods beside the general ones.
 */
import { inject, Injectable } from '@angular/core';
import { Dayjs } from 'dayjs';
import { BehaviorSubject, map, Observable } from 'rxjs';
import {
  AppError,
  fromDateISOString,
  JobOptions,
  JobUtils,
  ListArguments,
  LoadResult,
  SortDirection,
} from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { FetchPolicy } from '@core/graphql/graphql-options';
import { EntitySource, isInUse, ReferentialRef, StatusIds } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { ListDataService, TableDataService } from '@core/services/data-service';
import { EntitiesStorage, EntitiesStorageQuery } from '@core/storage/entities-storage';
import { ReferentialFilter } from '@core/model/referential-filter';
import { modelsOrPlain } from '@core/services/model-or-plain';
import { referentialError } from '@core/services/referential-error-codes';
import { TaxonName } from '@referential/model/taxon';
import { taxonGroupIdsOf, TaxonNameRefFilter } from '@referential/model/taxon-name-ref-filter';
import { ListQueryVariables, listQueryVariables } from './list-query-variables';
import { IMPORTED_ENTITY_NAMES, importFilter, speciesLevelIds } from './reference-import';
import { ReferentialRefQueries } from './referential-ref.queries';
import {
  fetchPolicyOf,
  joinedEntityName,
  ReferentialReadOptions,
  ReferentialService,
} from './referential.service';
import { suggestReferences } from './suggest-references';

export type ReferentialRefFilter = ReferentialFilter;

/** Exactly one of the two: for each group, the levels of its records. */
export interface ReferentialGroupBy {
  /**
   * A key is a group name that comes back as a key of the result; the records of its levels share
   * one list.
   */
  levelIds?: Record<string, number[]>;
  levelLabels?: Record<string, string[]>;
}

export interface ReferentialImportOptions extends JobOptions {
  entityNames?: string[];
  /**
   * Left out, enabled and temporary records are taken. Taxon names are imported with the enabled
   * status whatever stands here.
   */
  statusIds?: number[];
}

export interface ReferentialImportEntityOptions extends JobOptions {
  entityName?: string;
  statusIds?: number[];
  /** Only the records of these levels, in place of the usual ones. */
  levelIds?: number[];
}

/**
 * What either source gives before conversion. A total is missing when the query didn't ask for
 * one, so the readers that promise a number fall back on the length of data.
 */
interface ListResult<S> {
  data?: S[] | null;
  total?: number;
}
type RefSource = EntitySource<ReferentialRef>;

/**
 * Reads light records of any reference table for forms: from the server, or from the device, which keeps a copy for work
 * without the network.
 */
@Injectable({ providedIn: 'root' })
export class ReferentialRefService
  extends BaseGraphqlService
  implements
    TableDataService<ReferentialRef, ReferentialRefFilter>,
    ListDataService<ReferentialRef, ReferentialRefFilter>
{
  /**
   * Used by the import alone: it reads full records, where the queries of this service read light
   * ones.
   */
  private readonly referentials = inject(ReferentialService);
  private readonly network = inject(NetworkService);
  private readonly entities = inject(EntitiesStorage);

  /**
   * The source is chosen once, at the call, so a stream doesn't change over when the network comes
   * or goes; the caller has to watch again. As the method isn't async, a missing table name throws
   * at once instead of failing inside the stream.
   */
  watchAll(
    ...args: ListArguments<ReferentialRefFilter, ReferentialReadOptions>
  ): Observable<LoadResult<ReferentialRef>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    this.checkFilter(filter);
    const page = listQueryVariables(offset, size, sortBy || filter.searchAttribute, sortDirection);
    const results: Observable<ListResult<RefSource>> = this.readsLocally(options)
      ? this.entities.watchAll<RefSource>(storeOf(filter), localQuery(page, filter))
      : this.graphql.watchQuery<ListResult<RefSource>>(listQuery(page, filter, options));
    return results.pipe(map((result) => modelsOrPlain(ReferentialRef, result, options)));
  }

  async loadAll(
    ...args: ListArguments<ReferentialRefFilter, ReferentialReadOptions>
  ): Promise<LoadResult<ReferentialRef>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    // Comes before the check of the filter because loadAllLocally makes the same check itself.
    if (this.readsLocally(options)) {
      return this.loadAllLocally(offset, size, sortBy, sortDirection, filter, options);
    }
    this.checkFilter(filter);
    const page = listQueryVariables(offset, size, sortBy || defaultSort(filter), sortDirection);
    const result = await this.graphql.query<ListResult<RefSource>>(
      listQuery(page, filter, options),
    );
    return modelsOrPlain(ReferentialRef, withJoinedName(result, filter), options);
  }

  /** A table that was never imported is empty. */
  async loadAllLocally(
    ...args: ListArguments<ReferentialRefFilter, ReferentialReadOptions>
  ): Promise<LoadResult<ReferentialRef>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    this.checkFilter(filter);
    const page = listQueryVariables(offset, size, sortBy || defaultSort(filter), sortDirection);
    const result = await this.entities.loadAll<RefSource>(
      storeOf(filter),
      localQuery(page, filter),
    );
    const { data, total } = modelsOrPlain(ReferentialRef, withJoinedName(result, filter), options);
    return { data, total: total ?? data.length };
  }

  async loadById(
    id: number,
    entityName: string,
    options?: ReferentialReadOptions,
  ): Promise<ReferentialRef | undefined> {
    // A page of one with the identifier as filter takes the same way as a list, the device
    // included. No match leaves data empty and gives undefined, not an error.
    const { data } = await this.loadAll(0, 1, null, null, { id, entityName }, options);
    return data[0];
  }

  suggest(
    value: unknown,
    filter?: ReferentialRefFilter | null,
    sortBy?: string | null,
    sortDirection?: SortDirection | null,
    options?: ReferentialReadOptions,
  ): Promise<LoadResult<ReferentialRef>> {
    // suggestReferences turns the typed value into a page size and a search text. The text is
    // spread last, so it wins over one already in the filter. The table name must still come from
    // the filter, or loadAll rejects.
    return suggestReferences(value, (size, searchText) =>
      this.loadAll(0, size, sortBy, sortDirection, { ...filter, searchText }, options),
    );
  }

  /** Species and subspecies, unless the filter says otherwise. */
  async loadAllTaxonNames(
    ...args: ListArguments<TaxonNameRefFilter, ReferentialReadOptions>
  ): Promise<LoadResult<TaxonName>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    // A filter is required, but not its entityName, since the table is fixed here.
    if (!filter) this.fail('Missing filter');
    const page = listQueryVariables(offset, size, sortBy || filter.searchAttribute, sortDirection);
    const result: ListResult<EntitySource<TaxonName>> = this.readsLocally(options)
      ? await this.entities.loadAll<EntitySource<TaxonName>>('TaxonNameVO', {
          ...page,
          filter: TaxonNameRefFilter.searchFilter(filter),
        })
      : await this.queryTaxonNames(page, filter, options);
    // Unless withTotal is set, the server's way brings no total and the length of the page stands
    // in: a page of 10 out of 2000 then tells 10.
    const { data, total = data.length } = modelsOrPlain(TaxonName, result, options);
    return { data, total };
  }

  suggestTaxonNames(
    value: unknown,
    filter?: TaxonNameRefFilter | null,
  ): Promise<LoadResult<TaxonName>> {
    return suggestReferences(value, (size, searchText) => {
      const searched = { ...filter, entityName: 'TaxonName', searchText };
      // Asks for the total so that a field can tell how many names match beyond the page it shows.
      return this.loadAllTaxonNames(0, size, null, null, searched, { withTotal: true });
    });
  }

  /** When reference data last changed on the server; nothing when it doesn't answer. */
  async lastUpdateDate(options?: { fetchPolicy?: FetchPolicy }): Promise<Dayjs | undefined> {
    // The default policy goes past the cache, since a cached date would hide a later change. A
    // failure is logged and gives undefined, so callers need no catch of their own.
    try {
      const { lastUpdateDate } = await this.graphql.query<{ lastUpdateDate?: string }>({
        query: ReferentialRefQueries.lastUpdateDate,
        fetchPolicy: options?.fetchPolicy ?? 'network-only',
      });
      return fromDateISOString(lastUpdateDate);
    } catch (error) {
      const { message } = error as AppError;
      console.error(`[referential-ref] Cannot get remote lastUpdateDate: ${message}`, error);
      return undefined;
    }
  }

  /** At most 1000 records for each group. */
  async loadAllGroupByLevels(
    filter: ReferentialRefFilter,
    groupBy: ReferentialGroupBy,
    options?: ReferentialReadOptions,
  ): Promise<Record<string, ReferentialRef[]>> {
    if (!filter?.entityName) throw new Error("Missing 'filter.entityName' argument");
    const { levelIds, levelLabels } = groupBy ?? {};
    const levels = levelIds ?? levelLabels;
    // An empty map would pass the next check and return an empty object, as if the groups had no
    // records.
    if (levels && !Object.keys(levels).length) throw new Error("Missing 'levelLabelsMap' argument");
    if (!levels || (levelIds && levelLabels)) {
      throw new Error(
        "Invalid groupBy value: one (and only one) required: 'levelIds' or 'levelLabels'",
      );
    }
    const key = levelIds ? 'levelIds' : 'levelLabels';
    const load = async ([name, group]: [string, unknown[]]) => {
      // Without any level the server would send the records of all levels.
      if (!group?.length) return [name, []];
      // The group's levels replace those of the same key in the filter: for SEX: ['SEX',
      // 'GENDER'], the records are read with levelLabels ['SEX', 'GENDER'] whatever the filter had
      // there.
      const groupFilter = { ...filter, [key]: group };
      // The total is not returned, so it isn't asked for unless the options say so; they are
      // spread last and win.
      const { data } = await this.loadAll(0, 1000, 'id', 'asc', groupFilter, {
        withTotal: false,
        ...options,
      });
      return [name, data];
    };
    // The groups load at the same time. If one fails, the whole call rejects and the other groups
    // are lost to the caller.
    return Object.fromEntries(await Promise.all(Object.entries(levels).map(load)));
  }

  /** Takes reference tables onto the device. The first failure ends it; the tables before that one stay replaced. */
  async executeImport(
    progression: BehaviorSubject<number>,
    options: ReferentialImportOptions = {},
  ): Promise<void> {
    const { entityNames = IMPORTED_ENTITY_NAMES, maxProgression = 100, statusIds } = options;
    const startTime = Date.now();
    // One share more than there are tables, so the import ends short of its maximum: 100 over 11
    // tables gives steps of about 8.33 and stops near 91.7.
    const step = maxProgression / (entityNames.length + 1);
    console.info(`${this._logPrefix} Starting importation of ${entityNames.length} referential...`);
    // Each table is awaited before the next begins. This keeps the order of the names, and a
    // failure leaves the later tables untouched.
    for (const entityName of entityNames) {
      await this.executeImportEntity(progression, { entityName, statusIds, maxProgression: step });
    }
    console.info(
      `${this._logPrefix} Successfully import ${entityNames.length} entities in ${Date.now() - startTime}ms`,
    );
  }

  /**
   * Gathers the whole table in memory before the copy on the device is changed, so a page that
   * fails leaves the old copy as it was.
   */
  async executeImportEntity(
    progression: BehaviorSubject<number>,
    options: ReferentialImportEntityOptions,
  ): Promise<void> {
    const { entityName, levelIds, maxProgression = 100 } = options;
    if (!entityName) throw new Error("Missing 'opts.entityName'");
    const filter = importFilter(
      entityName,
      options.statusIds ?? [StatusIds.ENABLE, StatusIds.TEMPORARY],
    );
    // Must come before the fetch: the same filter decides which records are asked for and, in
    // replaceImported, which stored ones give way.
    if (levelIds) filter.levelIds = levelIds;
    try {
      const { data } = await JobUtils.fetchAllPages<object>(
        (offset, size) => this.loadImportPage(offset, size, filter),
        progression,
        { maxProgression, logPrefix: this._debug ? this._logPrefix : undefined },
      );
      // Stored under the name of the import, not of the filter. MetierTaxonGroup is asked as
      // Metier with a join, and would overwrite the records of Metier if filter.entityName were
      // used.
      await this.replaceImported(`${entityName}VO`, data, filter);
    } catch (error) {
      const { details, message } = error as AppError;
      // Takes the most precise cause at hand: the message within details, then details itself,
      // then the outer message. It serves the log alone; the error goes on unchanged and ends
      // executeImport.
      const reason = (details as Error | undefined)?.message || details || message;
      console.error(`${this._logPrefix} Failed to import ${entityName}: ${reason}`);
      throw error;
    }
  }

  /** Those of other levels stay until their own import: cut off in between, a prepared device would lack them. */
  private async replaceImported(
    entityName: string,
    data: object[],
    { levelIds }: ReferentialFilter,
  ): Promise<void> {
    // Must be read before the save, which resets the table. With levelIds [1, 2], a stored record
    // of level 3 is kept, while one of level 2 or without a level gives way to the new data.
    // Without levelIds nothing is kept.
    const { data: others } = await this.entities.loadAll<{ levelId?: number }>(entityName, {
      filter: ({ levelId }) => !!levelIds && !!levelId && !levelIds.includes(levelId),
    });
    await this.entities.saveAll([...others, ...data], { entityName, reset: true });
  }

  async saveAll(_entities: ReferentialRef[]): Promise<ReferentialRef[]> {
    throw new Error('Not implemented yet');
  }

  async deleteAll(_entities: ReferentialRef[]): Promise<unknown> {
    throw new Error('Not implemented yet');
  }

  /** Past the client's cache: tens of thousands of records would fill it, and take several times as long. */
  private async loadImportPage(
    offset: number,
    size: number,
    filter: ReferentialFilter,
  ): Promise<LoadResult<object>> {
    // Taxon names have a query of their own, and their pages come without a total.
    if (filter.entityName === 'TaxonName') {
      const page = listQueryVariables(offset, size, 'id', 'asc');
      const { data } = await this.queryTaxonNames(page, filter, { fetchPolicy: 'no-cache' });
      return { data: data ?? [] };
    }
    // Sorting by identifier gives the pages a fixed order, so that one continues where the last
    // ended. The count goes with the first page alone: 2500 locations take three requests, of
    // which one counts.
    return this.referentials.loadAll(offset, size, 'id', 'asc', filter, {
      fetchPolicy: 'no-cache',
      toEntity: false,
      withTotal: offset === 0,
    });
  }

  /**
   * The total is the length of the second list in the answer, and stays undefined when withTotal
   * is off, which is the default here, unlike in listQuery.
   */
  private async queryTaxonNames(
    page: ListQueryVariables,
    filter: TaxonNameRefFilter,
    { withTotal = false, fetchPolicy = 'cache-first' }: ReferentialReadOptions = {},
  ): Promise<ListResult<EntitySource<TaxonName>>> {
    const { loadTaxonNames, loadTaxonNamesWithTotal } = ReferentialRefQueries;
    const { data, all } = await this.graphql.query<
      ListResult<EntitySource<TaxonName>> & { all?: unknown[] }
    >({
      query: withTotal ? loadTaxonNamesWithTotal : loadTaxonNames,
      variables: { ...page, filter: taxonNameFilterInput(filter) },
      fetchPolicy,
      error: referentialError('LOAD_REFERENTIAL_ERROR'),
    });
    return { data, total: all?.length };
  }

  /**
   * The network-only policy asks the server even while offline, for callers that must not get the
   * device's copy.
   */
  private readsLocally(options: { fetchPolicy?: FetchPolicy } | undefined): boolean {
    return this.network.offline && options?.fetchPolicy !== 'network-only';
  }

  /**
   * After this call TypeScript takes the filter as present. An empty table name counts as missing.
   */
  private checkFilter(
    filter: ReferentialRefFilter | null | undefined,
  ): asserts filter is ReferentialRefFilter {
    if (!filter?.entityName) this.fail('Missing filter.entityName');
  }

  /**
   * The return type never lets the code after a call rely on the filter. The reason goes to the
   * console, and the caller gets the coded error alone.
   */
  private fail(reason: string): never {
    console.error(`${this._logPrefix} ${reason}`);
    throw referentialError('LOAD_REFERENTIAL_ERROR');
  }
}

/**
 * Sorts by what is searched: searchAttributes ['label', 'name'] sort by label, unless
 * searchAttribute is set. With neither, listQueryVariables receives undefined.
 */
function defaultSort(filter: ReferentialRefFilter): string | undefined {
  return filter.searchAttribute || filter.searchAttributes?.[0];
}

/**
 * Counts unless withTotal is exactly false, so leaving the option out costs a count on the server.
 */
function listQuery(
  page: ListQueryVariables,
  filter: ReferentialRefFilter,
  options: ReferentialReadOptions | undefined,
) {
  const { loadAll, loadAllWithTotal } = ReferentialRefQueries;
  return {
    query: options?.withTotal === false ? loadAll : loadAllWithTotal,
    variables: {
      ...page,
      entityName: filter.entityName,
      filter: ReferentialFilter.asPodObject(filter),
    },
    fetchPolicy: fetchPolicyOf(filter, options?.fetchPolicy ?? 'cache-first'),
    error: referentialError('LOAD_REFERENTIAL_ERROR'),
  };
}

/**
 * Has to match the name that executeImportEntity stores under: Metier joined with TaxonGroup gives
 * MetierTaxonGroupVO.
 */
function storeOf(filter: ReferentialRefFilter): string {
  return `${joinedEntityName(filter)}VO`;
}

function localQuery(
  page: ListQueryVariables,
  filter: ReferentialRefFilter,
): EntitiesStorageQuery<RefSource> {
  // A filter may yield no test at all; then each record that is offered passes.
  const isFound = ReferentialFilter.searchFilter<RefSource>(filter) ?? (() => true);
  // Programs stay on the device after their time.
  const isOffered = filter.statusIds ? () => true : isInUse;
  // Naming statuses, even as an empty list, turns the check for use off and leaves the choice to
  // the filter.
  return { ...page, filter: (record) => isOffered(record) && isFound(record) };
}

/**
 * Marks joined records with the joined name, as Metier alone would point to another table. It
 * makes copies, so records that the source may still hold stay unchanged.
 */
function withJoinedName(
  result: ListResult<RefSource>,
  filter: ReferentialRefFilter,
): ListResult<RefSource> {
  if (!filter.searchJoin) return result;
  const entityName = joinedEntityName(filter);
  return { ...result, data: result.data?.map((source) => ({ ...source, entityName })) };
}

/**
 * Sends just these five fields, so the entityName that suggestTaxonNames sets doesn't reach the
 * server. The species levels stand in for missing levelIds, but an empty list is sent as it is.
 */
function taxonNameFilterInput(filter: TaxonNameRefFilter): object {
  const { searchText, searchAttribute, levelIds, statusIds } =
    ReferentialFilter.asPodObject(filter);
  return {
    searchText,
    searchAttribute,
    levelIds: levelIds ?? speciesLevelIds(),
    statusIds,
    taxonGroupIds: taxonGroupIdsOf(filter),
  };
}
