/*
 * Checks extractions and aggregations from outside, with queries sent to a running peer by a guest
 * and by a supervisor. The peer is started once and told to reset before each test, so a test has
 * to save for itself whatever products or catches it needs. The supervisor does the saving, and
 * what the guest then reads shows how much of it others get to see. Row queries share one helper
 * that asks for everything unless a test sets a page of its own.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { startPeer, type RunningPeer } from '../server';
import { TestClient } from '../test-client';

interface Result {
  columns: { columnName: string; type: string }[];
  rows: (string | number | boolean | null)[][];
  total: number;
}
interface Cells {
  features: { properties: { square: string; weight: number } }[];
}
type Product = { id: number; label: string; updateDate: string; filter: string; stratum: object[] };

const ARGUMENTS = 'type: $type, filter: $filter';
const ROWS = `query ($type: ExtractionTypeVOInput, $filter: ExtractionFilterVOInput, $size: Int, $offset: Int, $sortBy: String) {
  extractionRows(${ARGUMENTS}, size: $size, offset: $offset, sortBy: $sortBy) { columns { columnName type } rows total }
}`;
const FILE = `query ($type: ExtractionTypeVOInput, $filter: ExtractionFilterVOInput) { extractionFile(${ARGUMENTS}) }`;
/**
 * The selection stays empty for a field that answers with plain JSON, such as the map cells, and
 * is given for one that answers with an object, such as `{ data }`.
 */
const aggregation = (field: string, selection = '') =>
  `query ($type: AggregationTypeVOInput, $filter: ExtractionFilterVOInput, $strata: AggregationStrataVOInput) {
    ${field}(${ARGUMENTS}, strata: $strata) ${selection}
  }`;
const STRATUM = `id sheetName isDefault spatialColumnName timeColumnName aggColumnName aggFunction techColumnName`;
const SAVE = `mutation ($type: AggregationTypeVOInput, $filter: ExtractionFilterVOInput) {
  saveAggregation(${ARGUMENTS}) { id label name category isSpatial statusId filter updateDate stratum { ${STRATUM} } }
}`;

const type = { category: 'LIVE', label: 'catches' };
/**
 * A list goes into `values` and a single text into `value`, so IN and the comparing operators each
 * find their operand where they look for it. The sheet is that of the catches unless a test names
 * another.
 */
const criterion = (
  name: string,
  operator: string,
  value?: string | string[],
  sheetName = 'CT',
) => ({
  name,
  operator,
  sheetName,
  ...(Array.isArray(value) ? { values: value } : { value }),
});

let peer: RunningPeer;
let guest: TestClient;
let supervisor: TestClient;

beforeAll(async () => {
  peer = await startPeer({ test: true });
  guest = await TestClient.login(peer.url, 'guest@example.org');
  supervisor = await TestClient.login(peer.url, 'supervisor@example.org');
});
beforeEach(() => guest.test('reset'));
afterAll(() => peer.close());

/**
 * A size of -1 lifts the page limit, which would otherwise cut the rows at 100 and spoil the sums.
 * The page is spread last so that a test can put its own size in place of that.
 */
const rows = (criteria: object[], sheetName = 'CT', page = {}) =>
  guest.read<Result>(ROWS, { type, filter: { sheetName, criteria }, size: -1, ...page });

