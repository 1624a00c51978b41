/*
 * Checks the ordering of mixed values, sorting on several paths and the partial sort, each against
 * a list written out by hand.
 */
import dayjs from 'dayjs';
import { compareValues, firstSorted, propertiesPathComparator } from '.';

it('orders mixed values the same way from whatever order they come', () => {
  // The first instant is 0 and so sorts before 2; the second, 86,400,000, sorts after 10.
  const [day, nextDay] = [dayjs(0), dayjs(86_400_000)];
  const ordered = [null, 2, 10, day, nextDay, '10', 'Z', 'a', {}];
  const shuffled = [nextDay, '10', {}, 10, 'a', null, day, 'Z', 2];
  // A date counts as its instant.
  const expected = [null, day, 2, 10, nextDay, '10', 'Z', 'a', {}];
  expect(ordered.slice().sort(compareValues)).toEqual(expected);
  expect(shuffled.sort(compareValues)).toEqual(expected);
});

it('sorts on several paths, with defaults for what is missing', () => {
  const items = [
    { id: 1, priorityLevel: 1 },
    { id: 2, taxonGroup: { label: 'B' } },
    { id: 3, priorityLevel: 2, taxonGroup: { label: 'A' } },
    { id: 4, priorityLevel: 1, taxonGroup: { label: 'A' } },
  ];
  // Item 2 lacks a priority and counts as 1; item 1 lacks a label and counts as "ZZZ", so it
  // follows "B".
  items.sort(propertiesPathComparator(['priorityLevel', 'taxonGroup.label'], [1, 'ZZZ']));
  expect(items.map(({ id }) => id)).toEqual([4, 2, 1, 3]);
  expect(() => propertiesPathComparator(['a', 'b'], [1])).toThrow('bad length');
});

// Counts below 7 take the insertion path; 7 is the whole list and takes the plain sort.
it.each([1, 3, 6, 7])(
  'finds the first %i of a sorted list, equal ones in their old order',
  (count) => {
    // Only the letter is compared; the digit records the old order among equals.
    const list = ['c1', 'a1', 'b1', 'a2', 'c2', 'a3', 'b2'];
    const compare = (a: string, b: string) => compareValues(a[0], b[0]);
    const sorted = ['a1', 'a2', 'a3', 'b1', 'b2', 'c1', 'c2'];
    expect(firstSorted(list, count, compare)).toEqual(sorted.slice(0, count));
  },
);
