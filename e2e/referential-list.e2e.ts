import { Page } from '@playwright/test';
import { barriers } from './barriers';
import { expect, login, test } from './fixtures';

const row = (page: Page, text: string) => page.locator('tr.mat-mdc-row', { hasText: text });
const count = (page: Page) => page.locator('.mat-mdc-paginator-range-label');
const kind = (page: Page) => page.locator('app-table-toolbar button').first();
const error = (page: Page) => page.getByRole('alert');

async function choose(page: Page, name: string): Promise<void> {
  await kind(page).click();
  await page.getByRole('menuitem', { name, exact: true }).click();
}

async function rename(page: Page, from: string, to: string): Promise<void> {
  const name = page.getByPlaceholder('Name');
  // Rows take no click while the list is loading.
  await expect(async () => {
    if ((await name.count()) && (await name.inputValue()) === from) return;
    await row(page, from).getByText(from, { exact: true }).click({ timeout: 1000 });
    await expect(name).toHaveValue(from, { timeout: 1000 });
  }).toPass();
  await name.fill(to);
}

async function remove(page: Page, name: string): Promise<void> {
  await row(page, name).getByRole('checkbox').check();
  await page.getByRole('button', { name: 'Delete' }).click();
  await page.locator('ion-alert').getByRole('button', { name: 'continue' }).click();
  await expect(page.locator('ion-alert')).toHaveCount(0);
}

test.beforeEach(async ({ page, control }) => {
  await login(page, control.peer.accounts[0], control.peer.password);
});

test('saves only the changed rows, and each new row once', async ({ page, control }) => {
  await page.goto('/referential/list?entity=Gear');
  await rename(page, 'Pots', 'Pots and traps');
  await rename(page, 'Fyke nets', 'Fykes');
  await page.keyboard.press('Control+s');
  await expect.poll(async () => (await control.log('SaveReferentials')).length).toBe(1);
  const [{ variables }] = await control.log('SaveReferentials');
  expect(variables['referentials']).toEqual([
    expect.objectContaining({ name: 'Pots and traps' }),
    expect.objectContaining({ name: 'Fykes' }),
  ]);

  await page.getByRole('button', { name: 'Add' }).click();
  await expect(page.getByPlaceholder('Code')).toBeFocused();
  await page.keyboard.type('ZZZ');
  await page.getByPlaceholder('Name').fill('Spoon');
  await page.keyboard.press('Control+s');
  await expect.poll(async () => (await control.log('SaveReferentials')).length).toBe(2);
  await page.getByRole('button', { name: 'Last page' }).click();
  await rename(page, 'Spoon', 'Silver spoon');
  await page.getByRole('button', { name: 'First page' }).click();
  await expect(row(page, 'Pots and traps')).toBeVisible();
  await page.getByRole('button', { name: 'Last page' }).click();
  await expect(row(page, 'ZZZ')).toHaveText(/Silver spoon/);
});

test('deletes one record after the other, and sorts at once', async ({ page, control }) => {
  await page.goto('/referential/list?entity=Location');
  await expect(row(page, '16D9')).toBeVisible();
  await remove(page, '16D9');
  await remove(page, '16E0');
  await page.getByRole('columnheader', { name: '#' }).click();
  await expect(page.locator('tr.mat-mdc-row').first().getByRole('cell').nth(1)).toHaveText('1');
  const deletions = await control.log('deleteReferentials');
  expect(deletions.map(({ variables }) => (variables['ids'] as number[]).length)).toEqual([1, 1]);
});

test('opens a row of a long list in line with the headers, which stay in sight', async ({
  page,
}) => {
  await page.goto('/referential/list?entity=Location');
  await page.locator('.mat-mdc-paginator-touch-target').click();
  await page.getByRole('option', { name: '200' }).click();
  const rows = page.locator('tr.mat-mdc-row');
  await expect.poll(() => rows.count()).toBeGreaterThan(100);
  await expect(page.locator('table')).toHaveCSS('display', 'block');
  await rows.last().getByRole('cell').nth(3).click();
  const name = await page.getByPlaceholder('Name').boundingBox();
  const header = page.getByRole('columnheader', { name: 'Name' });
  await expect(header).toBeInViewport();
  expect(Math.abs(name!.x - (await header.boundingBox())!.x)).toBeLessThan(16);
});

