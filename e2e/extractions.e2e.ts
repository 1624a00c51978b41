/*
 * Drives the extraction pages in a browser, against the peer that the fixtures supply. The first
 * test filters a table and then expects the same result after a reload, in a downloaded file and
 * in a saved product. The other two use a second client, logged in directly on the server, to
 * create a product: in one this client changes the product between two saves of the page, in the
 * other the page itself deletes it. Both send the same mutation, SAVE.
 */
import { readFile } from 'node:fs/promises';
import { TestClient } from '../peer/test-client';
import { expect, login, test } from './fixtures';

test('filters an extraction by a value, and gives the same rows as an address, a file and a product', async ({
  page,
  control,
}) => {
  await login(page, control.peer.accounts[1], control.peer.password);
  await page.goto('/extraction/data');
  const range = page.locator('.mat-mdc-paginator-range-label');
  const ports = page.locator('td.mat-column-port');
  await expect(ports).toHaveCount(20);
  await ports.getByText('Le Guilvinec, FR').first().click();
  await expect(page.getByLabel('Value')).toHaveValue('"Le Guilvinec, FR"');
  await expect(ports.filter({ hasNotText: 'Le Guilvinec, FR' })).toHaveCount(0);
  await expect(page).toHaveURL(/q=port/);
  const found = await range.innerText();
  // The label ends with the total, so the last digits are taken: a text ending in "of 57" gives
  // 57, and not the number of rows on the page.
  const count = Number(/(\d+)\D*$/.exec(found)![1]);

  await page.reload();
  await expect(range).toHaveText(found);
  // The wait starts before the click and is awaited after it, otherwise a quick download could be
  // over before anyone listens.
  const download = page.waitForEvent('download');
  await page.getByRole('button', { name: 'Download' }).click();
  const file = await readFile(await (await download).path(), 'utf8');
  // Only the block before the first blank line counts, and its first two lines are left out. What
  // remains must be as many lines as the filter found, not the rows of one page.
  const [, , ...lines] = file.split('\r\n\r\n')[0].split('\r\n');
  expect(lines).toHaveLength(count);

  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('menuitem', { name: 'Save a simple' }).click();
  await expect(page.locator('ion-title')).toContainText('Product Catches at sea');
  await expect(range).toHaveText(found);
});

const SAVE = `mutation ($type: AggregationTypeVOInput!) { data: saveAggregation(type: $type) { id label updateDate } }`;

test('refuses to save a product that another supervisor has changed, and keeps what was typed', async ({
  page,
  control,
}) => {
  const { url, accounts, password } = control.peer;
  const other = await TestClient.login(url, accounts[0]);
  const type = {
    name: 'Squares',
    statusId: 1,
    processingFrequencyId: 0,
    recorderDepartment: { id: 1 },
  };
  const saved = await other.read<{ id: number }>(SAVE, { type: { ...type, label: 'catches-new' } });

  await login(page, accounts[1], password);
  await page.goto(`/extraction/aggregation/${saved.id}`);
  const name = page.getByRole('textbox', { name: 'Name' });
  await name.fill('Catches by square');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.locator('ion-title')).toContainText('Catches by square');

  const { updateDate } = await other.read<{ updateDate: string }>(
    `{ aggregationType(id: ${saved.id}) { updateDate } }`,
  );
  // The order of the spreads matters: `saved` brings the id and its first updateDate, which the
  // fresh one then replaces, because the page has saved in between.
  await other.read(SAVE, { type: { ...type, ...saved, updateDate, name: 'By the other' } });
  await name.fill('Catches of the year');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByRole('alert')).toContainText('Someone else has changed this record');
  await expect(name).toHaveValue('Catches of the year');
});

test('shows other data once a product is deleted, not that it is missing', async ({
  page,
  control,
}) => {
  const { url, accounts, password } = control.peer;
  const other = await TestClient.login(url, accounts[1]);
  const type = {
    label: 'catches-new',
    name: 'Squares',
    statusId: 1,
    recorderDepartment: { id: 1 },
  };
  const { label } = await other.read<{ label: string }>(SAVE, { type });
  await login(page, accounts[1], password);
  await page.goto(`/extraction/data?category=PRODUCT&label=${label}`);
  await page.getByRole('button', { name: 'Options' }).click();
  await page.getByRole('menuitem', { name: 'Edit' }).click();
  await expect(page.getByRole('textbox', { name: 'Name' })).toHaveValue('Squares');
  await page.getByRole('button', { name: 'Options' }).click();
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  await page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  await expect(page.locator('ion-title')).toContainText('Real time');
  await expect(page.locator('td.mat-column-port')).toHaveCount(20);
});
