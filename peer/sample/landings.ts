/*
 * Stores six observed locations and then the landings that belong to them. The landings name their
 * observed location by a plain number from 1 to 6, which is its place in the first list, so the
 * table has to be empty beforehand and the order of that list must not change. Programs,
 * locations, pmfms and species are looked up in the store and have to be filled earlier.
 */
import { LocationLevelIds, PmfmIds } from '../../src/core/model/model-constants';
import { flattenTrees } from '../children';
import type { Store } from '../store';
import { fill, idOf, SAMPLE_DATE, valueOf } from './fill';

const DAY = 86_400_000;
/**
 * Both are Mondays. Each gives one calendar, and the place in this list picks observed location 4
 * or 5.
 */
const WEEKS = ['2026-06-01', '2026-06-08'];

/**
 * A morning in a port with the landings of 25 vessels, one that was validated, a long visit, two calendars, and an auction
 * at which one vessel was controlled.
 */
export function fillLandings(store: Store): void {
  const program = { id: idOf(store, 'Program', 'BIO-PORT') };
  const location = { id: idOf(store, 'Location', 'FRGVC') };
  const recorder = { recorderDepartment: { id: 3 }, recorderPerson: { id: 8 } };
  const common = { entityName: undefined, program, location, ...recorder };
  const visits = { id: idOf(store, 'Program', 'PORT-VISITS') };
  const calendar = { id: idOf(store, 'Program', 'CALENDAR') };
  // Spread after the common fields, so that its program and location replace the ones given there.
  const auction = {
    program: { id: idOf(store, 'Program', 'AUCTION') },
    location: {
      id: store.find('Location', ({ levelId }) => levelId === LocationLevelIds.AUCTION)!.id,
    },
  };
  const weight = idOf(store, 'Pmfm', 'BATCH_ESTIMATED_WEIGHT');
  fill(store, 'ObservedLocation', [
    {
      ...common,
      startDateTime: '2026-02-10T05:00:00.000Z',
      endDateTime: '2026-02-10T11:00:00.000Z',
      measurementValues: {},
      observers: [{ id: 8 }],
    },
    {
      ...common,
      startDateTime: '2026-03-05T05:00:00.000Z',
      endDateTime: '2026-03-05T10:00:00.000Z',
      measurementValues: {},
      observers: [{ id: 8 }],
      controlDate: '2026-03-09T08:00:00.000Z',
      validationDate: '2026-03-10T08:00:00.000Z',
    },
    {
      ...common,
      program: visits,
      startDateTime: '2026-05-04T04:00:00.000Z',
      observers: [{ id: 8 }],
    },
    ...WEEKS.map((monday) => ({
      ...common,
      program: calendar,
      startDateTime: `${monday}T00:00:00.000Z`,
      observers: [{ id: 8 }],
    })),
    {
      ...common,
      ...auction,
      startDateTime: '2026-01-20T03:00:00.000Z',
      endDateTime: '2026-01-20T07:00:00.000Z',
      observers: [{ id: 8 }],
    },
  ]);
  // The number of the observed location doubles as the rank on the vessel: vessels 1 to 6 land at
  // both 1 and 2 and get the ranks 1 and 2. A remainder of 0 selects the vessels 5, 10, 15, 20 and
  // 25 for samples.
  const landing = (observedLocationId: number, vesselId: number, day: string) => ({
    ...common,
    observedLocationId,
    vesselSnapshot: { id: vesselId },
    dateTime: `${day}T05:00:00.000Z`,
    rankOrder: vesselId,
    rankOrderOnVessel: observedLocationId,
    observers: [{ id: 8 }],
    measurementValues: { [PmfmIds.STRATEGY_LABEL]: '2026-BIO-0001' },
    samples: vesselId % 5 ? [] : samplesOf(store, vesselId),
  });
  const vessels = Array.from({ length: 25 }, (_, index) => index + 1);
  // The 60 visits go round the vessels 6 to 30, and their rank on the vessel starts at 3, past the
  // ranks used above. Index 30 gives vessel 11, rank order 31, rank 4 on the vessel and a weight
  // of 130. The calendars hold 18 landings: two weeks, three entries, three vessels. In the second
  // week, entry 2 of vessel 3 weighs 80 + 10 + 3 = 93.
  fill(store, 'Landing', [
    ...vessels.map((id) => landing(1, id, '2026-02-10')),
    ...vessels.slice(0, 6).map((id) => landing(2, id, '2026-03-05')),
    ...Array.from({ length: 60 }, (_, index) => ({
      ...common,
      program: visits,
      observedLocationId: 3,
      vesselSnapshot: { id: (index % 25) + 6 },
      dateTime: '2026-05-04T04:00:00.000Z',
      rankOrder: index + 1,
      rankOrderOnVessel: 3 + Math.floor(index / 25),
      measurementValues: { [weight]: String(100 + index) },
    })),
    ...WEEKS.flatMap((monday, week) =>
      [
        { day: 0, rankOrder: 1 },
        { day: 0, rankOrder: 2 },
        { day: 2, rankOrder: 1 },
      ].flatMap(({ day, rankOrder }) =>
        [1, 2, 3].map((vesselId) => ({
          ...common,
          program: calendar,
          observedLocationId: 4 + week,
          vesselSnapshot: { id: vesselId },
          dateTime: new Date(Date.parse(monday) + day * DAY).toISOString(),
          rankOrder,
          measurementValues: { [weight]: String(40 * rankOrder + 10 * week + vesselId) },
        })),
      ),
    ),
    {
      ...common,
      ...auction,
      observedLocationId: 6,
      vesselSnapshot: { id: 1 },
      dateTime: '2026-01-20T03:00:00.000Z',
      rankOrder: 1,
      measurementValues: {
        [PmfmIds.CONTROLLED_SPECIES]: String(valueOf(store, 'CONTROLLED_SPECIES', 'HKE')),
      },
      samples: checkpointsOf(store),
    },
  ]);
}

