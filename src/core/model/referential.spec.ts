/*
 * Pins down how references are reduced, copied, compared and shown as text, with one plain gear
 * record as their common source. The tests read or spread that record and leave it unchanged, so
 * none depends on another.
 */
import {
  MINIFY_LOCAL_OPTIONS,
  MINIFY_REMOTE_OPTIONS,
  Referential,
  ReferentialRef,
  referentialsToString,
  referentialToString,
  ReferentialUtils,
} from '.';

const gear = {
  id: 5,
  label: 'OTB',
  name: 'Trawl',
  entityName: 'Gear',
  __typename: 'ReferentialVO',
};

it('is reduced to its identifier for the server', () => {
  const reference = ReferentialRef.fromObject(gear);
  expect(reference.asObject(MINIFY_REMOTE_OPTIONS)).toEqual({ id: 5 });
  expect(reference.asObject(MINIFY_LOCAL_OPTIONS)).toEqual({
    id: 5,
    entityName: 'Gear',
    __typename: 'ReferentialVO',
  });
  expect(reference.asObject({ keepEntityName: false })).toEqual({
    id: 5,
    label: 'OTB',
    name: 'Trawl',
  });
});

it('is copied from a light reference and shared from a full one', () => {
  const reference = ReferentialRef.fromObject(gear);
  const copy = ReferentialRef.fromObject(reference);
  expect(copy).not.toBe(reference);
  expect(copy.equals(reference)).toBe(true);
  const full = ReferentialUtils.fromObject({ ...gear, levelId: 0 });
  // A `Referential` comes back as the same object, whereas the light reference above was cloned.
  // Changing the result would therefore change the source too.
  expect(ReferentialUtils.fromObject(full)).toBe(full);
  // Reading turns `levelId` 0 into undefined.
  expect(full.levelId).toBeUndefined();
});

it('equals records of the same table only', () => {
  const location = new Referential({ id: 5, entityName: 'Location' });
  expect(location.equals(ReferentialUtils.fromObject(gear))).toBe(false);
});

it('is shown by what is not blank', () => {
  expect(referentialToString({ id: 1, label: 'ABC', name: ' ' })).toBe('ABC');
  expect(referentialToString(gear, ['name', 'label'])).toBe('Trawl - OTB');
  // Identifier 0 counts as none, so the second entry becomes an empty text and the separator
  // before it remains.
  expect(referentialsToString([gear, { id: 0, label: 'A' }])).toBe('OTB - Trawl, ');
});
