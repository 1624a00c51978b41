import type { Context } from '../context';
import { pageOf, textFilter, type Page } from '../lists';
import type { Doc, Store } from '../store';

interface Period {
  id: number;
  startDate: string;
  endDate?: string | null;
}

interface Features extends Period {
  name: string;
  exteriorMarking: string;
  basePortLocation: { id: number };
}

interface Registration extends Period {
  registrationCode: string;
}

export interface Vessel extends Doc {
  vesselType: { id: number };
  program?: { id: number };
  /** Metiers that the vessel practises. */
  metierIds?: number[];
  features: Features[];
  registrations: Registration[];
}

interface VesselFilter {
  programLabel?: string;
  vesselId?: number;
  vesselFeaturesId?: number;
  searchText?: string;
  statusIds?: number[];
  date?: string;
}

function atDate<T extends Period>(periods: T[], date: string): T | undefined {
  return (
    periods.find(({ startDate, endDate }) => startDate <= date && (!endDate || date < endDate)) ??
    periods.at(-1)
  );
}

function snapshotOf({ id, statusId, vesselType, ...vessel }: Vessel, date: string): Doc {
  const features = atDate(vessel.features, date);
  const registration = atDate(vessel.registrations, date);
  return {
    ...features,
    ...registration,
    id,
    vesselFeaturesId: features?.id,
    vesselStatusId: statusId,
    vesselType,
  };
}

function select(store: Store, filter: VesselFilter = {}): Doc[] {
  const { programLabel, vesselId, vesselFeaturesId, statusIds } = filter;
  const date = filter.date ?? new Date().toISOString();
  const program = programLabel && store.find('Program', ({ label }) => label === programLabel);
  const isFound = textFilter(store, filter.searchText, [
    'name',
    'exteriorMarking',
    'registrationCode',
  ]);
  return store
    .all<Vessel>('Vessel')
    .filter(
      (vessel) =>
        (vesselId == null || vessel.id === vesselId) &&
        (!programLabel || (program && vessel.program?.id === program.id)) &&
        (!statusIds?.length || statusIds.includes(vessel.statusId!)),
    )
    .map((vessel) => snapshotOf(vessel, date))
    .filter(
      (snapshot) => vesselFeaturesId == null || snapshot['vesselFeaturesId'] === vesselFeaturesId,
    )
    .filter(isFound);
}

export const vesselOperations = {
  vesselSnapshots: ({ filter, ...page }: Page & { filter?: VesselFilter }, { store }: Context) =>
    pageOf(store, select(store, filter), page),

  vesselsCount: ({ filter }: { filter?: VesselFilter }, { store }: Context) =>
    select(store, filter).length,
};
