/*
 * Reads and changes products over GraphQL and turns the answers into model objects. The lists come
 * from one named query that stays watched; save and delete have it fetched again, along with the
 * types of ExtractionService. Cells, values by technical column and their bounds go through ask,
 * which requires a connection and by default keeps the answers out of the cache. toVariables gives
 * these three requests the same type, stratum and filter.
 */
import { inject, Injectable } from '@angular/core';
import type { FeatureCollection } from 'geojson';
import { firstValueFrom, map, Observable } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { AppError, isNil, isNotNil } from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { SAVE_AS_OBJECT_OPTIONS, StatusIds } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { requireOnline } from '@core/network/require-online';
import { DataServiceOptions } from '@core/services/data-service';
import { AggregationStrata } from '@extraction/model/aggregation-strata';
import {
  AggregationType,
  AggregationTypeFilter,
  AggregationTypeSource,
} from '@extraction/model/aggregation-type';
import { ExtractionColumn } from '@extraction/model/extraction-column';
import { extractionError } from '@extraction/model/extraction-error-codes';
import { ExtractionFilter } from '@extraction/model/extraction-filter';
import { ExtractionType } from '@extraction/model/extraction-type';
import { AggregationMutations, AggregationQueries } from './aggregation.queries';
import { ExtractionService, toReference } from './extraction.service';

/** The aggregated value of each value of a stratum's technical column. */
export type AggregatedValues = Record<string, number>;

export interface MinMax {
  min: number;
  max: number;
}

/**
 * load uses the same code with a message of its own, for one product instead of the list.
 */
const LIST_ERROR = extractionError(
  'LOAD_EXTRACTION_GEO_TYPES_ERROR',
  'EXTRACTION.ERROR.LOAD_GEO_TYPES_ERROR',
);
const GEO_JSON_ERROR = extractionError(
  'LOAD_EXTRACTION_GEO_JSON_ERROR',
  'EXTRACTION.ERROR.LOAD_GEO_JSON_ERROR',
);

/** Products: lists and edits them, and reads what the map and its chart show of them. */
@Injectable({ providedIn: 'root' })
export class AggregationService extends BaseGraphqlService {
  private readonly extractions = inject(ExtractionService);
  private readonly accounts = inject(AccountService);
  private readonly network = inject(NetworkService);

  loadAll(): Promise<AggregationType[]> {
    // Takes the first answer and then stops watching, so later refetches don't reach this caller.
    return firstValueFrom(this.watchAll());
  }

  watchAll(
    filter?: AggregationTypeFilter,
    options?: DataServiceOptions,
  ): Observable<AggregationType[]> {
    // The query name is the one that refetchTypes uses to find this query: renamed here alone, the
    // lists would no longer follow a save or a delete. An answer without data gives an empty list.
    return this.mutableWatchQuery<{ data?: AggregationTypeSource[] | null }>({
      queryName: 'LoadAggregationTypes',
      query: AggregationQueries.loadAll,
      variables: { filter },
      arrayFieldName: 'data',
      fetchPolicy: options?.fetchPolicy ?? 'network-only',
      newAnswerOnly: true,
      error: LIST_ERROR,
    }).pipe(map(({ data }) => (data ?? []).map((type) => AggregationType.fromObject(type))));
  }

  async load(id: number, options?: DataServiceOptions): Promise<AggregationType | undefined> {
    const { aggregationType } = await this.graphql.query<{
      aggregationType?: AggregationTypeSource | null;
    }>({
      query: AggregationQueries.load,
      variables: { id },
      fetchPolicy: options?.fetchPolicy ?? 'network-only',
      error: { ...LIST_ERROR, message: 'EXTRACTION.ERROR.LOAD_GEO_TYPE_ERROR' },
    });
    return AggregationType.fromObject(aggregationType);
  }

  /** The columns of a sheet, with their values. */
  async loadColumns(
    type: ExtractionType,
    sheet: string | undefined,
    options?: DataServiceOptions,
  ): Promise<ExtractionColumn[]> {
    // Checked before the request, so that being offline ends the call here.
    await requireOnline(this.network);
    const { aggregationColumns } = await this.graphql.query<{
      aggregationColumns?: Partial<ExtractionColumn>[] | null;
    }>({
      query: AggregationQueries.columns,
      variables: { type: toReference(type), sheet },
      fetchPolicy: options?.fetchPolicy ?? 'network-only',
      error: extractionError('LOAD_EXTRACTION_ROWS_ERROR', 'EXTRACTION.ERROR.LOAD_ROWS_ERROR'),
    });
    return ExtractionColumn.fromList(aggregationColumns ?? []);
  }

  /**
   * One slice of the cells; whoever wants all asks until a slice is not full. No answer is a failure, which must not be
   * taken for the last slice.
   */
  async loadGeoJson(
    type: ExtractionType,
    strata: AggregationStrata,
    offset = 0,
    size = 1000,
    filter?: ExtractionFilter,
    options?: DataServiceOptions,
  ): Promise<FeatureCollection> {
    // With 2500 cells and the default size, the offsets 0, 1000 and 2000 give 1000, 1000 and 500
    // cells, and the third slice is the last. With exactly 2000, a third request is needed, which
    // finds none.
    const { aggregationGeoJson } = await this.ask<{
      aggregationGeoJson?: FeatureCollection | null;
    }>(
      AggregationQueries.geoJson,
      // In no order, the server could repeat cells in a later slice and leave out others.
      { ...toVariables(type, strata, filter), offset, size, sortBy: strata.spatialColumnName },
      GEO_JSON_ERROR,
      options,
    );
    // A collection without features is an answer and passes; null or undefined is not.
    if (!aggregationGeoJson) throw GEO_JSON_ERROR;
    return aggregationGeoJson;
  }

