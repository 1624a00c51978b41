/*
 * Enters forty measured fish by keyboard on the testing page of a trip, without the mouse while
 * measuring. A helper logs in, opens the second batch tree of the page and hands it over on its
 * tab of individual measures. The test then checks the number of rows, the list of barriers, which
 * must be empty, and the data written to the output.
 */
import { Page } from '@playwright/test';
import { barriers } from './barriers';
import { expect, login, test } from './fixtures';

const FISH = 40;

/** The catch at a desk, on its second tab. */
async function openIndividuals(page: Page, peer: { accounts: string[]; password: string }) {
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/testing/trip');
  const desk = page.locator('app-batch-tree').nth(1);
  await expect(desk.getByRole('row', { name: /COD/ })).toBeVisible();
  await desk.getByRole('tab', { name: 'Individual measures' }).click();
  return desk;
}

test('fish are measured by keyboard alone, as fast as one can type', async ({ page, peer }) => {
  const desk = await openIndividuals(page, peer);
  await desk.getByRole('button', { name: 'Burst mode' }).click();
  // Keys go to whichever element has the focus, so typing waits until it is here.
  await expect(desk.getByRole('combobox', { name: 'Species batch' })).toBeFocused();
  await page.keyboard.type('COD');
  await expect(page.getByRole('option', { name: /COD/ })).toBeVisible();
  await page.keyboard.press('Enter');
  await page.keyboard.type('LAN');
  await expect(page.getByRole('option', { name: /LAN/ })).toBeVisible();
  await page.keyboard.press('Enter');
  // The only one is chosen already.
  await expect(desk.getByRole('combobox', { name: 'Scientific species' })).toBeFocused();
  await expect(desk.getByRole('combobox', { name: 'Scientific species' })).not.toHaveValue('');
  await page.keyboard.press('Enter');
  const lengths = Array.from({ length: FISH }, (_, index) => 20 + index);
  // Nothing on the page is awaited between two fish, so a row that opens too late would lose
  // digits. The lengths run from 20 to 59.
  for (const length of lengths) {
    await page.keyboard.type(`${length}`);
    await page.keyboard.press('Enter');
  }
  await expect(desk.getByRole('row', { name: /COD/ })).toHaveCount(FISH);
  expect(await barriers(page)).toEqual([]);
  await page.getByRole('button', { name: 'Output data to log' }).nth(1).click();
  const output = page.locator('.output').nth(2);
  for (const length of lengths) await expect(output).toContainText(`:${length}`);
});
