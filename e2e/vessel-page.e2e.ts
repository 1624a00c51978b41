/*
 * Drives the form of one vessel through its edit modes and checks what the page then shows and
 * what the server has stored. A test logs in, opens a vessel whose number no other test here uses,
 * picks a mode from the Edit menu, fills fields and saves. A successful save disables the fields
 * again, so the tests wait for that before they go on or choose the next mode. Where the page
 * cannot show or prepare enough, a TestClient reads or writes the same record directly at the
 * server.
 */
import { Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, test } from './fixtures';

const HISTORY = `query ($vesselId: Int!) {
  vesselFeaturesHistory(vesselId: $vesselId, sortBy: "startDate", sortDirection: "asc") {
    name startDate endDate
  }
}`;

/**
 * The match is exact because Playwright otherwise accepts any label that contains the text, in any
 * case, and "Name" is a common part of labels. Choices such as the location have the role combobox
 * and are not found by this.
 */
const field = (page: Page, name: string) =>
  page.locator('form-vessel').getByRole('textbox', { name, exact: true });
const save = (page: Page) => page.getByRole('button', { name: 'Save' });

/**
 * Has to be called again after each successful save, since that ends the mode.
 */
async function start(page: Page, mode: string): Promise<void> {
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await page.getByRole('menuitem', { name: mode }).click();
}

test.describe('west of Greenwich', () => {
  // Local time is four hours behind UTC, so 2026-03-01T00:00Z is still 28 February, 20:00, here. A
  // day converted by way of local time would shift by one, which the dates expected below would
  // reveal.
  test.use({ timezoneId: 'America/Martinique' });

  test('closes the former period the day before a change, and never rewrites it', async ({
    page,
    peer,
  }) => {
    await login(page, peer.accounts[0], peer.password);
    await page.goto('/vessels/1');
    await expect(field(page, 'Name')).toHaveValue('An Avel Mor');
    await start(page, 'Declare a feature change');
    await expect(field(page, 'Registration code')).toBeDisabled();

    // Dates are typed day first. This one equals the limit named in the message, so it shows that
    // the first day of the current period is itself refused.
    await field(page, 'Validity start date').fill('01/01/2015');
    await field(page, 'Name').fill('Avel Nevez');
    await save(page).click();
    await expect(page.getByText('Must be after 01/01/2015')).toBeVisible();

    await field(page, 'Validity start date').fill('01/03/2026');
    await save(page).click();
    // The locked field tells that the save has ended; the history is opened only then.
    await expect(field(page, 'Name')).toBeDisabled();
    await page.getByRole('tab', { name: 'History' }).click();
    const periods = page.locator('app-vessel-features-history-table tr.mat-mdc-row');
    // Rows count from 0, so the closed period is the second row here, while the query, sorted
    // ascending, gives it first.
    await expect(periods.nth(1)).toContainText('28/02/2026');

    await page.getByRole('tab', { name: 'General' }).click();
    await start(page, 'Modify current features');
    await field(page, 'Name').fill('Avel Kozh');
    await save(page).click();
    await expect(field(page, 'Name')).toBeDisabled();
    const admin = await TestClient.login(peer.url, peer.accounts[0]);
    // The array must match in length too: "Avel Kozh" has replaced "Avel Nevez" within its period
    // instead of opening a third one, and the first name is untouched.
    expect(await admin.read(HISTORY, { vesselId: 1 })).toMatchObject([
      { name: 'An Avel Mor', endDate: '2026-02-28T23:59:59.000Z' },
      { name: 'Avel Kozh', startDate: '2026-03-01T00:00:00.000Z' },
    ]);
  });
});

