import { map, Observable, tap } from 'rxjs';
import { ListArguments, LoadResult } from '@core/functions';
import { TableDataService } from '@core/services/data-service';
import { AggregatedLandingService } from './aggregated-landing.service';
import { ChangedDay } from './calendar-changes';
import { AggregatedLanding } from './model/aggregated-landing';
import { AggregatedLandingFilter } from './model/aggregated-landing-filter';

/** The vessels of one table: knows which calendar the server has shown there, and what was changed in it since. */
export class CalendarRows implements TableDataService<AggregatedLanding, AggregatedLandingFilter> {
  /** Of the calendar that is shown. Nothing after a failed load. */
  shown?: AggregatedLandingFilter;
  changed: ChangedDay[] = [];
  /** Vessels saved without activity: the server does not list them, but their days are still to be filled in. */
  private idle: AggregatedLanding[] = [];

  constructor(private readonly service: AggregatedLandingService) {}

  watchAll(
    ...[offset, size, sortBy, sortDirection, filter]: ListArguments<AggregatedLandingFilter>
  ): Observable<LoadResult<AggregatedLanding>> {
    if (filter?.observedLocationId !== this.shown?.observedLocationId) this.idle = [];
    this.shown = undefined;
    this.changed = [];
    return this.service.watchAll(offset, size, sortBy, sortDirection, filter).pipe(
      tap(() => (this.shown = filter ?? undefined)),
      map(({ data }) => ({ data: this.withIdle(data ?? []) })),
    );
  }

  async saveAll(rows: AggregatedLanding[]): Promise<AggregatedLanding[]> {
    const { shown: filter, changed } = this;
    const saved = await this.service.saveAll(rows, { filter, changed });
    this.changed = [];
    this.idle = rows.filter(({ vesselActivities }) => vesselActivities.length === 0);
    return saved;
  }

  deleteAll(): Promise<never> {
    return this.service.deleteAll();
  }

  private withIdle(vessels: AggregatedLanding[]): AggregatedLanding[] {
    const ids = new Set(vessels.map(({ id }) => id));
    return [...vessels, ...this.idle.filter(({ vesselSnapshot }) => !ids.has(vesselSnapshot?.id))];
  }
}
