/*
 * Checks `EntityUtils` on small literal lists: numbering of new records, sorting, text search,
 * flattening of trees and reading of paths. The numbering tests replace the sequence by a function
 * that gives a fixed first number, so the results depend only on the list. Several methods change
 * what they are given, and the tests look at the same objects afterwards.
 */
import dayjs from 'dayjs';
import { EntityUtils } from '.';

const labelled = (...labels: string[]) => labels.map((label) => ({ label }));

describe('local identifiers', () => {
  it('follow on both the reserved ones and those in the list', async () => {
    const items: { id?: number }[] = [{}, { id: -7 }, { id: 0 }, { id: 5 }, {}];
    const reserve = vi.fn(async () => -2);
    await EntityUtils.fillLocalIds(items, reserve);
    // Three items count as new, as 0 is no identifier here. The reserved -2 would allow -2 to -4,
    // but -7 in the list is lower, so numbering goes on from -8 in list order.
    expect(items.map(({ id }) => id)).toEqual([-8, -7, -9, 5, -10]);
    expect(reserve).toHaveBeenCalledWith(items[0], 3);

    const fresh: { id?: number }[] = [{}, {}];
    await EntityUtils.fillLocalIds(fresh, async () => -1);
    expect(fresh).toEqual([{ id: -1 }, { id: -2 }]);
  });

  it('are not reserved when no item lacks one', async () => {
    const reserve = vi.fn(async () => -1);
    await EntityUtils.fillLocalIds([{ id: 1 }, { id: -1 }], reserve);
    expect(reserve).not.toHaveBeenCalled();
  });
});

describe('sorting', () => {
  it('compares texts by code units, descending only on demand', () => {
    const list = labelled('alpha', 'Zeta', 'beta');
    // Upper case comes first: "Z" is code unit 90, "a" is 97.
    expect(EntityUtils.sort(list, 'label')).toEqual(labelled('Zeta', 'alpha', 'beta'));
    expect(EntityUtils.sort(list, 'label', 'desc')).toEqual(labelled('beta', 'alpha', 'Zeta'));
  });

  it('orders references by identifier, wherever missing ones stand', () => {
    const list = [
      { id: 2, label: 'A' },
      null,
      { id: 10, label: 'B' },
      undefined,
      { id: 1, label: 'C' },
    ];
    const rows = list.map((gear) => ({ gear }));
    const ids = EntityUtils.sort(rows, 'gear').map(({ gear }) => gear?.id);
    // As texts, 10 would stand before 2.
    expect(ids).toEqual([undefined, undefined, 1, 2, 10]);
  });
});

// Columns: attributes, text, item, whether it is found. The two rows with `12` and `AB123` differ
// in the attribute alone: a name ending in "Code" is matched from its start, so the first of them
// fails.
it.each<[string | string[], string, object, boolean]>([
  ['label', 'AB*1', { label: 'ab71' }, true],
  ['label', 'AB*1', { label: 'XAB1' }, false],
  ['registrationCode', '12', { registrationCode: 'AB123' }, false],
  ['exteriorMarking', '12', { exteriorMarking: 'AB123' }, true],
  ['name', '(a.b)[', { name: 'x (A.B)[' }, true],
  ['name', 'a.b', { name: 'axb' }, false],
  ['name', 'Nordet ', { name: 'Nordet' }, true],
  ['name', 'é', { name: 'É' }, true],
  ['rank', '2', { rank: 12 }, true],
  [['lastName', 'department.name'], 'dup', { department: { name: 'Le Dupuis' } }, true],
  [['lastName', 'department.name'], 'dup', { lastName: null }, false],
])('searches in %o for %o', (attributes, text, item, expected) => {
  // Each item is tested on its own: the second gives the same answer.
  expect(EntityUtils.filter([item, item], attributes, text)).toHaveLength(expected ? 2 : 0);
});

it('has no filter for a text that excludes nothing', () => {
  expect(['', ' ', '**', null].map((text) => EntityUtils.searchTextFilter('label', text))).toEqual(
    new Array(4).fill(undefined),
  );
});

it('lists a tree, each node before its children', () => {
  interface Node {
    name: string;
    children?: Node[];
    parent?: Node;
  }
  const a: Node = { name: 'A', children: [{ name: 'A1' }] };
  const root: Node = { name: 'root', children: [a, { name: 'B' }] };
  expect(EntityUtils.treeToArray(root)?.map(({ name }) => name)).toEqual(['root', 'A', 'A1', 'B']);
  // Listing also links each child to its parent, as a side effect on the given nodes.
  expect(a.children?.[0].parent).toBe(a);
  expect(EntityUtils.listOfTreeToArray([])).toBeNull();
});

it('takes over from a saved copy only what it has', () => {
  const target = { id: -1, updateDate: dayjs(5) };
  EntityUtils.copyIdAndUpdateDate({ id: 12 }, target);
  expect(target).toEqual({ id: 12, updateDate: dayjs(5) });
});

it('reads a path of forms', () => {
  // A null on the way ends the path quietly, while a number there is an error.
  expect(EntityUtils.getPropertyByPath({ a: null }, 'a.b')).toBeUndefined();
  expect(() => EntityUtils.getPropertyByPath({ a: 1 }, 'a.b')).toThrow("Invalid form path: 'a'");
});
