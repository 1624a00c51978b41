import { Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, PHONE, test } from './fixtures';

const LANDINGS = `{
  landings(filter: { observedLocationId: 3 }, size: 100) { dateTime location { label } }
}`;

interface SentLanding {
  dateTime: string;
  location: { label: string };
}

const tab = (page: Page, name: string) => page.getByRole('tab', { name });
const save = (page: Page) =>
  page.locator('app-toolbar').getByRole('button', { name: 'Save', exact: true });

async function choose(page: Page, name: string, text: string): Promise<void> {
  const field = page.getByRole('combobox', { name });
  await field.click();
  if ((await field.evaluate((element) => element.localName)) === 'input') await field.fill(text);
  await page.getByRole('option').filter({ hasText: text }).first().click();
}

test.use(PHONE);

test('a visit is saved before landings are added, and takes them along to another port', async ({
  page,
  peer,
}) => {
  await login(page, peer.accounts[1], peer.password);
  await page.goto('/observations/new');
  await choose(page, 'Program', 'PORT-VISITS');
  await tab(page, 'Observed vessels').click();
  await expect(page.getByText('Value required').first()).toBeVisible();
  await choose(page, 'Location', 'Guilvinec');
  await choose(page, 'Observer #1', 'Tregear');
  await tab(page, 'Observed vessels').click();
  await expect(page).toHaveURL(/\/observations\/\d+/);

  await page.goto('/observations/3?tab=1');
  await expect(page.getByRole('cell', { name: "Perle d'Iroise" })).toBeVisible();
  await tab(page, 'Details').click();
  await choose(page, 'Location', 'Loctudy');
  await save(page).click();
  await expect(save(page)).toHaveCount(0);
  const client = await TestClient.login(peer.url, peer.accounts[1]);
  const landings = await client.read<SentLanding[]>(LANDINGS);
  expect(landings).toHaveLength(60);
  expect(new Set(landings.map(({ location }) => location.label))).toEqual(new Set(['FRLOC']));
});
