/*
 * Compares the map of spatial data with the table it is made from, and checks how it reacts to
 * another layer, a failed request and a small screen. A client creates the aggregation and reads
 * the raw rows, from which the test computes the expected weight itself. The page then opens with
 * a filter for the same rows, so the figure shown for the cell and the computed one come by
 * different routes.
 */
import { TestClient } from '../peer/test-client';
import { expect, login, PHONE, test } from './fixtures';

/**
 * Two layers with different measures, weight by species and number of operations by gear, so that
 * switching between them has to change the scale of the legend.
 */
const CREATE = `mutation { saveAggregation(type: {
  label: "catches-new", name: "Catches by square", statusId: 1, isSpatial: true, stratum: [
    { sheetName: "CT", isDefault: true, spatialColumnName: "square", timeColumnName: "year", aggColumnName: "weight", aggFunction: "SUM", techColumnName: "species" }
    { sheetName: "OP", spatialColumnName: "square", timeColumnName: "year", aggColumnName: "operation_count", aggFunction: "SUM", techColumnName: "gear" }
  ]
}) { label } }`;
/**
 * Asks for far more rows than a usual page holds, as a cut list would make the expected sum too
 * small.
 */
const ROWS = `{ extractionRows(type: { category: "LIVE", label: "catches" }, filter: { sheetName: "CT" }, size: 100000) {
  columns { columnName } rows } }`;

interface Rows {
  columns: { columnName: string }[];
  rows: (string | number)[][];
}

test('shows on the map what the rows of the table add up to, and no old data after a failure', async ({
  page,
  control,
}) => {
  const { url, accounts, password } = control.peer;
  const client = await TestClient.login(url, accounts[1]);
  const { label } = await client.read<{ label: string }>(CREATE);
  const { columns, rows } = await client.read<Rows>(ROWS);
  // A row is a bare array, so the position of a value comes from the list of columns. An unknown
  // name gives undefined.
  const cellOf = (row: (string | number)[], name: string) =>
    row[columns.findIndex(({ columnName }) => columnName === name)];
  const names = ['gear', 'species', 'square', 'year'];
  // Adds up the rows that agree with the first one in all four values. Number() is needed because
  // a cell may be text: "10" and 2.5 have to give 12.5.
  const total = rows
    .filter((row) => names.every((name) => cellOf(row, name) === cellOf(rows[0], name)))
    .reduce((sum, row) => sum + Number(cellOf(row, 'weight')), 0);

  await login(page, accounts[1], password);
  // The same four values as a filter, which leaves a single cell on the map.
  const q = names.map((name) => `${name}=${cellOf(rows[0], name)}`).join(';');
  const address = new URLSearchParams({ category: 'PRODUCT', label, sheet: 'CT', q });
  await page.goto(`/extraction/map?${address}`);
  const legend = page.locator('app-map-legend');
  await expect(legend).toBeVisible();
  await expect(page.getByRole('img', { name: 'Weight (kg) by Species' })).toBeVisible();
  // The only cell lies in the middle of what chart and panels leave free. A quick hand comes there from beside it in a
  // moment.
  await page.locator('app-cells-map').evaluate((map) => {
    const { x, y, width, height } = map.getBoundingClientRect();
    const canvas = map.querySelector('canvas')!;
    // On a map 1000 pixels wide and 700 high, the second move lands 322 from the left and 240 from
    // the top.
    const middle = x + (width - 356) / 2;
    for (const clientX of [x + 40, middle]) {
      const place = { clientX, clientY: y + (height - 220) / 2, bubbles: true };
      canvas.dispatchEvent(new MouseEvent('mousemove', place));
    }
  });
  // Written as the page writes it: 1234.567 becomes "1,234.57".
  const text = total.toLocaleString('en-US', { maximumFractionDigits: 2 });
  await expect(page.locator('app-cell-details')).toContainText(`${text} kg`);

  await page.getByRole('button', { name: 'Legend' }).click();
  const max = legend.getByRole('spinbutton', { name: 'Max' });
  const before = await max.inputValue();
  await page.getByRole('button', { name: 'Layer' }).click();
  await page.getByRole('button', { name: 'Operations' }).click();
  // Waits until the other layer has brought its own maximum.
  await expect(max).not.toHaveValue(before);

  // Set only now, so that the first loads succeed and there is old data on the map that the
  // failure has to remove.
  await control.set({ failures: [{ operation: 'AggregationGeoJson' }] });
  await page.getByRole('button', { name: 'Filter' }).click();
  await page.getByRole('button', { name: 'Search', exact: true }).click();
  await expect(page.getByRole('alert')).toContainText('Error while loading spatial data');
  await expect(legend).toHaveCount(0);
});

test.describe('on a phone', () => {
  test.use(PHONE);

  test('leaves the panels within reach beside the chart', async ({ page, peer }) => {
    await login(page, peer.accounts[1], peer.password);
    await page.goto('/extraction/map');
    await page.getByRole('button', { name: 'Chart' }).tap();
    await page.getByRole('menuitemradio', { name: 'Species' }).tap();
    await expect(page.getByRole('img', { name: 'Weight (kg) by Species' })).toBeVisible();
    // With the chart open, a tap works only if nothing covers the button, which is what is tested
    // here.
    await page.getByRole('button', { name: 'Layer' }).tap();
    await expect(page.getByRole('button', { name: 'Catches', exact: true })).toBeVisible();
  });
});
