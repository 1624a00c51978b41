import { inject, Injectable } from '@angular/core';
import type { ApolloCache } from '@apollo/client/core';
import { TranslateService } from '@ngx-translate/core';
import {
  catchError,
  combineLatest,
  distinctUntilChanged,
  EMPTY,
  firstValueFrom,
  map,
  Observable,
  of,
  switchMap,
} from 'rxjs';
import { AccountService } from '@core/account/account.service';
import {
  isNil,
  isNilOrBlank,
  isNotNil,
  ListArguments,
  LoadResult,
  SortDirection,
} from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { CachedItem } from '@core/graphql/cached-lists';
import { FetchPolicy } from '@core/graphql/graphql-options';
import {
  DataEntity,
  EntityUtils,
  PlainObject,
  ReferentialUtils,
  SAVE_LOCALLY_AS_OBJECT_OPTIONS,
} from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { NetworkService } from '@core/network/network.service';
import { requireOnline } from '@core/network/require-online';
import {
  DataServiceOptions,
  EditorDataService,
  TableDataService,
} from '@core/services/data-service';
import { Outbox } from '@data/services/outbox';
import { Waiting, withWaiting } from '@data/services/outbox-waiting';
import { BatchUtils } from '@trip/model/batch-utils';
import {
  Operation,
  OperationAsObjectOptions,
  OperationReadOptions,
  OperationSource,
} from '@trip/model/operation';
import { OperationFilter } from '@trip/model/operation-filter';
import { copySavedNumbers } from '@trip/model/operation-numbers';
import { rankOperations } from '@trip/model/operation-ranks';
import { operationAsObject } from '@trip/model/operation-record';
import { tripError } from '@trip/model/trip-error-codes';
import { DeviceOperations } from './device-operations';
import { OperationCourier } from './operation-courier';
import {
  LOAD_OPERATION_ERROR,
  LOAD_OPERATIONS_ERROR,
  OperationRequests,
} from './operation-requests';
import { OperationMutations, OperationQueries, OperationSubscriptions } from './operation.queries';

export interface OperationListOptions extends DataServiceOptions, OperationReadOptions {
  /** With measurements, samples and catch. */
  fullLoad?: boolean;
  /** What was deleted on the device. */
  trash?: boolean;
  /** False leaves the ranks as they are stored: for what is sent or written back. */
  computeRankOrder?: boolean;
  /**
   * Waits for the answer of the server, and fails when that can't be read, nor was ever without network. Otherwise what is
   * on screen comes first, and without network at least what waits.
   */
  mustBeKnown?: boolean;
}

export interface OperationSaveOptions extends DataServiceOptions {
  /** For operations that don't name their trip yet. */
  tripId?: number;
  computeBatchRankOrder?: boolean;
  computeBatchIndividualCount?: boolean;
}

export interface OperationDeleteOptions extends DataServiceOptions {
  /** True by default: what is deleted on the device can be restored there. */
  trash?: boolean;
}

interface ListQuery {
  offset: number;
  size: number;
  sortBy: string;
  sortDirection: SortDirection;
}

/** A server may have nothing for an empty list. */
interface OperationList {
  data?: OperationSource[] | null;
}

const TYPE = Operation.TYPENAME;
const TRIP = 'TripVO';
const MAX_SIZE = 1000;
const LIST = 'LoadAll';
/** All of a trip, in one order for every list: without network, this is what can be read of the server's. */
const WHOLE_TRIP: ListQuery = {
  offset: 0,
  size: MAX_SIZE,
  sortBy: 'endDateTime',
  sortDirection: 'asc',
};

/**
 * The fishing operations of a trip. Those of a trip on the device are there, too. Those of a trip of the server are sent
 * at once, or wait until it can be reached, and stand in the lists meanwhile.
 */
