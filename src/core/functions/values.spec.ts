import { isNumber, isNumberRange, roundTwoDecimals, toBoolean, toFloat, toInt, toNumber } from '.';

it.each<[(value: unknown) => boolean, unknown[], unknown[]]>([
  [isNumber, [-3.5, '12', 0], ['12.', '+1', '1e5', '3,5', '', null]],
  [isNumberRange, ['10-20', '>=30', '7'], ['abc5', '10-20kg', null]],
])('%o accepts and refuses', (test, accepted, refused) => {
  expect(accepted.filter(test)).toEqual(accepted);
  expect(refused.filter(test)).toEqual([]);
});

it.each<[unknown, boolean]>([
  ['false', false],
  ['0', true],
  ['', false],
  [null, true],
])('reads %o as the boolean %o, true by default', (value, expected) => {
  expect(toBoolean(value, true)).toBe(expected);
});

it('reads numbers', () => {
  expect([toNumber(''), toNumber('12kg'), toFloat('3,5'), toInt('0x1A'), toInt('12.9')]).toEqual([
    0,
    NaN,
    3,
    26,
    12,
  ]);
  // The text of this number is 1e-7.
  expect(toInt(0.0000001)).toBe(0);
});

it('rounds halves up that binary numbers hold slightly below', () => {
  expect([1.005, 2.675, 0.75 * 2.9, -1.5, null, 'a'].map(roundTwoDecimals)).toEqual([
    1.01,
    2.68,
    2.18,
    -1.5,
    null,
    'a',
  ]);
});
