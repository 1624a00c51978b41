import { inject, Injectable } from '@angular/core';
import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { Dayjs } from 'dayjs';
import { asyncScheduler, EMPTY, map, Observable, throttleTime } from 'rxjs';
import {
  fromDateISOString,
  isNil,
  ListArguments,
  LoadResult,
  toDateISOString,
} from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { EntitySource } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { DataServiceOptions, TableDataService } from '@core/services/data-service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { DataCommonFragments, PhysicalGearFragments } from '@trip/model/data-fragments';
import { PhysicalGear } from '@trip/model/physical-gear';
import { PhysicalGearFilter } from '@trip/model/physical-gear-filter';
import { Trip } from '@trip/model/trip';
import { tripError } from '@trip/model/trip-error-codes';

const PhysicalGearQueries = {
  loadAll: gql`
    query PhysicalGears($filter: PhysicalGearFilterVOInput, ${PAGE_PARAMETERS}) {
      physicalGears(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...PhysicalGearFragment
        trip {
          id
          departureDateTime
          returnDateTime
        }
      }
    }
    ${PhysicalGearFragments.physicalGear}
    ${DataCommonFragments.referential}
    ${DataCommonFragments.lightDepartment}
  `,
};

const MAX_SIZE = 1000;
const PERIOD_MS = 200;

/** The gears of a vessel's earlier trips, to take one over. They are changed with their trips alone. */
@Injectable({ providedIn: 'root' })
export class PhysicalGearService
  extends BaseGraphqlService
  implements TableDataService<PhysicalGear, PhysicalGearFilter>
{
  private readonly network = inject(NetworkService);
  private readonly entities = inject(EntitiesStorage);

  watchAll(
    ...args: ListArguments<PhysicalGearFilter, DataServiceOptions>
  ): Observable<LoadResult<PhysicalGear>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    if (isNil(filter?.vesselId)) {
      console.warn(`${this._logPrefix} Trying to load gears without 'filter.vesselId'. Skipping.`);
      return EMPTY;
    }
    const { vesselId, startDate, endDate, tripId } = filter;
    if (this.network.offline || (tripId ?? 0) < 0) return this.watchAllLocally(filter);
    return this.graphql
      .watchQuery<{ physicalGears?: EntitySource<PhysicalGear>[] }>({
        query: PhysicalGearQueries.loadAll,
        variables: {
          offset: offset || 0,
          size: size >= 0 ? size : MAX_SIZE,
          sortBy: sortBy && sortBy !== 'id' ? sortBy : 'rankOrder',
          sortDirection: sortDirection || 'desc',
          filter: {
            vesselId,
            startDate: toDateISOString(startDate),
            endDate: toDateISOString(endDate),
            tripId,
          },
        },
        fetchPolicy: options?.fetchPolicy,
        error: tripError(
          'LOAD_PHYSICAL_GEARS_ERROR',
          'TRIP.PHYSICAL_GEAR.ERROR.LOAD_PHYSICAL_GEARS_ERROR',
        ),
      })
      .pipe(
        // The last value always passes: the first may be an old one of the cache.
        throttleTime(PERIOD_MS, asyncScheduler, { leading: true, trailing: true }),
        map(({ physicalGears }) => {
          const gears = (physicalGears ?? []).map((source) => PhysicalGear.fromObject(source));
          return toResult(gears, filter);
        }),
      );
  }

  /** Of the trips that the device has. */
  watchAllLocally(filter: PhysicalGearFilter): Observable<LoadResult<PhysicalGear>> {
    return this.entities
      .watchAll<EntitySource<Trip>>(
        Trip.TYPENAME,
        { filter: (trip) => isFound(trip, filter) },
        { fullLoad: true },
      )
      .pipe(map(({ data }) => toResult(data.flatMap(gearsOf), filter)));
  }

  async saveAll(gears: PhysicalGear[]): Promise<PhysicalGear[]> {
    console.error('PhysicalGearService.saveAll() not implemented yet !');
    return gears;
  }

  async deleteAll(_gears: PhysicalGear[]): Promise<void> {
    console.error('PhysicalGearService.deleteAll() not implemented yet');
  }
}

/** When the trip ended, as far as that is known. */
function dateOf(trip: EntitySource<Trip> | null | undefined): Dayjs | undefined {
  return fromDateISOString(trip?.returnDateTime ?? trip?.departureDateTime);
}

function isFound(trip: EntitySource<Trip>, filter: PhysicalGearFilter): boolean {
  const { vesselId, startDate, endDate, excludeTripId } = filter;
  const date = dateOf(trip);
  return (
    !!date &&
    trip.vesselSnapshot?.id === vesselId &&
    trip.id !== excludeTripId &&
    !(startDate && date.isBefore(fromDateISOString(startDate))) &&
    !(endDate && !date.isBefore(fromDateISOString(endDate)))
  );
}

function gearsOf({ id, gears, departureDateTime, returnDateTime }: EntitySource<Trip>) {
  const trip = { id, departureDateTime, returnDateTime };
  return (gears ?? []).map((gear) => PhysicalGear.fromObject({ ...gear, trip }));
}

/** Of several trips, the oldest first. */
function toResult(gears: PhysicalGear[], { tripId }: PhysicalGearFilter): LoadResult<PhysicalGear> {
  const timeOf = ({ trip }: PhysicalGear) => dateOf(trip)?.valueOf() ?? 0;
  const data = isNil(tripId) ? gears.toSorted((a, b) => timeOf(a) - timeOf(b)) : gears;
  return { data, total: data.length };
}