@Injectable({ providedIn: 'root' })
export class OperationService
  extends BaseGraphqlService
  implements TableDataService<Operation, OperationFilter>, EditorDataService<Operation>
{
  /** While an operation is being loaded. It only informs. */
  loading = false;

  protected override _mutableWatchQueriesMaxCount = 2;
  private readonly network = inject(NetworkService);
  private readonly accounts = inject(AccountService);
  private readonly device = inject(DeviceOperations);
  private readonly requests = inject(OperationRequests);
  private readonly outbox = inject(Outbox);
  private readonly translate = inject(TranslateService);

  /** Also for those that leave with their trip. */
  readonly courier = new OperationCourier(
    this.graphql,
    this.requests,
    () => this.translate.instant('COMMON.DATE_TIME_PATTERN'),
    (cache, saved) => this.insertIntoLists(cache, saved),
  );

  constructor() {
    super();
    this.outbox.join(this.courier);
  }

  watchAll(
    ...args: ListArguments<OperationFilter, OperationListOptions>
  ): Observable<LoadResult<Operation>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    if (isNil(filter?.tripId)) {
      console.warn(
        `${this._logPrefix} Trying to load operations without 'filter.tripId'. Skipping.`,
      );
      return EMPTY;
    }
    const query = toQuery(offset, size, sortBy, sortDirection, options);
    const isWholeTrip = !offset && size < 0;
    const rows =
      filter.tripId < 0
        ? this.device.watchAll(filter, { ...query, trash: options?.trash }, options?.fullLoad)
        : this.watchWithWaiting(filter, query, options);
    return rows.pipe(
      map((sources) => {
        const data = sources.map((source) => Operation.fromObject(source, options));
        if (isWholeTrip && options?.computeRankOrder !== false) {
          rankOperations(data, sortBy, sortDirection);
        }
        return { data, total: data.length };
      }),
    );
  }

  watchAllByTrip(
    filter: OperationFilter,
    options?: OperationListOptions,
  ): Observable<LoadResult<Operation>> {
    return this.watchAll(0, -1, null, null, filter, options);
  }

  /** All of the trip, read once, from the server or the device. What waits to be sent is left out. */
  async loadAllByTrip(
    filter: OperationFilter,
    options?: OperationListOptions,
  ): Promise<LoadResult<Operation>> {
    const { tripId } = filter;
    if (isNil(tripId)) throw new Error("Missing argument 'filter.tripId'");
    const sources =
      tripId < 0
        ? await this.device.loadAll(filter, options?.fullLoad)
        : await this.requests.loadAllByTrip(tripId, options?.fullLoad);
    const data = sources.map((source) => Operation.fromObject(source, options));
    if (options?.computeRankOrder !== false) rankOperations(data);
    return { data, total: data.length };
  }

  /** Its number on the trip, as long as it is there. */
  watchRankOrder(
    operation: Operation,
    options?: OperationListOptions,
  ): Observable<number | undefined> {
    const { id, tripId } = operation;
    return this.watchAllByTrip({ tripId }, { fetchPolicy: 'cache-first', ...options }).pipe(
      map(({ data }) => data.find((other) => other.id === id)?.rankOrderOnPeriod),
    );
  }

  computeRankOrder(
    operation: Operation,
    options?: OperationListOptions,
  ): Promise<number | undefined> {
    return firstValueFrom(this.watchRankOrder(operation, options));
  }

  /** As it waits to be sent, else as the server or the device has it; also by the number that it had on the device. */
  async load(id: number, options?: { fetchPolicy?: FetchPolicy }): Promise<Operation | undefined> {
    if (isNil(id)) throw new Error("Missing argument 'id' ");
    this.loading = true;
    try {
      const read = (currentId: number) => this.read(currentId, options?.fetchPolicy);
      return Operation.fromObject(await this.outbox.loadNewest(TYPE, id, read));
    } finally {
      this.loading = false;
    }
  }

  listenChanges(id: number): Observable<Operation | undefined> {
    if (isNil(id)) throw new Error("Missing argument 'id' ");
    return this.graphql
      .subscribe<{ updateOperation?: OperationSource | null }>({
        query: OperationSubscriptions.listenChanges,
        variables: { id, interval: 10 },
        error: tripError(
          'SUBSCRIBE_OPERATION_ERROR',
          'TRIP.OPERATION.ERROR.SUBSCRIBE_OPERATION_ERROR',
        ),
      })
      .pipe(map((result) => Operation.fromObject(result?.updateOperation)));
  }

  async save(operation: Operation, options?: OperationSaveOptions): Promise<Operation> {
    const tripId = operation.tripId ?? options?.tripId;
    // The page may be open since before its trip was sent.
    operation.tripId = isNil(tripId) ? tripId : await this.outbox.findNumber(TRIP, tripId);
    if ((operation.tripId ?? 0) < 0) return this.saveLocally(operation, options);
    this.fillDefaultProperties(operation, options);
    const record = this.asObject(operation, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
    this.copyIdAndUpdateDate(await this.outbox.save(TYPE, record, options?.form), operation);
    return operation;
  }

  async saveAll(operations: Operation[], options?: OperationSaveOptions): Promise<Operation[]> {
    for (const operation of operations ?? []) await this.save(operation, { ...options });
    return operations;
  }

  /** For an operation of a trip on the device. Fails when one of both is no longer there. */
  async saveLocally(operation: Operation, options?: OperationSaveOptions): Promise<Operation> {
    operation.tripId ??= options?.tripId;
    if ((operation.tripId ?? 0) >= 0) throw new Error('Must be a local entity');
    this.fillDefaultProperties(operation, options);
    await this.device.save(operation);
    return operation;
  }

  /** New ones as the device keeps them, for the write that brings their trip there. */
  async toRecords(operations: Operation[]): Promise<PlainObject[]> {
    const records: PlainObject[] = [];
    for (const operation of operations) {
      this.fillDefaultProperties(operation);
      records.push(await this.device.toRecord(operation));
    }
    return records;
  }

  delete(operation: Operation, options?: OperationDeleteOptions): Promise<unknown> {
    return this.deleteAll([operation], options);
  }

  async deleteAll(operations: Operation[], options?: OperationDeleteOptions): Promise<void> {
    const isOfDevice = ({ tripId }: Operation) => (tripId ?? 0) < 0;
    const ofServer = operations.filter((operation) => !isOfDevice(operation));
    if (ofServer.some(({ id }) => id! >= 0)) await requireOnline(this.network);
    await this.device.deleteAll(operations.filter(isOfDevice), options?.trash !== false);
    await this.deleteOnServer(await this.giveUpWaiting(ofServer));
  }

  /** All operations that the device has of the trip, for good. */
  async deleteLocally(filter: OperationFilter): Promise<void> {
    if (isNil(filter?.tripId)) throw new Error("Missing arguments 'filter.tripId'");
    try {
      await this.device.deleteByTrip(filter);
    } catch (error) {
      const trip = JSON.stringify(filter);
      console.error(`${this._logPrefix} Failed to delete operations ${trip}`, error);
      throw error;
    }
  }

  fillDefaultProperties(operation: Operation, options?: OperationSaveOptions): void {
    const { startPosition, endPosition, measurements, catchBatch } = operation;
    [operation, startPosition, endPosition, ...measurements].forEach((entity) =>
      this.fillRecorderDepartment(entity),
    );
    if (startPosition) {
      startPosition.dateTime = operation.fishingStartDateTime ?? operation.startDateTime;
    }
    if (endPosition) {
      endPosition.dateTime =
        operation.fishingEndDateTime ?? operation.endDateTime ?? startPosition?.dateTime;
    }
    operation.tripId ??= options?.tripId;
    if (!catchBatch) return;
    if (isNilOrBlank(catchBatch.label)) catchBatch.label = AcquisitionLevelCodes.CATCH_BATCH;
    if (options?.computeBatchRankOrder) BatchUtils.computeRankOrder(catchBatch);
    if (options?.computeBatchIndividualCount) BatchUtils.computeIndividualCount(catchBatch);
  }

  /** Numbers of the device for the operation, its samples and its catch, where they have none. */
  fillOfflineDefaultProperties(operation: Operation): Promise<void> {
    return this.device.fillNumbers(operation);
  }

  asObject(operation: Operation, options?: OperationAsObjectOptions): PlainObject {
    return operationAsObject(operation, options);
  }

  /** Takes the numbers and dates that the server has given. */
  copyIdAndUpdateDate(saved: OperationSource | null | undefined, operation: Operation): void {
    copySavedNumbers(saved, operation);
  }

  private fillRecorderDepartment(entity: DataEntity | undefined): void {
    const { department } = this.accounts;
    if (entity && department && ReferentialUtils.isEmpty(entity.recorderDepartment)) {
      entity.recorderDepartment = department.clone();
    }
  }

  private async read(id: number, fetchPolicy?: FetchPolicy): Promise<OperationSource | undefined> {
    if (id >= 0) {
      const policy = this.network.offline ? 'cache-first' : (fetchPolicy ?? 'network-only');
      return this.requests.load(id, policy);
    }
    const stored = await this.device.load(id);
    if (!stored) throw LOAD_OPERATION_ERROR;
    return stored;
  }

  private watchWithWaiting(
    filter: OperationFilter,
    query: ListQuery,
    options?: OperationListOptions,
  ): Observable<OperationSource[]> {
    const accepts = OperationFilter.searchFilter(filter)!;
    return this.network.onNetworkStatusChanges.pipe(
      map(() => this.network.offline),
      distinctUntilChanged(),
      switchMap((offline) => {
        const isWhole = offline || query.size < 0;
        return combineLatest([
          this.watchServer(filter, isWhole ? WHOLE_TRIP : query, offline, options),
          this.watchOutbox(filter),
        ]).pipe(
          map(([rows, entries]) => {
            if (!isWhole && !entries.length) return rows;
            // New ones stand on the first page.
            const isFirst = isWhole || !query.offset;
            const shown = isFirst ? entries : entries.filter(({ record }) => record.id >= 0);
            const all = withWaiting(rows, shown, offline).filter(accepts);
            const sorted = EntityUtils.sort(all, query.sortBy, query.sortDirection);
            return isWhole ? pageOf(sorted, query) : sorted;
          }),
        );
      }),
    );
  }

  private watchOutbox(filter: OperationFilter): Observable<Waiting<OperationSource>[]> {
    return this.outbox.watch<OperationSource>(TYPE, ({ tripId }) => tripId === filter.tripId);
  }

  /** Without network, what was read before. */
  private watchServer(
    filter: OperationFilter,
    query: ListQuery,
    offline: boolean,
    options?: OperationListOptions,
  ): Observable<OperationSource[]> {
    const { fullLoad, fetchPolicy, mustBeKnown } = options ?? {};
    const before = firstValueFrom(this.watchOutbox(filter));
    const compareWithDevice = async (data: OperationSource[]) => {
      const isWhole = query === WHOLE_TRIP && isNil(filter.excludeId) && data.length < MAX_SIZE;
      if (isWhole) await this.outbox.forgetMissing(TYPE, await before, data);
      await this.outbox.lookForUnanswered(TYPE);
    };
    const rows = this.mutableWatchQuery<OperationList>({
      queryName: LIST,
      query: fullLoad ? OperationQueries.loadAll : OperationQueries.loadAllLight,
      arrayFieldName: 'data',
      insertFilterFn: OperationFilter.searchFilter(filter) as (item: unknown) => boolean,
      variables: { ...query, filter },
      fetchPolicy: offline ? 'cache-first' : fetchPolicy,
      newAnswerOnly: mustBeKnown,
      onNewAnswer: (answer) => void compareWithDevice((answer as OperationList).data ?? []),
      error: LOAD_OPERATIONS_ERROR,
    }).pipe(
      map(({ data }) => data ?? []),
      switchMap((data) =>
        query === WHOLE_TRIP && !offline && data.length >= MAX_SIZE
          ? this.requests.loadAllByTrip(filter.tripId!, fullLoad)
          : of(data),
      ),
    );
    return offline && !mustBeKnown ? rows.pipe(catchError(() => of([]))) : rows;
  }

  /** Gives those that the server has. */
  private async giveUpWaiting(operations: Operation[]): Promise<number[]> {
    const ids = operations.map(({ id }) => id).filter(isNotNil);
    const known = ids.filter((id) => id >= 0);
    for (const id of ids.filter((other) => other < 0)) {
      if (await this.outbox.delete(TYPE, id)) continue;
      const sent = (await this.outbox.load(TYPE, id))?.sent;
      if (sent) known.push(sent.id);
    }
    return known;
  }

  private async deleteOnServer(ids: number[]): Promise<void> {
    if (!ids.length) return;
    await requireOnline(this.network);
    await this.graphql.mutate({
      mutation: OperationMutations.deleteAll,
      variables: { ids },
      update: (cache) => {
        this.removeFromMutableCachedQueryByIds(cache, { queryName: LIST, ids });
      },
    });
    await this.outbox.forget(TYPE, ids);
  }

  private insertIntoLists(cache: ApolloCache, saved: OperationSource): void {
    const { metier, physicalGear } = saved;
    const gear = metier?.gear ?? physicalGear?.gear;
    const data = { ...saved, metier: metier && { ...metier, gear } } as CachedItem;
    this.insertIntoMutableCachedQuery(cache, { queryName: LIST, data });
  }
}

function pageOf<T>(rows: T[], { offset, size }: ListQuery): T[] {
  return rows.slice(offset, size < 0 ? undefined : offset + size);
}

function toQuery(
  offset: number,
  size: number,
  sortBy: string | null | undefined,
  sortDirection: SortDirection | null | undefined,
  options?: OperationListOptions,
): ListQuery {
  const [column, direction] = options?.trash
    ? (['updateDate', 'desc'] as const)
    : (['endDateTime', 'asc'] as const);
  return {
    offset: offset || 0,
    size: size ?? -1,
    sortBy: sortBy && sortBy !== 'id' ? sortBy : column,
    sortDirection: sortDirection || direction,
  };
}
