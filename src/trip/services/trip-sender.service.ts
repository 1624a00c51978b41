import { inject, Injectable } from '@angular/core';
import { GraphqlService } from '@core/graphql/graphql.service';
import { EntitySource, PlainObject } from '@core/model';
import { dataError } from '@data/model/data-error-codes';
import { Trip } from '@trip/model/trip';
import { TripFilter } from '@trip/model/trip-filter';
import { TripParts, withoutUnnamedParts } from './trip-parts';
import { TripMutations, TripQueries } from './trip.queries';

type TripSource = EntitySource<Trip>;

/** How far apart two trips of one vessel begin at most when a person could take one for the other. */
const DAY = 1;

/** Brings one trip to the server. What is kept on the device, and until when, is for others to know. */
@Injectable({ providedIn: 'root' })
export class TripSender {
  private readonly graphql = inject(GraphqlService);

  async send(trip: PlainObject, parts: TripParts, owner?: string): Promise<TripSource> {
    const { withLanding = false, withOperation = false, withOperationGroup = false } = parts;
    const { data } = await this.graphql.mutate<{ data?: TripSource | null }>({
      mutation: TripMutations.save,
      variables: {
        trip: withoutUnnamedParts(trip, parts),
        options: { withLanding, withOperation, withOperationGroup },
      },
      context: owner ? { owner } : undefined,
      error: dataError('SAVE_ENTITY_ERROR'),
    });
    return { ...data };
  }

  delete(id: number, owner: string): Promise<unknown> {
    return this.graphql.mutate({
      mutation: TripMutations.deleteAll,
      variables: { ids: [id] },
      context: { owner },
    });
  }

  /** The trips of the server that a person could take for this one. */
  async findAlike({ vesselSnapshot, departureDateTime }: Trip): Promise<number[]> {
    const result = await this.graphql.query<{ data?: TripSource[] | null }>({
      query: TripQueries.loadAll,
      variables: {
        offset: 0,
        size: 100,
        filter: TripFilter.asPodObject({
          vesselId: vesselSnapshot?.id,
          startDate: departureDateTime?.subtract(DAY, 'day').toISOString(),
          endDate: departureDateTime?.add(DAY, 'day').toISOString(),
        }),
      },
      fetchPolicy: 'no-cache',
    });
    return (result?.data ?? []).map(({ id }) => id!);
  }

  async read(id: number): Promise<TripSource | null | undefined> {
    const result = await this.graphql.query<{ data?: TripSource | null }>({
      query: TripQueries.loadLandedTrip,
      variables: { id },
      fetchPolicy: 'network-only',
    });
    return result?.data;
  }
}
