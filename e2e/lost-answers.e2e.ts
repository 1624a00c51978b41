import { Page, Request } from '@playwright/test';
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

test('a second tab has its new trip once on the server, however late the first message arrives', async ({
  page,
  context,
  peer,
}) => {
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/trips');
  const second = await context.newPage();
  const desk = await TestClient.login(peer.url, peer.accounts[0]);
  const count = async () => (await desk.read<object[]>(TRIPS)).length;
  const before = await count();
  let late: Request | undefined;
  await second.route('**/graphql', async (route, request) => {
    if (late || !/mutation SaveTrip/i.test(request.postData() ?? '')) return route.continue();
    late = request;
    await route.abort('connectionreset');
  });

  await fillTrip(second);
  for (const text of ['Fog', 'Fog, then rain']) {
    await comments(second).fill(text);
    await save(second).click();
    await expect(second.getByRole('alert').getByText('nothing was saved yet')).toBeVisible();
  }
  expect(await count()).toBe(before);
  await fetch(late!.url(), {
    method: 'POST',
    headers: late!.headers(),
    body: late!.postData(),
  });
  await comments(second).fill('Fog, then sun');
  await expect(async () => {
    await save(second).click();
    await expect(second).toHaveURL(/\/trips\/\d+/, { timeout: 5000 });
  }).toPass();
  const trips = await desk.read<{ comments: string }[]>(TRIPS);
  expect(trips.slice(before).map((trip) => trip.comments)).toEqual(['Fog, then sun']);
});
