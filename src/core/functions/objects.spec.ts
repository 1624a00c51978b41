/*
 * Checks with small literals how dotted paths are read and joined, and how emptiness is decided at
 * depth.
 */
import dayjs from 'dayjs';
import { getPropertyByPath, joinPropertiesPath, ObjectUtils } from '.';

it('follows a path and falls back to the default', () => {
  expect(getPropertyByPath({ a: { b: 0 } }, 'a.b', 5)).toBe(0);
  expect(getPropertyByPath({ a: { b: null } }, 'a.b', 5)).toBe(5);
  expect(getPropertyByPath({ a: null }, 'a.b', 5)).toBe(5);
  // A null on the way gives the default, but a text cannot be followed further and throws.
  expect(() => getPropertyByPath({ a: 'text' }, 'a.b')).toThrow(
    "Invalid property path: 'a' is not an valid object.",
  );
});

it('joins what is not blank', () => {
  expect(
    joinPropertiesPath({ label: 'A', name: ' ', gear: { label: 0 } }, [
      'label',
      'name',
      'gear.label',
    ]),
  ).toBe('A - 0');
});

it('finds values at any depth', () => {
  expect(ObjectUtils.isEmpty({ a: null, b: { c: undefined } })).toBe(true);
  expect(ObjectUtils.isEmpty({ b: { c: 0 } })).toBe(false);
  // A dayjs date has a number as its primitive value, so it counts as a value and its members are
  // not searched.
  expect(ObjectUtils.isEmpty({ date: dayjs() })).toBe(false);
  expect(ObjectUtils.isEmpty({ a: { b: ' ' } }, null, { blankStringLikeEmpty: true })).toBe(true);
});
