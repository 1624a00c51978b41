import { fromDateISOString, isNotNil, SortDirection } from '@core/functions';
import { Landing } from './landing';

export interface PageOfLandings {
  offset: number;
  total: number;
  sortBy?: string | null;
  sortDirection?: SortDirection | null;
}

/** By date. At the same date, in the order in which they were recorded: numbers of the device fall. */
export function byDate(a: Landing, b: Landing): number {
  return timeOf(a) - timeOf(b) || Math.abs(a.id ?? Infinity) - Math.abs(b.id ?? Infinity) || 0;
}

/**
 * Numbers the landings of one page by their place among all landings of the list. New ones that wait to be sent stand on
 * the first page, and come last.
 */
export function rankLandings(landings: Landing[], page: PageOfLandings): void {
  const { offset, total, sortBy, sortDirection } = page;
  const isAscending = !sortDirection || sortDirection === 'asc';
  const ordered = landings.toSorted(byDate);
  const onServer = ordered.filter(({ id }) => (id ?? -1) >= 0);
  // Where all are on the device, none waits behind the others.
  const sent = onServer.length ? onServer : ordered;
  const waiting = ordered.filter((landing) => !sent.includes(landing));
  const firstSent = isAscending ? offset : total - offset - landings.length;
  sent.forEach((landing, index) => (landing.rankOrder = firstSent + index + 1));
  waiting.forEach((landing, index) => (landing.rankOrder = total - waiting.length + index + 1));
  if (sortBy && sortBy !== 'rankOrder' && sortBy !== 'id') return;
  landings.sort((a, b) => (isAscending ? 1 : -1) * (a.rankOrder! - b.rankOrder!));
}

/** The last landing of each vessel, in the order in which the vessels appear. */
export function lastOfEachVessel(landings: readonly Landing[]): Landing[] {
  const last = new Map<number | undefined, Landing>();
  for (const landing of landings) {
    const vesselId = landing.vesselSnapshot?.id;
    const known = last.get(vesselId);
    if (!known || timeOf(landing) > timeOf(known)) last.set(vesselId, landing);
  }
  return [...last.values()];
}

function timeOf({ dateTime }: Landing): number {
  return isNotNil(dateTime) ? (fromDateISOString(dateTime)?.valueOf() ?? 0) : 0;
}
