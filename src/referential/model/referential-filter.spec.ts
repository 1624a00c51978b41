/*
 * Checks the two uses of a referential filter: the form sent to the server, where single criteria
 * become lists, and the predicate that tests records locally.
 */
import { ReferentialFilter } from './referential-filter';

it.each([
  [{}, { statusIds: [1] }],
  [
    { statusId: 0, levelId: 2, levelLabel: 'AGE' },
    { statusIds: [0], levelIds: [2], levelLabels: ['AGE'] },
  ],
  [
    { statusIds: [0, 1], levelIds: [2, 3] },
    { statusIds: [0, 1], levelIds: [2, 3] },
  ],
])('sends the filter %j as %j', (filter, expected) => {
  expect(ReferentialFilter.asPodObject(filter)).toMatchObject(expected);
});

/**
 * The last record has no `id`: excluding 3 must keep it, while including 3 must drop it. Two
 * records have status 0, which must count as a criterion although it is falsy.
 */
const RECORDS = [
  { id: 3, label: 'OTB', name: 'Bottom trawl', statusId: 1, levelId: 7 },
  { id: 5, label: 'PTM', name: 'Pair trawl OTB', statusId: 0, levelId: 8 },
  { label: 'GNS', name: 'Gillnet', statusId: 0 },
];

it.each<[ReferentialFilter, string[]]>([
  [{ statusId: 0 }, ['PTM', 'GNS']],
  [{ levelIds: [7, 9] }, ['OTB']],
  [{ id: 5 }, ['PTM']],
  [{ includedIds: [3] }, ['OTB']],
  [{ excludedIds: [3] }, ['PTM', 'GNS']],
  [{ searchText: 'otb', searchAttributes: ['label', 'name'] }, ['OTB', 'PTM']],
  [{ searchText: 'trawl', searchAttribute: 'label' }, []],
])('finds with %j the records %j', (filter, labels) => {
  const accepts = ReferentialFilter.searchFilter(filter);
  expect(RECORDS.filter((record) => accepts?.(record)).map(({ label }) => label)).toEqual(labels);
});

// An entity name or a lone '*' yields no predicate at all, not one that accepts everything.
it.each([null, {}, { entityName: 'Gear' }, { searchText: '*', searchAttribute: 'label' }])(
  'tests nothing for %j',
  (filter) => expect(ReferentialFilter.searchFilter(filter)).toBeUndefined(),
);
