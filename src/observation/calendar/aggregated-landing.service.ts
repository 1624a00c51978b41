/*
 * Loads and saves calendars over GraphQL and turns the answers into AggregatedLanding objects.
 * Loading and saving pass the filter through the same conversion, so both name the calendar in the
 * same way. For a save, followVisit gives the filter with the present place of the visit,
 * sendVessels sends the vessels, and saveAll then writes the rows; these are separate steps, and
 * the caller has to keep their order.
 */
import { inject, Injectable } from '@angular/core';
import { defer, map, Observable } from 'rxjs';
import { isNil, ListArguments, LoadResult, toDateISOString } from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { EntitySource, EntityUtils, PlainObject } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { requireOnline } from '@core/network/require-online';
import { tripError } from '@trip/model/trip-error-codes';
import { LandingCourier } from '@trip/services/landing-courier.service';
import { VesselService } from '@vessel/services/vessel.service';
import { AggregatedLandingMutations, AggregatedLandingQueries } from './aggregated-landing.queries';
import { toCalendarRecord } from './calendar-changes';
import { AggregatedLanding } from './model/aggregated-landing';
import { AggregatedLandingFilter } from './model/aggregated-landing-filter';

type AggregatedLandingSource = EntitySource<AggregatedLanding>;

const LOAD_ERROR = tripError(
  'LOAD_AGGREGATED_LANDINGS_ERROR',
  'AGGREGATED_LANDING.ERROR.LOAD_ALL_ERROR',
);
const SAVE_ERROR = tripError(
  'SAVE_AGGREGATED_LANDINGS_ERROR',
  'AGGREGATED_LANDING.ERROR.SAVE_ALL_ERROR',
);

/** Calendars of observed locations. They are on the server only, which takes each of them as a whole. */
@Injectable({ providedIn: 'root' })
export class AggregatedLandingService extends BaseGraphqlService {
  private readonly network = inject(NetworkService);
  private readonly vessels = inject(VesselService);
  private readonly landings = inject(LandingCourier);

  /** All vessels, whatever the page. */
  watchAll(
    ...[_offset, _size, sortBy, sortDirection, filter]: ListArguments<AggregatedLandingFilter>
  ): Observable<LoadResult<AggregatedLanding>> {
    // defer makes a new request for each subscriber, and none before someone subscribes.
    return defer(() => this.loadAll(filter)).pipe(
      map((vessels) => ({
        data: sortBy ? EntityUtils.sort(vessels, sortBy, sortDirection) : vessels,
      })),
    );
  }

  /** The landings of a calendar move with their visit: there are none at the place where that was before. */
  async followVisit(filter: AggregatedLandingFilter | undefined): Promise<AggregatedLandingFilter> {
    // Without the id there is no visit to look up, so this fails before the network is asked for.
    if (isNil(filter?.observedLocationId)) throw LOAD_ERROR;
    await requireOnline(this.network);
    const visit = await this.landings.readParent(filter.observedLocationId);
    // If the filter says place 3 and the visit is now at 15, the copy says 15; a visit that is
    // missing or has no place leaves the 3.
    return { ...filter, locationId: visit?.location?.id ?? filter.locationId };
  }

  /** Some may have been made on the device. */
  async sendVessels(rows: AggregatedLanding[]): Promise<void> {
    // One after the other: the first failure rejects, and the remaining vessels are not sent.
    for (const row of rows) await this.vessels.sendVesselOf(row);
  }

  /** The server deletes whatever lies in the calendar of this filter and is not sent. */
  async saveAll(
    vessels: AggregatedLanding[],
    filter: AggregatedLandingFilter | undefined,
  ): Promise<AggregatedLanding[]> {
    const { saveAggregatedLandings } = await this.graphql.mutate<{
      saveAggregatedLandings?: AggregatedLandingSource[] | null;
    }>({
      mutation: AggregatedLandingMutations.saveAll,
      variables: { aggregatedLandings: vessels.map(toCalendarRecord), filter: toRecord(filter) },
      fetchPolicy: 'no-cache',
      error: SAVE_ERROR,
    });
    return toVessels(saveAggregatedLandings);
  }

  /** A vessel goes with its last activity. */
  async deleteAll(): Promise<never> {
    // Being async, this gives a rejected promise instead of throwing at the call.
    throw tripError('SAVE_AGGREGATED_LANDINGS_ERROR', 'AGGREGATED_LANDING.ERROR.CANNOT_DELETE');
  }

  /**
   * The network-only policy asks the server again even for a filter that was loaded before, so
   * changes by others are seen.
   */
  async loadAll(filter: AggregatedLandingFilter | null | undefined): Promise<AggregatedLanding[]> {
    const { aggregatedLandings } = await this.graphql.query<{
      aggregatedLandings?: AggregatedLandingSource[] | null;
    }>({
      query: AggregatedLandingQueries.loadAll,
      variables: { filter: toRecord(filter) },
      fetchPolicy: 'network-only',
      error: LOAD_ERROR,
    });
    return toVessels(aggregatedLandings);
  }
}

function toRecord(filter: AggregatedLandingFilter | null | undefined): PlainObject {
  // The synchronization status is taken out here and so stays out of the request.
  const { synchronizationStatus: _status, startDate, endDate, ...others } = filter ?? {};
  return { ...others, startDate: toDateISOString(startDate), endDate: toDateISOString(endDate) };
}

/**
 * A null or absent list counts as an empty calendar, not as an error.
 */
function toVessels(sources: AggregatedLandingSource[] | null | undefined): AggregatedLanding[] {
  return (sources ?? []).map((source) => AggregatedLanding.fromObject(source));
}
