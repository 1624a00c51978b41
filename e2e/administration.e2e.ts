/*
 * Drives the users and configuration screens in a browser and checks the outcome by a second road
 * where the screen is not proof enough: a TestClient that reads from the server, or the log of
 * requests behind control. The helpers find rows, fields and messages by role and visible text, so
 * a changed label breaks them. Failures are set through control just before the action that has to
 * meet them. Where a save must be refused, the tests press the key or button themselves, because
 * save() waits for success.
 */
import { Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { barriers } from './barriers';
import { expect, login, PHONE, test } from './fixtures';
import { store, stored } from './stored-values';

/**
 * The text may stand anywhere in the row and in any case. It has to single out one row, since a
 * click on a locator that matches two fails.
 */
const row = (page: Page, text: string) => page.locator('tr.mat-mdc-row', { hasText: text });
const error = (page: Page) => page.getByRole('alert');
/**
 * The exact name keeps a short label from matching a longer one that contains it.
 */
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true });

const ASK_FOR_HELP = `mutation ($userEvent: UserEventVOInput) {
  saveUserEvent(userEvent: $userEvent) { id }
}`;

interface StoredPerson {
  id: number;
  lastName: string;
  profiles: string[];
}

/**
 * The server does the search, and nobody found gives an empty array, which the check after a
 * deletion relies on.
 */
function findPerson(admin: TestClient, searchText: string): Promise<StoredPerson[]> {
  const query = `query ($filter: PersonFilterVOInput) {
    persons(filter: $filter, offset: 0, size: 100) { id lastName profiles }
  }`;
  return admin.read(query, { filter: { searchText } });
}

/**
 * The option is looked up in the whole page, not inside the field, and by its exact name, so that
 * "User" cannot match a longer option.
 */
async function choose(page: Page, field: string, option: string): Promise<void> {
  await page.getByRole('combobox', { name: field }).click();
  await page.getByRole('option', { name: option, exact: true }).click();
}

/**
 * Waiting for the disabled button makes it certain that the save is through before a caller
 * reloads, reads from the server or leaves the page. A refused save would end in a timeout here.
 */
async function save(page: Page): Promise<void> {
  await page.keyboard.press('Control+s');
  await expect(page.getByRole('button', { name: 'Save' })).toBeDisabled();
}

test('takes a right away for good, and from the open session too', async ({
  page,
  browser,
  peer,
}) => {
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/admin/users');
  const giveProfile = async (profile: string) => {
    await row(page, 'Tregear').getByText('Ewan').click();
    await choose(page, 'Profile', profile);
    await save(page);
  };
  // The right is given before the second session logs in, so that its Users link is there to be
  // lost.
  await giveProfile('Administrator');

  // A page made by the browser has a context of its own: the two logins share no cookies or
  // storage.
  const other = await browser.newPage();
  await login(other, peer.accounts[1], peer.password, peer.url);
  const users = other.getByRole('link', { name: 'Users' });
  await expect(users).toBeVisible();
  await giveProfile('User');
  // Nothing reloads the other page. The link has to go by itself while this check keeps retrying.
  await expect(users).toHaveCount(0);

  // After the reload the table can only show what was stored. The server names the profile by its
  // code, USER, and the screen by its label, User.
  await page.reload();
  await expect(row(page, 'Tregear').getByRole('cell', { name: 'User', exact: true })).toBeVisible();
  const admin = await TestClient.login(peer.url, peer.accounts[0]);
  expect((await findPerson(admin, 'Tregear'))[0].profiles).toEqual(['USER']);
  await other.close();
});

