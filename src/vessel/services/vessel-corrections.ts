/*
 * Merges a vessel that was edited here with the one now stored, field by field, by comparing both
 * with what was sent. The two periods are merged in the same way on their own, so a change to one
 * field does not replace the whole period.
 */
import dayjs from 'dayjs';
import { formatDate, isNilOrBlank } from '@core/functions';
import { PlainObject } from '@core/model';
import { contentHash } from '@data/services/content-hash';
import { Vessel } from '@vessel/model/vessel';

/** Plain, as a vessel is sent. */
export interface VesselStates {
  /** At each try, the first one first: one of them has arrived. */
  sent: PlainObject[];
  mine: PlainObject;
  theirs: PlainObject;
}

const PERIODS = ['features', 'registration'] as const;
const NONE = new Set<string>();

/** Takes what others have changed since the vessel was sent. Gives what was typed here in the same fields. */
export function takeCorrections(vessel: Vessel, stored: Vessel, states: VesselStates): string[] {
  const lost = takeFields(vessel, stored, states);
  for (const name of PERIODS) {
    const { sent, mine, theirs } = states;
    const periodOf = (state: PlainObject) => (state[name] ?? {}) as PlainObject;
    const periods = { sent: sent.map(periodOf), mine: periodOf(mine), theirs: periodOf(theirs) };
    if (vessel[name] && stored[name]) lost.push(...takeFields(vessel[name], stored[name], periods));
    else if (stored[name]) Object.assign(vessel, { [name]: stored[name].clone() });
  }
  return lost.filter((text) => !isNilOrBlank(text));
}

function takeFields(own: object, stored: object, { sent, mine, theirs }: VesselStates): string[] {
  const lost: string[] = [];
  // The keys of both sides are needed: a field that others have emptied may be absent from theirs.
  for (const name of Object.keys({ ...sent[0], ...theirs })) {
    if (PERIODS.some((period) => period === name)) continue;
    const hashOf = (state: PlainObject) => contentHash({ [name]: state[name] }, NONE);
    const there = hashOf(theirs);
    // A stored value that equals ours or one we sent is nobody else's change. Sent 'A', mine 'B',
    // theirs 'A': 'B' stays. With theirs 'C', 'C' is taken and 'B' is reported.
    if ([mine, ...sent].some((state) => hashOf(state) === there)) continue;
    // Read before the assignment below overwrites it, and only if it was changed here since the
    // first try.
    if (hashOf(mine) !== hashOf(sent[0])) lost.push(textOf((own as PlainObject)[name]));
    Object.assign(own, { [name]: (stored as PlainObject)[name] });
  }
  return lost;
}

function textOf(value: unknown): string {
  if (dayjs.isDayjs(value)) return formatDate(value, 'L');
  return String((value as { name?: string } | null)?.name ?? value ?? '');
}
