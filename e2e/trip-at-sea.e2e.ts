/*
 * Follows one trip from a phone without network to the server. The application is first loaded and
 * put into offline mode, then the trip is created, reloaded and corrected without a connection.
 * Back online it is completed and synchronized, and the server has to hold it exactly once. Each
 * save waits for the page before the next step, because the reload keeps only what is stored on
 * the device.
 */
import { Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, PHONE, test } from './fixtures';
import { stored } from './stored-values';

const TRIPS = `{
  trips { id comments controlDate vesselSnapshot { name } returnDateTime gears { gear { label } } }
}`;

const toolbarButton = (page: Page, name: string) =>
  page.locator('app-toolbar').getByRole('button', { name, exact: true });

/**
 * Serves two kinds of field. In a text input the text is also typed, to narrow the list; any other
 * element just opens its options on the click. The first option that contains the text is taken.
 */
async function choose(page: Page, name: string, text: string): Promise<void> {
  const field = page.getByRole('combobox', { name });
  await field.click();
  if ((await field.evaluate((element) => element.localName)) === 'input') await field.fill(text);
  await page.getByRole('option').filter({ hasText: text }).first().click();
}

/** What is typed is on the device when the button has gone. */
async function save(page: Page): Promise<void> {
  await toolbarButton(page, 'Save').click();
  await expect(toolbarButton(page, 'Close')).toBeVisible();
}

// Without a service worker, opening or reloading a page while offline would fail.
test.use({ ...PHONE, serviceWorkers: 'allow' });

test('a trip is recorded without network, survives a restart, and reaches the server once', async ({
  page,
  context,
  peer,
}) => {
  test.slow(); // the browser first fetches the whole application
  await login(page, peer.accounts[0], peer.password);
  // Waits for an active worker before the network goes. The registration itself is dropped, since
  // the test needs only the moment.
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
  await page.goto('/trips');
  await page.getByRole('button', { name: 'Options' }).click();
  await page.getByRole('menuitem', { name: 'Enable offline mode' }).click();
  await expect(page.getByText('Offline', { exact: true })).toBeVisible({ timeout: 60_000 });

  await context.setOffline(true);
  await page.goto('/trips/new');
  await choose(page, 'Program', 'SEA-OBS');
  await choose(page, 'Vessel', 'Nordet');
  await choose(page, 'Departure port', 'Boulogne');
  await choose(page, 'Observer #1', 'Le Bris');
  await choose(page, 'Main metier', 'OTB_DEF');
  await save(page);
  // A trip that exists only on the device has a negative id. The pattern after synchronizing wants
  // a digit right after the slash, so it matches only an id without the minus.
  await expect(page).toHaveURL(/\/trips\/-\d+/);
  await page.getByRole('tab', { name: 'Gears' }).click();
  await page.getByRole('button', { name: 'Add' }).click();
  await choose(page, 'Gear code', 'OTB');
  await page.getByLabel('Mesh size').fill('80');
  await page.locator('ion-modal').getByRole('button', { name: 'Validate' }).click();
  await expect(page.getByRole('cell', { name: 'OTB' })).toBeVisible();
  await save(page);

  // Stands for the restart: whatever was only in the memory of the page is lost here, and the gear
  // has to come back from the device.
  await page.reload();
  await expect(page.getByRole('cell', { name: 'OTB' })).toBeVisible();
  await page.getByRole('tab', { name: 'Details' }).click();
  // The trip has no return yet, so completing it is refused with a message. The comment typed
  // afterwards must still be saved.
  await page.getByRole('button', { name: 'Complete input' }).click();
  await expect(page.getByText('Check and correct your entry.').first()).toBeInViewport();
  await page.getByRole('textbox', { name: 'Comments' }).fill('Still at sea');
  await save(page);

  await context.setOffline(false);
  await choose(page, 'Return port', 'Boulogne');
  // Forced, so that Playwright clicks without first checking whether something else covers the
  // field.
  await page.getByRole('textbox', { name: 'Return date' }).click({ force: true });
  // Takes the last day of the month after the one shown, whatever the date of the run.
  await page.locator('.mat-calendar-next-button').click();
  await page.locator('.mat-calendar-body-cell').last().click();
  await expect(page.locator('mat-calendar')).toHaveCount(0);
  await page.locator('ion-modal').getByRole('button', { name: 'Validate' }).click();
  await page.getByRole('button', { name: 'Complete input' }).click();
  await page.getByRole('button', { name: 'Synchronize' }).click();
  await expect(page).toHaveURL(/\/trips\/\d+/);
  const client = await TestClient.login(peer.url, peer.accounts[0]);
  const trips = await client.read<{ comments?: string }[]>(TRIPS);
  // The comment singles out this trip, and the list with one entry fails if it was sent twice. The
  // control date depends on the time of the run, so any text will do.
  expect(trips.filter(({ comments }) => comments === 'Still at sea')).toEqual([
    expect.objectContaining({
      vesselSnapshot: { name: 'Nordet' },
      controlDate: expect.any(String),
      gears: [{ gear: { label: 'OTB' } }],
    }),
  ]);
  expect(await stored(page, 'entities#TripVO')).toBeUndefined();
});
