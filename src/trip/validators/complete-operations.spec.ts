import { Program } from '@referential/model/program';
import { Operation } from '@trip/model/operation';
import { requireScientificNames } from './complete-operations';

const named = { taxonName: { id: 1 } };
const fish = (source: object = {}) => ({ label: 'SORTING_BATCH_INDIVIDUAL#1', ...source });

/** Codes of the species that lack a name, when it is asked of species, or else of their individuals. */
it.each([
  [
    'true',
    'COD',
    [
      { label: 'SORTING_BATCH#1', taxonGroup: { label: 'HKE' }, ...named, children: [fish()] },
      { label: 'SORTING_BATCH#2', taxonGroup: { label: 'COD' } },
    ],
  ],
  [
    'false',
    'SKA',
    [
      { label: 'SORTING_BATCH#1', taxonGroup: { label: 'HKE' }, children: [fish(named)] },
      { label: 'SORTING_BATCH#2', taxonGroup: { label: 'COD' } },
      { label: 'SORTING_BATCH#3', taxonGroup: { label: 'SKA' }, children: [fish(named), fish()] },
    ],
  ],
])('names the species without a scientific name (%s)', (isOfSpecies, code, children) => {
  const properties = { 'brenthal.trip.operation.batch.taxonName.enable': isOfSpecies };
  const operation = Operation.fromObject({
    rankOrderOnPeriod: 4,
    catchBatch: { label: 'CATCH_BATCH', children },
  } as never);
  const require = () =>
    requireScientificNames([operation], Program.fromObject({ properties }), () => '08:30');
  expect(require).toThrow(
    expect.objectContaining({ messageParams: { operations: `#4 (08:30): ${code}` } }),
  );
});