test('adds, changes and deletes a person in one visit', async ({ page, control, peer }) => {
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/admin/users');
  await expect(row(page, 'Morvan')).toBeVisible();
  await page.getByRole('button', { name: 'Add' }).click();
  await expect(field(page, 'Last name')).toBeFocused();
  await page.keyboard.type('Quéméner');
  await field(page, 'First name').fill('Anna');
  await field(page, 'Email').fill(peer.accounts[2]);
  await page.getByRole('combobox', { name: 'Organization' }).fill('port');
  await page.getByRole('option', { name: 'Port Sampling' }).click();
  // The address already belongs to accounts[2], so this save must be refused. What was typed has
  // to stay in the row, or the correction below would have nothing to correct.
  await page.keyboard.press('Control+s');
  await expect(error(page)).toContainText('Email already registered');
  await expect(row(page, 'Quéméner')).toContainText(peer.accounts[2]);

  await row(page, 'Quéméner').getByText('Anna', { exact: true }).click();
  await field(page, 'Email').fill('anna@example.org');
  await save(page);
  // A click before the new person has taken her place among the names would open whoever comes there.
  await expect(page.locator('tr.mat-mdc-row').last()).not.toContainText('Quéméner');
  await row(page, 'Quéméner').getByText('Anna', { exact: true }).click();
  await field(page, 'First name').fill('Anne');
  // Typing and clearing leaves an empty field behind. It must still be sent as null, which the
  // check of the requests below demands.
  await field(page, 'Public key').fill('typed by mistake');
  await field(page, 'Public key').clear();
  await save(page);
  const admin = await TestClient.login(peer.url, peer.accounts[0]);
  // No profile was chosen for her, so GUEST is what a new person gets.
  expect(await findPerson(admin, 'Quéméner')).toMatchObject([{ profiles: ['GUEST'] }]);
  // The log counts the refused save as well: one request with the taken address, one with the
  // corrected address and one with the new first name make three, and each may carry this one
  // person only.
  const sent = (await control.log('savePersons')).map(({ variables }) => variables['persons']);
  const person = expect.objectContaining({ lastName: 'Quéméner', pubkey: null });
  expect(sent).toEqual(Array(3).fill([person]));

  await row(page, 'Quéméner').getByRole('checkbox').check();
  await page.getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('button', { name: /continue/ }).click();
  await expect(row(page, 'Quéméner')).toHaveCount(0);
  expect(await findPerson(admin, 'Quéméner')).toEqual([]);
});

test('takes partners off the home page, and changes no other option', async ({ page, peer }) => {
  await login(page, peer.accounts[0], peer.password);
  const admin = await TestClient.login(peer.url, peer.accounts[0]);
  // Splits the stored options into the partners and all the rest, so that one comparison at the
  // end shows both that the partners are gone and that nothing else moved.
  const read = async () => {
    const query = '{ configuration { properties } }';
    const { properties } = await admin.read<{ properties: Record<string, string> }>(query);
    const { 'brenthal.home.partners.departments': partners, ...others } = properties;
    return { partners, others };
  };
  const before = await read();
  const onHomePage = (name: string) => page.getByRole('link', { name, exact: true });
  // UNIV goes last because it serves as the witness: while OBS and FRS are deleted, its link
  // proves that the home page has drawn its partners.
  for (const partner of ['OBS', 'FRS', 'UNIV']) {
    await page.getByRole('link', { name: 'Configuration' }).click();
    await page.getByRole('button', { name: `Delete ${partner}` }).click();
    await save(page);
    await page.getByRole('link', { name: 'Home' }).click();
    await expect(page).toHaveURL('/');
    // After OBS is deleted, one UNIV link must be there before the missing OBS link means
    // anything. In the last round both checks expect none.
    await expect(onHomePage('UNIV')).toHaveCount(partner === 'UNIV' ? 0 : 1);
    await expect(onHomePage(partner)).toHaveCount(0);
  }
  // With the last partner deleted the option has no value left, while the others equal those read
  // before the first deletion.
  expect(await read()).toEqual({ partners: undefined, others: before.others });
});

test('lets no administrator take the administration from all, which nobody could undo', async ({
  page,
  peer,
}) => {
  await login(page, peer.accounts[0], peer.password);
  await page.getByRole('link', { name: 'Users' }).click();
  const own = row(page, peer.accounts[0]);
  await own.getByText('Morvan').click();
  await choose(page, 'Profile', 'User');
  // Clicked directly, since the refusal is what is expected. The profile is then set back and
  // saved, which leaves no open change behind when the configuration is opened.
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(error(page)).toContainText('Only another administrator');
  await own.getByText('Morvan').click();
  await choose(page, 'Profile', 'Administrator');
  await save(page);

  await page.getByRole('link', { name: 'Configuration' }).click();
  await page.getByRole('button', { name: 'Add an option' }).click();
  // The added option is the last in the list, hence last() for its key and its value.
  await page.getByRole('combobox', { name: 'Key' }).last().click();
  await page.getByRole('option', { name: 'User profile > Administrator' }).click();
  const profile = page.getByRole('textbox', { name: 'Value' }).last();
  // A value that would leave no administrator is refused, and ADMIN is accepted. The link after
  // the reload shows that this account still has its rights under the saved option.
  await profile.fill('Manager');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(error(page)).toContainText('nobody would be an administrator any more');
  await profile.fill('ADMIN');
  await save(page);
  await page.reload();
  await expect(page.getByRole('link', { name: 'Users' })).toBeVisible();
});

