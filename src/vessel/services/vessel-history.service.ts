/*
 * Loads the periods of one vessel for the history tables, from the server or from the device. The
 * sign of the vessel's id decides: a negative one belongs to a vessel made on the device. Both
 * ways turn plain sources into entities through toPeriod and give the same kind of result. The two
 * services at the end differ only in query, answer field and period.
 */
import { inject, Injectable } from '@angular/core';
import type { DocumentNode } from 'graphql';
import { from, map, Observable } from 'rxjs';
import { isNil, isNotNil, ListArguments, LoadResult } from '@core/functions';
import { BaseGraphqlService } from '@core/graphql/base-graphql.service';
import { EntitySource } from '@core/model';
import { TableDataService } from '@core/services/data-service';
import { referentialError } from '@core/services/referential-error-codes';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { Vessel } from '@vessel/model/vessel';
import { VesselFeatures } from '@vessel/model/vessel-features';
import { VesselRegistration } from '@vessel/model/vessel-registration';
import { VesselHistoryQueries } from './vessel.queries';

export interface VesselHistoryFilter {
  vesselId?: number;
}

/** The periods of one vessel, the first one first. They are changed with their vessel, never here. */
abstract class VesselHistoryService<T extends VesselFeatures | VesselRegistration>
  extends BaseGraphqlService
  implements TableDataService<T, VesselHistoryFilter>
{
  private readonly entities = inject(EntitiesStorage);

  /**
   * field must be the name under which the query answers, and periodOf picks the matching period
   * from a vessel stored on the device.
   */
  constructor(
    private readonly query: DocumentNode,
    private readonly field: string,
    private readonly periodOf: (vessel: EntitySource<Vessel>) => EntitySource<T> | null | undefined,
    private readonly toPeriod: (source: EntitySource<T>) => T,
  ) {
    super();
  }

  watchAll(
    ...[offset, size, sortBy, sortDirection, filter]: ListArguments<VesselHistoryFilter>
  ): Observable<LoadResult<T>> {
    const vesselId = filter?.vesselId;
    // Thrown by the call itself, not through the observable, so an error handler in subscribe does
    // not see it.
    if (isNil(vesselId)) throw new Error("Missing argument 'filter.vesselId'");
    // Paging and sorting are ignored here, as there is at most one period.
    if (vesselId < 0) return from(this.loadLocally(vesselId));
    // An offset or size of 0 falls back to 0 and 100. The network is asked each time, so a period
    // that was just declared is not missed because of a cached answer.
    return this.graphql
      .watchQuery<Record<string, EntitySource<T>[]>>({
        query: this.query,
        variables: {
          vesselId,
          offset: offset || 0,
          size: size || 100,
          sortBy: sortBy || 'startDate',
          sortDirection: sortDirection || 'asc',
        },
        fetchPolicy: 'network-only',
        error: referentialError('LOAD_VESSELS_ERROR', 'VESSEL.ERROR.LOAD_VESSELS_ERROR'),
      })
      .pipe(map((result) => ({ data: (result?.[this.field] ?? []).map(this.toPeriod) })));
  }

  /**
   * The interface demands this method and the next; periods are written by saving their vessel.
   */
  async saveAll(): Promise<T[]> {
    throw new Error('Method not implemented.');
  }

  async deleteAll(): Promise<unknown> {
    throw new Error('Method not implemented.');
  }

  /** A vessel made on the device has one period. */
  private async loadLocally(id: number): Promise<LoadResult<T>> {
    const vessel = await this.entities.load<EntitySource<Vessel> & object>(id, Vessel.TYPENAME);
    const period = vessel && this.periodOf(vessel);
    // A vessel that is not found, or has no such period, gives an empty list and no error.
    return { data: [period].filter(isNotNil).map((source) => this.toPeriod(source)) };
  }
}

@Injectable({ providedIn: 'root' })
export class VesselFeaturesHistoryService extends VesselHistoryService<VesselFeatures> {
  constructor() {
    // The last function takes the source alone, so the index that map also passes does not reach
    // fromObject.
    super(
      VesselHistoryQueries.features,
      'vesselFeaturesHistory',
      ({ features }) => features,
      (source) => VesselFeatures.fromObject(source),
    );
  }
}

@Injectable({ providedIn: 'root' })
export class VesselRegistrationHistoryService extends VesselHistoryService<VesselRegistration> {
  constructor() {
    // The second argument has to match the field in VesselHistoryQueries.registrations, or the
    // list would come out empty.
    super(
      VesselHistoryQueries.registrations,
      'vesselRegistrationHistory',
      ({ registration }) => registration,
      (source) => VesselRegistration.fromObject(source),
    );
  }
}
