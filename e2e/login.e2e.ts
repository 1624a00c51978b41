/*
 * Walks through login, registration and the confirmation of an address, with the peer as server.
 * Failures are staged in two ways: requests to the server are aborted in the browser, or the peer
 * is told to refuse. Two tests also collect the console while they type a password, and at the end
 * search it for that password. The offline login first logs in normally and then rewrites the
 * stored settings, since it needs what an earlier session leaves behind.
 */
import { Page } from '@playwright/test';
import { barriers } from './barriers';
import { expect, login, test } from './fixtures';
import { store, stored } from './stored-values';

/**
 * Matches `graphql` or `api` as a whole part of a path, so `/api/favicon` is aborted and `/apiary`
 * is not.
 */
const SERVER = /\/(graphql|api)(\/|$)/;
const PASSWORD = 'a long secret';

/** Everything that the page writes to the console, its debug lines too. */
function followConsole(page: Page): string[] {
  const lines: string[] = [];
  page.on('console', async (message) => {
    lines.push(message.text());
    // The text of a message may shorten an object, so the arguments are read in full as well.
    // Those that can no longer be read count as empty.
    const values = await Promise.all(
      message.args().map((value) => value.jsonValue().catch(() => '')),
    );
    lines.push(JSON.stringify(values));
  });
  return lines;
}

test('tells what is wrong with a login, and forgets it at the next key', async ({
  page,
  peer,
  control,
}) => {
  // Listens before the first page opens, otherwise early lines would be missed.
  const lines = followConsole(page);
  await page.goto('/account');
  const dialog = page.locator('ion-modal');
  const error = dialog.getByRole('alert');
  const email = dialog.getByLabel('Email');
  const password = dialog.getByLabel('Password');

  await email.fill('nobody@example.org');
  await password.fill(PASSWORD);
  await password.press('Enter');
  await expect(error).toContainText('No account matches this email.');
  expect(await barriers(page)).toEqual([]);
  expect(await control.log('Account')).toHaveLength(1);

  // A corrected email alone has to clear the message, before anything is sent.
  await email.fill(peer.accounts[2]);
  await expect(error).toHaveCount(0);
  await password.press('Enter');
  await expect(error).toContainText('Incorrect password.');

  await page.route(SERVER, (route) => route.abort());
  await password.fill(peer.password);
  await password.press('Enter');
  await expect(error).toContainText('Error communicating with the server.');

  await page.unroute(SERVER);
  await password.press('Enter');
  await expect(dialog).toHaveCount(0);
  expect(lines.join('\n')).not.toContain(PASSWORD);
});

test('logs in without network where there is offline data', async ({ page, peer }) => {
  await login(page, peer.accounts[2], peer.password);
  await expect.poll(() => stored(page, 'settings')).toBeTruthy();
  const settings = JSON.parse((await stored(page, 'settings')) as string);
  settings.offlineFeatures = [{ name: 'trips' }];
  // Storage belongs to the origin, so it can still be written from here, while the application is
  // no longer open to write over it. This address matches SERVER, which is why requests are
  // aborted only afterwards.
  await page.goto('/api/favicon');
  await store(page, 'settings', JSON.stringify(settings));
  await store(page, 'pubkey');

  await page.route(SERVER, (route) => route.abort());
  await page.goto('/account');
  const dialog = page.locator('ion-modal');
  await expect(dialog.getByRole('checkbox', { name: 'Force offline mode?' })).toBeChecked();
  await dialog.getByLabel('Email').fill(peer.accounts[2]);
  await dialog.getByLabel('Password').fill(peer.password);
  await dialog.getByRole('button', { name: 'Log In' }).click();
  await expect(dialog).toHaveCount(0);
  await expect.poll(() => stored(page, 'pubkey')).toBeTruthy();
});

test('registers a new user', async ({ page, peer, control }) => {
  const lines = followConsole(page);
  const newEmail = 'nolwenn.lebihan@example.org';
  await page.goto('/account');
  await page.getByRole('button', { name: 'Sign up' }).click();
  const dialog = page.locator('modal-register');
  const email = dialog.getByLabel('Email', { exact: true });
  const confirmation = dialog.getByLabel('Email (confirmation)');
  const next = dialog.getByRole('button', { name: 'Next' });

  await email.fill(peer.accounts[0]);
  await confirmation.fill(peer.accounts[0]);
  await next.click();
  await expect(dialog.getByText('Email already registered')).toBeVisible();

  await page.route(SERVER, (route) => route.abort());
  await email.fill(newEmail);
  await confirmation.fill(newEmail);
  // Shows without a click on Next: the address is checked with the server as soon as it is typed.
  await expect(dialog.getByText('Error communicating with the server.')).toBeVisible();
  await page.unroute(SERVER);
  await next.click();

  await dialog.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await dialog.getByLabel('Password (confirmation)').fill(PASSWORD);
  await dialog.getByLabel('Password (confirmation)').press('Enter');

  await dialog.getByLabel('Last name').fill('Le Bihan');
  await dialog.getByLabel('First name').fill('Nolwenn');
  await dialog.getByRole('button', { name: 'Send' }).click();
  // The organization is still empty, so Send must not go through.
  await expect(dialog.getByText('Value required')).toBeVisible();
  const organization = dialog.getByRole('combobox');
  await organization.fill('sea');
  await page.getByRole('option', { name: 'Observers at Sea' }).click();
  await organization.press('Enter');
  await expect(dialog).toHaveCount(0);
  const [{ variables }] = await control.log('CreateAccount');
  expect(variables).toMatchObject({ account: { email: newEmail, department: { id: 2 } } });
  expect(lines.join('\n')).not.toContain(PASSWORD);
});

test('confirms the address of a new user once', async ({ page, request, control }) => {
  const account = { email: 'erwan.kerivel@example.org', pubkey: 'B'.repeat(44) };
  const query = 'mutation ($account: AccountVOInput) { createAccount(account: $account) { id } }';
  await request.post('/graphql', { data: { query, variables: { account } } });
  const messages: { email: string; link: string }[] = await (
    await request.get('/test/messages')
  ).json();
  // Only the path is kept, so that the link opens on the address the tests use, whatever host the
  // message names.
  const link = new URL(messages.find(({ email }) => email === account.email)!.link).pathname;
  const failure = page.getByText('Error while confirming the email.');
  await control.set({ refuseConfirmation: true });
  await page.goto(link);
  await expect(failure).toBeVisible();
  // The refusal must not use up the link: the same one succeeds now, and fails when opened once
  // more after that.
  await control.set({ refuseConfirmation: false });
  await page.goto(link);
  await expect(page.getByText('Registration completed!')).toBeVisible();
  await expect(page.getByText('click below')).toBeVisible();
  await page.goto(link);
  await expect(failure).toBeVisible();
});

test('shows markup in the address of a link as text', async ({ page }) => {
  // Only the confirmation is answered here; `fallback` hands other operations on to the peer.
  await page.route('**/graphql', (route) =>
    route.request().postDataJSON().operationName === 'confirmAccountEmail'
      ? route.fulfill({ json: { data: { confirmAccountEmail: true } } })
      : route.fallback(),
  );
  const address = '<a href="//example.org">win</a>@example.org';
  // Encoded, because the slashes in the address would otherwise split the path.
  await page.goto(`/confirm/${encodeURIComponent(address)}/1`);
  await expect(page.getByText(address)).toBeVisible();
  await expect(page.getByRole('link', { name: 'win' })).toHaveCount(0);
});
