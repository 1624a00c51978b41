import { Page } from '@playwright/test';
import { expect, login, test } from './fixtures';

const rows = (page: Page) => page.locator('tr.mat-mdc-row');
const view = (page: Page, name: string) => page.getByRole('radio', { name });

test.beforeEach(async ({ page, control }) => {
  await login(page, control.peer.accounts[2], control.peer.password);
  await page.goto('/vessels');
  await expect(rows(page)).toHaveCount(20);
});

test('shows the vessels of the device while there is no network', async ({ page, context }) => {
  await context.setOffline(true);
  await expect(rows(page)).toHaveCount(0);
  await expect(view(page, 'Offline')).toBeChecked();
  await expect(view(page, 'Online')).toBeDisabled();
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

  const second = await context.newPage();
  await second.goto('/vessels');
  const reason = second.getByText('open in another tab');
  await expect(reason).toBeVisible();
  await page.close();
  await expect(reason).toHaveCount(0);
  await expect(second.getByText('No result').first()).toBeVisible();
});
