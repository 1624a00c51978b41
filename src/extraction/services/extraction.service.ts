/*
 * Puts the extraction documents to the GraphQL server and turns the answers into model objects.
 * The list of types is a watched query known by its name, and a save has that query fetched again,
 * so watchers learn of the new product by themselves. Reading rows, asking for a file and saving
 * wait for `requireOnline` before they send anything. Rows and files are asked for with a short
 * reference to the type, while a save sends the object form of a copy, completed with its
 * recorder.
 */
import { inject, Injectable } from '@angular/core';
import { firstValueFrom, map, Observable } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { isNotNil, isNotNilOrBlank } from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { EntitySource, PlainObject, SAVE_AS_OBJECT_OPTIONS } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { requireOnline } from '@core/network/require-online';
import { DataServiceOptions } from '@core/services/data-service';
import { extractionError } from '@extraction/model/extraction-error-codes';
import { ExtractionFilter } from '@extraction/model/extraction-filter';
import { ExtractionResult } from '@extraction/model/extraction-result';
import { ExtractionType } from '@extraction/model/extraction-type';
import { ExtractionMutations, ExtractionQueries } from './extraction.queries';

type Source = EntitySource<ExtractionType>;

/**
 * Shared by a query that fails and an answer that has no rows object, so that callers meet the
 * same error in both cases.
 */
const ROWS_ERROR = extractionError(
  'LOAD_EXTRACTION_ROWS_ERROR',
  'EXTRACTION.ERROR.LOAD_ROWS_ERROR',
);

/** Lists what can be extracted, reads it as rows or as a file, and saves it as a product. */
@Injectable({ providedIn: 'root' })
export class ExtractionService extends BaseGraphqlService {
  private readonly accounts = inject(AccountService);
  private readonly network = inject(NetworkService);

  loadAll(): Promise<ExtractionType[]> {
    // Takes the first list and then unsubscribes, so no watch stays behind.
    return firstValueFrom(this.watchAll());
  }

  /** Always asks the server: products come and go, and are not for everybody. */
  watchAll(options?: DataServiceOptions): Observable<ExtractionType[]> {
    // The options come last and so override the defaults, such as the fetch policy. The query name
    // must stay the one that `refetchTypes` uses, or saved products would not reach the watchers.
    return this.mutableWatchQuery<{ data?: (Source | null)[] | null }>({
      queryName: 'LoadExtractionTypes',
      query: ExtractionQueries.types,
      arrayFieldName: 'data',
      fetchPolicy: 'network-only',
      newAnswerOnly: true,
      error: extractionError('LOAD_EXTRACTION_TYPES_ERROR', 'EXTRACTION.ERROR.LOAD_TYPES_ERROR'),
      ...options,
    }).pipe(
      map(({ data }) =>
        (data ?? []).filter(isUsable).map((type) => ExtractionType.fromObject(type)),
      ),
    );
  }

  async loadRows(
    type: ExtractionType,
    offset?: number,
    size?: number,
    sortBy?: string,
    sortDirection?: 'asc' | 'desc',
    filter?: ExtractionFilter,
    options?: DataServiceOptions,
  ): Promise<ExtractionResult> {
    await requireOnline(this.network);
    // A size of 0 counts as not given and becomes 100, while an offset is replaced just when it is
    // null or undefined. An empty `sortBy` is left out, and the direction is then still sent as
    // "asc".
    const { extractionRows } = await this.graphql.query<{
      extractionRows?: Partial<ExtractionResult> | null;
    }>({
      query: ExtractionQueries.rows,
      variables: {
        type: toReference(type),
        offset: offset ?? 0,
        size: size || 100,
        sortBy: sortBy || undefined,
        sortDirection: sortDirection || 'asc',
        filter,
      },
      fetchPolicy: options?.fetchPolicy ?? 'no-cache',
      error: ROWS_ERROR,
    });
    // The query can succeed and still give null here.
    if (!extractionRows) throw ROWS_ERROR;
    return ExtractionResult.fromObject(extractionRows);
  }

  /** Has the server write a file, and gives its address. */
  async downloadFile(
    type: ExtractionType,
    filter?: ExtractionFilter,
    options?: DataServiceOptions,
  ): Promise<string | undefined> {
    await requireOnline(this.network);
    const { extractionFile } = await this.graphql.query<{ extractionFile?: string | null }>({
      query: ExtractionQueries.file,
      variables: { type: toReference(type), filter },
      fetchPolicy: options?.fetchPolicy ?? 'network-only',
      error: extractionError(
        'DOWNLOAD_EXTRACTION_FILE_ERROR',
        'EXTRACTION.ERROR.DOWNLOAD_FILE_ERROR',
      ),
    });
    // The slash keeps the whole path of the peer: with a peer under `/api`, the answer `out/a.csv`
    // resolves to `/api/out/a.csv`, and without the slash to `/out/a.csv`. An answer that is a
    // complete address stays as it is, and an empty one gives undefined.
    return extractionFile ? new URL(extractionFile, `${this.network.peer?.url}/`).href : undefined;
  }

  /** Gives the product as the server has made it; the lists of types show it by then, also when its answer got lost. */
  async save(source: ExtractionType, filter?: ExtractionFilter): Promise<ExtractionType> {
    await requireOnline(this.network);
    // The defaults go into a clone, so the caller's type keeps its own values.
    const type = source.clone();
    this.fillDefaultProperties(type);
    const saving = this.graphql.mutate<{ data: Source }>({
      mutation: ExtractionMutations.save,
      variables: { type: this.asObject(type), filter },
      error: extractionError('SAVE_AGGREGATION_ERROR', 'ERROR.SAVE_DATA_ERROR'),
    });
    // `finally` runs after success and failure alike, and its promise is waited for: the save
    // settles once the lists have been fetched again. If that fetch fails, its error replaces the
    // outcome of the save.
    const { data } = await saving.finally(() => this.refetchTypes());
    return ExtractionType.fromObject(data);
  }

  /** For whoever has changed the products. */
  refetchTypes(): Promise<void> {
    return this.refetchMutableQuery({ queryName: 'LoadExtractionTypes' });
  }

  fillDefaultProperties(type: ExtractionType): void {
    // A type that exists already keeps its recorders as they are. For a new one, `??=` fills just
    // what is not set.
    if (!type.isNew) return;
    const { person, department } = this.accounts;
    type.recorderDepartment ??= department;
    // An account whose person has no id is not entered as recorder.
    if (isNotNil(person?.id)) type.recorderPerson ??= person;
  }

  asObject(type: ExtractionType): PlainObject {
    return type.asObject(SAVE_AS_OBJECT_OPTIONS);
  }
}

/** By which the server finds a type. */
export function toReference({
  category,
  label,
}: ExtractionType): Pick<ExtractionType, 'category' | 'label'> {
  // Picks two properties, so that the rest of a full type, such as its sheet names, is not sent
  // with each question for rows.
  return { category, label };
}

/**
 * Null entries and those with a missing or blank label are dropped with a warning, so one of them
 * doesn't make the whole list fail. It runs before `fromObject`, which therefore gets no null.
 */
function isUsable(type: Source | null): type is Source {
  if (isNotNilOrBlank(type?.label)) return true;
  console.warn('[extraction-service] Ignoring a type without label', type);
  return false;
}
