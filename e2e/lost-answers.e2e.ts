import { Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, test } from './fixtures';

const TRIPS = `{ trips { id comments } }`;

const tab = (page: Page, name: string) => page.getByRole('tab', { name });
const comments = (page: Page) => page.getByRole('textbox', { name: 'Comments' });
const save = (page: Page) => page.getByRole('button', { name: 'Save', exact: true }).first();

async function choose(page: Page, name: string, text: string): Promise<void> {
  const field = page.getByRole('combobox', { name });
  const isText = (await field.evaluate((element) => element.localName)) === 'input';
  await (isText ? field.fill(text) : field.click());
  await page.getByRole('option').filter({ hasText: text }).first().click();
}

async function fillTrip(page: Page): Promise<void> {
  await page.goto('/trips/new');
  await choose(page, 'Program', 'SEA-OBS');
  await choose(page, 'Vessel', 'Nordet');
  for (const [name, date] of Object.entries({ Departure: '01/07/2026', Return: '02/07/2026' })) {
    await choose(page, `${name} port`, 'Boulogne');
    await page.getByRole('textbox', { name: `${name} date` }).fill(date);
    await page
      .getByRole('textbox', { name: 'Time', exact: true })
      .nth(name === 'Return' ? 1 : 0)
      .fill('06:00');
  }
  await choose(page, 'Observer #1', 'Le Bris');
  await choose(page, 'Main metier', 'OTB_DEF');
}

test('an open page goes on with the number of the server, and loses nothing that was typed since', async ({
  page,
  context,
  peer,
  control,
}) => {
  await login(page, peer.accounts[0], peer.password);
  const desk = await TestClient.login(peer.url, peer.accounts[0]);
  const before = (await desk.read<object[]>(TRIPS)).length;
  await fillTrip(page);
  await comments(page).fill('Fog');
  await control.set({ lostAnswers: ['saveTrip'] });
  await save(page).click();
  await expect(page).toHaveURL(/\/trips\/-\d+/);
  await context.setOffline(true);
  await expect(page.getByText('No network connection.')).toBeVisible();
  await tab(page, 'Details').click();
  await comments(page).fill('Fog, then rain');
  await save(page).click();
  await expect(save(page)).toBeDisabled();

  await context.setOffline(false);
  await expect(page).toHaveURL(/\/trips\/\d+/);
  await expect(comments(page)).toHaveValue('Fog, then rain');
  const trips = async () =>
    (await desk.read<{ comments: string }[]>(TRIPS)).slice(before).map((trip) => trip.comments);
  await expect.poll(trips).toEqual(['Fog, then rain']);
});
