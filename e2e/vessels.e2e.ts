/*
 * Tests the list of vessels: its paging, and its two views, one of the server and one of the
 * device. Each test starts logged in with a full first page from the server, then switches the
 * network of the whole browser context to see which view is shown and where a new vessel ends up.
 * Tabs of one context share what the device stores, which the test of two tabs relies on.
 */
import { Page } from '@playwright/test';
import { expect, login, test } from './fixtures';
import { stored } from './stored-values';

const rows = (page: Page) => page.locator('tr.mat-mdc-row');
const view = (page: Page, name: string) => page.getByRole('radio', { name });

test.beforeEach(async ({ page, control }) => {
  await login(page, control.peer.accounts[2], control.peer.password);
  await page.goto('/vessels');
  // A full page proves that the server's list has arrived, so a later count of 0 is a change and
  // not a list still loading.
  await expect(rows(page)).toHaveCount(20);
});

test('comes back from a vessel to the page that was left, and begins anew later', async ({
  page,
}) => {
  const shown = page.locator('.mat-mdc-paginator-range-label');
  await page.getByRole('button', { name: 'Next page' }).click();
  await expect(shown).toContainText('21 - ');
  // Waits for the rows of the first page to go, as the label may change before them. It needs a
  // second page with fewer than 20 vessels.
  await expect(rows(page)).not.toHaveCount(20);
  // Reads at once, without waiting, so the rows must have settled before.
  const left = await rows(page).allTextContents();
  await rows(page).nth(3).click();
  await expect(page).toHaveURL(/vessels\/\d+/);
  await page.getByRole('button', { name: 'Back' }).click();
  await expect(shown).toContainText('21 - ');
  // An array compares number, order and text of the rows.
  await expect(rows(page)).toHaveText(left);

  await page.getByRole('link', { name: 'Home' }).click();
  await page.getByRole('link', { name: 'Vessels' }).click();
  await expect(shown).toContainText(' 1 - 20');
});

test('shows the vessels of the device while there is no network', async ({ page, context }) => {
  await context.setOffline(true);
  await expect(rows(page)).toHaveCount(0);
  await expect(view(page, 'Offline')).toBeChecked();
  await expect(view(page, 'Online')).toBeDisabled();
  // Nobody has clicked a view, so the list returns to the server by itself.
  await context.setOffline(false);
  await expect(rows(page)).toHaveCount(20);
});

test('says that another tab has the offline data, until that is closed', async ({
  page,
  context,
}) => {
  await context.setOffline(true);
  await view(page, 'Offline').click();
  await context.setOffline(false);
  // Settings are written with a delay.
  await expect.poll(async () => JSON.stringify(await stored(page, 'settings'))).toContain('DIRTY');

  // Opened only when the change is in the stored settings, which this tab shares.
  const second = await context.newPage();
  await second.goto('/vessels');
  const reason = second.getByText('open in another tab');
  await expect(reason).toBeVisible();
  // The second tab has to take over without being reloaded.
  await page.close();
  await expect(reason).toHaveCount(0);
  await expect(second.getByText('No result').first()).toBeVisible();
});

test('shows a new vessel where it is, on the server or on the device', async ({
  page,
  context,
}) => {
  const modal = page.locator('ion-modal');
  const fillIn = async (marking: string) => {
    await page.getByRole('button', { name: 'Add' }).click();
    await modal.getByLabel('Status').click();
    // Options are looked up in the page, since they open outside the modal.
    await page.getByRole('option', { name: 'Temporary' }).click();
    for (const name of ['Registration code', 'Exterior marking', 'Name']) {
      await modal.getByLabel(name).fill(marking);
    }
    for (const name of ['Registration start date', 'Validity start date']) {
      await modal.getByLabel(name).fill('01/03/2026');
    }
    for (const name of ['Registration location', 'Type', 'Base port']) {
      await modal.locator('mat-form-field', { hasText: name }).click();
      await page.getByRole('option').first().click();
    }
  };
  const save = async () => {
    // Limited to the modal, because the button that opens it is called "Add" too.
    await modal.getByRole('button', { name: 'Add' }).click();
    await expect(modal).toHaveCount(0);
  };
  await fillIn('AA 1');
  await save();
  await expect(rows(page).first()).toContainText('AA 1');

  await fillIn('AA 2');
  // The form is filled with network and saved without: the state at the moment of saving decides
  // where the vessel goes.
  await context.setOffline(true);
  await save();
  // A single pattern demands exactly one row, so "AA 1" must not be listed here.
  await expect(rows(page)).toHaveText(/AA 2/);
  await context.setOffline(false);
  await page.reload();
  await view(page, 'Online').click();
  await expect(rows(page).first()).toContainText('AA 1');
  await view(page, 'Offline').click();
  await expect(rows(page)).toHaveText([/AA 2/]);
});