test('leads back to the field for which a save is refused', async ({ page }) => {
  await page.goto('/referential/list?entity=Location');
  const rows = page.locator('tr.mat-mdc-row');
  for (const [edited, left] of [
    [rows.last(), rows.first()],
    [rows.first(), rows.last()],
  ]) {
    await edited.getByRole('cell').nth(3).click();
    const name = page.getByPlaceholder('Name');
    const before = await name.inputValue();
    await name.fill('');
    await left.scrollIntoViewIfNeeded();
    await expect(name).not.toBeInViewport();
    await page.keyboard.press('Control+s');
    await expect(page.getByText('Value required')).toBeInViewport({ ratio: 1 });
    await name.click({ trial: true, timeout: 1000 });
    await name.fill(before);
  }
});

test('finds what was typed when Enter follows at once', async ({ page }) => {
  await page.goto('/referential/list?entity=Gear');
  await page.getByRole('button', { name: 'Filter' }).click();
  await page.getByLabel('Search').fill('trawl');
  await page.keyboard.press('Enter');
  await expect(page.getByText('Results: 8')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Filter' })).toContainText('(filtered)');

  await page.getByRole('combobox', { name: 'Status' }).click();
  await page.getByRole('option', { name: 'Disabled' }).click();
  await page.getByLabel('Search').fill('');
  await page.getByRole('button', { name: 'Search' }).click();
  await expect(page.locator('tr.mat-mdc-row').first()).toContainText('Disabled');
  await expect(row(page, 'Enabled')).toHaveCount(0);
});

test('comes back from a record as it was left, and begins anew from the menu', async ({ page }) => {
  const first = page.locator('tr.mat-mdc-row').first();
  const code = page.getByRole('columnheader', { name: 'Code' });
  await page.goto('/referential/list?entity=Pmfm');
  await page.getByRole('button', { name: 'Filter' }).click();
  await page.getByLabel('Search').fill('l');
  await page.getByRole('combobox', { name: 'Status' }).click();
  await page.getByRole('option', { name: 'Enabled' }).click();
  await page.getByRole('button', { name: 'Search' }).click();
  await expect(count(page)).toHaveText(/1 - 20 of 50/);
  await code.click();
  await expect(first).toContainText('VERTEBRAL');
  await page.getByRole('button', { name: 'Next page' }).click();
  await expect(count(page)).toHaveText(/21 - 40 of 50/);
  await expect(first).toContainText('LENGTH_TOTAL_CM');

  await first.getByRole('cell').nth(2).click();
  await expect(page).toHaveURL(/pmfm\/\d+/);
  await page.goBack();
  await expect(count(page)).toHaveText(/21 - 40 of 50/);
  await expect(first).toContainText('LENGTH_TOTAL_CM');
  await expect(code).toHaveAttribute('aria-sort', 'descending');

  await page.getByRole('link', { name: 'Referential' }).click();
  await expect(first).toContainText('AGE');
  await expect(page.getByRole('button', { name: 'Filter' })).not.toContainText('(filtered)');
});

test('shows the kind that the address names', async ({ page }) => {
  await page.goto('/referential/list');
  await expect(page).toHaveURL(/entity=Pmfm$/);
  await choose(page, 'Gears');
  await expect(row(page, 'DRB')).toBeVisible();
  await choose(page, 'Locations');
  await expect(row(page, '16E0')).toBeVisible();
  await page.goBack();
  await expect(row(page, 'DRB')).toBeVisible();
  await expect(kind(page)).toContainText('Gears');
  await page.reload();
  await expect(row(page, 'DRB')).toBeVisible();
});

test('keeps the kind that is shown when another one fails, and the last one chosen', async ({
  page,
  control,
}) => {
  await page.goto('/referential/list?entity=Gear');
  await expect(row(page, 'DRB')).toBeVisible();
  await control.set({ failures: [{ operation: 'ReferentialLevels' }] });
  await choose(page, 'Locations');
  await expect(error(page)).toContainText('Error while loading level');
  await expect(kind(page)).toContainText('Gears');
  await expect(row(page, 'DRB')).toBeVisible();

  await page.route('**/graphql', async (route) => {
    const slow = /ReferentialLevels.*Location/s.test(route.request().postData() ?? '');
    if (slow) await new Promise((resolve) => setTimeout(resolve, 1000));
    await route.continue();
  });
  const late = page.waitForResponse((response) =>
    /ReferentialLevels.*Location/s.test(response.request().postData() ?? ''),
  );
  await choose(page, 'Locations');
  await choose(page, 'Methods');
  await late;
  await expect(page).toHaveURL(/entity=Method$/);
  await expect(kind(page)).toContainText('Methods');
});

test('offers the other kinds when the server does not know the one in the address', async ({
  page,
}) => {
  await page.goto('/referential/list?entity=Nope');
  await expect(error(page)).toContainText('no such list');
  await choose(page, 'Gears');
  await expect(row(page, 'DRB')).toBeVisible();
});

test('tells why a deletion is refused, and of failed loads', async ({ page, control }) => {
  await page.goto('/referential/list?entity=Pmfm');
  await expect(row(page, 'BOTTOM_DEPTH')).toBeVisible();
  await remove(page, 'BATCH_MEASURED_WEIGHT');
  await expect(error(page)).toContainText('Other data still depends on it');
  await row(page, 'BATCH_MEASURED_WEIGHT').getByRole('checkbox').uncheck();

  await control.set({ failures: [{ operation: 'ReferentialsWithTotal' }] });
  await page.getByRole('button', { name: 'Refresh' }).click();
  await expect(error(page)).toContainText('Error while loading data');
  await expect(page.locator('tr.mat-mdc-row')).toHaveCount(0);
  await expect(page.getByText('No result')).toHaveCount(0);
  await page.getByRole('button', { name: 'Refresh' }).click();
  await expect(count(page)).toContainText('1 - 20');
});

for (const width of [390, 1280]) {
  test(`can be read and used by everyone at ${width} pixels`, async ({ page }) => {
    await page.setViewportSize({ width, height: 800 });
    await page.goto('/referential/list?entity=Gear');
    await page.getByRole('button', { name: 'Filter' }).click();
    await row(page, 'Hand dredges').getByText('Hand dredges').click();
    await expect(page.getByPlaceholder('Name')).toBeFocused();
    expect(await barriers(page)).toEqual([]);
  });
}

test('asks before unsaved rows are left', async ({ page, control }) => {
  await page.goto('/referential/list?entity=Gear');
  await rename(page, 'Trolling lines', 'Trolls');
  await page.getByRole('link', { name: 'Home' }).click();
  await page.locator('ion-alert').getByRole('button', { name: 'Save' }).click();
  await expect(page).toHaveURL(/\/$/);
  expect(await control.log('SaveReferentials')).toHaveLength(1);
});

test('stays until a save has ended', async ({ page, control }) => {
  await page.goto('/referential/list?entity=Gear');
  await rename(page, 'Trolling lines', 'Trolls');
  await control.set({ delay: { ms: 1500, operation: 'SaveReferentials' } });
  await page.keyboard.press('Control+s');
  await expect.poll(async () => (await control.log('SaveReferentials')).length).toBe(1);
  await page.getByRole('link', { name: 'Home' }).click();
  await expect(page).toHaveURL(/\/$/);
  await expect(page.locator('ion-alert')).toHaveCount(0);
});

test('changes nothing without the server, and says so', async ({ page, control }) => {
  await page.goto('/referential/list?entity=Gear');
  await rename(page, 'Trolling lines', 'Trolls');
  await page.context().setOffline(true);
  await page.keyboard.press('Control+s');
  await expect(error(page)).toContainText('No network connection');
  await page.getByRole('link', { name: 'Home' }).click();
  await page.locator('ion-alert').getByRole('button', { name: 'Abort' }).click();
  await expect(page).toHaveURL(/\/$/);
  await page.context().setOffline(false);
  await page.goto('/referential/list?entity=Gear');
  await expect(row(page, 'Trolling lines')).toBeVisible();
  expect(await control.log('SaveReferentials')).toEqual([]);
});
