/*
 * Reads metiers from the server or, when offline, from the storage of the device, and returns them
 * in the same form. loadAll() fills in the page, picks the source and converts the records;
 * suggest() is a search on top of it. load() reads one metier with its gear and taxon group, which
 * offline have to be put together from separate stored records. The two filter functions at the
 * end translate one MetierFilter for each source.
 */
import { inject, Injectable } from '@angular/core';
import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { isNil, ListArguments, LoadResult, toDateISOString } from '@core/functions';
import { DateValue } from '@core/functions/dates';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { FetchPolicy } from '@core/graphql/graphql-options';
import { EntitySource, StatusIds } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { DataServiceOptions, ListDataService } from '@core/services/data-service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { Metier } from '@referential/model/metier';
import { ReferentialFilter } from '@core/model/referential-filter';
import { referentialError } from '@core/services/referential-error-codes';
import { ReferentialFragments } from '@referential/model/referential-fragments';
import { listQueryVariables } from './list-query-variables';
import { suggestReferences } from './suggest-references';

/**
 * The levels of metiers are gears. With a program, a vessel and a date the server gives the metiers that the vessel has
 * practised around then; the device can't tell them apart.
 */
export interface MetierFilter extends ReferentialFilter {
  /**
   * These criteria are sent to the server; localFilter() doesn't take them over.
   */
  programLabel?: string;
  date?: DateValue;
  vesselId?: number;
  /** The trip being edited, whose own metiers don't count. */
  tripId?: number;
}

/**
 * Frozen because it is shared: whoever needs more criteria has to spread it into a new object.
 */
export const METIER_DEFAULT_FILTER: Readonly<MetierFilter> = Object.freeze({
  entityName: 'Metier',
  statusId: StatusIds.ENABLE,
});

export interface MetierListOptions extends DataServiceOptions {
  /** False: plain records, as the server sent them. */
  transformToEntity?: boolean;
}

export const MetierQueries = {
  /** The server has no count of these: their numbers tell it. */
  loadAll: gql`
    query Metiers(${PAGE_PARAMETERS}, $filter: MetierFilterVOInput) {
      metiers(${PAGE_ARGUMENTS}, filter: $filter) {
        ...ReferentialFragment
      }
      all: metiers(offset: 0, size: 1000, filter: $filter) {
        id
        entityName
      }
    }
    ${ReferentialFragments.referential}
  `,
  load: gql`
    query Metier($id: Int!) {
      metier(id: $id) {
        ...MetierFragment
      }
    }
    ${ReferentialFragments.metier}
  `,
};

/**
 * A metier as plain data, from the server or the storage, before Metier.fromObject() makes an
 * entity of it.
 */
type Source = EntitySource<Metier>;

