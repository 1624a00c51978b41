import { inject, Injectable } from '@angular/core';
import { AppError, isNil, isNotNil } from '@core/functions';
import {
  COPY_LOCALLY_AS_OBJECT_OPTIONS,
  EntitySource,
  PlainObject,
  SAVE_LOCALLY_AS_OBJECT_OPTIONS,
} from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { TrashKeeper } from '@data/services/trash-keeper';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { Operation, OperationSource } from '@trip/model/operation';
import { Trip } from '@trip/model/trip';
import { LandingService } from './landing.service';
import { ObservedLocationService } from './observed-location.service';
import { OperationService } from './operation.service';
import { TripService } from './trip.service';

const PARENT_GONE: AppError = { code: 0, message: 'TRASH.PARENT_GONE' };
const AS_READ = { fetchPolicy: 'cache-first' } as const;

/** Takes trips, observed locations and what lies beneath them out of the trash of the device. */
@Injectable({ providedIn: 'root' })
export class TripTrashKeeper implements TrashKeeper {
  private readonly trips = inject(TripService);
  private readonly observedLocations = inject(ObservedLocationService);
  private readonly operations = inject(OperationService);
  private readonly landings = inject(LandingService);
  private readonly network = inject(NetworkService);

  async findParent(record: PlainObject): Promise<PlainObject | undefined> {
    const { tripId, observedLocationId } = record as EntitySource<Landing>;
    const parent = isNotNil(observedLocationId)
      ? await this.observedLocations.load(observedLocationId, AS_READ)
      : isNotNil(tripId)
        ? await this.trips.load(tripId, AS_READ)
        : undefined;
    return parent?.asObject(SAVE_LOCALLY_AS_OBJECT_OPTIONS);
  }

  async restore(type: string, record: PlainObject): Promise<unknown> {
    switch (type) {
      case Trip.TYPENAME:
        return this.trips.copyLocally(Trip.fromObject(record as EntitySource<Trip>), {
          deletedFromTrash: true,
        });
      case ObservedLocation.TYPENAME:
        return this.observedLocations.saveLocally(copyOf(ObservedLocation, record), {
          withLanding: true,
        });
      case Operation.TYPENAME:
        await this.requireParent(record);
        return this.operations.save(copyOfOperation(record));
      default:
        await this.requireParent(record);
        return this.landings.save(copyOf(Landing, record));
    }
  }

  delete(type: string, record: PlainObject): Promise<unknown> {
    return type === Operation.TYPENAME
      ? this.operations.delete(new Operation().fromObject(record as OperationSource))
      : this.landings.delete(new Landing().fromObject(record as EntitySource<Landing>));
  }

  /** Without network, that of a record of the server shows when it is sent. */
  private async requireParent(record: PlainObject): Promise<void> {
    const { tripId, observedLocationId } = record as EntitySource<Landing>;
    const id = observedLocationId ?? tripId;
    if (isNil(id) || (id >= 0 && this.network.offline)) return;
    const service = isNotNil(observedLocationId) ? this.observedLocations : this.trips;
    if (!(await service.load(id).catch(() => undefined))) throw PARENT_GONE;
  }
}

/** Without the numbers that it had, as a new record. */
function copyOf<T extends Landing | ObservedLocation>(type: new () => T, record: PlainObject): T {
  const whole = new type().fromObject(record as never);
  const copy = whole.asObject(COPY_LOCALLY_AS_OBJECT_OPTIONS);
  return new type().fromObject({ ...copy, synchronizationStatus: undefined } as never) as T;
}

/** The gear is that of its trip. */
function copyOfOperation(record: PlainObject): Operation {
  const whole = new Operation().fromObject(record as OperationSource);
  const copy = new Operation().fromObject(
    whole.asObject(COPY_LOCALLY_AS_OBJECT_OPTIONS) as OperationSource,
  );
  copy.physicalGear = whole.physicalGear;
  return copy;
}
