/*
 * Enlarges a store that already holds the ordinary samples, mostly by copying them. Simple tables
 * are topped up to a total with generated names, while trips, operations, samples and vessels are
 * modelled on existing records and given new ids, dates and places. Nothing is random, so the same
 * store gives the same result.
 */
import { LocationLevelIds, TaxonomicLevelIds } from '../../src/core/model/model-constants';
import type { Doc, Store } from '../store';
import type { Operation } from '../operations/fishing-operations';
import { nextPeriodId, type Vessel } from '../operations/vessels';
import { fill } from './fill';

const LOCATIONS = 20_000;
const VESSELS = 30_000;
const TAXON_NAMES = 10_000;
const PERSONS = 3_000;
const TRIPS = 250;
const OPERATIONS_PER_TRIP = 200;
const SAMPLES_OF_LANDING = 100;
const HOUR = 3_600_000;

const SYLLABLES = ['ka', 'lo', 'mer', 'ti', 'ven', 'su', 'dor', 'pel', 'nau', 'ri', 'gal', 'cos'];

/** A pronounceable word, the same for the same number. */
function word(number: number): string {
  // Writes the number in base 12 with a syllable per digit, lowest digit first. Adding 144
  // guarantees at least three syllables: 5 becomes 149, with the digits 5, 0 and 1, and so Sukalo.
  let text = '';
  for (
    let rest = number + SYLLABLES.length ** 2;
    rest > 0;
    rest = Math.floor(rest / SYLLABLES.length)
  ) {
    text += SYLLABLES[rest % SYLLABLES.length];
  }
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** Brings locations, vessels, taxon names, persons and operations up to the numbers at which speed is measured. */
export function fillMany(store: Store): void {
  // Counts what is there and creates the rest. A table that has reached its total gives a negative
  // length, which Array.from treats as zero.
  const more = (kind: string, total: number, create: (id: number) => object) => {
    const first = store.nextId(kind);
    const count = total - store.all(kind).length;
    fill(
      store,
      kind,
      Array.from({ length: count }, (_, index) => ({
        id: first + index,
        ...create(first + index),
      })),
    );
  };
  more('Location', LOCATIONS, (id) => ({
    label: `P${String(id).padStart(5, '0')}`,
    name: `Port ${word(id)}`,
    levelId: LocationLevelIds.PORT,
  }));
  more('TaxonName', TAXON_NAMES, (id) => ({
    label: `T${String(id).padStart(5, '0')}`,
    name: `${word(id)} ${word(id * 7).toLowerCase()}`,
    levelId: TaxonomicLevelIds.SPECIES,
    referenceTaxonId: id,
    isReferent: true,
    taxonGroupIds: [1 + (id % 40)],
  }));
  more('Person', PERSONS, (id) => ({
    entityName: undefined,
    firstName: word(id * 7),
    lastName: word(id),
    email: `person${id}@example.org`,
    profiles: ['USER'],
    department: { id: 1 + (id % 5) },
  }));
  fillManyOperations(store);
  fillManySamples(store);
  // Chosen before the new vessels are added, so they are copied from the ordinary ones. At least
  // one vessel with a registration is needed, or there is no model to take apart.
  const models = store.all<Vessel>('Vessel').filter(({ registrations }) => registrations.length);
  // Read once and then raised by the vessel's number, which keeps the ids of the new periods
  // apart. The features and the registration of one vessel share a number.
  const firstPeriodId = nextPeriodId(store);
  more('Vessel', VESSELS, (vesselId) => {
    const { features, registrations, ...model } = models[vesselId % models.length];
    const code = String(vesselId).padStart(6, '0');
    // Keeps the letters of the model's marking and replaces the number: GV 642871 becomes GV
    // 001234 for vessel 1234.
    const exteriorMarking = `${features[0].exteriorMarking.split(' ')[0]} ${code}`;
    return {
      ...model,
      id: vesselId,
      statusId: 1,
      features: [
        {
          ...features[0],
          id: firstPeriodId + vesselId,
          vesselId,
          name: `${word(vesselId)} ${vesselId % 7}`,
          exteriorMarking,
        },
      ],
      registrations: [
        {
          ...registrations[0],
          id: firstPeriodId + vesselId,
          vesselId,
          registrationCode: `FRA${code}`,
        },
      ],
    };
  });
}

/** Two years of fishing all over the Atlantic, each operation in a place of its own, as maps of extractions need them. */
function fillManyOperations(store: Store): void {
  const iso = (time: number) => new Date(time).toISOString();
  const model = store.get('Trip', 2)!;
  const haul = store.find<Operation>('Operation', ({ tripId }) => tripId === model.id)!;
  const [firstTrip, firstOperation] = [store.nextId('Trip'), store.nextId('Operation')];
  for (let index = 0; index < TRIPS; index++) {
    const tripId = firstTrip + index;
    // Index 13 departs on 14 February 2025 at 04:00 UTC. Days stop at 18, so the date exists in
    // each month.
    const departure = Date.UTC(2024 + (index % 2), index % 12, 1 + (index % 18), 4);
    const end = departure + (OPERATIONS_PER_TRIP + 1) * HOUR;
    fill(store, 'Trip', [
      { ...model, id: tripId, departureDateTime: iso(departure), returnDateTime: iso(end) },
    ]);
    const operations = Array.from({ length: OPERATIONS_PER_TRIP }, (_, rank) => {
      // Counts through all trips and sets the place on a grid of half degrees, 240 steps to the
      // north before one to the east. Number 250 lies at latitude -55 and longitude -79.5.
      const number = index * OPERATIONS_PER_TRIP + rank;
      const startDateTime = iso(departure + rank * HOUR);
      const latitude = -60 + (number % 240) / 2;
      const longitude = -80 + Math.floor(number / 240) / 2;
      // Each operation gets a block of 100 batch ids, so the ids in the copied haul must lie less
      // than 100 apart.
      return {
        ...haul,
        id: firstOperation + number,
        tripId,
        rankOrderOnPeriod: rank + 1,
        startDateTime,
        endDateTime: iso(departure + (rank + 0.5) * HOUR),
        positions: [{ id: 1_000_000 + number, dateTime: startDateTime, latitude, longitude }],
        batches: renumber(haul['batches'] as Doc[], 1_000_000 + number * 100),
      };
    });
    fill(store, 'Operation', operations);
  }
}

/** A long day at the auction, in the landing that has the first samples. */
function fillManySamples(store: Store): void {
  const landing = store.find<Doc & { samples: Doc[] }>('Landing', ({ samples }) => !!samples[0])!;
  const [model] = landing.samples;
  const samples = Array.from({ length: SAMPLES_OF_LANDING }, (_, index) => ({
    ...model,
    id: 1_000_000 + index,
    label: `${String(model.label).slice(0, -4)}${String(index + 1).padStart(4, '0')}`,
    rankOrder: index + 1,
  }));
  // Puts the landing back with the copies in place of its former samples, not in addition to them.
  store.put('Landing', { ...landing, samples });
}

/**
 * Moves ids and parent ids by the same amount, which keeps the tree intact: with 1000300 as first,
 * batch 7 under 5 becomes 1000307 under 1000305. A root keeps its missing parent.
 */
function renumber(batches: Doc[], first: number): Doc[] {
  return batches.map((batch) => {
    const parentId = batch['parentId'] as number | undefined;
    return { ...batch, id: first + batch.id, parentId: parentId && first + parentId };
  });
}
