import { fromDateISOString, isNotNil, SortDirection } from '@core/functions';
import { Landing } from './landing';

export interface LandingPage {
  offset: number;
  total: number;
  sortBy?: string | null;
  sortDirection?: SortDirection | null;
}

/** By date. At the same date, in the order in which they were recorded: numbers of the device fall. */
export function byDate(a: Landing, b: Landing): number {
  return timeOf(a) - timeOf(b) || Math.abs(a.id ?? Infinity) - Math.abs(b.id ?? Infinity) || 0;
}

/** Numbers the landings of one page by their place among all landings of the list. */
export function rankLandings(landings: Landing[], page: LandingPage): void {
  const { offset, total, sortBy, sortDirection } = page;
  const isAscending = !sortDirection || sortDirection === 'asc';
  const ordered = landings.toSorted(byDate);
  if (!isAscending) ordered.reverse();
  ordered.forEach((landing, index) => {
    landing.rankOrder = isAscending ? offset + index + 1 : total - offset - index;
  });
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
