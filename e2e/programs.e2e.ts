import { Page } from '@playwright/test';
import { barriers } from './barriers';
import { expect, login, test } from './fixtures';

const field = (page: Page, name: string) => page.getByLabel(name, { exact: true });
const save = (page: Page) => page.getByRole('button', { name: 'Save' });

/** Types into a field for references, and takes what it then suggests. */
async function pick(page: Page, name: string, text: string): Promise<void> {
  await page.getByRole('combobox', { name, exact: true }).fill(text);
  await page.getByRole('option').filter({ hasText: text }).first().click();
}

test('a supervisor defines a new program, from the list to its first strategy', async ({
  page,
  peer,
  control,
}) => {
  test.slow(); // a whole journey
  await login(page, peer.accounts[1], peer.password);
  await page.getByRole('link', { name: 'Programs' }).click();
  await expect(page.getByRole('row').filter({ hasText: 'SEA-OBS' })).toBeVisible();
  await page.getByRole('button', { name: 'Add' }).click();

  await field(page, 'Code').fill('SEA-OBS');
  await field(page, 'Name').fill('Nets of the estuary');
  await page.getByRole('combobox', { name: 'Status' }).click();
  await page.getByRole('option', { name: 'Enabled' }).click();
  await pick(page, 'Referential for taxon groups', 'FAO');
  await pick(page, 'Referential for gears', 'FAO');
  await expect(page.getByText('Value already used')).toBeVisible();
  await field(page, 'Code').fill('ESTUARY');
  await expect(page.getByText('Value already used')).toHaveCount(0);
  await save(page).click();
  await expect(page.getByText('Value required')).toBeVisible();
  expect(await control.log('SaveProgram')).toEqual([]);

  await page.getByRole('group', { name: 'Referential for locations' }).getByText('Add').click();
  const dialog = page.locator('ion-modal');
  await dialog.getByRole('row').filter({ hasText: 'SEA' }).getByRole('checkbox').check();
  await dialog.getByRole('button', { name: 'Validate' }).last().click();
  await expect(dialog).toHaveCount(0);
  await save(page).click();

  await expect(page).toHaveURL(/\/referential\/programs\/\d+\?.*tab=1$/);
  await expect(page.locator('ion-title')).toHaveText('Program ESTUARY - Nets of the estuary');
  await expect(page.getByText('No result')).toBeVisible();
  expect(await barriers(page)).toEqual([]);
  await page.reload();
  await page.getByRole('tabpanel').getByRole('button', { name: 'Add' }).click();
  await expect(page).toHaveURL(/\/programs\/\d+\/strategy\/legacy\/new$/);
  await field(page, 'Code').fill('ESTUARY-1');
  await field(page, 'Name').fill('First year');
  await save(page).click();
  await expect(page).toHaveURL(/\/strategy\/legacy\/\d+\?tab=0$/);
  await page.goBack();
  await expect(page.locator('ion-title')).toHaveText('Program ESTUARY - Nets of the estuary');
});