it('gives one total as rows, as a file, as cells and as a bar', async () => {
  const criteria = [criterion('gear', '=', 'OTB'), criterion('species', 'IN', ['HKE', 'SOL'])];
  const filter = { sheetName: 'CT', criteria };
  const { columns, rows: found } = await rows(criteria);
  // Rows come as bare arrays, so a cell is found by the position of its column.
  const weight = columns.findIndex(({ columnName }) => columnName === 'weight');
  const total = found.reduce((sum, row) => sum + Number(row[weight]), 0);
  expect(total).toBeGreaterThan(0);

  const address = await guest.read<string>(FILE, { type, filter });
  const file = await fetch(peer.url + address);
  expect(file.headers.get('Content-Disposition')).toContain('attachment');
  // An empty line parts the sheets, and the second one holds the catches. Its first two lines are
  // the name of the sheet and the names of the columns, which is why the next step skips two.
  const [, sheet] = (await file.text()).split('\r\n\r\n');
  const [, , ...lines] = sheet.split('\r\n');
  // The weight is the last column, so splitting at commas finds it even if an earlier cell is
  // quoted and has a comma inside.
  expect(lines.reduce((sum, line) => sum + Number(line.split(',').at(-1)), 0)).toBe(total);

  // Sent without an id, a filter or layers: the product gets the default layer, which is used as
  // the strata below. Status 1 lets the guest ask for it.
  const product = await supervisor.read<Product>(SAVE, {
    type: { label: 'catches-1', name: 'Fish', statusId: 1 },
  });
  const variables = {
    type: { category: 'PRODUCT', label: product.label },
    filter,
    strata: product.stratum[0],
  };
  const { features } = await guest.read<Cells>(aggregation('aggregationGeoJson'), variables);
  // Each cell is rounded to hundredths before it is added here, so this exact comparison needs
  // weights that lose nothing by that.
  expect(features.reduce((sum, { properties }) => sum + properties.weight, 0)).toBe(total);
  const { data } = await guest.read<{ data: Record<string, number> }>(
    aggregation('aggregationTech', '{ data }'),
    variables,
  );
  expect(Object.keys(data).sort()).toEqual(['HKE', 'SOL']);
  expect(data['HKE'] + data['SOL']).toBe(total);
});

it('knows the weight of a catch however it was weighed, and none of fish that were only counted', async () => {
  const pmfms = await supervisor.read<{ id: number; label: string }[]>(
    '{ pmfms(offset: 0, size: 500) { id label } }',
  );
  // Measurement values are keyed by the id of the pmfm, which is looked up by its label rather
  // than written into the test.
  const weighed = (how: string, weight: string) => ({
    measurementValues: {
      [pmfms.find(({ label }) => label === `BATCH_${how}_WEIGHT`)!.id]: weight,
    },
  });
  // A measured weight of 0 is a weight and must not turn into null, while a mere count gives null.
  // For the last one, 3 weighed in a sample at a ratio of 0.25 stands for 3 / 0.25 = 12.
  const species = [
    { child: weighed('MEASURED', '0'), weight: 0 },
    { child: weighed('ESTIMATED', '7'), weight: 7 },
    { child: { individualCount: 40, measurementValues: {} }, weight: null },
    { sample: { samplingRatio: 0.25, ...weighed('MEASURED', '3') }, weight: 12 },
  ];
  const children = species.map(({ child, sample }, index) => {
    const label = `SORTING_BATCH#${index + 1}`;
    // The sample hangs one level below the landed part, so its weight has to be raised by the
    // ratio to become the weight of that part.
    const samples = sample ? [{ label: `${label}.LAN.%`, rankOrder: 1, ...sample }] : [];
    const part = { label: `${label}.LAN`, rankOrder: 1, measurementValues: {}, ...child };
    return { label, rankOrder: index + 1, children: [{ ...part, children: samples }] };
  });
  const catchBatch = { label: 'CATCH_BATCH', rankOrder: 1, children };
  const startDateTime = '2026-07-09T04:00:00.000Z';
  await supervisor.read(
    `mutation ($operations: [OperationVOInput]!) { saveOperations(operations: $operations) { id } }`,
    { operations: [{ tripId: 11, startDateTime, catchBatch }] },
  );
  // The start time picks out the haul just saved, so the rows are its four species in the order in
  // which they were sent.
  const found = await rows([criterion('date', '=', startDateTime)]);
  expect(found.rows.map((row) => row.at(-1))).toEqual(species.map(({ weight }) => weight));
  // The same haul on the other sheet is a single row, marked as having a catch.
  const hauls = await rows([criterion('date', '=', startDateTime, 'OP')], 'OP');
  const hasCatch = hauls.columns.findIndex(({ columnName }) => columnName === 'has_catch');
  expect(hauls.rows.map((row) => row[hasCatch])).toEqual([true]);
});

