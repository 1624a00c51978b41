/*
 * Checks who counts as logged in when tabs share one device and when the server fails in different
 * ways. Tabs of one context share their storage, so a logout or login in one has to show in the
 * others. The remaining tests separate answers that end a login, such as an unknown user, from
 * those that must not: a bad gateway, a portal, silence or a full device.
 */
import { Page } from '@playwright/test';
import { expect, login, test } from './fixtures';
import { stored } from './stored-values';

const GRAPHQL = '**/graphql';
const logoutButton = (page: Page) => page.getByRole('button', { name: 'Disconnect this account' });

test('two people at one computer: no tab goes on in the name of the first', async ({
  page,
  context,
  peer,
}) => {
  await login(page, peer.accounts[0], peer.password);
  await expect(page.getByLabel('Last name')).toHaveValue('Morvan');
  // An unsaved change, which must not hold this tab back when the login ends in another.
  await page.getByLabel('First name').fill('Half typed');
  const list = await context.newPage();
  await list.goto('/referential/list?entity=Gear');
  await expect(list.getByRole('row').filter({ hasText: 'DRB' })).toBeVisible();

  const other = await context.newPage();
  await other.goto('/');
  await logoutButton(other).click();
  await expect(logoutButton(other)).toHaveCount(0);
  // Neither tab was touched since the logout, yet both have to go home and drop the name and the
  // menu entry.
  for (const left of [page, list]) {
    await expect(left).toHaveURL('/');
    await expect(left.getByText('Morvan')).toHaveCount(0);
    await expect(left.getByRole('link', { name: 'Referential' })).toHaveCount(0);
  }

  await login(other, peer.accounts[3], peer.password);
  const name = await other.getByLabel('Last name').inputValue();
  for (const following of [page, list]) {
    // Checked before and after the reload: first that the tab follows the new login by itself,
    // then that the device holds no trace of the old one.
    await expect(following.getByText(name).first()).toBeVisible();
    await following.reload();
    await expect(following.getByText(name).first()).toBeVisible();
    await expect(following.getByText('Morvan')).toHaveCount(0);
  }
  const settings = JSON.parse((await stored(page, 'settings')) as string);
  // The pages visited by the first person must not be offered to the second.
  expect(settings.pageHistory).toEqual([]);
});

test('a first check of the login that fails leaves nobody a visitor', async ({ page, peer }) => {
  await login(page, peer.accounts[3], peer.password);
  let failures = 0;
  await page.route(GRAPHQL, (route) => {
    // Spoils just the first login check. Other operations, and later checks once `failures` is 1,
    // go on to the server.
    if (route.request().postDataJSON().operationName !== 'Auth' || failures) {
      return route.fallback();
    }
    failures++;
    return route.fulfill({ status: 502, body: 'Bad gateway' });
  });
  // Set up before the page opens. The 502 is not `ok`, so this waits for the repeated check, and
  // the button is tested on both sides of it.
  const checked = page.waitForResponse(
    (response) => response.ok() && response.request().postData()?.includes('query Auth(') === true,
  );
  await page.goto('/');
  await expect(logoutButton(page)).toBeVisible();
  await checked;
  await expect(logoutButton(page)).toBeVisible();
});

test('a user whom the server no longer knows leaves the page, and reads why', async ({
  page,
  peer,
  control,
}) => {
  await login(page, peer.accounts[2], peer.password);
  // Starts away from the home page, so that being sent there can be seen.
  await page.goto('/trips');
  await control.set({ failures: [{ operation: 'Account', code: 404, message: 'No such user' }] });
  await page.reload();
  await expect(page.getByText('The server asks you to log in again.')).toBeVisible();
  await expect(page).toHaveURL('/');
  await expect(page.getByRole('button', { name: 'Log In' })).toBeVisible();
});

test('a portal that answers in the place of the server ends no login', async ({ page, peer }) => {
  await login(page, peer.accounts[3], peer.password);
  // There must be a stored configuration before the portal steps in, or the comparison at the end
  // would have nothing to go by.
  await expect.poll(() => stored(page, 'configuration')).toMatchObject({ label: /./ });
  const configuration = await stored(page, 'configuration');
  // Valid JSON with status 200, but without the data a GraphQL answer has. It must count neither
  // as a refusal nor as a configuration.
  await page.route(GRAPHQL, (route) => route.fulfill({ json: { status: 'ok' } }));
  await page.goto('/');
  await expect(logoutButton(page)).toBeVisible();
  await page.waitForTimeout(1500); // a configuration is stored after a second
  expect(await stored(page, 'pubkey')).toBeTruthy();
  expect(await stored(page, 'configuration')).toEqual(configuration);
});

test('a silent server keeps nobody from the home page', async ({ page, peer }) => {
  await login(page, peer.accounts[3], peer.password);
  // The handler neither answers nor aborts, so the requests stay open. The longer limit below
  // leaves the app time to give up waiting.
  await page.route(/\/(graphql|api)(\/|$)/, () => undefined);
  await page.goto('/');
  await expect(logoutButton(page)).toBeVisible({ timeout: 15_000 });
});

test('on a full device people log in all the same', async ({ page, peer }) => {
  await page.addInitScript(() => {
    const put = IDBObjectStore.prototype.put;
    // An ordinary function, as it needs the store as `this`. Writes to 'values' fail as on a full
    // disk, while other stores go on working.
    IDBObjectStore.prototype.put = function (...values) {
      if (this.name === 'values') throw new DOMException('Full', 'QuotaExceededError');
      return put.apply(this, values);
    };
  });
  await login(page, peer.accounts[3], peer.password);
  await expect(page.getByText('This device is full')).toBeVisible();
  await expect(page.getByLabel('Last name')).not.toHaveValue('');
});

test('what is saved after a logout in another tab waits on the device for its user', async ({
  page,
  context,
  peer,
  control,
}) => {
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/trips/12');
  await page.getByLabel('Comments').fill('Typed before the logout');
  const other = await context.newPage();
  await other.goto('/');
  await logoutButton(other).click();
  // Waits until this tab has noticed the logout, since the save has to come after it.
  await expect(page.getByRole('link', { name: 'Trips' })).toHaveCount(0);
  await page.keyboard.press('Control+s');
  await expect(page.getByText('You are no longer logged in.')).toBeVisible();
  expect(await control.log('saveTrip')).toEqual([]);

  await login(other, peer.accounts[0], peer.password);
  // The same user logs in again in the other tab, and the trip kept on the device is sent without
  // a further key press. The list must hold exactly this one save.
  await expect
    .poll(() => control.log('saveTrip'))
    .toMatchObject([{ variables: { trip: { id: 12, comments: 'Typed before the logout' } } }]);
});
