import { Dayjs } from 'dayjs';
import { isNil, isNotNil } from '@core/functions';
import { PlainObject } from '@core/model';
import { toServer } from '@data/model/to-server';
import { getMaxRankOrder } from '@data/model/rank-order';
import { isSameValue } from '@shared/table/same-value';
import { AggregatedLanding } from './model/aggregated-landing';
import { isOnDay } from './model/calendar-days';
import { VesselActivity } from './model/vessel-activity';

/** What was changed here in the activities of a vessel. A corrected one is in both lists, as it was and as it is. */
export interface ActivityChanges {
  removed: VesselActivity[];
  added: VesselActivity[];
}

export interface MergedVessel {
  vessel: AggregatedLanding;
  /** Others have changed the same activity. Theirs and the one of this device stand beside each other. */
  isContested: boolean;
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

export function changesOf(before: VesselActivity[], after: VesselActivity[]): ActivityChanges {
  return { removed: without(before, after), added: without(after, before) };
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

/** The vessel as it is now, with what was changed here. All else stays as others have left it. */
export function withChanges(
  now: AggregatedLanding,
  { removed, added }: ActivityChanges,
): MergedVessel {
  const current = now.vesselActivities;
  const contested = removed.filter((former) => {
    const theirs = findSame(current, former);
    return !isSame(theirs, former) && !isSame(theirs, findSame(added, former));
  });
  const vessel = new AggregatedLanding();
  vessel.id = now.id;
  vessel.vesselSnapshot = now.vesselSnapshot;
  vessel.vesselActivities = without(current, removed);
  for (const activity of without(added, current)) {
    const others = vessel.vesselActivities;
    const theirs = findSame(contested, activity) ? undefined : findSame(current, activity);
    others.push(place(activity, theirs, others));
  }
  return { vessel, isContested: contested.length > 0 };
}

/** In the place of the landing that the server has, or as a new one, with a number that is free on its day. */
function place(
  activity: VesselActivity,
  stored: VesselActivity | undefined,
  others: VesselActivity[],
): VesselActivity {
  const placed = activity.clone();
  placed.landingId = stored?.landingId;
  placed.tripId = stored?.tripId;
  const sameDay = others.filter((other) => activity.date && isOnDay(other, activity.date));
  if (sameDay.some(({ rankOrder }) => rankOrder === activity.rankOrder)) {
    placed.rankOrder = getMaxRankOrder(sameDay) + 1;
  }
  return placed;
}

function without(activities: VesselActivity[], others: VesselActivity[]): VesselActivity[] {
  return activities.filter((activity) => !others.some((other) => isSame(activity, other)));
}

/** The same landing, whatever it says by now. */
function findSame(
  activities: VesselActivity[],
  { landingId }: VesselActivity,
): VesselActivity | undefined {
  return isNil(landingId) ? undefined : activities.find((other) => other.landingId === landingId);
}

/** Whether a trip was recorded for it meanwhile is nothing that the calendar changes. */
function isSame(a: VesselActivity | undefined, b: VesselActivity | undefined): boolean {
  const [one, other] = [a, b].map(
    (activity) => activity && { ...toActivityRecord(activity), tripId: undefined },
  );
  return isSameValue(one, other);
}

/** Without the metiers that were not chosen. */
function toActivityRecord(activity: VesselActivity): PlainObject {
  const metiers = activity.metiers.map((metier) => metier?.id).filter(isNotNil);
  return { ...toServer(activity), metiers: metiers.map((id) => ({ id })) };
}
