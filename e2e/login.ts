import { expect, Page } from '@playwright/test';

/** Logs in on the home page, as a visitor does; the sample accounts are those that the peer names. */
export async function login(page: Page, email: string, password = 'brenthal'): Promise<void> {
  if (!page.url().startsWith('http')) await page.goto('/');
  await page.locator('app-page-home').getByRole('button', { name: 'Log In' }).click();
  const modal = page.locator('ion-modal');
  await modal.locator('[formcontrolname=username]').fill(email);
  await modal.locator('[formcontrolname=password]').fill(password);
  await modal.locator('[formcontrolname=password]').press('Enter');
  await expect(modal).toHaveCount(0);
}