/** Reads metiers for the fields of data forms. */
@Injectable({ providedIn: 'root' })
export class MetierRefService
  extends BaseGraphqlService
  implements ListDataService<Metier, MetierFilter>
{
  private readonly network = inject(NetworkService);
  private readonly entities = inject(EntitiesStorage);

  /** With its gear and taxon group. */
  async load(id: number, options?: { fetchPolicy?: FetchPolicy }): Promise<Metier | null> {
    if (isNil(id)) throw new Error("Missing argument 'id'");
    // Offline, the storage is used whatever fetch policy is given, unlike in loadAll().
    if (this.network.offline) return this.loadLocally(id);
    const { metier } = await this.graphql.query<{ metier?: Source | null }>({
      query: MetierQueries.load,
      variables: { id },
      fetchPolicy: options?.fetchPolicy,
    });
    // A metier that the server doesn't know ends up as null.
    return Metier.fromObject(metier) ?? null;
  }

  async loadAll(
    ...args: ListArguments<MetierFilter, MetierListOptions>
  ): Promise<LoadResult<Metier>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    // Refused even though the query itself would allow it. The caller sees a rejected promise, as
    // the method is async.
    if (!filter) {
      console.error(`${this._logPrefix} Missing filter`);
      throw referentialError('LOAD_REFERENTIAL_ERROR');
    }
    // The order falls back to the search attribute, then to 'label' in listQueryVariables(). With
    // nothing given, the page is the first 100 records, ascending.
    const sort = sortBy || filter.searchAttribute;
    const page = listQueryVariables(offset, size, sort, sortDirection);
    // A caller who insists on 'network-only' gets a request even when offline, and its error if it
    // fails, rather than stored data.
    const isLocal = this.network.offline && options?.fetchPolicy !== 'network-only';
    // Both sources take the same page and return data with a total; they differ in the filter, a
    // test function here and a plain object for the server.
    const { data, total } = isLocal
      ? await this.entities.loadAll<Source>('MetierVO', {
          ...page,
          filter: localFilter(filter),
        })
      : await this.query({ ...page, filter: asPodObject(filter) }, options);
    // Only an explicit false keeps the records plain; a missing option converts them.
    const isPlain = options?.transformToEntity === false;
    return {
      data: isPlain ? (data as Metier[]) : data.map((source) => Metier.fromObject(source)),
      total,
    };
  }

  suggest(value: unknown, filter?: MetierFilter | null): Promise<LoadResult<Metier>> {
    // The spread makes an object even of a null filter, so loadAll() doesn't refuse it. The text
    // typed in replaces any search text of the filter.
    return suggestReferences<Metier>(value, (size, searchText) =>
      this.loadAll(0, size, null, null, { ...filter, searchText }),
    );
  }

  /** The device has the names of target species under the numbers of their metiers, which say nothing to the server. */
  private async loadLocally(id: number): Promise<Metier | null> {
    // Takes the store name first, as the three stores read below differ in that.
    const read = (entityName: string, key: number) =>
      this.entities.load<Source & { levelId?: number }>(key, entityName);
    // Both are stored under the metier's id and can be read together. The gear has to wait,
    // because its key is the `levelId` of the metier.
    const [metier, taxonGroup] = await Promise.all([
      read('MetierVO', id),
      read('MetierTaxonGroupVO', id),
    ]);
    // Without the metier itself, a taxon group found under its id is of no use.
    if (!metier) return null;
    // The taxon group gets the negated id: for metier 12 it is -12, which can't be mistaken for a
    // number from the server. A metier without level has no gear, and a missing taxon group stays
    // undefined.
    return Metier.fromObject({
      ...metier,
      gear: isNil(metier.levelId) ? undefined : await read('GearVO', metier.levelId),
      taxonGroup: taxonGroup && { ...taxonGroup, id: -id },
    } as Source);
  }

  /**
   * Answers from the cache when it can, unless the caller sets another policy. A failure is
   * reported with the code for loading references.
   */
  private async query(
    variables: Record<string, unknown>,
    options: MetierListOptions | undefined,
  ): Promise<LoadResult<Source>> {
    const { metiers, all } = await this.graphql.query<{
      metiers?: Source[] | null;
      all?: unknown[] | null;
    }>({
      query: MetierQueries.loadAll,
      variables,
      fetchPolicy: options?.fetchPolicy ?? 'cache-first',
      error: referentialError('LOAD_REFERENTIAL_ERROR'),
    });
    // `all` holds the ids beyond the current page: with 45 matches and a page of 20, data has 20
    // records and total is 45. As the query asks for 1000 at most, the total doesn't exceed that.
    // It is undefined when `all` is absent.
    return { data: metiers ?? [], total: all?.length };
  }
}

/**
 * Keeps status and search text, the criteria applied to stored metiers. The others are dropped, so
 * an offline list can be longer than the server's.
 */
function localFilter({
  statusId,
  statusIds,
  searchText,
  searchAttribute,
  searchAttributes,
}: MetierFilter): ((metier: Source) => boolean) | undefined {
  return ReferentialFilter.searchFilter<Source>({
    statusId,
    statusIds,
    searchText,
    searchAttribute,
    searchAttributes,
  });
}

/**
 * Names each field that is sent, so others stay behind: `entityName`, which the default filter
 * carries, is not among them.
 */
function asPodObject(filter: MetierFilter): object {
  const { label, name, searchText, searchAttribute, levelIds, statusIds } =
    ReferentialFilter.asPodObject(filter);
  // Taken from the original filter, since these fields belong to metiers and not to the general
  // reference filter. The date is sent as ISO text.
  const { programLabel, date, vesselId, tripId } = filter;
  return {
    label,
    name,
    searchText,
    searchAttribute,
    levelIds,
    statusIds,
    programLabel,
    date: toDateISOString(date),
    vesselId,
    tripId,
  };
}
