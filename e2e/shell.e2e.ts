/*
 * Tests the frame around the pages: welcome card, menu, branding, language, and what a phone shows
 * differently. `configure` changes the server's configuration directly through GraphQL, while the
 * page is only watched for the effect. The menu is judged by its visible entries, so the same
 * locator tells an open menu from a closed one on a phone, and shows which rights a profile has.
 */
import { Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { barriers } from './barriers';
import { expect, login, PHONE, test } from './fixtures';

const welcome = (page: Page) => page.locator('app-page-home .welcome');
/**
 * Hidden entries are left out, so a closed menu counts as empty.
 */
const entries = (page: Page) =>
  page.locator('app-menu .entries').locator('a, button').filter({ visible: true });

/** Changes options of the server's configuration; an empty value removes one. */
async function configure(url: string, changes: Record<string, string | undefined>): Promise<void> {
  const admin = await TestClient.login(url, 'admin@example.org');
  // Reads the whole record, because it is sent back whole with only the options changed.
  const config = await admin.read<{ properties: Record<string, string> }>(
    '{ configuration { id label name smallLogo largeLogo backgroundImages properties updateDate } }',
  );
  // An option set to undefined overrides the stored one here and then drops out when the variables
  // are written as JSON, which removes it.
  const properties = { ...config.properties, ...changes };
  await admin.read(
    'mutation ($config: ConfigurationVOInput) { saveConfiguration(config: $config) { id } }',
    { config: { ...config, properties } },
  );
}

test('greets a visitor, readable for everybody', async ({ page }) => {
  await page.goto('/');
  await expect(welcome(page).getByRole('button', { name: 'Register' })).toBeVisible();
  // A list given to `toHaveText` must match in number too, so a visitor sees these entries and no
  // others.
  await expect(entries(page)).toHaveText([/Home/, /Settings/]);
  expect(await barriers(page)).toEqual([]);
});

test('takes name, icon and colours from the server, and gives them back', async ({
  page,
  peer,
  context,
}) => {
  // Read from the computed style, so it shows the colour in force, whether it comes from the app
  // or the server.
  const primary = () =>
    page.evaluate(() =>
      getComputedStyle(document.documentElement).getPropertyValue('--ion-color-primary'),
    );
  await configure(peer.url, { 'brenthal.color.primary': '#0a7d5a' });
  await page.goto('/');
  await expect(page).toHaveTitle('WSFI - Western Seas Fisheries Institute');
  await expect(page.locator('#appFavicon')).toHaveAttribute('href', /^data:image/);
  await expect(page.locator('app-menu .head img')).toBeVisible();
  expect(await primary()).toBe('#0a7d5a');

  await configure(peer.url, { 'brenthal.color.primary': undefined });
  // The page is not reloaded: it has to read the configuration again once the connection is back.
  // The message is awaited first, so that the loss has been noticed before it ends.
  await context.setOffline(true);
  await expect(page.getByText('No network connection.').first()).toBeVisible();
  await context.setOffline(false);
  // With the option removed, the colour must fall back to the app's own rather than keep the last
  // one received.
  await expect.poll(primary).toBe('#144391');
});

// Each line holds a profile, the entries it gets besides the common ones, and those it must not
// see. A guest, for example, has Home, Settings and Logout only.
for (const [profile, own, others] of [
  ['guest', [], /Trips|Referential/],
  ['user', [/Trips/], /Referential/],
  ['supervisor', [/Trips/], /Referential/],
  ['admin', [/Trips/, /Referential/], undefined],
] as const) {
  test(`shows what ${profile} may open; leaving asks first`, async ({ page, peer }) => {
    await login(page, `${profile}@example.org`, peer.password);
    // With a list, `toContainText` checks the order but lets further entries pass, hence the
    // separate check for forbidden ones. The admin has none to check.
    await expect(entries(page)).toContainText([/Home/, ...own, /Settings/, /Logout/]);
    if (others) await expect(entries(page).filter({ hasText: others })).toHaveCount(0);

    await page.locator('app-menu').getByText(`${profile}@example.org`).click();
    await expect(page).toHaveURL(/account$/);
    const logout = entries(page).filter({ hasText: 'Logout' });
    await logout.click();
    await page.getByRole('button', { name: 'Cancel' }).click();
    await expect(page.locator('ion-alert')).toHaveCount(0);
    await expect(page).toHaveURL(/account$/);
    await logout.click();
    await page.getByRole('button', { name: 'Yes, continue' }).click();
    await expect(welcome(page).getByRole('button', { name: 'Log In' })).toBeVisible();
    await expect(logout).toHaveCount(0);
    // The browser's history must not lead back to the account after the logout.
    await page.goBack();
    await expect(page).not.toHaveURL(/account/);
  });
}

test('leaves the page its room on a small laptop, with all of the menu in reach', async ({
  page,
  peer,
}) => {
  await page.setViewportSize({ width: 1024, height: 768 });
  await login(page, 'admin@example.org', peer.password);
  const menu = page.locator('app-menu');
  const widthOf = async (selector: string) => (await page.locator(selector).boundingBox())!.width;
  // A ratio of 1 asks for the whole entry to be in view without scrolling.
  await expect(entries(page).filter({ hasText: 'Logout' })).toBeInViewport({ ratio: 1 });
  // Of the 1024 pixels, the menu may take fewer than 124.
  expect(await widthOf('#menu-content')).toBeGreaterThan(900);
  expect(await barriers(page)).toEqual([]);
  // A trial runs the checks for a click without clicking, which shows that nothing covers the
  // link.
  await menu.getByRole('link', { name: /admin@example.org/ }).click({ trial: true });
  await menu.getByRole('button', { name: /About/ }).click({ trial: true });

  // Over the page, it needs to leave none.
  await entries(page).filter({ hasText: 'Trips' }).click();
  await menu.getByRole('button', { name: 'Hide menu' }).click();
  await page.getByRole('button', { name: 'Menu', exact: true }).click();
  await expect(menu.getByText('admin@example.org')).toBeInViewport();
});

test('speaks the chosen language, also after a reload', async ({ page, peer, control }) => {
  await login(page, peer.accounts[2], peer.password);
  await page.goto('/');
  await page.getByRole('button', { name: 'Choose the language' }).click();
  await page.getByText('Français').click();
  const logout = welcome(page).getByRole('button', { name: 'Déconnecter ce compte' });
  await expect(logout).toBeVisible();
  await page.waitForTimeout(2500); // settings are written once nothing has changed for a while
  // Counted before the reload, so that the next poll can tell the new request from earlier ones.
  // The language is checked only after the account was asked for, when the server's preferences
  // might have replaced it.
  const requests = (await control.log('Account')).length;
  await page.reload();
  await expect.poll(() => control.log('Account')).toHaveLength(requests + 1);
  await expect(logout).toBeVisible();
});

test.describe('on a phone', () => {
  test.use(PHONE);

  test('closes the menu for who taps an entry while it is opening', async ({ page }) => {
    await page.goto('/');
    await page.getByRole('button', { name: 'Menu' }).click();
    // A normal click would wait until the menu stands still. The event is sent directly, so that
    // it arrives during the opening.
    await page.locator('app-menu a[href="/settings"]').dispatchEvent('click');
    await expect(page).toHaveURL('/settings');
    await expect(page.locator('ion-menu')).toBeHidden();
  });

  test('has the menu behind a button, and what to install above the page', async ({
    page,
    peer,
  }) => {
    await page.goto('/');
    await expect(page.getByText('WSFI for Android')).toBeVisible();
    expect(await barriers(page)).toEqual([]);
    await expect(entries(page)).toHaveCount(0);
    await page.getByRole('button', { name: 'Menu' }).click();
    await entries(page).filter({ hasText: 'About' }).click();
    await expect(page.locator('modal-about')).toContainText('Corvane');

    await configure(peer.url, { 'brenthal.app.version.min': '99.0.0' });
    await page.reload();
    await expect(page.getByText('Please upgrade WSFI to version 99.0.0')).toBeVisible();
    // Lowers the minimum again, so that the demand to upgrade does not stay on the peer.
    await configure(peer.url, { 'brenthal.app.version.min': '1.0.0' });
  });

  test('leaves the buttons beneath a message to the user', async ({ page, context }) => {
    await page.goto('/settings');
    const menu = page.getByRole('button', { name: 'Menu' });
    // Shows that the button can be reached before the message appears, so a later failure is due
    // to the message.
    await menu.click({ trial: true });
    await context.setOffline(true);
    await expect(page.locator('ion-toast')).toContainText('No network connection');
    await page.waitForTimeout(500); // it slides in
    const { x, y, width, height } = (await menu.boundingBox())!;
    // Taps the middle of the button by its coordinates. A locator would wait for a covering
    // message to go, while this touch lands on whatever lies on top.
    await page.touchscreen.tap(x + width / 2, y + height / 2);
    await expect(entries(page)).not.toHaveCount(0);
  });
});
