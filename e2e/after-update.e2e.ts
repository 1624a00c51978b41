/*
 * Checks what happens to an open page when its scripts have vanished from the server: it offers a
 * reload, and changes are not lost without a question. The tests let the page load, cut off
 * further scripts with update(), and then open a screen whose script was not fetched yet. The
 * order matters, because a page cut off earlier would not start at all.
 */
import { Page } from '@playwright/test';
import { expect, login, test } from './fixtures';

/** As on a server that was updated: what the page has not fetched yet is gone. */
async function update(page: Page): Promise<void> {
  // Scripts that are already loaded keep running. Unrouting the same pattern brings the server
  // back.
  await page.route('**/*.js', (route) => route.fulfill({ status: 404 }));
}

test.beforeEach(({ page }) =>
  // Who saves data gets no screen ahead of the click.
  page.addInitScript(() =>
    Object.defineProperty(navigator, 'connection', { value: { saveData: true } }),
  ),
);

test('offers a reload when a screen can no longer be fetched', async ({ page }) => {
  const logIn = page.getByRole('button', { name: 'Log In' });
  const reload = page.getByRole('button', { name: 'Reload' });
  await page.goto('/');
  await expect(logIn).toBeVisible();
  await update(page);
  await logIn.click();
  await page.getByRole('button', { name: 'Close' }).click();
  await expect(reload).toHaveCount(0);

  await page.getByRole('link', { name: 'Settings', exact: true }).click();
  await expect(reload).toBeVisible();
  // Has to come before the reload, which would otherwise get no scripts either.
  await page.unroute('**/*.js');
  await reload.click();
  await expect(reload).toHaveCount(0);
  await logIn.click();
  await expect(page.getByRole('textbox', { name: 'Password' })).toBeVisible();
});

test('asks about changes before that reload', async ({ page, peer }) => {
  await login(page, peer.accounts[3], peer.password);
  const firstName = page.getByLabel('First name');
  await firstName.fill('Solenn');
  await update(page);
  await page.getByText('| About').click();
  await page.getByRole('button', { name: 'Reload' }).click();
  await expect(page.locator('ion-alert')).toBeVisible();
  // Escape counts as staying, so the typed name must survive.
  await page.keyboard.press('Escape');
  await expect(firstName).toHaveValue('Solenn');
});

test('has the browser ask before a tab with changes is closed, and only then', async ({
  page,
  peer,
}) => {
  const questions: string[] = [];
  // Once a listener is there, Playwright leaves the answer to it, and an unanswered dialog would
  // block the page.
  page.on('dialog', (dialog) => {
    questions.push(dialog.type());
    void dialog.accept();
  });
  await login(page, peer.accounts[3], peer.password);
  const firstName = page.getByLabel('First name');
  // Browsers ask before leaving only after the user has acted on the page. Without this click, the
  // empty list would prove nothing.
  await firstName.click();
  await page.reload();
  expect(questions).toEqual([]);

  await firstName.click();
  await firstName.fill('Solenn');
  await page.reload();
  expect(questions).toEqual(['beforeunload']);

  // The application has asked already.
  await firstName.click();
  await firstName.fill('Solenn');
  await update(page);
  await page.getByText('| About').click();
  await page.getByRole('button', { name: 'Reload' }).click();
  await page.unroute('**/*.js');
  await page.getByRole('button', { name: 'Abort the changes' }).click();
  await expect(firstName).not.toHaveValue('Solenn');
  // Still the one entry from the reload before: the browser must not repeat the question.
  expect(questions).toEqual(['beforeunload']);
});
