/*
 * Builds the sample trips from a text table and then, for each trip, its operations with
 * positions, measurements, catches and survival tests. The trips are stored first, because the
 * operations read their trip's gears back from the store to refer to them by id. Dates, positions,
 * weights and lengths are computed from row and operation numbers, without chance or the current
 * time, so each run gives the same values. Programs, ports, metiers, gears, parameters and taxa
 * are looked up by label, so they must be in the store before this runs.
 */
import {
  PmfmIds,
  QualitativeLabels,
  QualitativeValueIds,
  QualityFlagIds,
} from '../../src/core/model/model-constants';
import { flattenTrees, numberChildren } from '../children';
import type { TaxonName } from '../operations/taxa';
import type { Store } from '../store';
import { fill, idOf, lines, SAMPLE_DATE } from './fill';

const { LANDING, DISCARD } = QualitativeValueIds.DISCARD_OR_LANDING;
/**
 * In milliseconds, like all the times computed below until iso turns them into text.
 */
const HOUR = 3_600_000;

/** Vessel, day of departure, days at sea, port, fishing ground, metier, gears, number of operations, and how far it was checked. */
const TRIPS = `
  1  | 2026-03-02 | 12 | FRGVC | 47.0 -4.8 | OTT_CRU | OTT, OTB | 40  | qualified
  1  | 2026-04-13 | 5  | FRGVC | 47.4 -5.4 | OTB_DEF | OTB      | 6   | validated
  2  | 2026-04-20 | 6  | FRGVC | 48.0 -6.2 | OTB_DEF | OTB      | 9   | validated
  3  | 2026-05-04 | 3  | FRLOC | 47.3 -4.2 | OTT_CRU | OTT      | 5   | controlled
  4  | 2026-05-11 | 30 | FRSGR | 49.6 -8.2 | OTB_MCD | OTB, OTT | 300 | controlled
  6  | 2026-05-18 | 1  | FRBES | 48.1 -5.3 | GTR_DEF | GTR, FPO | 4   | controlled
  9  | 2026-06-01 | 1  | FRCOC | 47.6 -4.1 | GNS_DEF | GNS      | 3   |
  10 | 2026-06-08 | 4  | FRLRT | 47.0 -4.0 | OTT_CRU | OTT      | 8   | at sea
  12 | 2026-06-15 | 1  | FRROS | 48.9 -4.2 | FPO_CRU | FPO      | 3   |
  15 | 2026-06-22 | 8  | FRSML | 49.5 -4.2 | OTB_DEF | OTB      | 12  | doubtful
  1  | 2026-07-06 | 6  | FRGVC | 47.5 -5.8 | OTB_DEF | OTB      | 10  |
  24 | 2026-07-13 | 10 | FRSJL | 44.3 -2.2 | GNS_DEF | GNS, GTR | 14  |
`;

/**
 * These name the columns of TRIPS from left to right, so both must change together. The constant
 * tuple also gives the rows their type.
 */
const WORDS = [
  'vessel',
  'day',
  'days',
  'port',
  'ground',
  'metier',
  'gears',
  'operations',
  'state',
] as const;

/**
 * Each stage includes the one before, so a qualified trip also has its control and validation
 * dates.
 */
const CONTROLLED = { controlDate: '2026-08-01T08:00:00.000Z' };
const VALIDATED = { ...CONTROLLED, validationDate: '2026-08-03T08:00:00.000Z' };
const QUALIFIED = { ...VALIDATED, qualificationDate: '2026-08-05T08:00:00.000Z' };

/**
 * The keys are the words of the last column of TRIPS. "at sea" and an empty state have no entry,
 * and spreading undefined then adds nothing to the trip.
 */
const CHECKS: Record<string, object> = {
  controlled: CONTROLLED,
  validated: VALIDATED,
  qualified: { ...QUALIFIED, qualityFlagId: QualityFlagIds.GOOD },
  doubtful: {
    ...QUALIFIED,
    qualityFlagId: QualityFlagIds.DOUBTFUL,
    comments: 'The scales were out of order on the second day',
  },
};

/** What is asked of each gear. */
const GEAR_VALUES: Record<string, Record<string, string>> = {
  OTB: { MESH_SIZE: '80', HEADLINE_LENGTH: '24.5' },
  GTR: { MESH_SIZE: '120', NET_LENGTH: '2000' },
  FPO: { GEAR_COUNT: '250' },
};

