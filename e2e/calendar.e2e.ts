/*
 * Lets two observers work in one calendar and checks on the server that neither save wipes out the
 * other. Vessels are added through a dialog and given an activity, first on the screen only;
 * nothing reaches the server until save() is clicked. A last test leaves the page while a slow
 * save is still running.
 */
import { Locator, Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, test } from './fixtures';

const CALENDAR = `{
  aggregatedLandings(filter: { programLabel: "CALENDAR", observedLocationId: 4 }) {
    vesselSnapshot { name }
    vesselActivities { date }
  }
}`;

interface SavedVessel {
  vesselSnapshot: { name: string };
  vesselActivities: { date: string }[];
}

const calendar = (page: Page) => page.locator('app-aggregated-landings-table');
const save = (page: Page) =>
  page.locator('ion-footer').getByRole('button', { name: 'Save', exact: true });

/** Gives a vessel of the register something that it did on Tuesday. */
async function addVessel(page: Page, place: number): Promise<string> {
  await calendar(page).getByRole('button', { name: 'Add' }).click();
  const choice = page.locator('app-select-vessel-modal');
  await choice.getByRole('tab').nth(1).click();
  await choice.locator('app-vessels-table').getByRole('row').nth(place).click();
  await expect(choice).toHaveCount(0);
  const row = calendar(page).getByRole('row').last();
  // The cell reads like "A - B". The warning is checked for the first part, and the second is
  // returned because the server gives it as the name.
  const name = await row.getByRole('cell').nth(1).innerText();
  const warning = calendar(page).getByText('Still without activity');
  await expect(warning).toContainText(name.split(' - ')[0]);
  await addActivity(page, row);
  await expect(warning).toHaveCount(0);
  return name.split(' - ')[1];
}

async function addActivity(page: Page, row: Locator): Promise<void> {
  await row.getByRole('button').nth(1).click();
  const day = page.locator('app-aggregated-landing-modal');
  await day.getByRole('button', { name: 'Add' }).click();
  await day.locator('app-pmfm-field input').first().fill('77');
  await day.locator('ion-footer').getByRole('button', { name: 'Validate' }).click();
  await expect(day).toHaveCount(0);
  await expect(row).toContainText('77');
}

test('what two observers enter in one calendar is there for both', async ({
  page,
  peer,
  browser,
}) => {
  const colleague = await browser.newPage();
  for (const observer of [page, colleague]) {
    await login(observer, peer.accounts[1], peer.password, peer.url);
    await observer.goto(`${peer.url}/observations/4`);
    // A heading and three vessels. Both observers must have loaded this same state before either
    // changes it.
    await expect(calendar(observer).getByRole('row')).toHaveCount(4);
  }
  // Different places, so that each observer adds a vessel that the other does not have.
  const names = [await addVessel(page, 9), await addVessel(colleague, 10)];
  // On the same day, too.
  for (const observer of [page, colleague]) {
    await addActivity(observer, calendar(observer).getByRole('row', { name: 'An Avel Mor' }));
  }
  // One after the other: the second save starts from a calendar that the first has changed
  // meanwhile.
  for (const observer of [page, colleague]) {
    await save(observer).click();
    await expect(save(observer)).toBeDisabled();
  }
  // The colleague now sees both new vessels: a heading and five rows.
  await expect(calendar(colleague).getByRole('row')).toHaveCount(6);
  const client = await TestClient.login(peer.url, peer.accounts[1]);
  const saved = await client.read<SavedVessel[]>(CALENDAR);
  // The three earlier vessels come first, with the activities that both observers added to one of
  // them, then the two new ones with one each.
  expect(saved.map(({ vesselActivities }) => vesselActivities.length)).toEqual([5, 3, 3, 1, 1]);
  expect(saved.slice(3).map(({ vesselSnapshot }) => vesselSnapshot.name)).toEqual(names);
  await colleague.close();
});

test('leaves a calendar that is being saved without a question', async ({
  page,
  peer,
  control,
}) => {
  await login(page, peer.accounts[1], peer.password);
  await page.goto('/observations/4');
  await expect(calendar(page).getByRole('row')).toHaveCount(4);
  for (const place of [9, 10]) await addVessel(page, place);
  // The delay keeps the save running while Back is clicked.
  await control.set({ delay: { ms: 1000, operation: 'SaveAggregatedLandings' } });
  await save(page).click();
  await page.getByRole('button', { name: 'Back' }).click();
  await expect(page).toHaveURL(/\/observations$/);
});
