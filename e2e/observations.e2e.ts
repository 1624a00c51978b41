import { Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, PHONE, test } from './fixtures';
import { stored } from './stored-values';

const LANDINGS = `{
  landings(filter: { observedLocationId: 3 }, size: 100) { dateTime location { label } }
}`;
/** Those of the sample data are older. */
const NEWEST_LANDINGS = `{
  landings(filter: { startDate: "2026-12-01" }, sortBy: "id", sortDirection: "desc", size: 100) {
    vesselSnapshot { name } location { label }
  }
}`;

const LANDINGS_OF_VISIT = `{
  landings(filter: { observedLocationId: 3 }, size: 100) {
    id updateDate dateTime comments observedLocationId measurementValues rankOrder
    program { id label } vesselSnapshot { id name } location { id label }
  }
}`;
const SAVE_LANDING = `mutation ($data: LandingVOInput!) { saveLanding(landing: $data) { id } }`;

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

test('a landing whose answer was lost leaves the corrections of a desk to the judgement of its user', async ({
  page,
  peer,
  control,
}) => {
  const desk = await TestClient.login(peer.url, peer.accounts[1]);
  const readNew = async () =>
    (await desk.read<{ id: number }[]>(LANDINGS_OF_VISIT)).filter(({ id }) => id > lastId);
  let lastId = 0;
  lastId = Math.max(...(await readNew()).map(({ id }) => id));
  await login(page, peer.accounts[1], peer.password);
  await page.goto('/observations/3?tab=1');
  await page.getByRole('button', { name: 'Add' }).click();
  await tab(page, 'Search').click();
  await page.getByRole('cell', { name: 'Hegoa', exact: true }).click();
  await page.getByLabel('Weight').fill('120');
  await control.set({ lostAnswers: ['saveLanding'] });
  await save(page).click();
  await expect(page).toHaveURL(/\/landing\/-\d+/);
  const [made] = await readNew();
  await desk.send(SAVE_LANDING, { data: { ...made, comments: 'Corrected at the desk' } });

  await page.goto('/observations/3?tab=1');
  await page.getByRole('button', { name: 'Looks like one that is there' }).click();
  const question = page.getByRole('alertdialog');
  await expect(question.getByText('Corrected at the desk')).toBeVisible();
  expect(await readNew()).toMatchObject([{ comments: 'Corrected at the desk' }]);
  await question.getByRole('button', { name: 'The same' }).click();
  await expect(page.getByRole('button', { name: 'Looks like one that is there' })).toHaveCount(0);
  await expect.poll(readNew).toMatchObject([{ id: made.id, comments: 'Corrected at the desk' }]);
});

test.describe('without network', () => {
  test.use({ serviceWorkers: 'allow' });

  test('a visit is recorded with its landings, survives a restart, and reaches the server once', async ({
    page,
    context,
    peer,
  }) => {
    test.slow(); // the browser first fetches the whole application
    await login(page, peer.accounts[1], peer.password);
    await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
    await page.goto('/observations');
    await page.getByRole('button', { name: 'Options' }).click();
    await page.getByRole('menuitem', { name: 'Enable offline mode' }).click();
    await choose(page, 'Data collection program', 'PORT-VISITS');
    await choose(page, 'Location', 'Guilvinec');
    await choose(page, 'Period to import', '15 days');
    await page.locator('ion-modal').getByRole('button', { name: 'Validate' }).click();
    await expect(page.getByRole('radio', { name: 'Offline' })).toBeChecked({ timeout: 60_000 });

    await context.setOffline(true);
    await page.goto('/observations/new');
    await choose(page, 'Program', 'PORT-VISITS');
    await choose(page, 'Location', 'Guilvinec');
    await choose(page, 'Observer #1', 'Tregear');
    await tab(page, 'Observed vessels').click();
    for (const vessel of ['Nordet', 'Hegoa']) {
      await page.getByRole('button', { name: 'Add' }).click();
      await tab(page, 'Search').click();
      await choose(page, 'Vessel', vessel);
      await page.getByLabel('Weight').fill('120');
      await save(page).click();
      await expect(page).toHaveURL(/\/landing\/-\d+/);
      await page.reload();
      await page.getByRole('button', { name: 'Back' }).click();
      await expect(page.getByRole('cell', { name: vessel })).toBeVisible();
    }

    await context.setOffline(false);
    await page.goto('/observations');
    await page.getByRole('row', { name: 'PORT-VISITS' }).getByRole('checkbox').click();
    await page.getByRole('button', { name: 'Complete and synchronize' }).click();
    await expect(page.getByText('Synchronization completed')).toBeVisible();
    const client = await TestClient.login(peer.url, peer.accounts[1]);
    const landings = await client.read<unknown[]>(NEWEST_LANDINGS);
    expect(landings).toEqual([
      { vesselSnapshot: { name: 'Hegoa' }, location: { label: 'FRGVC' } },
      { vesselSnapshot: { name: 'Nordet' }, location: { label: 'FRGVC' } },
    ]);
    expect(await stored(page, 'entities#LandingVO')).toBeUndefined();
  });
});
