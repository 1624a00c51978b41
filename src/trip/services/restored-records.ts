import { inject, Injectable } from '@angular/core';
import { isNil, isNotNil } from '@core/functions';
import {
  COPY_LOCALLY_AS_OBJECT_OPTIONS,
  EntitySource,
  PlainObject,
  SAVE_LOCALLY_AS_OBJECT_OPTIONS,
} from '@core/model';
import { EntitiesStorage, StoreChange } from '@core/storage/entities-storage';
import { numberKey, Numbers } from '@data/services/named-records';
import { SentNumbers } from '@data/services/sent-numbers';
import { Landing } from '@trip/model/landing';
import { ObservedLocation, ObservedLocationSource } from '@trip/model/observed-location';
import { Operation, OperationSource } from '@trip/model/operation';
import { PhysicalGear } from '@trip/model/physical-gear';
import { Trip } from '@trip/model/trip';
import { DeviceOperations } from './device-operations';
import { LandingService } from './landing.service';
import { ObservedLocationService } from './observed-location.service';
import { OperationService } from './operation.service';
import { TripService } from './trip.service';

/** A trip or observed location that exists anew on the device, and all that changes with it. */
export interface RestoredParent {
  parent: Trip | ObservedLocation;
  changes: StoreChange[];
  /** What the records were called, and are called now. */
  numbers: Numbers;
}

/** Makes new records from what lay in the trash. Nothing is written yet. */
@Injectable({ providedIn: 'root' })
export class RestoredRecords {
  private readonly trips = inject(TripService);
  private readonly observedLocations = inject(ObservedLocationService);
  private readonly operations = inject(OperationService);
  private readonly deviceOperations = inject(DeviceOperations);
  private readonly landings = inject(LandingService);
  private readonly entities = inject(EntitiesStorage);
  private readonly numbers = inject(SentNumbers);

  /** With all that lay beneath it. */
  async makeParent(type: string, former: PlainObject, number?: number): Promise<RestoredParent> {
    const record = await this.numbers.nameAnew(type, former);
    const restored = await (type === Trip.TYPENAME
      ? this.makeTrip(record)
      : this.makeObservedLocation(record));
    const { numbers, parent } = restored;
    const own = isNil(number) ? {} : { [numberKey(type, number)]: parent.id! };
    return { ...restored, numbers: { ...numbers, ...own } };
  }

  /** Below the parent, as it is by now. */
  makeChild(type: string, record: PlainObject, parent: Trip | ObservedLocation) {
    return type === Operation.TYPENAME
      ? this.makeOperation(record, parent as Trip)
      : this.makeLanding(record, parent);
  }

  private async makeTrip(record: PlainObject): Promise<RestoredParent> {
    const { operations, ...source } = record as EntitySource<Trip>;
    const trip = await this.trips.toCopy(Trip.fromObject(source as EntitySource<Trip>), true);
    this.trips.fillDefaultProperties(trip);
    this.trips.resetQualityProperties(trip);
    await this.trips.fillOfflineDefaultProperties(trip);
    const children: PlainObject[] = [];
    for (const operation of operations ?? []) {
      children.push(await this.makeOperation(operation as PlainObject, trip));
    }
    const own = this.trips.asObject(trip, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
    return {
      parent: trip,
      changes: [
        { entityName: Trip.TYPENAME, add: [own] },
        { entityName: Operation.TYPENAME, add: children },
      ],
      numbers: {},
    };
  }

  private async makeObservedLocation(record: PlainObject): Promise<RestoredParent> {
    const { landings, ...source } = record;
    const copy = toCopy(new ObservedLocation().fromObject(source as ObservedLocationSource));
    const parent = new ObservedLocation().fromObject(copy as ObservedLocationSource);
    this.observedLocations.fillDefaultProperties(parent);
    this.observedLocations.resetQualityProperties(parent);
    await this.observedLocations.fillOfflineDefaultProperties(parent);
    const children: PlainObject[] = [];
    const numbers: Numbers = {};
    for (const landing of (landings ?? []) as PlainObject[]) {
      const child = await this.makeLanding(landing, parent);
      children.push(child);
      numbers[numberKey(Landing.TYPENAME, landing['id'] as number)] = child['id'] as number;
    }
    const { landings: _none, ...own } = this.observedLocations.asObject(
      parent,
      SAVE_LOCALLY_AS_OBJECT_OPTIONS,
    );
    return {
      parent,
      changes: [
        { entityName: ObservedLocation.TYPENAME, add: [own] },
        { entityName: Landing.TYPENAME, add: children },
      ],
      numbers,
    };
  }

  /** Its gear is that of its trip. */
  private async makeOperation(record: PlainObject, trip: Trip): Promise<PlainObject> {
    const former = new Operation().fromObject(record as OperationSource);
    const operation = new Operation().fromObject(toCopy(former) as OperationSource);
    const findGear = (gear?: PhysicalGear | null) => trip.gears?.find((own) => own.equals(gear));
    operation.tripId = trip.id;
    operation.physicalGear =
      findGear(former.physicalGear) ?? findGear(operation.physicalGear) ?? former.physicalGear;
    this.operations.fillDefaultProperties(operation);
    return trip.id! < 0
      ? this.deviceOperations.toRecord(operation)
      : this.operations.asObject(operation, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
  }

  private async makeLanding(
    record: PlainObject,
    parent: Trip | ObservedLocation,
  ): Promise<PlainObject> {
    const named = await this.numbers.nameAnew(Landing.TYPENAME, record);
    const former = new Landing().fromObject(named as EntitySource<Landing>);
    const landing = new Landing().fromObject(toCopy(former) as EntitySource<Landing>);
    // It may have been made on the device.
    landing.vesselSnapshot = former.vesselSnapshot;
    if (parent instanceof Trip) landing.tripId = parent.id;
    else {
      landing.observedLocationId = parent.id;
      if (!(await this.isOnDevice(landing.tripId))) landing.tripId = undefined;
    }
    this.landings.fillDefaultProperties(landing);
    if (parent.id! < 0) await this.landings.fillOfflineDefaultProperties(landing);
    return this.landings.asObject(landing, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
  }

  private async isOnDevice(tripId: number | undefined): Promise<boolean> {
    if (isNil(tripId)) return false;
    return isNotNil(await this.entities.load(tripId, Trip.TYPENAME, { fullLoad: false }));
  }
}

/** Without the numbers that it had, as a new record. */
function toCopy(record: Operation | Landing | ObservedLocation): PlainObject {
  return { ...record.asObject(COPY_LOCALLY_AS_OBJECT_OPTIONS), synchronizationStatus: undefined };
}