it('makes a product of another one with no more rows than that', async () => {
  const products = ['OTB', 'GTR'].map((gear) => ({ criteria: [criterion('gear', '=', gear)] }));
  const first = await supervisor.read<Product>(SAVE, {
    type: { label: 'catches-1', name: 'Trawls' },
    filter: products[0],
  });
  // The last dash and what follows it are cut from the label, which leaves that of the first
  // product. The second one is therefore made from it and takes over its OTB criterion.
  const second = await supervisor.read<Product>(SAVE, {
    type: { category: 'PRODUCT', label: `${first.label}-1`, name: 'Trawls and nets' },
    filter: products[1],
  });
  const { total } = await supervisor.read<Result>(ROWS, {
    type: { category: 'PRODUCT', label: second.label },
  });
  // No row has both gears, so the answer is empty if the two criteria were joined. Had the second
  // replaced the first, the GTR rows would be here.
  expect(total).toBe(0);
});

it('keeps the trips that have such a row on the other sheet', async () => {
  const all = await rows([], 'OP');
  // The criteria belong to the sheet of catches although the rows asked for are operations.
  const some = await rows([criterion('species', '=', 'NEP'), criterion('gear', '=', 'GTR')], 'OP');
  const trips = new Set(some.rows.map(([trip]) => trip));
  // The first cell of a row is its trip. Whole trips are kept, including those of their operations
  // that have no such catch themselves.
  expect(some.total).toBe(all.rows.filter(([trip]) => trips.has(trip)).length);
  // The equality above holds for an empty answer too, so the number of trips is bounded from both
  // sides.
  expect(trips.size).toBeGreaterThan(0);
  expect(trips.size).toBeLessThan(12);
});

it('tells the columns of an empty answer, and refuses what it does not know', async () => {
  // The columns are told from the unfiltered rows, so they are there even when no row matches.
  const empty = await rows([criterion('weight', '>', '99999')]);
  expect(empty).toMatchObject({ rows: [], total: 0 });
  expect(empty.columns).toContainEqual({ columnName: 'date', type: 'date' });
  await expect(rows([criterion('colour', '=', 'red')])).rejects.toThrow('No column');
  await expect(rows([criterion('gear', 'LIKE', 'O')])).rejects.toThrow("Can't filter");
});

it('repeats no row and leaves none out from page to page', async () => {
  // Many operations share a gear. Pages fit together only if such ties come in the same order in
  // each answer, since the three pages are asked for separately.
  const page = (offset: number) => rows([], 'OP', { offset, size: 150, sortBy: 'gear' });
  const pages = await Promise.all([0, 150, 300].map(page));
  const whole = await rows([], 'OP', { sortBy: 'gear' });
  expect(pages.flatMap((part) => part.rows)).toEqual(whole.rows);
});

it('hides private products from all but supervisors, and keeps what a save does not send', async () => {
  const filter = { criteria: [criterion('gear', '=', 'OTB')] };
  const created = await supervisor.read<Product>(SAVE, {
    type: { label: 'catches-1', name: 'Secret', statusId: 2 },
    filter,
  });
  expect(JSON.parse(created.filter)).toEqual(filter);
  const asked = { type: { category: 'PRODUCT', label: created.label } };
  await expect(guest.read(ROWS, asked)).rejects.toThrow('No extraction');
  // The second label belongs to a product that is there after the reset, not to the secret one,
  // which the guest doesn't see.
  expect(await guest.read('{ extractionTypes { label } }')).toEqual([
    { label: 'catches' },
    { label: 'catches-1' },
  ]);
  // Asking for status 2 outright doesn't bring the hidden product to light either.
  expect(
    await guest.read('{ aggregationTypes(filter: { statusIds: [0, 1, 2] }) { label } }'),
  ).toEqual([{ label: 'catches-1' }]);
  await expect(guest.read(SAVE, { type: {} })).rejects.toThrow('403');

  const { id, label, updateDate, stratum } = created;
  // No filter is sent with this change, and the stored one must survive it.
  const change = { id, label, updateDate, stratum, name: 'Open', statusId: 1 };
  expect(await supervisor.read(SAVE, { type: change })).toMatchObject({
    name: 'Open',
    filter: created.filter,
    stratum,
  });
  // The first save has moved the update date on, so the same change now carries an outdated one
  // and is refused.
  await expect(supervisor.read(SAVE, { type: change })).rejects.toThrow('521');
});
