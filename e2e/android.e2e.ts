/*
 * Runs the application as on a phone, with a Phone that can lose its network, leave the
 * application, kill it and start it again. Each start gives a new page, while what was stored has
 * to outlast the kill. The tests follow a trip from offline entry to the server, the back button,
 * and the move of stored data from one store to another. A server has to be chosen once, on the
 * first start, before anything else can be done.
 */
import { Locator, Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, test as base } from './fixtures';
import { Phone, WEB_VIEW } from './phone';

const OPERATIONS = `query ($filter: OperationFilterVOInput) {
  operations(offset: 0, size: 10, filter: $filter) {
    comments positions { latitude longitude } batches { taxonGroup { label } measurementValues }
  }
}`;

/**
 * What follows use() runs after the test, also after a failed one, so the phone is removed in
 * either case.
 */
const test = base.extend<{ phone: Phone }>({
  phone: async ({ context }, use) => {
    const phone = new Phone(context);
    await phone.prepare();
    await use(phone);
    await phone.remove();
  },
});

test.use(WEB_VIEW);

async function chooseServer(page: Page, url: string): Promise<void> {
  await page.getByLabel('Network node address').fill(url);
  await page.getByRole('button', { name: 'Validate' }).click();
  await expect(page.getByRole('button', { name: 'Log In' })).toBeVisible();
}

/** Some lists open by themselves a moment after their form: pressing the field then would close them. */
async function choose(page: Page, name: string, text: string): Promise<void> {
  // The whole sequence is repeated until the option could be clicked. A list that is already open
  // is left open, and text is typed only where the field is an input, as other elements cannot be
  // filled.
  const field = page.getByRole('combobox', { name });
  const option = page.getByRole('option').filter({ hasText: text }).first();
  await expect(async () => {
    if ((await field.getAttribute('aria-expanded')) !== 'true') await field.click();
    if ((await field.evaluate(({ localName }) => localName)) === 'input') await field.fill(text);
    await option.click({ timeout: 3000 });
  }).toPass();
}

/** The last day of a month, counted from the one that the calendar opens with. */
async function chooseDay(page: Page, field: Locator, months: number): Promise<void> {
  await field.click({ force: true });
  // The sign gives the direction and the amount the number of clicks: -1 goes back one month, 3
  // goes forward three, and 0 stays.
  for (let i = 0; i < Math.abs(months); i++) {
    await page.locator(`.mat-calendar-${months < 0 ? 'previous' : 'next'}-button`).click();
  }
  // The last cell is the last day, whatever the length of the month.
  await page.locator('.mat-calendar-body-cell').last().click();
  await expect(page.locator('mat-calendar')).toHaveCount(0);
}

/**
 * Pages left behind can stay in the document with their toolbars; the last one belongs to the page
 * on top.
 */
const toolbarButton = (page: Page, name: string) =>
  page.locator('app-toolbar').last().getByRole('button', { name, exact: true });

async function save(page: Page): Promise<void> {
  await toolbarButton(page, 'Save').click();
  await expect(toolbarButton(page, 'Close')).toBeVisible();
}

