import { inject, Injectable } from '@angular/core';
import { isNil, isNotNil } from '@core/functions';
import { GraphqlService } from '@core/graphql/graphql.service';
import { EntitySource, PlainObject } from '@core/model';
import { dataError } from '@data/model/data-error-codes';
import { Trip } from '@trip/model/trip';
import { TripFilter } from '@trip/model/trip-filter';
import { TripParts, withoutUnnamedParts } from './trip-parts';
import { TripMutations, TripQueries } from './trip.queries';

type TripSource = EntitySource<Trip>;

/** What tells a new trip from all others on the server. */
export interface TripIdentity {
  vesselId?: number;
  departureDateTime?: string;
  recorderPersonId?: number;
}

export interface TripSending {
  /** What an earlier try has left on the server: it is changed, not made again. */
  twin?: number;
  /** Whose trip it is: it leaves only in this name. */
  owner?: string;
}

/** Brings one trip to the server. What is kept on the device, and until when, is for others to know. */
@Injectable({ providedIn: 'root' })
export class TripSender {
  private readonly graphql = inject(GraphqlService);

  async send(trip: PlainObject, parts: TripParts, sending: TripSending = {}): Promise<TripSource> {
    const { withLanding = false, withOperation = false, withOperationGroup = false } = parts;
    const { twin, owner } = sending;
    const record = withoutUnnamedParts(trip, parts);
    if (isNotNil(twin)) {
      Object.assign(record, { id: twin, updateDate: (await this.read(twin))?.updateDate });
    }
    const { data } = await this.graphql.mutate<{ data?: TripSource | null }>({
      mutation: TripMutations.save,
      variables: { trip: record, options: { withLanding, withOperation, withOperationGroup } },
      context: owner ? { owner } : undefined,
      error: dataError('SAVE_ENTITY_ERROR'),
    });
    if (isNil(data?.id)) throw dataError('SAVE_ENTITY_ERROR');
    return data;
  }

  /** The trips of the server that may be this one. */
  async findAlike(identity: TripIdentity): Promise<number[]> {
    const { vesselId, departureDateTime, recorderPersonId } = identity;
    const result = await this.graphql.query<{ data?: TripSource[] | null }>({
      query: TripQueries.loadAll,
      variables: {
        offset: 0,
        size: 100,
        filter: TripFilter.asPodObject({
          vesselId,
          recorderPersonId,
          startDate: departureDateTime,
          endDate: departureDateTime,
        }),
      },
      fetchPolicy: 'no-cache',
    });
    return (result?.data ?? [])
      .filter((trip) => JSON.stringify(identityOf(trip)) === JSON.stringify(identity))
      .map(({ id }) => id!);
  }

  async read(id: number): Promise<TripSource | null | undefined> {
    const result = await this.graphql.query<{ data?: TripSource | null }>({
      query: TripQueries.loadLandedTrip,
      variables: { id },
      fetchPolicy: 'no-cache',
    });
    return result?.data;
  }
}

export function identityOf(source: TripSource): TripIdentity {
  const { vesselSnapshot, departureDateTime, recorderPerson } = Trip.fromObject(source);
  return {
    vesselId: vesselSnapshot?.id,
    departureDateTime: departureDateTime?.toISOString(),
    recorderPersonId: recorderPerson?.id,
  };
}
