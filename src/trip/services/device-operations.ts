import { inject, Injectable } from '@angular/core';
import { map, Observable } from 'rxjs';
import { isNil, isNotNil } from '@core/functions';
import { PlainObject, SAVE_LOCALLY_AS_OBJECT_OPTIONS } from '@core/model';
import { EntitiesStorage, EntitiesStorageQuery } from '@core/storage/entities-storage';
import { DeviceTrash } from '@data/services/device-trash';
import { Operation, OperationSource } from '@trip/model/operation';
import { OperationFilter } from '@trip/model/operation-filter';
import { fillLocalNumbers } from '@trip/model/operation-numbers';
import { operationAsObject } from '@trip/model/operation-record';
import { Trip } from '@trip/model/trip';
import { tripError } from '@trip/model/trip-error-codes';

const STORE = { entityName: Operation.TYPENAME };

const GONE = tripError('SAVE_OPERATION_ERROR', 'ERROR.NO_LONGER_ON_DEVICE');

/** The operations of trips that only the device has. */
@Injectable({ providedIn: 'root' })
export class DeviceOperations {
  private readonly entities = inject(EntitiesStorage);
  private readonly trash = inject(DeviceTrash);

  watchAll(
    filter: OperationFilter,
    query: EntitiesStorageQuery<OperationSource>,
    fullLoad?: boolean,
  ): Observable<OperationSource[]> {
    return this.entities
      .watchAll(Operation.TYPENAME, { ...query, filter: searchFilter(filter) }, { fullLoad })
      .pipe(map(({ data }) => data));
  }

  async loadAll(filter: OperationFilter, fullLoad?: boolean): Promise<OperationSource[]> {
    const query = { filter: searchFilter(filter) };
    return (await this.entities.loadAll(Operation.TYPENAME, query, { fullLoad })).data;
  }

  load(id: number): Promise<OperationSource | undefined> {
    return this.entities.load<OperationSource>(id, Operation.TYPENAME);
  }

  async save(operation: Operation): Promise<void> {
    const { id } = operation;
    const record = await this.toRecord(operation);
    const [[saved]] = await this.entities.saveTogether(async () => {
      // Its trip can leave at any time.
      await this.requireStored(operation.tripId!, id);
      return [{ ...STORE, save: [record] }];
    });
    operation.id = (saved as { id: number }).id;
  }

  /** As the device keeps it. */
  async toRecord(operation: Operation): Promise<PlainObject> {
    await this.fillNumbers(operation);
    const options = { ...SAVE_LOCALLY_AS_OBJECT_OPTIONS, batchAsTree: false, sampleAsTree: false };
    return operationAsObject(operation, options);
  }

  fillNumbers(operation: Operation): Promise<void> {
    return fillLocalNumbers(operation, (type, count) => this.entities.nextValues(type, count));
  }

  async deleteAll(operations: readonly Operation[], trash: boolean): Promise<void> {
    const ids = operations.map(({ id }) => id).filter(isNotNil);
    if (!ids.length) return;
    await (trash ? this.trash.move(STORE.entityName, ids) : this.entities.deleteMany(ids, STORE));
  }

  /** For good, and at once: whoever sends the trip calls this when the server has it. */
  async deleteByTrip(filter: OperationFilter): Promise<void> {
    const operations = await this.loadAll(filter);
    const ids = operations.map(({ id }) => id!);
    if (ids.length) await this.entities.deleteMany(ids, STORE);
  }

  /** What was sent or deleted meanwhile must not come back, to be sent again. */
  private async requireStored(tripId: number, id?: number): Promise<void> {
    const light = { fullLoad: false };
    const trip = await this.entities.load(tripId, Trip.TYPENAME, light);
    const isKnown = isNil(id) || (await this.entities.load(id, Operation.TYPENAME, light));
    if (!trip || !isKnown) throw GONE;
  }
}

function searchFilter(filter: OperationFilter): ((operation: OperationSource) => boolean) | null {
  return OperationFilter.searchFilter(filter) ?? null;
}
