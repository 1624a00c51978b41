import { inject, Injectable } from '@angular/core';
import { AppError, isNil, isNotNil } from '@core/functions';
import { EntitySource, PlainObject, SAVE_LOCALLY_AS_OBJECT_OPTIONS } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage, StoreChange } from '@core/storage/entities-storage';
import { DeviceTrash, TrashedRecord, TrashNote } from '@data/services/device-trash';
import { parentOf, RecordName } from '@data/services/named-records';
import { Outbox } from '@data/services/outbox';
import { SentNumbers } from '@data/services/sent-numbers';
import { TrashKeeper } from '@data/services/trash-keeper';
import { Landing } from '@trip/model/landing';
import { ObservedLocation, ObservedLocationSource } from '@trip/model/observed-location';
import { Operation, OperationSource } from '@trip/model/operation';
import { Trip } from '@trip/model/trip';
import { LandingService } from './landing.service';
import { ObservedLocationService } from './observed-location.service';
import { OperationService } from './operation.service';
import { RestoredParent, RestoredRecords } from './restored-records';
import { TripService } from './trip.service';

const PARENT_GONE: AppError = { code: 0, message: 'TRASH.PARENT_GONE' };
const AS_READ = { fetchPolicy: 'cache-first' } as const;
const LANDED = { withLanding: true, withOperationGroup: true };

/** Takes trips, observed locations and what lies beneath them out of the trash of the device. */
@Injectable({ providedIn: 'root' })
export class TripTrashKeeper implements TrashKeeper {
  private readonly trips = inject(TripService);
  private readonly observedLocations = inject(ObservedLocationService);
  private readonly operations = inject(OperationService);
  private readonly landings = inject(LandingService);
  private readonly records = inject(RestoredRecords);
  private readonly network = inject(NetworkService);
  private readonly entities = inject(EntitiesStorage);
  private readonly outbox = inject(Outbox);
  private readonly numbers = inject(SentNumbers);
  private readonly trash = inject(DeviceTrash);

  async findParent(record: PlainObject): Promise<PlainObject | undefined> {
    const { tripId, observedLocationId } = record as EntitySource<Landing>;
    if (isNotNil(observedLocationId)) {
      return this.readLast({ type: ObservedLocation.TYPENAME, id: observedLocationId });
    }
    return isNil(tripId) ? undefined : this.readLast({ type: Trip.TYPENAME, id: tripId });
  }

  async restore(trashed: TrashedRecord): Promise<void> {
    const { type, record, note } = trashed;
    if (type === Trip.TYPENAME || type === ObservedLocation.TYPENAME) {
      const restored = await this.records.makeParent(type, record, note.number);
      return this.write(restored, removalOf(trashed));
    }
    const name = parentOf(type, record);
    if (!name) throw PARENT_GONE;
    const id = await this.outbox.findNumber(name.type, name.id);
    const parent = await this.findPresent({ ...name, id }, note);
    if (parent) return this.restoreBelow(parent, trashed);

    const deleted = await this.trash.find(name.type, id);
    const last = deleted?.record ?? note.parent;
    if (!last) throw PARENT_GONE;
    const restored = await this.records.makeParent(name.type, last, id);
    const child = await this.records.makeChild(type, record, restored.parent);
    const removals = [trashed, deleted].filter(isNotNil).map(removalOf);
    await this.write(restored, { entityName: type, add: [child] }, ...removals);
  }

  delete(type: string, record: PlainObject): Promise<unknown> {
    switch (type) {
      case Trip.TYPENAME:
        return this.trips.delete(Trip.fromObject(record as EntitySource<Trip>)!);
      case ObservedLocation.TYPENAME:
        return this.observedLocations.delete(
          ObservedLocation.fromObject(record as ObservedLocationSource),
        );
      case Operation.TYPENAME:
        return this.operations.delete(new Operation().fromObject(record as OperationSource));
      default:
        return this.landings.delete(new Landing().fromObject(record as EntitySource<Landing>));
    }
  }

  private load({ type, id }: RecordName): Promise<Trip | ObservedLocation | undefined> {
    return type === Trip.TYPENAME
      ? this.trips.load(id, AS_READ)
      : this.observedLocations.load(id, AS_READ);
  }

  /** Also when others have deleted it since. */
  private async readLast(name: RecordName): Promise<PlainObject | undefined> {
    const found = await this.load(name).catch(() => undefined);
    if (found) return found.asObject(SAVE_LOCALLY_AS_OBJECT_OPTIONS);
    const entry = await this.outbox.load<PlainObject>(name.type, name.id);
    return entry?.sent ?? entry?.known;
  }

  /** Nothing when the parent is gone. Without network, one of the server counts as there unless it was missed before. */
  private async findPresent(
    name: RecordName,
    { isOrphan, parent }: TrashNote,
  ): Promise<Trip | ObservedLocation | undefined> {
    const { type, id } = name;
    const isGone = this.network.online
      ? id >= 0 && (await this.outbox.isDeleted(type, id))
      : isOrphan && parent?.['id'] === id;
    if (isGone) return undefined;
    const found = await this.load(name).catch(() => undefined);
    if (found || id < 0) return found;
    return Object.assign(type === Trip.TYPENAME ? new Trip() : new ObservedLocation(), { id });
  }

  private async restoreBelow(
    parent: Trip | ObservedLocation,
    trashed: TrashedRecord,
  ): Promise<void> {
    const { type, record } = trashed;
    const child = await this.records.makeChild(type, record, parent);
    child['id'] ??= await this.entities.nextValue(type);
    const changes = [removalOf(trashed)];
    if (type === Landing.TYPENAME) changes.push(await this.giveToTrip(child));
    if (parent.id! >= 0) await this.outbox.add(type, child, changes);
    else await this.entities.saveTogether([{ entityName: type, add: [child] }, ...changes]);
  }

  /** The landed trip of this device had lost its landing, and would get a second one when it is sent. */
  private async giveToTrip(landing: PlainObject): Promise<StoreChange> {
    const { id, observedLocationId, vesselSnapshot } = landing as EntitySource<Landing>;
    const isFree = (trip: EntitySource<Trip>) =>
      isNotNil(observedLocationId) &&
      trip.observedLocationId === observedLocationId &&
      trip.vesselSnapshot?.id === vesselSnapshot?.id &&
      isNil(trip.landing?.id);
    const trips = await this.entities.loadAll(
      Trip.TYPENAME,
      { filter: isFree },
      { fullLoad: true },
    );
    const [trip] = trips.data;
    // Below one of the server it leaves first, when the trip has no number there.
    if (trip && observedLocationId! < 0) landing['tripId'] = trip.id;
    return { entityName: Trip.TYPENAME, save: trip ? [{ ...trip, landing: { id } }] : [] };
  }

  /** All at once: cut off in between, it would be there twice, or its children nowhere. */
  private async write(restored: RestoredParent, ...others: StoreChange[]): Promise<void> {
    const { parent, changes, numbers } = restored;
    await this.entities.saveTogether(async () => [
      ...(await this.numbers.add(numbers)),
      ...changes,
      ...others,
    ]);
    const isLanded = parent instanceof Trip && isNotNil(parent.observedLocationId);
    if (isLanded) await this.trips.saveLocally(parent, LANDED);
  }
}

function removalOf({ type, id }: TrashedRecord): StoreChange {
  return { entityName: EntitiesStorage.TRASH_PREFIX + type, delete: [id] };
}
