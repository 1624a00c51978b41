import { VersionUtils } from '.';

it.each([
  ['1.8.5', '1.8.10', -1],
  ['1.8.5-SNAPSHOT', '1.8.5', 0],
  ['1.0', '1.0.0', -1],
  ['1.0.0', '1.0', 1],
  ['1.8.0', '1.8.0-rc1', -1],
  ['1.8.0-rc1', '1.8.0', -1],
  ['1.8.5', '1.8.0-rc1', 1],
  ['1.8.0-rc1', '1.8.5', -1],
  ['v1.0', '1.0', NaN],
  ['1.0', undefined, NaN],
])('compares %s with %s', (a, b, expected) => {
  expect(VersionUtils.compare(a, b)).toBe(expected);
});
