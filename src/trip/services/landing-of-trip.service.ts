import { inject, Injectable } from '@angular/core';
import { AppError, isNil, isNotNil } from '@core/functions';
import { EntitySource, PlainObject, SAVE_LOCALLY_AS_OBJECT_OPTIONS } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { EntitiesStorage, StoreChange } from '@core/storage/entities-storage';
import { DataErrorCodes } from '@data/model/data-error-codes';
import { Outbox } from '@data/services/outbox';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { Trip } from '@trip/model/trip';
import { LandingCourier } from './landing-courier.service';
import { LandingService } from './landing.service';
import { TripOfLanding } from './trip-of-landing.service';

/** Trips of the device are there for whoever logs in, but a landing leaves in the name of its recorder. */
const LANDING_OF_OTHER: AppError = {
  code: DataErrorCodes.UP_TO_USER,
  message: 'TRIP.ERROR.LANDING_OF_OTHER',
};

/**
 * Keeps a landed trip of the device and its landing together. They name each other, else the list of landings would offer
 * to record a second trip.
 */
@Injectable({ providedIn: 'root' })
export class LandingOfTrip {
  private readonly landings = inject(LandingService);
  private readonly courier = inject(LandingCourier);
  private readonly entities = inject(EntitiesStorage);
  private readonly outbox = inject(Outbox);
  private readonly trips = inject(TripOfLanding);
  private readonly network = inject(NetworkService);

  /** Whether the observed location that a landed trip names is there still. */
  async hasParent({ observedLocationId: id }: Trip): Promise<boolean> {
    if (isNil(id) || id >= 0 || !this.entities.isWhole) return true;
    return !!(await this.entities.load(id, ObservedLocation.TYPENAME, { fullLoad: false }));
  }

  /** As the server has it now. While it is validated, the server takes no landed trip. */
  readParent({ observedLocationId }: Trip): Promise<ObservedLocation | undefined> {
    return this.courier.readParent(observedLocationId);
  }

  /** Gives the landing, which is made when there is none. One that the server has stays as it is. */
  async connect(trip: Trip): Promise<Landing | undefined> {
    const { observedLocationId, landing } = trip;
    if (isNil(observedLocationId)) return undefined;
    if (isNil(landing?.id)) {
      return observedLocationId < 0 ? this.landings.save(landingOf(trip)) : this.addLanding(trip);
    }
    await this.setTripId(landing.id, trip.id);
    return landing;
  }

  /** In one write with the trip, which names it: cut off in between, the trip would get a second one on the server. */
  private async addLanding(trip: Trip): Promise<Landing> {
    const landing = landingOf(trip);
    landing.id = await this.entities.nextValue(Landing.TYPENAME);
    this.landings.fillDefaultProperties(landing);
    trip.landing = landing;
    const record = landing.asObject(SAVE_LOCALLY_AS_OBJECT_OPTIONS);
    const stored = await this.entities.load<PlainObject>(trip.id!, Trip.TYPENAME);
    const naming = { entityName: Trip.TYPENAME, save: [{ ...stored, landing: record }] };
    await this.outbox.add(Landing.TYPENAME, record, [naming]);
    return landing;
  }

  /** What changes in the write that deletes the trip. */
  async disconnect(tripId: number): Promise<StoreChange> {
    const filter = (landing: PlainObject) => landing['tripId'] === tripId;
    const { TYPENAME: entityName } = Landing;
    const { data } = await this.entities.loadAll(entityName, { filter }, { fullLoad: true });
    return { entityName, save: data.map((landing) => ({ ...landing, tripId: undefined })) };
  }

  /**
   * The trip of a landing: that of this device, else that of the server. It may have come since the landing was listed.
   * Without network, the landing may be older than its trip, or was never read.
   */
  async findTripId(landingId: number): Promise<number | undefined> {
    const own = await this.trips.findOnDevice(landingId);
    if (own) return own.id;
    const landing = await this.landings.load(landingId).catch((error) => {
      if (this.network.online) throw error;
      return undefined;
    });
    return landing?.tripId ?? this.findSentTripId(landingId);
  }

  /** The trip that others have recorded for the same landing, if the server has it still. */
  async findOther({ landing }: Trip): Promise<number | undefined> {
    if (isNil(landing?.id)) return undefined;
    const landingId = await this.outbox.findNumber(Landing.TYPENAME, landing.id);
    const tripId = landingId < 0 ? undefined : (await this.courier.read(landingId))?.tripId;
    const isThere = isNotNil(tripId) && !(await this.outbox.isDeleted(Trip.TYPENAME, tripId));
    return isThere ? tripId : undefined;
  }

  /** Others may have deleted it since. */
  private async findSentTripId(landingId: number): Promise<number | undefined> {
    const id = await this.trips.findSentId(landingId);
    if (isNil(id) || this.network.offline) return id;
    return (await this.trips.forgetIfDeleted(id)) ? undefined : id;
  }

  /** The landing of a trip that comes back from the trash, under its present number; nothing when another trip has it. */
  async findFree(formerId: number): Promise<Landing | undefined> {
    const landing = await this.landings.load(formerId).catch(() => undefined);
    if (!landing || isNotNil(await this.findTripId(formerId))) return undefined;
    return Landing.fromObject({ id: landing.id });
  }

  /** The number that the server knows the landing by; nothing while it waits. */
  async findSentId(trip: Trip): Promise<number | undefined> {
    const id = trip.landing!.id!;
    const sentId = await this.outbox.findNumber(Landing.TYPENAME, id);
    if (sentId >= 0) return sentId;
    const name = await this.outbox.findOtherOwner(Landing.TYPENAME, id);
    if (name) throw { ...LANDING_OF_OTHER, messageParams: { name } };
    const isWaiting = !!(await this.outbox.load(Landing.TYPENAME, id));
    return isWaiting ? undefined : this.findForgotten(trip);
  }

  /** Earlier versions have forgotten what a landing is called on the server when 200 other records had gone. */
  private async findForgotten(trip: Trip): Promise<number | undefined> {
    const { observedLocationId, vesselSnapshot } = trip;
    const filter = { observedLocationId, vesselId: vesselSnapshot?.id };
    const landings = await this.landings.loadAllOfVessel(filter);
    return landings.find(({ id, tripId }) => id! >= 0 && isNil(tripId))?.id;
  }

  private async setTripId(landingId: number, tripId: number | undefined): Promise<void> {
    await this.entities.update<PlainObject>(landingId, Landing.TYPENAME, (landing) =>
      landing['tripId'] === tripId ? undefined : { ...landing, tripId },
    );
  }
}

function landingOf(trip: Trip): Landing {
  const { id, observedLocationId, program, vesselSnapshot } = trip;
  const isBesideTrip = isNotNil(observedLocationId) && observedLocationId < 0;
  return Landing.fromObject({
    program,
    vesselSnapshot,
    observedLocationId,
    // The server does not know the trip yet.
    tripId: isBesideTrip ? id : undefined,
    dateTime: trip.returnDateTime ?? trip.departureDateTime,
    location: trip.returnLocation ?? trip.departureLocation,
    measurementValues: {},
  } as EntitySource<Landing>);
}