/** Species with the kilograms that a haul brings up, landed and discarded. */
const CATCH = [
  ['MNZ', 120, 8],
  ['HKE', 75, 12],
  ['SOL', 14, 2],
  ['NEP', 38, 21],
] as const;

/** The catch was sampled, and the haul went well. */
const ANSWERS = [PmfmIds.IS_SAMPLING, PmfmIds.TRIP_PROGRESS].map((pmfmId) => ({
  pmfmId,
  numericalValue: 1,
}));

const iso = (time: number) => new Date(time).toISOString();

export function fillTrips(store: Store): void {
  // The id is the row number, and the first row matters: fillOperations gives only trip 1
  // individuals and survival tests.
  const trips = lines(TRIPS, ...WORDS).map((trip, index) => ({
    ...(trip as Record<(typeof WORDS)[number], string>),
    id: index + 1,
  }));
  fill(
    store,
    'Trip',
    trips.map(({ id, vessel, day, days, port, metier, gears, state }) => {
      // Departure is at 04:30 UTC and the return comes half a day short of the full number of
      // days. One day at sea ends at 16:30 the same day; the 12 days from 2 March end on 13 March
      // at 16:30.
      const departure = Date.parse(`${day}T04:30:00.000Z`);
      const location = { id: idOf(store, 'Location', port) };
      return {
        id,
        entityName: undefined,
        program: { id: idOf(store, 'Program', 'SEA-OBS') },
        vesselSnapshot: { id: Number(vessel) },
        departureDateTime: iso(departure),
        returnDateTime: iso(departure + Number(days) * 24 * HOUR - 12 * HOUR),
        departureLocation: location,
        returnLocation: location,
        recorderDepartment: { id: 2 },
        recorderPerson: recorderOf(id),
        observers: [recorderOf(id)],
        metiers: [{ id: idOf(store, 'Metier', metier) }],
        gears: gearsOf(store, gears.split(', ')),
        measurements: numberChildren(
          store,
          'Measurement',
          [
            {
              pmfmId: idOf(store, 'Pmfm', 'CREW_COUNT'),
              numericalValue: 5,
              rankOrder: 1,
              entityName: 'VesselUseMeasurement',
            },
          ],
          SAMPLE_DATE,
        ),
        operationGroups: [],
        ...CHECKS[state ?? ''],
      };
    }),
  );
  // The counter runs on through all trips so that operation ids stay unique: trip 1 takes 1 to 40,
  // trip 2 takes 41 to 46.
  let nextId = 1;
  for (const { id, day, days, ground, metier, operations, state } of trips) {
    const count = Number(operations);
    const start = Date.parse(`${day}T07:00:00.000Z`);
    // Spreads the operations evenly over the trip less 0.8 days, counted from 07:00, so that the
    // last one ends before the return. Trip 1 has 11.2 days, or 268.8 hours, for 40 operations,
    // which makes 6.72 hours from one start to the next.
    const step = Math.floor(((Number(days) - 0.8) * 24 * HOUR) / count);
    const ids = Array.from({ length: count }, () => nextId++);
    const metierId = idOf(store, 'Metier', metier);
    fillOperations(store, {
      id,
      ids,
      start,
      step,
      ground,
      days: Number(days),
      metierId,
      isAtSea: state === 'at sea',
    });
  }
}

/**
 * Every third trip is recorded by person 6, the others by person 3.
 */
const recorderOf = (tripId: number) => ({ id: tripId % 3 ? 3 : 6 });

/**
 * Ranks follow the order in the table. A gear without an entry in GEAR_VALUES, such as OTT or GNS,
 * gets an empty map of values; the others have theirs keyed by the id of the pmfm, not its label.
 */
function gearsOf(store: Store, labels: string[]) {
  const gears = labels.map((label, index) => ({
    gear: { id: idOf(store, 'Gear', label, 1) },
    rankOrder: index + 1,
    measurementValues: Object.fromEntries(
      Object.entries(GEAR_VALUES[label] ?? {}).map(([pmfm, value]) => [
        idOf(store, 'Pmfm', pmfm),
        value,
      ]),
    ),
    recorderDepartment: { id: 2 },
  }));
  return numberChildren(store, 'PhysicalGear', gears, SAMPLE_DATE);
}