  async loadAggByTech(
    type: ExtractionType,
    strata: AggregationStrata,
    filter?: ExtractionFilter,
    options?: DataServiceOptions,
  ): Promise<AggregatedValues | undefined> {
    const { aggregationTech } = await this.ask<{
      aggregationTech?: { data?: AggregatedValues | null } | null;
    }>(
      AggregationQueries.tech,
      toVariables(type, strata, filter),
      extractionError('LOAD_EXTRACTION_TECH_ERROR', 'EXTRACTION.ERROR.LOAD_TECH_ERROR'),
      options,
    );
    // Here a missing answer is not an error, unlike in loadGeoJson: the caller gets undefined and
    // has to allow for it.
    return aggregationTech?.data ?? undefined;
  }

  /** Over all years, so that the charts of an animation have one scale. */
  async loadAggMinMaxByTech(
    type: ExtractionType,
    strata: AggregationStrata,
    filter?: ExtractionFilter,
    options?: DataServiceOptions,
  ): Promise<MinMax> {
    const { aggregationTechMinMax } = await this.ask<{
      aggregationTechMinMax?: Partial<MinMax> | null;
    }>(
      AggregationQueries.techMinMax,
      toVariables(type, strata, filter),
      extractionError('LOAD_EXTRACTION_MIN_MAX_TECH_ERROR', 'EXTRACTION.ERROR.LOAD_MIN_MAX_ERROR'),
      options,
    );
    const { min, max } = aggregationTechMinMax ?? {};
    // Each bound falls back to 0 on its own, so an answer with only a max of 12 gives 0 to 12, and
    // no answer gives 0 to 0.
    return { min: min ?? 0, max: max ?? 0 };
  }

  /**
   * Gives the product as the server has made it; the lists of types show it by then, also when its answer got lost: who
   * doesn't see it would make it again.
   */
  async save(source: AggregationType, filter?: ExtractionFilter): Promise<AggregationType> {
    await requireOnline(this.network);
    const type = AggregationType.fromObject(source);
    this.fillDefaultProperties(type);
    const saving = this.graphql.mutate<{ data: AggregationTypeSource }>({
      mutation: AggregationMutations.save,
      variables: { type: type.asObject(SAVE_AS_OBJECT_OPTIONS), filter },
      error: extractionError('SAVE_AGGREGATION_ERROR', 'ERROR.SAVE_DATA_ERROR'),
    });
    // The mutation has been started but not awaited, so that finally can run after success and
    // failure alike. It waits for the lists, then hands on the answer or the error of the save;
    // should the refetch itself fail, its error takes their place.
    const { data } = await saving.finally(() => this.refetchTypes());
    return AggregationType.fromObject(data);
  }

  async delete(type: AggregationType | null | undefined): Promise<void> {
    // Checked first, so that a product that was never saved fails here, before the connection is
    // looked at.
    if (isNil(type?.id)) throw new Error('Missing type or type.id');
    await requireOnline(this.network);
    await this.graphql.mutate({
      mutation: AggregationMutations.delete,
      variables: { ids: [type.id] },
    });
    await this.refetchTypes();
  }

  async deleteAll(types: (AggregationType | null | undefined)[]): Promise<void> {
    // Drops what has no identifier: of a product 4, a new one and a null, only 4 is deleted. The
    // deletes run at the same time, each followed by its own refetch; if one fails, the call
    // rejects while the others go on.
    await Promise.all(types.filter((type) => isNotNil(type?.id)).map((type) => this.delete(type)));
  }

  fillDefaultProperties(type: AggregationType): void {
    const { person, department } = this.accounts;
    // The department is judged by its identifier, since an object without one names no department;
    // the recorder is filled in only when there is none. A saved product keeps its label and
    // recorders.
    if (type.isNew) {
      type.label = `${type.format}-${Date.now()}`;
      if (isNil(type.recorderDepartment?.id)) type.recorderDepartment = department;
      type.recorderPerson ??= person;
    }
    // Comes after the label, which it uses: with the format AGG and a clock at 5000, the label is
    // AGG-5000 and an empty name becomes Aggregation on AGG-5000. An empty text is replaced as
    // well, while ??= below would keep a status of 0.
    type.name ||= `Aggregation on ${type.label}`;
    type.statusId ??= StatusIds.TEMPORARY;
    type.description ||= `Created by ${person?.firstName} ${person?.lastName}`;
  }

  /** A year of cells is some megabytes: the client's cache, which is written to the device, must not grow by them. */
  private async ask<T>(
    query: typeof AggregationQueries.geoJson,
    variables: Record<string, unknown>,
    error: AppError,
    options?: DataServiceOptions,
  ): Promise<T> {
    await requireOnline(this.network);
    // A fetch policy in the options wins over no-cache, so a caller that passes one decides for
    // itself whether the answer is stored.
    return this.graphql.query<T>({
      query,
      variables,
      error,
      fetchPolicy: options?.fetchPolicy ?? 'no-cache',
    });
  }

  private async refetchTypes(): Promise<void> {
    // A product can show in both lists, so both are fetched again, at the same time; the promise
    // ends when both are done.
    await Promise.all([
      this.refetchMutableQuery({ queryName: 'LoadAggregationTypes' }),
      this.extractions.refetchTypes(),
    ]);
  }
}

/**
 * The type is cut down by toReference and the stratum becomes a plain object for sending. Without
 * a filter, the variable is undefined and drops out of the JSON of the request.
 */
function toVariables(
  type: ExtractionType,
  strata: AggregationStrata,
  filter?: ExtractionFilter,
): Record<string, unknown> {
  return { type: toReference(type), strata: strata.asObject(SAVE_AS_OBJECT_OPTIONS), filter };
}
