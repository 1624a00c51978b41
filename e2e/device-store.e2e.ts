/*
 * Starts the application with different contents in the browser's storage and checks what it shows
 * and what it writes back. The cases are a server out of reach, a chosen language, damaged entries
 * and a storage that cannot be opened. Where a test prepares the entries itself, it first leaves
 * the application, writes them, and then opens a page that has to read them.
 */
import { expect, test } from './fixtures';
import { store, stored } from './stored-values';

test('remembers the server and its configuration for a start without it', async ({
  page,
  peer,
}) => {
  await page.goto('/');
  await expect.poll(() => stored(page, 'configuration')).toMatchObject({ label: /./ });
  await expect.poll(() => stored(page, 'settings')).toContain(`"peerUrl":"${peer.url}"`);

  // Matches whole path segments, such as /api or /graphql/x, and leaves scripts and pages alone.
  // The reload can therefore get the label only from the device.
  await page.route(/\/(graphql|api)(\/|$)/, (route) => route.abort());
  const { label } = (await stored(page, 'configuration')) as { label: string };
  await page.reload();
  await expect(page.getByRole('heading')).toContainText(label);

  // A plain file of the same origin gives access to the same storage without an application that
  // could write its values back.
  await page.goto('/manifest.json');
  await store(page, 'configuration');
  await page.goto('/');
  await expect(page.getByRole('heading')).toContainText('Brenthal');
});

test('starts in the language chosen before', async ({ page }) => {
  await page.goto('/');
  await expect.poll(() => stored(page, 'settings')).toBeTruthy();
  await expect(page.locator('html')).toHaveAttribute('lang', 'en');
  // The week starts on Monday in French and on Sunday in American English, so the first column
  // shows that the calendar follows the locale, too.
  for (const [locale, firstDay] of [
    ['fr', 'lundi'],
    ['en-US', 'Sunday'],
  ]) {
    // The running application writes its settings once more when it is left.
    await page.goto('/manifest.json');
    await store(page, 'settings', JSON.stringify({ locale }));
    await page.goto('/testing/shared/datetime');
    await expect(page.locator('html')).toHaveAttribute('lang', locale);
    await page.locator('ion-card input:not([hidden])').first().click();
    await expect(page.getByRole('columnheader').first()).toContainText(firstDay);
  }
});

test('starts with unreadable settings and an unreadable list of stores, and keeps the records made offline', async ({
  page,
}) => {
  await page.goto('/');
  await expect.poll(() => stored(page, 'settings')).toBeTruthy();
  await page.goto('/manifest.json');
  // Only the list and the settings are damaged; the record itself stays readable under its own
  // key.
  await store(page, 'entities', 'damaged');
  await store(page, 'entities#VesselVO', [{ id: -1, name: 'Étoile' }]);
  await store(page, 'settings', '{');
  await page.goto('/');
  await expect(page.getByText('The settings of this device cannot be read')).toBeVisible();
  // The list has to be rebuilt from the stores that exist, or the vessel would be kept but no
  // longer found.
  await expect.poll(() => stored(page, 'entities')).toEqual(['VesselVO']);
  await expect.poll(() => stored(page, 'settings')).toContain('"locale":"en"');
  expect(await stored(page, 'entities#VesselVO')).toEqual([{ id: -1, name: 'Étoile' }]);
});

test('says what to do when the browser keeps nothing', async ({ page }) => {
  // Runs before the scripts of the page, so that even the first attempt to open a database throws.
  await page.addInitScript(() => {
    IDBFactory.prototype.open = () => {
      throw new DOMException('Denied', 'SecurityError');
    };
  });
  await page.goto('/');
  await expect(page.getByText('Allow the browser to keep cookies and data')).toBeVisible();
});
