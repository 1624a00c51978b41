/*
 * Exercises the account form and the settings of the device: saving, refusals, lost connections,
 * leaving with changes, language and server address. The save button serves as a signal
 * throughout, because it is disabled while there is nothing to save. Tests wait for that before
 * they reload or move on, and a reload then shows whether a value was really kept. The last test
 * starts a second peer and follows the app there.
 */
import { Page } from '@playwright/test';
import { barriers } from './barriers';
import { expect, login, PeerControl, test } from './fixtures';
import { startPeer } from './peer';
import { stored } from './stored-values';

/**
 * Matches `graphql` or `api` as a whole part of the path, so '/api/node/info' fits but '/apis'
 * does not.
 */
const SERVER = /\/(graphql|api)(\/|$)/;

const saveButton = (page: Page) => page.getByRole('button', { name: 'Save', exact: true });
const fieldError = (page: Page) => page.locator('mat-error');

async function choose(page: Page, field: string, option: string): Promise<void> {
  await page.getByRole('combobox', { name: field }).click();
  await page.getByRole('option', { name: option }).click();
}

test('saves the account, also after a refusal, and leaves the rest of it alone', async ({
  page,
  peer,
  control,
}) => {
  await login(page, peer.accounts[2], peer.password);
  const lastName = page.getByLabel('Last name');
  await expect(saveButton(page)).toBeDisabled();
  expect(await barriers(page)).toEqual([]);

  await lastName.fill('K');
  // Saves from the other tab, where the faulty name is out of sight. The form has to mark the tab
  // with the error, and the next step finds it by that mark.
  await page.getByRole('tab', { name: 'Settings' }).click();
  await saveButton(page).click();
  await page.getByRole('tab', { name: 'Invalid value' }).click();
  // One letter is below the minimum of two, and the log shows that the form did not send it.
  await expect(fieldError(page)).toHaveText('At least 2 characters');
  expect(await control.log('SaveAccount')).toHaveLength(0);

  await lastName.fill('Kerleau');
  await page.getByRole('tab', { name: 'Settings' }).click();
  await choose(page, 'Latitude/longitude format', '+DD.DDD°');
  await control.set({ failures: [{ operation: 'SaveAccount' }] });
  await saveButton(page).click();
  await expect(page.getByRole('alert')).toContainText('Error saving your account.');

  await saveButton(page).click();
  await expect(page.getByRole('link', { name: 'Kerleau' })).toBeVisible();
  await expect(page.getByRole('alert')).toHaveCount(0);
  await expect(saveButton(page)).toBeDisabled();
  // The last entry is the save that went through, whether or not the log also holds the refused
  // one.
  const { variables } = (await control.log('SaveAccount')).at(-1)!;
  // The format chosen as '+DD.DDD°' is sent as 'DD'. The department and the `content` string were
  // not touched in this test and must go along unchanged, or saving would lose them.
  expect(variables).toMatchObject({
    account: {
      department: { id: 2 },
      settings: { latLongFormat: 'DD', content: JSON.stringify({ welcome: 'seen' }) },
    },
  });
  await page.reload();
  await expect(lastName).toHaveValue('Kerleau');
});

test('keeps the account, and changes to it, while the server is out of reach', async ({
  page,
  peer,
}) => {
  await login(page, peer.accounts[3], peer.password);
  const lastName = page.getByLabel('Last name');
  const name = await lastName.inputValue();
  const refresh = page.getByRole('button', { name: 'Refresh' });

  // The browser itself stays online here and only the server fails to answer. Further down the
  // whole network goes, which gives another message.
  await page.route(SERVER, (route) => route.abort());
  await refresh.click();
  await expect(page.getByRole('alert')).toBeVisible();
  await expect(lastName).toHaveValue(name);
  // A failed refresh must neither empty the form nor lock it.
  await expect(lastName).toBeEnabled();

  await page.unroute(SERVER);
  await refresh.click();
  await expect(page.getByRole('alert')).toHaveCount(0);

  await page.context().setOffline(true);
  await lastName.fill('Kerleau');
  await saveButton(page).click();
  await expect(page.getByRole('alert')).toContainText('No network connection.');
  await page.context().setOffline(false);
  // Nothing was typed again: the name entered before the failure is still in the form and goes out
  // now.
  await saveButton(page).click();
  await expect(page.getByRole('link', { name: 'Kerleau' })).toBeVisible();
});