/** 30 lots of hake: more than a screen shows. */
function checkpointsOf(store: Store) {
  // The counts and shares agree within a lot: index 3 has 3 out of size in a weight of 20, which
  // is 15 percent, and 4 parasitized among 40 are 10 percent. Whoever changes one has to change
  // the other.
  const size = String(valueOf(store, 'SIZE_CATEGORY', '30'));
  const checkpoints = Array.from({ length: 30 }, (_, index) => ({
    label: String(index + 1),
    rankOrder: index + 1,
    sampleDate: '2026-01-20T03:00:00.000Z',
    taxonGroup: { id: idOf(store, 'TaxonGroup', 'HKE') },
    measurementValues: {
      [PmfmIds.SIZE_CATEGORY]: size,
      [PmfmIds.BATCH_MEASURED_WEIGHT]: '20',
      [PmfmIds.SAMPLE_INDIV_COUNT]: '40',
      [PmfmIds.OUT_OF_SIZE_WEIGHT]: String(index % 5),
      [PmfmIds.OUT_OF_SIZE_PCT]: String((index % 5) * 5),
      [PmfmIds.PARASITIZED_INDIV_COUNT]: '4',
      [PmfmIds.PARASITIZED_INDIV_PCT]: '10',
    },
  }));
  return flattenTrees(store, 'Sample', checkpoints, SAMPLE_DATE);
}

/**
 * Labels join the number of the vessel and the rank: vessel 5 and rank 2 give 52, padded to
 * 2026-BIO-0001-0052. The last four characters are cut off and replaced when many samples are
 * made, so the label has to end in four digits.
 */
function samplesOf(store: Store, vesselId: number) {
  const taxonName = store.find('TaxonName', ({ name }) => name === 'Solea solea');
  const samples = [1, 2, 3].map((rankOrder) => ({
    label: `2026-BIO-0001-${String(vesselId * 10 + rankOrder).padStart(4, '0')}`,
    rankOrder,
    sampleDate: '2026-02-10T05:00:00.000Z',
    taxonName: { id: taxonName!.id },
    measurementValues: { [PmfmIds.AGE]: String(2 + rankOrder) },
  }));
  return flattenTrees(store, 'Sample', samples, SAMPLE_DATE);
}
