import { map, Observable, tap } from 'rxjs';
import { AppError, isNil, ListArguments, LoadResult } from '@core/functions';
import { referentialToString } from '@core/model';
import { TableDataService } from '@core/services/data-service';
import { AggregatedLandingService } from './aggregated-landing.service';
import { changesOf, MergedVessel, takeArrived, withChanges } from './calendar-changes';
import { AggregatedLanding } from './model/aggregated-landing';
import { AggregatedLandingFilter } from './model/aggregated-landing-filter';

export const VESSEL_ATTRIBUTES = ['exteriorMarking', 'name'];

/** Others have changed the same activities. These vessels hold theirs beside those of the user. */
export type CalendarConflict = AppError & { contested: AggregatedLanding[] };

/** The vessels of one table: knows what the server has shown there, so that only what was changed since is saved. */
export class CalendarRows implements TableDataService<AggregatedLanding, AggregatedLandingFilter> {
  /** Of the calendar that is shown. Nothing after a failed load. */
  shown?: AggregatedLandingFilter;
  /** The vessels as the server had them when they were shown. */
  private known = new Map<number, AggregatedLanding>();
  /** Vessels saved without activity: the server does not list them, but their days are still to be filled in. */
  private idle: AggregatedLanding[] = [];
  /** The observed location that was asked for last, whatever the answer. */
  private parentId?: number;
  /** The rows of a save that has failed: they may have arrived all the same. */
  private unanswered: AggregatedLanding[] = [];

  constructor(private readonly service: AggregatedLandingService) {}

  watchAll(
    ...[offset, size, sortBy, sortDirection, filter]: ListArguments<AggregatedLandingFilter>
  ): Observable<LoadResult<AggregatedLanding>> {
    if (filter?.observedLocationId !== this.parentId) this.idle = [];
    this.parentId = filter?.observedLocationId;
    this.shown = undefined;
    return this.service.watchAll(offset, size, sortBy, sortDirection, filter).pipe(
      tap(({ data }) => {
        this.shown = filter ?? undefined;
        this.known = byVessel(data ?? []);
        this.unanswered = [];
      }),
      map(({ data }) => ({ data: this.withIdle(data ?? []) })),
    );
  }

  /** What others have changed since the rows were read stays. Nothing is saved while one activity is contested. */
  async saveAll(rows: AggregatedLanding[]): Promise<AggregatedLanding[]> {
    const filter = await this.service.followVisit(this.shown);
    const latest = byVessel(await this.service.loadAll(filter));
    await this.service.sendVessels(rows);
    this.findArrived(byVessel(rows), latest);
    const vessels = new Map(latest);
    const contested: AggregatedLanding[] = [];
    for (const row of rows) {
      const merged = this.merge(row, vessels);
      if (merged) vessels.set(vesselIdOf(row), merged.vessel);
      if (merged?.isContested) contested.push(merged.vessel);
    }
    if (contested.length) {
      for (const id of contested.map(vesselIdOf)) {
        this.known.set(id, latest.get(id) ?? new AggregatedLanding());
      }
      throw calendarConflict(contested);
    }
    this.unanswered = rows.map((row) => row.clone());
    const saved = await this.service.saveAll([...vessels.values()], filter);
    this.unanswered = [];
    this.idle = rows.filter(({ vesselActivities }) => vesselActivities.length === 0);
    return saved;
  }

  deleteAll(): Promise<never> {
    return this.service.deleteAll();
  }

  private findArrived(
    rows: Map<number, AggregatedLanding>,
    latest: Map<number, AggregatedLanding>,
  ): void {
    for (const sent of this.unanswered) {
      const id = vesselIdOf(sent);
      const known = this.known.get(id) ?? new AggregatedLanding();
      const [row, now] = [rows.get(id), latest.get(id)];
      if (row && now) takeArrived(row, sent, known, now);
      this.known.set(id, known);
    }
    this.unanswered = [];
  }

  /** Nothing for a vessel that was not changed here. One that was added here may have been added by others, too. */
  private merge(
    row: AggregatedLanding,
    latest: Map<number, AggregatedLanding>,
  ): MergedVessel | undefined {
    const id = vesselIdOf(row);
    const isNew = isNil(row.id);
    const before = this.known.get(id)?.vesselActivities ?? [];
    const changes = changesOf(before, row.vesselActivities);
    if (!isNew && !changes.removed.length && !changes.added.length) return undefined;
    const { vesselSnapshot } = row;
    const now = latest.get(id) ?? Object.assign(new AggregatedLanding(), { vesselSnapshot });
    return withChanges(now, changes);
  }

  private withIdle(vessels: AggregatedLanding[]): AggregatedLanding[] {
    const ids = new Set(vessels.map(({ id }) => id));
    return [...vessels, ...this.idle.filter(({ vesselSnapshot }) => !ids.has(vesselSnapshot?.id))];
  }
}

export function calendarConflict(contested: AggregatedLanding[]): CalendarConflict {
  const names = contested.map(({ vesselSnapshot }) =>
    referentialToString(vesselSnapshot, VESSEL_ATTRIBUTES),
  );
  const message = 'AGGREGATED_LANDING.ERROR.CHANGED_BY_OTHERS';
  return { code: 0, message, messageParams: { vessels: names.join(', ') }, contested };
}

function byVessel(vessels: AggregatedLanding[]): Map<number, AggregatedLanding> {
  return new Map(vessels.map((vessel) => [vesselIdOf(vessel), vessel]));
}

function vesselIdOf({ vesselSnapshot }: AggregatedLanding): number {
  return vesselSnapshot!.id!;
}
