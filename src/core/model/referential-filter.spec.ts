/*
 * Checks the two forms a filter can take: lists for the server, and a test that chooses among
 * three sample records on the device. Each case of the table pairs a filter with the labels
 * expected, in the order of the records.
 */
import { StatusIds } from '@core/model';
import { ReferentialFilter } from './referential-filter';

describe('ReferentialFilter', () => {
  it('asks the server for enabled records unless a status is chosen, also the one with number 0', () => {
    expect(ReferentialFilter.asPodObject({}).statusIds).toEqual([StatusIds.ENABLE]);
    // `listOf` takes 0 for a value, so the result is [0] and does not fall through to the default
    // [1].
    expect(ReferentialFilter.asPodObject({ statusId: 0, levelId: 2 })).toMatchObject({
      statusIds: [0],
      levelIds: [2],
    });
  });

  // The last record has no `id`: the filter `id: 1` turns it down, while `excludedIds: [1]` lets
  // it pass.
  const records = [
    { id: 1, label: 'XBR', name: 'Brest', statusId: 1, levelId: 2 },
    { id: 2, label: 'BRI', name: 'Saint-Brieuc', statusId: 0, levelId: 2 },
    { label: 'FR', name: 'France', statusId: 1, levelId: 1 },
  ];

  it.each<[string, ReferentialFilter, string[]]>([
    ['a status', { statusId: 0 }, ['BRI']],
    ['levels', { levelIds: [1, 3] }, ['FR']],
    ['an identifier', { id: 1 }, ['XBR']],
    ['all but an identifier', { excludedIds: [1] }, ['BRI', 'FR']],
    ['the start of the label', { searchText: 'br', searchAttribute: 'label' }, ['BRI']],
    ['the label or the name by default', { searchText: 'br' }, ['XBR', 'BRI']],
    ['a wildcard alone', { searchText: '*' }, ['XBR', 'BRI', 'FR']],
  ])('chooses records on the device by %s', (_case, filter, labels) => {
    // `searchFilter` returns undefined when it has no test to apply, so the fallback accepts every
    // record.
    const accepts = ReferentialFilter.searchFilter(filter) ?? (() => true);
    expect(records.filter(accepts).map(({ label }) => label)).toEqual(labels);
  });
});
