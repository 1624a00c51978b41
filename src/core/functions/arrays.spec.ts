/*
 * Checks which array helpers change the array they are given, which return a new one, and in what
 * order items come out.
 */
import { arrayGroupBy, removeAll, removeDuplicatesFromArray, sortByProperty } from '.';

it('removes matching elements from the array itself', () => {
  const array = [1, 2, 3, 4, 5];
  expect(removeAll(array, (value) => value % 2 === 0)).toEqual([2, 4]);
  expect(array).toEqual([1, 3, 5]);
});

it('keeps the first of duplicates', () => {
  const [a, b, c] = [{ id: 1 }, { id: 1 }, { id: 2 }];
  expect(removeDuplicatesFromArray([a, b, null, c], 'id')).toEqual([a, c]);
  // Without a property, identity counts: b has the same content as a but is another object, so it
  // stays.
  expect(removeDuplicatesFromArray([a, b, a])).toEqual([a, b]);
});

it('groups by a property in the order of the array', () => {
  const [a, b, c] = [{ id: 2 }, { id: 1 }, { id: 2 }];
  expect([...arrayGroupBy([a, b, c], 'id')!]).toEqual([
    [2, [a, c]],
    [1, [b]],
  ]);
});

it('sorts a copy, numbers by value', () => {
  const array = [{ rank: 10 }, { rank: 9 }];
  // Compared as texts, "10" would come before "9".
  expect(sortByProperty(array, 'rank')).toEqual([{ rank: 9 }, { rank: 10 }]);
  expect(array[0].rank).toBe(10);
});
