import { SortDirection } from '@core/functions';
import { Landing } from './landing';
import { rankLandings } from './landing-ranks';

it.each<[string, SortDirection, number[], number, [number, number][]]>([
  [
    'last of all pages',
    'asc',
    [-1, 51, 52],
    23,
    [
      [51, 1],
      [52, 2],
      [-1, 23],
    ],
  ],
  [
    'first where the list is turned',
    'desc',
    [-1, 51, 52],
    23,
    [
      [-1, 23],
      [52, 22],
      [51, 21],
    ],
  ],
  [
    'as recorded where all are on the device',
    'asc',
    [-2, -1],
    23,
    [
      [-1, 1],
      [-2, 2],
    ],
  ],
])('puts a new landing that waits %s', (_, sortDirection, ids, total, expected) => {
  const landings = ids.map((id) => Landing.fromObject({ id }));
  rankLandings(landings, { offset: 0, total, sortDirection });
  expect(landings.map(({ id, rankOrder }) => [id, rankOrder])).toEqual(expected);
});
