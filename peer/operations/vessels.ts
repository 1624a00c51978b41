import type { Context } from '../context';
import { Codes, codedError } from '../errors';
import { pageOf, textFilter, type Page } from '../lists';
import { remove, type Input } from '../records';
import { saveRoot, type RootDoc } from '../root-data';
import type { Doc, Reference, Store } from '../store';

interface Period extends Doc {
  vesselId: number;
  startDate: string;
  endDate?: string | null;
}

interface Features extends Period {
  name: string;
  exteriorMarking: string;
  basePortLocation: Reference;
}

interface Registration extends Period {
  registrationCode: string;
}

export interface Vessel extends RootDoc {
  vesselType: Reference;
  /** Metiers that the vessel practises. */
  metierIds?: number[];
  features: Features[];
  registrations: Registration[];
}

/** What a client sends and reads: a vessel with one period of each kind. */
type VesselInput = Input & { features?: Input | null; registration?: Input | null };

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

interface VesselAtDate {
  features?: Features;
  registration?: Registration;
  /** The vessel with these periods. */
  vessel: Doc;
  snapshot: Doc;
}

/** The last form of each vessel: a search goes through all of them at every key that is typed. */
const lastForms = new WeakMap<Vessel, VesselAtDate>();

export function vesselAtDate(stored: Vessel, date: string): VesselAtDate {
  const features = atDate(stored.features, date);
  const registration = atDate(stored.registrations, date);
  const last = lastForms.get(stored);
  if (last && last.features === features && last.registration === registration) return last;
  const { registrations: _all, ...vessel } = stored;
  const form = {
    features,
    registration,
    vessel: { ...vessel, features, registration },
    snapshot: {
      ...features,
      ...registration,
      id: stored.id,
      vesselFeaturesId: features?.id,
      vesselStatusId: stored.statusId,
      vesselType: stored.vesselType,
    },
  };
  lastForms.set(stored, form);
  return form;
}

function select(store: Store, filter: VesselFilter = {}): VesselAtDate[] {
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
    .map((vessel) => vesselAtDate(vessel, date))
    .filter(({ features }) => vesselFeaturesId == null || features?.id === vesselFeaturesId)
    .filter(({ snapshot }) => isFound(snapshot));
}

/** For lists of data, which are sorted by the vessel as it was on the day of each record. */
export function withMarking<T extends { vesselSnapshot?: { id: number } | null }>(
  store: Store,
  record: T,
  date: string,
): T {
  const vessel = store.get<Vessel>('Vessel', record.vesselSnapshot?.id);
  return vessel
    ? { ...record, vessel: vesselAtDate(vessel, date).snapshot.exteriorMarking }
    : record;
}

/** The next free number among the periods of all vessels. */
export function nextPeriodId(store: Store): number {
  let last = 0;
  for (const { features = [], registrations = [] } of store.all<Vessel>('Vessel')) {
    for (const { id } of [...features, ...registrations]) last = Math.max(last, id);
  }
  return last + 1;
}

/** The periods of a vessel with the one that was sent: a new one is added, a known one replaced. */
function withPeriod<T extends Period>(
  periods: T[] = [],
  sent: Input,
  { id: vesselId, updateDate }: Doc,
  newId: number,
): { periods: T[]; period: T } {
  const stored = periods.find(({ id }) => id === sent.id);
  if (sent.id != null && !stored) {
    throw codedError(Codes.BAD_REQUEST, `Vessel ${vesselId} has no period ${sent.id}`);
  }
  const creationDate = stored?.creationDate ?? updateDate;
  const id = stored?.id ?? newId;
  const period = { ...sent, id, vesselId, creationDate, updateDate } as unknown as T;
  const others = periods.filter((other) => other !== stored);
  return {
    period,
    periods: [...others, period].sort((a, b) => (a.startDate < b.startDate ? -1 : 1)),
  };
}

/** Gives the vessel back with the periods that it was sent with, which need not be those of today. */
function saveVessel({ features, registration, ...input }: VesselInput, context: Context): Doc {
  const { store } = context;
  const saved = saveRoot<Vessel>(context, 'Vessel', input, [
    'features',
    'registrations',
    'metierIds',
  ]);
  const newId = nextPeriodId(store);
  const named = features && withPeriod(saved.features, features, saved, newId);
  const registered = registration && withPeriod(saved.registrations, registration, saved, newId);
  const stored = store.put<Vessel>('Vessel', {
    ...saved,
    features: named?.periods ?? saved.features ?? [],
    registrations: registered?.periods ?? saved.registrations ?? [],
  });
  const { vessel } = vesselAtDate(stored, saved.updateDate!);
  return {
    ...vessel,
    features: named?.period ?? vessel['features'],
    registration: registered?.period ?? vessel['registration'],
  };
}

type ListArgs = Page & { filter?: VesselFilter };
type HistoryArgs = Page & { vesselId: number };

export const vesselOperations = {
  vesselSnapshots: ({ filter, ...page }: ListArgs, { store }: Context) =>
    pageOf(
      store,
      select(store, filter).map(({ snapshot }) => snapshot),
      page,
    ),

  vessels: ({ filter, ...page }: ListArgs, { store }: Context) =>
    pageOf(
      store,
      select(store, filter).map(({ vessel }) => vessel),
      page,
    ),

  vesselsCount: ({ filter }: ListArgs, { store }: Context) => select(store, filter).length,

  vessel: ({ vesselId }: { vesselId: number }, { store }: Context) =>
    select(store, { vesselId })[0]?.vessel,

  vesselFeaturesHistory: ({ vesselId, ...page }: HistoryArgs, { store }: Context) =>
    pageOf(store, store.get<Vessel>('Vessel', vesselId)?.features ?? [], page),

  vesselRegistrationHistory: ({ vesselId, ...page }: HistoryArgs, { store }: Context) =>
    pageOf(store, store.get<Vessel>('Vessel', vesselId)?.registrations ?? [], page),

  /**
   * A declared change comes as two records of one vessel, with the closed and with the new period. Both were made from
   * the same state, so only the first one's date is compared with what is stored.
   */
  saveVessels({ vessels }: { vessels: VesselInput[] }, context: Context): Doc[] {
    const updateDates = new Map<number, string | undefined>();
    return vessels.map((input) => {
      const updateDate = updateDates.get(input.id!) ?? input.updateDate;
      const saved = saveVessel({ ...input, updateDate }, context);
      updateDates.set(saved.id, saved.updateDate);
      return saved;
    });
  },

  deleteVessels({ ids }: { ids: number[] }, context: Context): boolean {
    ids.forEach((id) => remove(context, 'Vessel', id));
    return true;
  },
};
