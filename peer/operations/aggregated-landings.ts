/*
 * Shows the landings of one observed location as a calendar of vessels with their activities, and
 * saves such a calendar back. Reading goes from select, which applies the filter, to toCalendar,
 * which groups by vessel. Saving turns each activity into a landing again, deletes the covered
 * landings that the list no longer has, and returns the calendar read afresh. The same select
 * serves the reading, the deletion and the answer, so a change to its criteria also changes what a
 * save deletes.
 */
import { requireRecord } from '../children';
import type { Context } from '../context';
import { Codes, codedError } from '../errors';
import { refuseLocalNumbers, requireOpen, requireWriter } from '../root-data';
import type { Reference } from '../store';
import { deleteLanding, saveLanding, type Landing } from './landings';
import { landingsOf, type ObservedLocation } from './observed-locations';

interface CalendarFilter {
  programLabel?: string | null;
  observedLocationId?: number | null;
  locationId?: number | null;
  startDate?: string | null;
  endDate?: string | null;
}

/** A landing, as the calendar shows it. */
interface VesselActivity {
  date?: string | null;
  rankOrder?: number | null;
  comments?: string | null;
  measurementValues?: Record<string, string> | null;
  metiers?: Reference[] | null;
  observedLocationId?: number | null;
  landingId?: number | null;
  tripId?: number | null;
}

interface VesselInput {
  vesselSnapshot?: Reference | null;
  vesselActivities?: VesselActivity[] | null;
}

interface SaveArgs {
  aggregatedLandings?: VesselInput[] | null;
  filter?: CalendarFilter | null;
}

function programOf({ store }: Context, { programLabel }: CalendarFilter) {
  return store.find('Program', ({ label }) => label === programLabel);
}

/** Days begin at midnight of the client, so that instants are compared. */
function select(context: Context, filter: CalendarFilter): Landing[] {
  const { observedLocationId, locationId, startDate, endDate } = filter;
  // Without an observed location the calendar is empty, not the landings of all locations.
  if (observedLocationId == null) return [];
  const program = programOf(context, filter);
  // Dates are compared as text, which follows time only while both sides are written in the same
  // format. Both bounds are included. A landing without a date counts as the empty text and drops
  // out as soon as there is a start date.
  return landingsOf(context, observedLocationId).filter(
    ({ dateTime = '', location, program: own }) =>
      own?.id === program?.id &&
      (locationId == null || location?.id === locationId) &&
      (!startDate || dateTime >= startDate) &&
      (!endDate || dateTime <= endDate),
  );
}

function toCalendar(landings: Landing[]) {
  // A set keeps the order of insertion, so vessels appear in the order of their first landing.
  // Each id comes from a landing, hence own[0] below always exists, and it gives the vessel its
  // date.
  const vesselIds = new Set(landings.map(({ vesselSnapshot }) => vesselSnapshot.id));
  return [...vesselIds].map((id) => {
    const own = landings.filter(({ vesselSnapshot }) => vesselSnapshot.id === id);
    const { vesselSnapshot, dateTime } = own[0];
    return { id, vesselSnapshot, dateTime, vesselActivities: own.map(toActivity) };
  });
}

function toActivity({ id, dateTime, ...landing }: Landing) {
  // These defaults replace undefined only; a stored null passes through as null.
  const { measurementValues = {}, metiers = [] } = landing as VesselActivity;
  return { ...landing, date: dateTime, landingId: id, measurementValues, metiers };
}

function saveActivity(
  context: Context,
  parent: ObservedLocation,
  programId: number,
  vessel: Reference,
  { date, landingId, observedLocationId: _parent, ...activity }: VesselActivity,
): number {
  // The id and update date come from the stored landing, over anything the activity carries. An
  // activity whose landing is not found therefore goes to saveLanding without an id. Location,
  // program and vessel are likewise set after the spread, so an activity cannot place itself
  // elsewhere.
  const stored = context.store.get<Landing>('Landing', landingId);
  const landing = {
    ...activity,
    id: stored?.id,
    updateDate: stored?.['updateDate'],
    dateTime: date,
    location: parent.location,
    observedLocationId: parent.id,
    program: { id: programId },
    vesselSnapshot: vessel,
  };
  return saveLanding(landing, context).id;
}

export const aggregatedLandingOperations = {
  aggregatedLandings: ({ filter }: { filter?: CalendarFilter | null }, context: Context) =>
    toCalendar(select(context, filter ?? {})),

  /** Takes the list at its word: what the filter covers and the list lacks is deleted. */
  saveAggregatedLandings({ aggregatedLandings, filter }: SaveArgs, context: Context) {
    const program = filter && programOf(context, filter);
    // Both dates are required because the filter bounds the deletion below: without them, landings
    // of any day at this location would be covered.
    if (!program || filter.observedLocationId == null || !filter.startDate || !filter.endDate) {
      throw codedError(Codes.BAD_REQUEST, 'The filter does not say which calendar is saved');
    }
    refuseLocalNumbers({ aggregatedLandings, filter });
    const parent = requireRecord<ObservedLocation>(
      context,
      'ObservedLocation',
      filter.observedLocationId,
    );
    requireWriter(context, parent);
    requireOpen(parent);
    const former = select(context, filter);
    const kept = (aggregatedLandings ?? []).flatMap(({ vesselSnapshot, vesselActivities }) => {
      // Only the id of the vessel is passed on, not the snapshot that the client sent.
      const { id } = requireRecord(context, 'Vessel', vesselSnapshot?.id);
      return (vesselActivities ?? []).map((activity) =>
        saveActivity(context, parent, program.id, { id }, activity),
      );
    });
    // With former landings 1, 2 and 3, and a list that saves 2 and a new 4, landings 1 and 3 are
    // deleted. An empty or missing list deletes all that the filter covers. A landing whose date
    // was moved out of the range is among the kept ones and stays, though the returned calendar no
    // longer shows it.
    former.filter(({ id }) => !kept.includes(id)).forEach(({ id }) => deleteLanding(context, id));
    return toCalendar(select(context, filter));
  },
};
