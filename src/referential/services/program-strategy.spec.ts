/*
 * Checks, on plain objects without a server, which strategy of a program is chosen and how the
 * entries of a strategy become one form field. The second part sends entries through
 * `selectPmfms`, then asks `isMeasuredOn` about the resulting field for three species, once by
 * taxon group and once by scientific name.
 */
import { StatusIds } from '@core/model';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { isMeasuredOn } from '@referential/model/quantity-limits';
import { selectPmfms, StrategySource, strategyOf } from './program-strategy';

/**
 * Group and taxon ids differ, 3 against 30, so that mixing them up would show.
 */
const [HAKE, GURNARD, SOLE] = [3, 4, 5].map((id) => ({
  taxonGroup: { id },
  taxonName: { referenceTaxonId: 10 * id },
}));
const SPECIES = { HAKE, GURNARD, SOLE };

describe('strategyOf', () => {
  const lastYear = { label: 'LAST-YEAR', statusId: StatusIds.DISABLE };
  const thisYear = { label: 'THIS-YEAR', statusId: StatusIds.ENABLE };

  it.each([
    ['the first one in use', [lastYear, thisYear], undefined, thisYear],
    ['the first of all when none is in use', [lastYear], undefined, lastYear],
    [
      'the one that a record names, whatever became of it',
      [thisYear, lastYear],
      'LAST-YEAR',
      lastYear,
    ],
  ])('gives %s', (_, strategies, label, expected) => {
    expect(strategyOf({ strategies }, label)).toBe(expected);
  });
});

describe('What a strategy measures', () => {
  /** Of a length that it names for some species each, and the species of which that must be measured. */
  function measure(...entries: Partial<DenormalizedPmfmStrategy>[]) {
    // Entries share id 1 by default, so `selectPmfms` has to merge them; a second field would land
    // in `others`.
    const strategy = {
      denormalizedPmfms: entries.map((entry) => ({ id: 1, ...entry })),
      // Nobody has named the taxa of the last one.
      taxonGroups: [HAKE, GURNARD, SOLE].map(({ taxonGroup, taxonName }) => ({
        taxonGroup: { ...taxonGroup, taxonNames: taxonGroup.id === 5 ? [] : [taxonName] },
      })),
    } as unknown as StrategySource;
    const [length, ...others] = selectPmfms(strategy, {});
    expect(others).toEqual([]);
    const namesOf = (isKnown: 'taxonGroup' | 'taxonName') =>
      Object.entries(SPECIES)
        .filter(([, species]) => isMeasuredOn(length, { [isKnown]: species[isKnown] }))
        .map(([name]) => name);
    return [namesOf('taxonGroup'), namesOf('taxonName'), !!length.isMandatory];
  }

  const ALL = Object.keys(SPECIES);
  const ofGroup = (id: number, isMandatory = true) => ({ taxonGroupIds: [id], isMandatory });

  // Expected are the names by group, the names by taxon and whether the field is mandatory. Group
  // 3 also limits by taxon 30, found through the strategy's groups; group 5 has no taxa, so that
  // by taxon ALL pass. In the last case the entry without limits lifts that of group 3.
  it.each([
    ['a commercial species', [ofGroup(3)], [['HAKE'], ['HAKE'], true]],
    ['one whose taxa are not known', [ofGroup(5)], [['SOLE'], ALL, true]],
    ['a scientific name', [{ referenceTaxonIds: [30] }], [ALL, ['HAKE'], false]],
    [
      'two species, each by itself',
      [ofGroup(3), ofGroup(4)],
      [['HAKE', 'GURNARD'], ['HAKE', 'GURNARD'], true],
    ],
    ['all, and must be of one', [ofGroup(3), { isMandatory: false }], [ALL, ALL, false]],
  ])('is limited to %s', (_, entries, expected) => expect(measure(...entries)).toEqual(expected));
});
