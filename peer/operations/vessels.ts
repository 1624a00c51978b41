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

interface Snapshot {
  features?: Features;
  registration?: Registration;
  doc: Doc;
}

/** The last snapshot of each vessel: a search goes through all of them at every key that is typed. */
const snapshots = new WeakMap<Vessel, Snapshot>();

function snapshotOf(vessel: Vessel, date: string): Doc {
  const features = atDate(vessel.features, date);
  const registration = atDate(vessel.registrations, date);
  const last = snapshots.get(vessel);
  if (last && last.features === features && last.registration === registration) return last.doc;
  const doc = {
    ...features,
    ...registration,
    id: vessel.id,
    vesselFeaturesId: features?.id,
    vesselStatusId: vessel.statusId,
    vesselType: vessel.vesselType,
  };
  snapshots.set(vessel, { features, registration, doc });
  return doc;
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