/**
 * What fillOperations and placeAt need to know of one trip.
 */
interface Plan {
  id: number;
  /**
   * Ids of the operations in order of time; their number is also the number of operations.
   */
  ids: number[];
  /**
   * Start of the first operation, in milliseconds since the epoch.
   */
  start: number;
  /**
   * Milliseconds from one start to the next.
   */
  step: number;
  /**
   * Latitude and longitude in degrees, separated by one space.
   */
  ground: string;
  days: number;
  isAtSea: boolean;
  metierId: number;
}

/**
 * Where a vessel is some hours after its first haul: it winds at two knots through its fishing ground, which is larger on
 * long trips.
 */
function placeAt({ ground, days }: Plan, hours: number) {
  const [latitude, longitude] = ground.split(' ').map(Number);
  // In degrees: 0.14 for a trip of one day, 1.3 for one of 30 days.
  const extent = 0.1 + days / 25;
  // Distance divided by radius gives the angle in radians. 0.035 degrees of latitude are about 2.1
  // nautical miles, hence the two knots.
  const angle = (hours * 0.035) / extent;
  // At hour 0 the vessel is due east of the centre by 1.4 times the extent: trip 1 starts at 47.0,
  // -3.988. The longitude turns at 0.7 of the pace, so the track doesn't close after one round.
  return {
    latitude: Number((latitude + extent * Math.sin(angle)).toFixed(4)),
    longitude: Number((longitude + 1.4 * extent * Math.cos(angle * 0.7)).toFixed(4)),
  };
}

/**
 * The first trip has individuals and survival tests. On a vessel at sea, the last operation is still under way; of some
 * others, too, only the start has a position.
 */
function fillOperations(store: Store, plan: Plan): void {
  const { id: tripId, ids, start, step, metierId, isAtSea } = plan;
  // The gears are taken from the stored trip because gearsOf builds them without ids of their own.
  const { gears } = store.get(`Trip`, tripId) as unknown as { gears: { id: number }[] };
  const depth = idOf(store, 'Pmfm', 'BOTTOM_DEPTH');
  fill(
    store,
    'Operation',
    ids.map((id, index) => {
      const begin = start + index * step;
      // A haul lasts 70 percent of the step but at most four hours, so it ends before the next
      // begins. Trip 1 reaches the limit, while trip 6, with a step of 1.2 hours, has hauls of
      // about 50 minutes.
      const end = begin + Math.min(step * 0.7, 4 * HOUR);
      const isUnderWay = isAtSea && index === ids.length - 1;
      // The end position is also left out at index 20, 60, 100 and so on, which only trips with
      // more than 20 operations reach.
      const positions = [begin, ...(isUnderWay || index % 40 === 20 ? [] : [end])].map((time) => ({
        dateTime: iso(time),
        ...placeAt(plan, (time - start) / HOUR),
      }));
      // Gears take turns by index. An operation under way has its start as its end time and has
      // neither answers nor batches; its depth is still recorded, which runs from 90 to 119 and
      // then starts again.
      return {
        id,
        entityName: undefined,
        tripId,
        metier: { id: metierId },
        physicalGearId: gears[index % gears.length].id,
        rankOrderOnPeriod: index + 1,
        startDateTime: iso(begin),
        endDateTime: isUnderWay ? iso(begin) : iso(end),
        hasCatch: true,
        recorderDepartment: { id: 2 },
        positions: numberChildren(store, 'VesselPosition', positions, SAMPLE_DATE),
        measurements: numberChildren(
          store,
          'Measurement',
          [
            ...(isUnderWay ? [] : ANSWERS),
            { pmfmId: depth, numericalValue: 90 + (index % 30) },
          ].map((value) => ({ ...value, rankOrder: 1 })),
          SAMPLE_DATE,
        ),
        gearMeasurements: [],
        samples: tripId === 1 ? survivalTests(store, index, iso(end)) : [],
        batches: isUnderWay ? [] : catchOf(store, index, tripId === 1),
        fishingAreas: [],
      };
    }),
  );
}

