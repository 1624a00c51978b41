/*
 * Checks both directions between decimal degrees and text through tables of cases. The formatting
 * rows vary pattern and placeholder; the parsing rows add missing parts, values out of range and
 * the places where a sign or letter may stand.
 */
import dayjs from 'dayjs';
import { LatLongFormat } from '@core/config/environment';
import { formatLatitude, formatLongitude, parseLatitudeOrLongitude } from '.';

// Rounding may carry: 59.999999 leaves 59.99994 minutes, which round to 60.000 and become 60° 0,
// while 59.99999 leaves 59.9994 and stays at 59.999.
it.each<[typeof formatLatitude, number, LatLongFormat, string, string]>([
  [formatLatitude, 47.5, 'DD', '_', '+ 47.5__°'],
  [formatLongitude, -4.5, 'DD', '_', '-__4.5__°'],
  [formatLatitude, 47.5, 'DD', '', '+47.5°'],
  [formatLatitude, 10, 'DD', '_', '+ 10.___°'],
  [formatLatitude, -47.5, 'DDMM', '_', "47° 30.___' S"],
  [formatLatitude, 5.25, 'DDMM', '_', "_5° 15.___' N"],
  [formatLatitude, 5.25, 'DDMM', '', "5° 15' N"],
  [formatLatitude, 59.999999, 'DDMM', '_', "60° _0.___' N"],
  [formatLatitude, 59.99999, 'DDMM', '', "59° 59.999' N"],
  [formatLatitude, 59.9999999, 'DDMMSS', '', `60° 0' 0" N`],
  [formatLongitude, -4.5, 'DDMMSS', '_', `__4° 30' _0.___" W`],
  [formatLongitude, 100, 'DDMMSS', '', `100° 0' 0" E`],
])('writes %#: %s %s in %s', (format, value, pattern, placeholderChar, text) => {
  expect(format(value, { pattern, placeholderChar })).toBe(text);
});

it('leaves out the sign that is shown elsewhere', () => {
  const options = { hideSign: true, placeholderChar: '_' };
  expect(formatLatitude(-47.5, { ...options, pattern: 'DD' })).toBe('47.5__°');
  expect(formatLatitude(-47.5, { ...options, pattern: 'DDMM' })).toBe("47° 30.___'");
});

it('writes decimals as the language of the interface does', () => {
  // This sets the global locale of dayjs, from which the decimal mark is taken. Parsing accepts
  // comma and point alike, so the table below does not depend on it.
  dayjs.locale('fr');
  expect(formatLatitude(47.508, { pattern: 'DDMM' })).toBe("47° 30,48' N");
  expect(formatLongitude(-4.5, { pattern: 'DD', placeholderChar: '0' })).toBe('-004,500°');
});

// Missing minutes count as 0, but missing degrees give NaN. For "-0° 30'" the sign is read from
// the text, since a number of -0 does not compare as below zero.
it.each<[string, LatLongFormat, number]>([
  ["47° 30.000' S", 'DDMM', -47.5],
  ["47°30,5'N", 'DDMM', 47.5083333],
  [`__4° 30' _0.___" W`, 'DDMMSS', -4.5],
  ['+ 47.5__°', 'DD', 47.5],
  ['-__4.5__°', 'DD', -4.5],
  ['12°', 'DDMM', 12],
  ["__° 30.___'", 'DDMM', NaN],
  ["47° 61.000'", 'DDMM', NaN],
  [`47° 30' 60.00"`, 'DDMMSS', NaN],
  // The letter directly after its number, and a sign before the degrees.
  ['47°30.5S', 'DDMM', -47.5083333],
  [`4°30'0W`, 'DDMMSS', -4.5],
  ["-45° 30'", 'DDMM', -45.5],
  ["-0° 30'", 'DDMM', -0.5],
])('reads %s in %s', (text, pattern, value) => {
  expect(parseLatitudeOrLongitude(text, pattern, 7)).toBe(value);
});
