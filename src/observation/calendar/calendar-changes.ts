import { Dayjs } from 'dayjs';
import { isNil, isNotNil } from '@core/functions';
import { PlainObject } from '@core/model';
import { toServer } from '@data/model/to-server';
import { isSameValue } from '@shared/table/same-value';
import { AggregatedLanding } from './model/aggregated-landing';
import { isOnDay } from './model/calendar-days';
import { VesselActivity } from './model/vessel-activity';

/** A day on which what a vessel did was changed here. */
export interface ChangedDay {
  vesselId: number;
  day: Dayjs;
}

/** A vessel as the server takes it. */
export function toCalendarRecord({
  id,
  vesselSnapshot,
  vesselActivities,
}: AggregatedLanding): PlainObject {
  return {
    id,
    vesselSnapshot: { id: vesselSnapshot?.id },
    vesselActivities: vesselActivities.map(toActivityRecord),
  };
}

/** The days on which the activities of two states of a vessel differ. */
export function changedDays(before: AggregatedLanding, after: AggregatedLanding): ChangedDay[] {
  const recordsOn = ({ vesselActivities }: AggregatedLanding, day: Dayjs) =>
    vesselActivities.filter((activity) => isOnDay(activity, day)).map(toActivityRecord);
  return daysOf([before, after])
    .filter((day) => !isSameValue(recordsOn(before, day), recordsOn(after, day)))
    .map((day) => ({ vesselId: before.vesselSnapshot!.id!, day }));
}

/** All days on which one of the vessels did something, in their order. */
export function daysOf(vessels: AggregatedLanding[]): Dayjs[] {
  const days = vessels
    .flatMap(({ vesselActivities }) => vesselActivities)
    .map(({ date }) => date?.startOf('day'))
    .filter(isNotNil);
  return [...new Map(days.map((day) => [day.valueOf(), day])).values()].sort(
    (a, b) => a.valueOf() - b.valueOf(),
  );
}

/**
 * The vessels that the server has, with the days changed here and the vessels added here. All else stays as others have
 * left it.
 */
export function withChanges(
  stored: AggregatedLanding[],
  rows: AggregatedLanding[],
  changed: ChangedDay[],
): AggregatedLanding[] {
  const vessels = new Map(stored.map((vessel) => [vessel.vesselSnapshot!.id!, vessel]));
  for (const row of rows) {
    const { vesselSnapshot, vesselActivities } = row;
    const id = vesselSnapshot!.id!;
    const days = changed.filter(({ vesselId }) => vesselId === id).map(({ day }) => day);
    if (isNil(row.id) || days.length) {
      const isChanged = (activity: VesselActivity) => days.some((day) => isOnDay(activity, day));
      const others = vessels.get(id)?.vesselActivities.filter((activity) => !isChanged(activity));
      const vessel = new AggregatedLanding();
      vessel.id = vessels.get(id)?.id;
      vessel.vesselSnapshot = vesselSnapshot;
      vessel.vesselActivities = [...(others ?? []), ...vesselActivities.filter(isChanged)];
      vessels.set(id, vessel);
    }
  }
  return [...vessels.values()];
}

/** Without the metiers that were not chosen. */
function toActivityRecord(activity: VesselActivity): PlainObject {
  const metiers = activity.metiers.map((metier) => metier?.id).filter(isNotNil);
  return { ...toServer(activity), metiers: metiers.map((id) => ({ id })) };
}