/**
 * Builds the catch as a tree: the root, a batch for each species, its landed and discarded parts
 * and, on the first trip, the measured fish under the landed part. The index varies it: index 1
 * has three species, and 121 kilograms of MNZ landed with 9 discarded.
 */
function catchOf(store: Store, index: number, withIndividuals: boolean) {
  const groups = CATCH.slice(0, 2 + (index % 3)).map(([species, landed, discarded], rank) => {
    const label = `SORTING_BATCH#${rank + 1}`;
    const part = (code: string, value: number, weight: number, rankOrder: number) => ({
      label: `${label}.${code}`,
      rankOrder,
      measurementValues: {
        [PmfmIds.DISCARD_OR_LANDING]: String(value),
        [PmfmIds.BATCH_MEASURED_WEIGHT]: String(weight + (index % 7)),
      },
      children:
        withIndividuals && rankOrder === 1 ? individuals(`${label}.${code}`, index, rank) : [],
    });
    const { DISCARD_OR_LANDING: codes } = QualitativeLabels;
    const taxonGroup = { id: idOf(store, 'TaxonGroup', species) };
    // Any name of the group will do. The group must have one, though: MZZ covers no taxa, so
    // adding it to CATCH would fail here.
    const isOfGroup = ({ taxonGroupIds }: TaxonName) => taxonGroupIds.includes(taxonGroup.id);
    return {
      label,
      rankOrder: rank + 1,
      taxonGroup,
      taxonName: { id: store.find('TaxonName', isOfGroup)!.id },
      measurementValues: {},
      children: [
        part(codes.LANDING, LANDING, landed, 1),
        part(codes.DISCARD, DISCARD, discarded, 2),
      ],
    };
  });
  const root = { label: 'CATCH_BATCH', rankOrder: 1, measurementValues: {}, children: groups };
  return flattenTrees(store, 'Batch', [root], SAMPLE_DATE);
}

/** A tenth of the part was measured, fish by fish. They are counted through all species. */
function individuals(label: string, index: number, rank: number) {
  // Rank 0 numbers its fish 1 to 5 and rank 1 continues with 6 to 10. Lengths stay within 30 to 54
  // cm: at index 4 they are 50, 53, 31, 34 and 37.
  const children = [0, 1, 2, 3, 4].map((n) => ({
    label: `SORTING_BATCH_INDIVIDUAL#${rank * 5 + n + 1}`,
    rankOrder: rank * 5 + n + 1,
    individualCount: 1,
    measurementValues: { [PmfmIds.LENGTH_TOTAL_CM]: String(30 + ((index * 5 + n * 3) % 25)) },
  }));
  // The sampling ratio sits on a batch of its own between the part and its fish.
  return [
    {
      label: `${label}.%`,
      rankOrder: 1,
      samplingRatio: 0.1,
      samplingRatioText: '10%',
      individualCount: children.length,
      measurementValues: {},
      children,
    },
  ];
}

/** Every fifth operation, two tagged fish, of which the first was released. */
function survivalTests(store: Store, index: number, sampleDate: string) {
  if (index % 5) return [];
  const taxonGroup = { id: idOf(store, 'TaxonGroup', 'SOL') };
  const taxonName = { id: store.find('TaxonName', ({ name }) => name === 'Solea solea')!.id };
  const tests = [1, 2].map((rankOrder) => {
    // Adding 10 keeps the number at two digits for the 40 operations of the first trip, so index 5
    // gives AB151 and AB152 and no tag occurs twice.
    const tag = { [PmfmIds.TAG_ID]: `AB${index + 10}${rankOrder}` };
    // The release carries the same tag as the test above it, which ties the two to one fish.
    const release = {
      label: 'INDIVIDUAL_RELEASE#1',
      rankOrder: 1,
      sampleDate,
      taxonGroup,
      taxonName,
      measurementValues: { ...tag, [PmfmIds.IS_DEAD]: 'false' },
    };
    return {
      label: `SURVIVAL_TEST#${rankOrder}`,
      rankOrder,
      sampleDate,
      taxonGroup,
      taxonName,
      measurementValues: { ...tag, [PmfmIds.LENGTH_TOTAL_CM]: '31', [PmfmIds.IS_DEAD]: 'false' },
      children: rankOrder === 1 ? [release] : [],
    };
  });
  return flattenTrees(store, 'Sample', tests, SAMPLE_DATE);
}
