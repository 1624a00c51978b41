/*
 * Records a haul on a phone with a weighed and measured sample, then corrects the total weight at
 * a desk and follows the effect into the extraction. The page enters the data, while a separate
 * client reads the saved batches from the server, so the sampling ratio is checked apart from what
 * the screen shows. The id taken from the phone's address links both halves.
 */
import { devices } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, PHONE, test } from './fixtures';

/** Still at sea, with a haul before. */
const TRIP = 11;
const CATCH = `query ($id: Int!) { operation(id: $id) { batches { label samplingRatio individualCount } } }`;

test.use({
  ...PHONE,
  permissions: ['geolocation'],
  geolocation: { latitude: 47.65, longitude: -4.2 },
});

test('a weight corrected at a desk changes what the fish measured at sea stand for, and is extracted', async ({
  page,
  peer,
  browser,
}) => {
  await login(page, peer.accounts[0], peer.password);
  // Fixes what Date returns, while timers go on running. The first position is taken at 09:30 and
  // the last at 11:00, which gives the haul a start before its end.
  await page.clock.setFixedTime('2026-07-08T09:30:00Z');
  await page.goto(`/trips/${TRIP}?tab=2`);
  await page.locator('app-operations-table tr.mat-mdc-row').first().click();
  await page.getByRole('button', { name: 'Last operations' }).click();
  await page.getByRole('menuitem', { name: 'Add' }).click();
  await expect(page).toHaveURL(/operation\/new/);
  await page.getByRole('button', { name: 'position' }).first().click();
  await page.clock.setFixedTime('2026-07-08T11:00:00Z');
  await page.getByRole('button', { name: 'position' }).last().click();
  await page.getByRole('textbox', { name: 'Bottom depth' }).fill('85');

  await page.getByRole('tab', { name: 'Catch' }).click();
  await page.getByRole('tabpanel', { name: 'Catch' }).getByText('Yes').click();
  await page.locator('ion-fab-button').click();
  await page.getByRole('option', { name: 'HKE' }).click();
  const modal = page.locator('ion-modal').last();
  const validate = modal.getByRole('button', { name: 'Validate' });
  await modal.getByRole('button', { name: 'With measurement' }).click();
  const landed = modal.getByRole('region', { name: 'Landing' });
  await landed.getByRole('textbox', { name: 'Total weight' }).fill('10');
  // 2.5 of 10 kg are sampled, a ratio of 0.25.
  await landed.getByRole('textbox', { name: 'Sampling weight' }).fill('2.5');
  await modal.getByRole('button', { name: 'Fill measurements' }).click();
  await modal.getByRole('button', { name: 'Landing' }).click();
  for (const length of ['31', '34.5', '42']) {
    await modal.getByRole('textbox', { name: 'Total length (cm)' }).fill(length);
    await page.keyboard.press('Enter');
    // Each length has to appear in the table before the next one is typed, as the same field is
    // filled again. Three lengths give the individual count of 3.
    await expect(modal.getByRole('cell', { name: length, exact: true })).toBeVisible();
  }
  // Two dialogs are open, one above the other. The locator is resolved anew for each click, so the
  // first closes the upper dialog and the second the one that remains.
  await validate.click();
  await expect(page.locator('ion-modal')).toHaveCount(1);
  await validate.click();
  await expect(page.locator('ion-modal')).toHaveCount(0);
  await page.locator('app-toolbar').getByRole('button', { name: 'Save' }).click();
  await expect(page).toHaveURL(/operation\/\d+/);

  // The address ends in "new" until the save is through; the expectation above ensures that there
  // is a number to match.
  const id = Number(/operation\/(\d+)/.exec(page.url())![1]);
  const admin = await TestClient.login(peer.url, peer.accounts[0]);
  const readSample = async () => {
    const { batches } = await admin.read<{ batches: { label: string }[] }>(CATCH, { id });
    // Gives undefined when no batch has this ending, which fails the comparison rather than the
    // reading.
    return batches.find(({ label }) => label.endsWith('.LAN.%'));
  };
  expect(await readSample()).toMatchObject({ samplingRatio: 0.25, individualCount: 3 });

  const context = await browser.newContext(devices['Desktop Chrome']);
  const desk = await context.newPage();
  await login(desk, peer.accounts[0], peer.password, peer.url);
  await desk.goto(`${peer.url}/trips/${TRIP}/operation/${id}?tab=1`);
  const species = desk.getByRole('row', { name: /HKE/ });
  // The weight is shown as plain text until its cell is clicked; only then is there a text box to
  // fill.
  await species.getByRole('cell', { name: '10', exact: true }).click();
  await species.getByRole('textbox', { name: 'Total weight' }).first().fill('20');
  await desk.getByRole('button', { name: 'Save' }).click();
  // The sampled 2.5 kg stay as they were, so the ratio becomes 2.5 / 20 = 0.125 with the same
  // three fish. Polled, because nothing above waits for the desk's save.
  await expect.poll(readSample).toMatchObject({ samplingRatio: 0.125, individualCount: 3 });

  // Narrows the sheet to the landed hake of this trip; the last row is then compared with the
  // corrected weight.
  const filter = `trip=${TRIP};species=HKE;discard_or_landing=LAN`;
  await desk.goto(`${peer.url}/extraction/data?sheet=CT&q=${filter}`);
  await expect(desk.locator('td.mat-column-weight').last()).toHaveText('20');
  await context.close();
});