test('opens no empty configuration when the stored one cannot be read', async ({
  page,
  control,
  peer,
}) => {
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/admin/users');
  await expect(row(page, 'Morvan')).toBeVisible();
  // Set only once the users are shown, so that the login and the first page load are not hit, but
  // the opening of the configuration is.
  await control.set({ failures: [{ operation: 'Configuration' }] });
  await page.getByRole('link', { name: 'Configuration' }).click();
  await expect(error(page).first()).toContainText('configuration');
  // An error alone is not enough: an empty form beside it could be filled in and saved over the
  // stored options.
  await expect(field(page, 'Code')).toBeHidden();
});

test('shows requests for help, old and new, and copies the trip of one', async ({
  page,
  browser,
  control,
  peer,
}) => {
  const user = await TestClient.login(peer.url, peer.accounts[2]);
  // Forty requests, sent one after another, so the one with the image tag is the newest and stands
  // on the first page. Its markup has to appear as text, hence no image in the table.
  const messages = [...Array(39).fill('No network'), '<img src="/api/images/logo.svg"> My logo'];
  for (const message of messages) {
    const content = JSON.stringify({ message });
    await user.read(ASK_FOR_HELP, { userEvent: { eventType: 'DEBUG_DATA', content } });
  }
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/admin/config?tab=1');
  const requests = page.locator('app-user-events-table');
  await expect(row(page, '<img src=')).toContainText('My logo');
  await expect(requests.getByRole('img')).toHaveCount(0);
  const next = requests.getByRole('button', { name: 'Next page' });
  await next.click();
  // With pages of 20, the 40 sent here and 5 older ones fill two pages and leave 5 rows on the
  // third. Counted down from 45, the second page starts at 25.
  await expect(requests.locator('tr.mat-mdc-row').first()).toContainText('25');
  await next.click();
  await expect(requests.locator('tr.mat-mdc-row')).toHaveCount(5);
  await expect(next).toBeDisabled();
  await row(page, 'The gear is missing').getByRole('button', { name: 'Copy locally' }).click();
  await expect(page.getByText('The observer still has this record')).toBeVisible();
  await page.getByRole('button', { name: 'Yes, continue' }).click();
  await expect(page.getByText('Successfully copied')).toBeVisible();

  // The copy can't be sent: its observer asks for help from the message.
  const [id] = (await stored(page, 'entities#TripVO#ids')) as number[];
  // The list of ids leads to the copy: an id of 7 would give the key entities#TripVO#7.
  const key = `entities#TripVO#${id}`;
  const trip = (await stored(page, key)) as object;
  // Opened before the new request exists, so that the Refresh further down has something to bring
  // in.
  const admin = await browser.newPage();
  await login(admin, peer.accounts[0], peer.password, peer.url);
  await admin.goto(`${peer.url}/admin/config?tab=1`);
  await expect(row(admin, 'My logo')).toBeVisible();
  // This address has the same origin, and so the same storage, but does not run the application,
  // which could otherwise write over the changed trip.
  await page.goto('/api/favicon');
  await store(page, key, { ...trip, synchronizationStatus: 'READY_TO_SYNC' });
  await page.goto('/trips');
  await row(page, 'An Avel Mor').getByRole('checkbox').check();
  // The failing saveTrip makes the synchronization fail, and that is what brings up the offer to
  // send a request for help.
  await control.set({ failures: [{ operation: 'saveTrip' }] });
  await page.getByRole('button', { name: 'Synchronize' }).click();
  await page.getByRole('button', { name: 'Send' }).click();
  await expect(page.getByText('Your request for help has been sent')).toBeVisible();
  await admin.getByRole('button', { name: 'Refresh' }).click();
  await expect(row(admin, 'Cannot synchronize')).toBeVisible();

  // The newest request belongs to the first page only. If the next page showed it again, the
  // paging would be repeating rows.
  await admin.getByRole('button', { name: 'Next page' }).click();
  await expect(row(admin, 'Cannot synchronize')).toHaveCount(0);
  await admin.getByRole('button', { name: 'Next page' }).click();
  await expect(row(admin, 'The gear is missing')).toBeVisible();
  // The checkbox in the heading selects the rows of the page. There are 46 requests by now, 6 of
  // them here; without these, 40 remain and the table has to fall back to a full page of 20.
  await admin.getByRole('row', { name: 'Date/Time' }).getByRole('checkbox').check();
  await admin.getByRole('button', { name: 'Delete' }).click();
  await expect(admin.locator('tr.mat-mdc-row')).toHaveCount(20);
  await admin.close();
});

