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

/** What the server gives to an activity. */
const NUMBERS: PlainObject = {
  landingId: undefined,
  observedLocationId: undefined,
  rankOrder: undefined,
  tripId: undefined,
};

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

/**
 * Gives a vessel's new activities the numbers under which they have arrived by a save that got no answer: sent again, they
 * would be doubled. They are known from now on.
 */
export function takeArrived(
  vessel: AggregatedLanding,
  sent: AggregatedLanding,
  known: AggregatedLanding,
  now: AggregatedLanding,
): void {
  for (const activity of sent.vesselActivities.filter(isNew)) {
    const arrived = now.vesselActivities.find(
      (other) => !findSame(known.vesselActivities, other) && isSame(activity, other, NUMBERS),
    );
    if (!arrived) continue;
    const own = vessel.vesselActivities.find(
      (other) =>
        isNew(other) &&
        other.rankOrder === activity.rankOrder &&
        !!activity.date &&
        isOnDay(other, activity.date),
    );
    const { landingId, observedLocationId, rankOrder } = arrived;
    if (own) Object.assign(own, { landingId, observedLocationId, rankOrder });
    known.vesselActivities.push(arrived);
  }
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

function isNew({ landingId }: VesselActivity): boolean {
  return isNil(landingId);
}

/** Whether a trip was recorded for it meanwhile is nothing that the calendar changes. */
function isSame(
  a: VesselActivity | undefined,
  b: VesselActivity | undefined,
  ignored: PlainObject = { tripId: undefined },
): boolean {
  const [one, other] = [a, b].map(
    (activity) => activity && { ...toActivityRecord(activity), ...ignored },
  );
  return isSameValue(one, other);
}

/** Without the metiers that were not chosen. */
function toActivityRecord(activity: VesselActivity): PlainObject {
  const metiers = activity.metiers.map((metier) => metier?.id).filter(isNotNil);
  return { ...toServer(activity), metiers: metiers.map((id) => ({ id })) };
}