test('records a trip with its catch at sea, left and ended in between, and sends it', async ({
  phone,
  peer,
}) => {
  // Triples the time limit, since loading the data for offline use may alone take up to a minute.
  test.slow();
  let page = await phone.start();
  await chooseServer(page, peer.url);
  await page.getByRole('button', { name: 'Log In' }).click();
  const dialog = page.locator('ion-modal');
  await dialog.getByRole('textbox', { name: /Email|Username/ }).fill(peer.accounts[0]);
  await dialog.getByRole('textbox', { name: 'Password' }).fill(peer.password);
  await dialog.getByRole('textbox', { name: 'Password' }).press('Enter');
  await page.getByText('Trips data entry').click();
  await page.getByRole('button', { name: 'Options' }).click();
  await page.getByRole('menuitem', { name: 'Enable offline mode' }).click();
  await expect(page.getByText('Offline', { exact: true })).toBeVisible({ timeout: 60_000 });

  // From here until the network returns, everything has to be kept on the phone.
  await phone.setNetwork('none');
  await page.getByRole('button', { name: 'Add' }).last().click();
  await choose(page, 'Program', 'SEA-OBS');
  await choose(page, 'Vessel', 'Nordet');
  await choose(page, 'Departure port', 'Boulogne');
  await chooseDay(page, page.getByRole('textbox', { name: 'Departure date' }), -1);
  await choose(page, 'Observer #1', 'Le Bris');
  await choose(page, 'Main metier', 'OTB_DEF');
  await save(page);
  await page.getByRole('tab', { name: 'Gears' }).click();
  await page.getByRole('button', { name: 'Add' }).click();
  await choose(page, 'Gear code', 'OTB');
  await page.getByLabel('Mesh size').fill('80');
  await dialog.getByRole('button', { name: 'Validate' }).click();
  await expect(page.getByRole('cell', { name: 'OTB' })).toBeVisible();
  await save(page);
  await page.getByRole('tab', { name: 'Operations' }).click();
  await page.getByRole('button', { name: 'Add' }).last().click();
  await choose(page, 'Target species', 'Crustaceans');
  const positions = page.getByRole('button', { name: 'Use the position of this device' });
  // Both ends of the haul take the position of the device, which is why the server must return the
  // same position twice.
  await positions.first().click();
  await positions.last().click();
  await chooseDay(page, page.getByRole('textbox', { name: 'Date' }).last(), 1);
  await page.getByRole('textbox', { name: 'Comments' }).last().fill('First haul');
  await page.getByRole('radio', { name: 'Yes' }).first().click();
  await page.getByRole('textbox', { name: 'Bottom depth' }).fill('85');
  await page.getByRole('tab', { name: 'Catch' }).click();
  await page.getByRole('textbox', { name: /Estimated by the observer/ }).fill('350');
  await page.getByRole('button', { name: 'Add' }).last().click();
  await choose(page, 'Commercial species', 'COD');
  await dialog.getByRole('textbox', { name: 'Total weight' }).first().fill('120.5');
  await dialog.getByRole('button', { name: 'Validate' }).click();
  // Not the helper save(), because the application has to be left while the save may still be
  // running. Only when the Close button shows that it was completed is the application killed.
  await toolbarButton(page, 'Save').click();
  await phone.leave();
  await expect(toolbarButton(page, 'Close')).toBeVisible();
  await phone.kill();

  // The earlier page died with the application. Trip and haul can now come only from the storage
  // of the phone.
  page = await phone.start();
  await page.getByText(/^Trip of /).click();
  await page.getByRole('tab', { name: 'Operations' }).click();
  await page.getByRole('row').last().click();
  await expect(page.getByRole('textbox', { name: 'Comments' }).last()).toHaveValue('First haul');
  await phone.pressBack();
  await page.getByRole('tab', { name: 'Details' }).click();
  await choose(page, 'Return port', 'Boulogne');
  await chooseDay(page, page.getByRole('textbox', { name: 'Return date' }), 3);
  await page.locator('ion-modal').getByRole('button', { name: 'Validate' }).click(); // the time
  await phone.setNetwork('cellular');
  await page.getByRole('button', { name: 'Complete input' }).click();
  await page.getByRole('button', { name: 'Synchronize' }).click();
  await expect(page).toHaveURL(/\/trips\/\d+/);

  const client = await TestClient.login(peer.url, peer.accounts[0]);
  // Only the path is searched: in the full address, the digits of host or port would come first.
  const tripId = Number(/\d+/.exec(new URL(page.url()).pathname)![0]);
  const operations = await client.read<object[]>(OPERATIONS, { filter: { tripId } });
  const position = { latitude: 50.75, longitude: 1.5 };
  expect(operations).toMatchObject([{ comments: 'First haul', positions: [position, position] }]);
  // The weight typed in the catch tab has to arrive with its decimals.
  expect(JSON.stringify(operations)).toContain('"2":"120.5"');
});

test('leads back with the button of the phone, and from the first page out of the application', async ({
  phone,
  peer,
}) => {
  const page = await phone.start();
  await chooseServer(page, peer.url);
  await page.getByRole('button', { name: 'Menu' }).click();
  await page.locator('ion-menu').getByText('Settings', { exact: true }).click();
  await expect(page.getByLabel('Network node address')).toHaveValue(peer.url);
  await expect(page.locator('ion-menu')).toBeHidden(); // as long as it moves, the button is the menu's
  await phone.pressBack();
  await expect(page.getByRole('button', { name: 'Log In' })).toBeVisible();
  expect(phone.isMinimized).toBe(false);
  await phone.pressBack();
  // Minimizing is awaited, whereas the check above made sure that the first press only led back a
  // page.
  await expect.poll(() => phone.isMinimized).toBe(true);
});

test('takes over what an earlier version kept in the store of the browser', async ({
  phone,
  peer,
}) => {
  // Without the SQLite plugin, the chosen server ends up in the store of the browser. The next
  // start has the plugin and must take the data over.
  await chooseServer(await phone.start({ without: ['CapacitorSQLite'] }), peer.url);
  await phone.leave();
  await phone.kill();
  const page = await phone.start();
  await expect(page.getByText('Data recovery completed successfully')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Log In' })).toBeVisible();
  await phone.kill();
  // A third start shows that the data was really moved: the login button appears although no
  // server was chosen again.
  await expect((await phone.start()).getByRole('button', { name: 'Log In' })).toBeVisible();
});
