import { Injectable } from '@angular/core';
import { Observable } from 'rxjs';
import { LoadResult, SortDirection } from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { FetchPolicy } from '@core/graphql/graphql-options';
import { EntitySource, PlainObject } from '@core/model';
import {
  DataServiceOptions,
  EditorDataService,
  TableDataService,
} from '@core/services/data-service';
import {
  Operation,
  OperationAsObjectOptions,
  OperationReadOptions,
  OperationSource,
} from '@trip/model/operation';
import { OperationFilter } from '@trip/model/operation-filter';

export interface OperationListOptions extends DataServiceOptions, OperationReadOptions {
  /** With measurements, samples and catch. */
  fullLoad?: boolean;
  trash?: boolean;
  /** False leaves the ranks as they are stored: for what is sent or written back. */
  computeRankOrder?: boolean;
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

/** The fishing operations of a trip, which is on the server or on the device. */
@Injectable({ providedIn: 'root' })
export class OperationService
  extends BaseGraphqlService
  implements TableDataService<Operation, OperationFilter>, EditorDataService<Operation>
{
  /** While an operation is being loaded. It only informs. */
  loading = false;

  watchAll(
    _offset: number,
    _size: number,
    _sortBy?: string | null,
    _sortDirection?: SortDirection | null,
    _filter?: OperationFilter | null,
    _options?: OperationListOptions,
  ): Observable<LoadResult<Operation>> {
    throw new Error('Not implemented yet');
  }

  watchAllByTrip(
    _filter: OperationFilter,
    _options?: OperationListOptions,
  ): Observable<LoadResult<Operation>> {
    throw new Error('Not implemented yet');
  }

  /** All of the trip, read once, from the server or the device; what waits to be sent is left out. */
  async loadAllByTrip(
    _filter: OperationFilter,
    _options?: OperationListOptions,
  ): Promise<LoadResult<Operation>> {
    throw new Error('Not implemented yet');
  }

  async load(_id: number, _options?: { fetchPolicy?: FetchPolicy }): Promise<Operation> {
    throw new Error('Not implemented yet');
  }

  listenChanges(_id: number): Observable<Operation | undefined> {
    throw new Error('Not implemented yet');
  }

  async save(_operation: Operation, _options?: OperationSaveOptions): Promise<Operation> {
    throw new Error('Not implemented yet');
  }

  async saveAll(_operations: Operation[], _options?: OperationSaveOptions): Promise<Operation[]> {
    throw new Error('Not implemented yet');
  }

  /** For an operation of a trip on the device. */
  async saveLocally(_operation: Operation, _options?: OperationSaveOptions): Promise<Operation> {
    throw new Error('Not implemented yet');
  }

  async delete(_operation: Operation, _options?: OperationDeleteOptions): Promise<unknown> {
    throw new Error('Not implemented yet');
  }

  async deleteAll(_operations: Operation[], _options?: OperationDeleteOptions): Promise<unknown> {
    throw new Error('Not implemented yet');
  }

  /** All operations that the device has of the trip, for good. */
  async deleteLocally(_filter: OperationFilter): Promise<void> {
    throw new Error('Not implemented yet');
  }

  fillDefaultProperties(_operation: Operation, _options?: OperationSaveOptions): void {
    throw new Error('Not implemented yet');
  }

  /** Numbers of the device for the operation, its samples and its catch, where they have none. */
  async fillOfflineDefaultProperties(_operation: Operation): Promise<void> {
    throw new Error('Not implemented yet');
  }

  asObject(_operation: Operation, _options?: OperationAsObjectOptions): PlainObject {
    throw new Error('Not implemented yet');
  }

  /** Takes the numbers and dates that the server has given. */
  copyIdAndUpdateDate(
    _saved: OperationSource | EntitySource<Operation> | null | undefined,
    _operation: Operation,
  ): void {
    throw new Error('Not implemented yet');
  }
}
