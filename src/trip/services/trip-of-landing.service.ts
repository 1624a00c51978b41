import { inject, Injectable } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { isNil, isNotNil } from '@core/functions';
import { EntitySource, PlainObject } from '@core/model';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { Outbox } from '@data/services/outbox';
import { Landing } from '@trip/model/landing';
import { Trip } from '@trip/model/trip';

/** Finds the landed trip of a landing, which may be named as it was called on this device. */
@Injectable({ providedIn: 'root' })
export class TripOfLanding {
  private readonly entities = inject(EntitiesStorage);
  private readonly outbox = inject(Outbox);

  async findOnDevice(landingId: number): Promise<Trip | undefined> {
    // Another tab may have the offline data.
    if (!(await this.outbox.canKeep())) return undefined;
    return (await this.listOnDevice(landingId))[0];
  }

  /** Its landing may have been read before it. */
  async findSentId(landingId: number): Promise<number | undefined> {
    const id = await this.outbox.findNumber(Landing.TYPENAME, landingId);
    return (await this.listSent()).find(({ landing }) => landing?.id === id)?.id;
  }

  /** The server has just given these landings. Where it names no trip, others may have deleted that of this device. */
  async forgetDeleted(landings: EntitySource<Landing>[]): Promise<void> {
    const free = new Set(landings.filter(({ tripId }) => isNil(tripId)).map(({ id }) => id));
    for (const { id, landing } of await this.listSent()) {
      if (isNotNil(landing?.id) && free.has(landing.id)) await this.forgetIfDeleted(id!);
    }
  }

  /** Told once, the device knows it also without network. */
  async forgetIfDeleted(id: number): Promise<boolean> {
    const isDeleted = await this.outbox.isDeleted(Trip.TYPENAME, id);
    if (!isDeleted) return false;
    // Who has changed it here is told that this can't be sent any more.
    await this.outbox.sendAll();
    await this.outbox.forget(Trip.TYPENAME, [id]);
    return true;
  }

  /** The landing is gone. Its trip stays on the device, and could never be sent with it. */
  async release(landingId: number): Promise<void> {
    try {
      for (const { id } of await this.listOnDevice(landingId)) {
        const release = (trip: PlainObject) => ({ ...trip, landing: undefined });
        await this.entities.update(id!, Trip.TYPENAME, release);
      }
    } catch (error) {
      // Another tab may have the offline data. The landing is gone all the same.
      console.error(`[trip-of-landing] Cannot change the trip of landing ${landingId}`, error);
    }
  }

  private async listSent(): Promise<EntitySource<Trip>[]> {
    const entries = await firstValueFrom(this.outbox.watch<EntitySource<Trip>>(Trip.TYPENAME));
    return entries.map(({ sent }) => sent).filter(isNotNil);
  }

  private async listOnDevice(landingId: number): Promise<Trip[]> {
    const numberOf = (id: number) => this.outbox.findNumber(Landing.TYPENAME, id);
    const filter = ({ landing }: Trip) => isNotNil(landing?.id);
    const { data } = await this.entities.loadAll<Trip>(Trip.TYPENAME, { filter });
    const sought = await numberOf(landingId);
    const numbers = await Promise.all(data.map(({ landing }) => numberOf(landing!.id!)));
    return data.filter((_trip, index) => numbers[index] === sought);
  }
}