test('keeps the edits, and the mode, when somebody else was faster', async ({ page, peer }) => {
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/vessels/2');
  await start(page, 'Modify current registration');
  await field(page, 'Registration code').fill('FR1');

  // A page of the same context shares the login. The first page has already loaded the vessel, so
  // its copy is outdated once this one saves, although the two edit different parts.
  const other = await page.context().newPage();
  await other.goto('/vessels/2');
  await start(other, 'Modify status');
  await other.getByRole('combobox', { name: 'Status' }).click();
  await other.getByRole('option', { name: 'Temporary' }).click();
  await save(other).click();
  // Waits for the other save to end; otherwise the first page might win the race and meet no
  // conflict.
  await expect(save(other)).toBeDisabled();

  await save(page).click();
  await expect(page.getByRole('alert')).toContainText('Someone else has changed this record');
  await expect(field(page, 'Registration code')).toHaveValue('FR1');
  // Only the registration is open in the chosen mode, so a locked name beside the kept code shows
  // that the mode has survived.
  await expect(field(page, 'Name')).toBeDisabled();
});

test('refuses to save a vessel of the server without network', async ({ page, peer, context }) => {
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/vessels/3');
  await start(page, 'Modify current features');
  await field(page, 'Name').fill('Kenavo');
  await context.setOffline(true);
  await save(page).click();
  // Several alerts may match, and an assertion on a single element fails for more than one, hence
  // first().
  await expect(page.getByRole('alert').filter({ hasText: 'No network' }).first()).toBeVisible();
  await expect(field(page, 'Name')).toHaveValue('Kenavo');
});

test('lets the first day of a new registration be corrected after a refused save', async ({
  page,
  peer,
  control,
}) => {
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/vessels/17');
  await start(page, 'Modify current registration');
  await field(page, 'Registration code').fill('FR1');
  await field(page, 'Registration start date').fill('01/03/2026');
  await page.getByRole('combobox', { name: 'Registration location' }).click();
  await page.getByRole('option').first().click();
  // Set just before the save, when login and loading are already done.
  await control.set({ failures: [{ operation: 'SaveVessels' }] });
  await save(page).click();
  await expect(page.getByRole('alert').first()).toContainText('Failure');
  // This is the check itself: fill() waits until the field is editable and times out if the
  // refused save has left it locked.
  await field(page, 'Registration start date').fill('02/03/2026');
});

test('keeps the quality of a period, and drops a hidden code with its country', async ({
  page,
  peer,
}) => {
  const admin = await TestClient.login(peer.url, peer.accounts[0]);
  const read = () =>
    admin.read<Record<'features' | 'registration', object>>(
      `{ vessel(vesselId: 4) {
        id updateDate statusId vesselType { id }
        features { id startDate name exteriorMarking basePortLocation { id } qualityFlagId }
        registration { id startDate registrationCode intRegistrationCode }
      } }`,
    );
  // The answer is sent back whole, updateDate included, with only the quality flag replaced. It
  // happens before the page opens, so that the form loads the flag it has to keep.
  const vessel = await read();
  await admin.read('mutation ($data: [VesselVOInput]!) { saveVessels(vessels: $data) { id } }', {
    data: [{ ...vessel, features: { ...vessel.features, qualityFlagId: 1 } }],
  });

  await login(page, peer.accounts[0], peer.password);
  await page.goto('/vessels/4');
  await start(page, 'Modify current features');
  await field(page, 'Name').fill('Kenavo');
  await save(page).click();
  await expect(field(page, 'Name')).toBeDisabled();
  await start(page, 'Declare new registration');
  await field(page, 'Registration code').fill('ES1');
  await field(page, 'Registration start date').fill('01/03/2026');
  await page.getByRole('combobox', { name: 'Registration location' }).click();
  await page.getByRole('option', { name: 'Spain' }).click();
  await save(page).click();
  await expect(field(page, 'Registration code')).toBeDisabled();
  // The test never touches the international code, so its null has to come from the change to
  // Spain, not from an entry.
  expect(await read()).toMatchObject({
    features: { name: 'Kenavo', qualityFlagId: 1 },
    registration: { registrationCode: 'ES1', intRegistrationCode: null },
  });
});
