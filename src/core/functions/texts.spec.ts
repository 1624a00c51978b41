import { changeCaseToUnderscore, noTrailingSlash } from '.';

it.each([
  ['/trips/', '/trips'],
  [' / ', undefined],
  ['/trips/ ', '/trips/ '],
  ['', undefined],
])('takes the last slash from %o', (path, expected) => {
  expect(noTrailingSlash(path)).toBe(expected);
});

it('writes names with underscores', () => {
  expect(['vesselType', 'myURL', 'aBC'].map(changeCaseToUnderscore)).toEqual([
    'vessel_type',
    'my_url',
    'a_bc',
  ]);
});
