import { suggestFromArray } from '.';

const items = ['ABC', 'abd', 'XAB', 'X.C', 'XAyC', 'a(b'].map((label) => ({ label }));

it.each([
  ['*', ['ABC', 'abd', 'XAB', 'X.C', 'XAyC', 'a(b']],
  ['ab', ['ABC', 'abd']],
  ['ab ', ['ABC', 'abd']],
  ['a*c', ['ABC', 'XAyC']],
  ['x.', ['X.C']],
  ['*.c', ['X.C']],
  ['*(', ['a(b']],
])('suggests for %o', (value, labels) => {
  expect(suggestFromArray(items, value).data.map(({ label }) => label)).toEqual(labels);
});

it('gives back an item that was chosen, and searches in several attributes', () => {
  expect(suggestFromArray(items, items[1]).data).toEqual([items[1]]);
  const gears = [{ label: 'OTB', type: { name: 'Trawl' } }];
  expect(suggestFromArray(gears, 'tra', { searchAttributes: ['label', 'type.name'] }).data).toEqual(
    gears,
  );
});