test('keeps supervisors out', async ({ page, peer }) => {
  await login(page, peer.accounts[1], peer.password);
  await page.goto('/settings');
  for (const path of ['users', 'config']) {
    await page.goto(`/admin/${path}`);
    // The link shows that the page has been drawn. Without this wait, the check for missing tables
    // would also pass on a page still loading.
    await expect(page.getByRole('link', { name: 'Settings', exact: true })).toBeVisible();
    await expect(page.locator('app-users-table, app-configuration-page')).toHaveCount(0);
  }
});

test('edits users and options by keyboard alone, on a narrow screen', async ({
  page,
  control,
  peer,
}) => {
  await page.setViewportSize({ width: 390, height: 844 });
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/admin/users');
  await expect(page.getByText('1 - 16')).toBeVisible();
  // The arrow moves on from the focused row, so Enter opens the person below Benhamou.
  await row(page, 'Benhamou').focus();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await expect(field(page, 'Last name')).toBeFocused();
  await page.keyboard.press('Tab');
  await page.keyboard.type('Ann');
  await page.keyboard.press('Control+s');
  // The request itself is awaited, as the log may still be empty just after the key press.
  await expect.poll(async () => (await control.log('savePersons')).length).toBe(1);

  await page.goto('/admin/config');
  await page.getByRole('button', { name: 'Add an option' }).press('Enter');
  const key = page.getByRole('combobox', { name: 'Key' }).last();
  await key.press('Enter');
  await page.keyboard.type('Vessels');
  // Enter takes the active option, so the typed text must have led to the right one first.
  await expect(page.locator('.mat-mdc-option-active')).toContainText('Status of a new vessel');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('listbox')).toHaveCount(0);
  await page.keyboard.press('Tab');
  // Only the beginning of the label is typed, but the code belonging to it has to be saved: "Temp"
  // arrives as "2".
  await page.keyboard.type('Temp');
  await page.keyboard.press('Control+s');
  await expect.poll(async () => (await control.log('SaveConfiguration')).length).toBe(1);
  const [{ variables }] = await control.log('SaveConfiguration');
  expect(JSON.stringify(variables)).toContain('"brenthal.vessel.status.default":"2"');
});

test.describe('on a phone', () => {
  test.use(PHONE);

  test('has the Reset that a conflict tells to use', async ({ page, peer, control }) => {
    await login(page, peer.accounts[0], peer.password);
    await page.goto('/admin/users');
    await row(page, 'Benhamou').getByText('Benhamou', { exact: true }).click();
    await field(page, 'Last name').fill('Typed over');
    // The failure with code 521 stands for the conflict: the save is refused, and the message
    // names the Reset that the menu must then offer.
    await control.set({ failures: [{ operation: 'savePersons', code: 521 }] });
    await page.getByRole('button', { name: 'Save', exact: true }).click();
    await expect(page.getByRole('alert')).toContainText('Reset shows it as it is now');
    await page.getByRole('button', { name: 'Options' }).click();
    await page.getByRole('menuitem', { name: 'Reset' }).click();
    await page.getByRole('button', { name: 'Abort the changes' }).click();
    await expect(page.getByText('Benhamou', { exact: true })).toBeVisible();
    await expect(page.getByRole('alert')).toBeEmpty();
  });

  for (const [path, text] of [
    ['users', 'Le Bris'],
    ['config', 'Partners logo (home page)'],
    ['config?tab=1', 'The gear is missing'],
    ['config?tab=2', 'AcquisitionLevel'],
  ]) {
    test(`can be read by everyone: ${path}`, async ({ page, peer }) => {
      await login(page, peer.accounts[0], peer.password);
      await page.goto(`/admin/${path}`);
      // Waits for the content, as the check for barriers judges only what is on the page at that
      // moment. For the users, the opened person is judged as well.
      await expect(page.getByText(text)).toBeVisible();
      if (path === 'users') await row(page, text).getByText(text).click();
      expect(await barriers(page)).toEqual([]);
    });
  }
});
