import { LocationLevelIds, TaxonomicLevelIds } from '../../src/core/model/model-constants';
import type { Store } from '../store';
import { nextPeriodId, type Vessel } from '../operations/vessels';
import { fill } from './fill';

const LOCATIONS = 20_000;
const VESSELS = 30_000;
const TAXON_NAMES = 10_000;
const PERSONS = 3_000;

const SYLLABLES = ['ka', 'lo', 'mer', 'ti', 'ven', 'su', 'dor', 'pel', 'nau', 'ri', 'gal', 'cos'];

/** A pronounceable word, the same for the same number. */
function word(number: number): string {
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

/** Brings locations, vessels, taxon names and persons up to the numbers at which speed is measured. */
export function fillMany(store: Store): void {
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
  const models = store.all<Vessel>('Vessel').filter(({ registrations }) => registrations.length);
  const firstPeriodId = nextPeriodId(store);
  more('Vessel', VESSELS, (vesselId) => {
    const { features, registrations, ...model } = models[vesselId % models.length];
    const code = String(vesselId).padStart(6, '0');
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