test('asks what to do with changes before it leaves them', async ({ page, peer }) => {
  await login(page, peer.accounts[3], peer.password);
  const firstName = page.getByLabel('First name');
  const home = page.getByRole('link', { name: 'Home' });
  const question = page.locator('ion-alert');
  await firstName.fill('Solenn');

  await home.click();
  await expect(question).toBeVisible();
  // Escape chooses neither to save nor to drop, so the page and the typed name both stay.
  await page.keyboard.press('Escape');
  await expect(question).toHaveCount(0);
  await expect(firstName).toHaveValue('Solenn');

  await home.click();
  await question.getByRole('button', { name: 'Save' }).click();
  // Once the save is done, the navigation that raised the question goes on by itself.
  await expect(page).toHaveURL('/');
  await expect(page.getByRole('link', { name: 'Solenn' }).first()).toBeVisible();

  await page.getByRole('link', { name: 'Settings', exact: true }).click();
  await choose(page, 'Usage mode', 'In the field');
  await home.click();
  await question.getByRole('button', { name: 'Abort the changes' }).click();
  await expect(page).toHaveURL('/');
  await page.getByRole('link', { name: 'Settings', exact: true }).click();
  // The dropped choice must not come back from the device: the field shows the value it had
  // before.
  await expect(page.getByRole('combobox', { name: 'Usage mode' })).toHaveText('In the office');
});

test('speaks the chosen language, from now on', async ({ page }) => {
  await page.goto('/settings');
  await choose(page, 'Language', 'Français');
  await choose(page, 'Latitude/longitude format', `DD° MM' SS"`);
  await saveButton(page).click();
  await expect(page.getByRole('heading', { name: 'Paramètres réseau' })).toBeVisible();
  // Tells a choice that was stored from one that was only applied to the open page.
  await page.reload();
  await expect(page.getByRole('heading', { name: 'Paramètres réseau' })).toBeVisible();
  await expect(page.getByRole('combobox', { name: 'Format des latitudes' })).toHaveText(
    `DD° MM' SS"`,
  );
});

test('follows the preferences of the user until it is told not to', async ({ page, peer }) => {
  await login(page, peer.accounts[1], peer.password);
  await page.getByRole('link', { name: 'Settings', exact: true }).click();
  const language = page.getByRole('combobox', { name: 'Language' });
  const follow = page.getByRole('checkbox', { name: 'Use the preferences' });
  await expect(follow).toBeChecked();
  // While the preferences of the user are followed, the device's own language cannot be chosen, so
  // the box has to be cleared first.
  await expect(language).toBeDisabled();

  await follow.uncheck();
  await choose(page, 'Language', 'English (US)');
  await saveButton(page).click();
  // The button is disabled again once the settings are saved, which makes the reload safe to
  // start.
  await expect(saveButton(page)).toBeDisabled();
  await page.reload();
  await expect(follow).not.toBeChecked();
  await expect(language).toHaveText('English (US)');
});

test('refuses what is no address of a server', async ({ page, peer }) => {
  await page.goto('/settings');
  const address = page.getByLabel('Network node address');
  await expect(address).toHaveValue(peer.url);
  await address.fill('abc');
  await saveButton(page).click();
  await expect(fieldError(page)).toContainText('Enter the whole address');
  await expect(address).toBeFocused();
  // `String` also copes with a device that has no settings stored yet, as the check needs text to
  // search.
  expect(String(await stored(page, 'settings'))).not.toContain('abc');
  // Opens the remaining fields first, so that the check covers them too.
  await page.getByRole('button', { name: 'Show more' }).click();
  expect(await barriers(page)).toEqual([]);

  // Well formed, but no server is expected to answer there, hence another message than for 'abc'.
  // It was never saved, so the reload brings the old address back.
  await address.fill('http://localhost:9');
  await expect(fieldError(page)).toHaveText('Unreachable node');
  await page.reload();
  await expect(address).toHaveValue(peer.url);
});

test('moves to another server with everything it asks', async ({ page, peer, request }) => {
  // Belongs to this test alone, which must close it in `finally`, or it would go on running after
  // a failure.
  const other = await startPeer();
  try {
    await login(page, peer.accounts[2], peer.password);
    await page.getByRole('link', { name: 'Settings', exact: true }).click();
    await page.getByLabel('Network node address').fill(other.url);
    await saveButton(page).click();
    await expect(saveButton(page)).toBeDisabled();

    const asked: string[] = [];
    // Listening starts after the move, so requests to the old server before it do not count.
    // Sockets are noted whatever their path.
    page.on('request', (sent) => SERVER.test(sent.url()) && asked.push(new URL(sent.url()).origin));
    page.on('websocket', (socket) => asked.push(socket.url()));
    await page.getByRole('link', { name: peer.accounts[2] }).click();
    await expect(page.getByLabel('Last name')).toBeEnabled();
    // Reads the log of the second peer, not of the one the `control` fixture serves.
    const log = new PeerControl(other, request);
    await expect.poll(() => log.log('updateAccount')).toHaveLength(1);
    await page.getByRole('button', { name: 'Refresh' }).click();
    await expect(page.getByRole('button', { name: 'Refresh' })).toBeVisible();
    // Compares hosts and not origins, because a socket has another scheme than a request to the
    // same server. What remains in the list went elsewhere.
    expect(asked.filter((url) => !url.includes(new URL(other.url).host))).toEqual([]);

    await page.reload();
    await expect(page.getByLabel('Last name')).toBeEnabled();
    await page.getByRole('link', { name: 'Settings', exact: true }).click();
    await expect(page.getByLabel('Network node address')).toHaveValue(other.url);
  } finally {
    await other.close();
  }
});
