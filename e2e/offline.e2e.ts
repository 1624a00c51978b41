import { readdirSync, readFileSync } from 'node:fs';
import { Page, Request } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, PHONE, test } from './fixtures';
import { startPeer } from './peer';
import { store, stored } from './stored-values';

const APPLICATION = 'dist/browser';
const RECORD = { __typename: 'VesselVO', id: -1, name: 'Étoile' };

const row = (page: Page, text: string) => page.getByRole('row').filter({ hasText: text });

test('an open list shows what was added while there was no network', async ({
  page,
  context,
  peer,
}) => {
  await login(page, peer.accounts[0], peer.password);
  await page.goto('/referential/list?entity=Gear');
  await expect(row(page, 'DRB')).toBeVisible();
  await context.setOffline(true);
  await expect(page.getByText('No network connection.')).toBeVisible();

  const colleague = await TestClient.login(peer.url, peer.accounts[0]);
  await colleague.read(
    'mutation ($all: [ReferentialVOInput]) { saveReferentials(referentials: $all) { id } }',
    { all: [{ entityName: 'Gear', label: '000', name: 'Landing net', statusId: 1 }] },
  );
  await context.setOffline(false);
  await expect(row(page, 'Landing net')).toBeVisible();
});

test('sends what waits, though the code for that could not be fetched at first', async ({
  page,
  context,
  peer,
}) => {
  await login(page, peer.accounts[0], peer.password);
  const holdsCode = (name: string) =>
    readFileSync(`${APPLICATION}/${name}`, 'utf8').includes('[outbox] Cannot look for');
  const files = readdirSync(APPLICATION).filter((name) => name.endsWith('.js'));
  const file = files.find(holdsCode)!;
  // Not by leaving the page that came after the login.
  const hasFailed = (request: Request) =>
    request.url().endsWith(file) && request.failure()?.errorText === 'net::ERR_FAILED';
  const failure = page.waitForEvent('requestfailed', hasFailed);
  await page.route(`**/${file}`, (route) => route.abort(), { times: 1 });
  await page.goto('/trips/8');
  const comments = page.getByRole('textbox', { name: 'Comments' });
  await expect(comments).toBeEditable();
  await failure;

  await context.setOffline(true);
  await comments.fill('Written at sea');
  await page.getByRole('button', { name: 'Save', exact: true }).first().click();
  await expect(page.getByRole('button', { name: 'Waits on this device' })).toBeVisible();
  await context.setOffline(false);
  const desk = await TestClient.login(peer.url, peer.accounts[0]);
  await expect
    .poll(() => desk.read('{ trips { comments } }'))
    .toContainEqual({ comments: 'Written at sea' });
});

test.describe('on a phone', () => {
  test.use({ ...PHONE, serviceWorkers: 'allow' });

  test('opens without server and network as it was left, and comes back when it is asked to', async ({
    page,
    context,
  }) => {
    test.slow(); // the browser first fetches the whole application
    const data = test.info().outputPath('peer.sqlite');
    let peer = await startPeer('--app', APPLICATION, '--data', data);
    const { url, accounts, password } = peer;
    try {
      await login(page, accounts[0], password, url);
      await expect.poll(() => stored(page, 'configuration')).toMatchObject({ label: /./ });
      await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
      await expect.poll(() => stored(page, 'settings')).toEqual(expect.any(String));
      // As after an import of reference data.
      const settings = JSON.parse((await stored(page, 'settings')) as string);
      await page.goto(`${url}/api/favicon`);
      await store(
        page,
        'settings',
        JSON.stringify({ ...settings, offlineFeatures: [{ name: 'trips' }] }),
      );
      await store(page, 'entities', ['VesselVO']);
      await store(page, 'entities#VesselVO', [RECORD]);

      await peer.close();
      await context.setOffline(true);
      await page.goto(`${url}/account`);
      await expect(page.getByLabel('Last name')).toHaveValue('Morvan');
      await page.goto(url);
      await expect(page.getByText('Welcome to the WSFI')).toBeVisible();
      const retry = page.getByRole('button', { name: 'Retry' });
      await retry.click();
      await expect(retry).toBeVisible();

      peer = await startPeer('--app', APPLICATION, '--data', data, '--port', new URL(url).port);
      await context.setOffline(false);
      await retry.click();
      await expect(page.getByText('connected to the network')).toBeVisible();
      await expect(retry).toHaveCount(0);
      await page.getByRole('button', { name: 'Menu' }).click();
      await page.getByRole('link', { name: 'Referential' }).click();
      await expect(row(page, 'BATCH')).not.toHaveCount(0);
      expect(await stored(page, 'entities#VesselVO')).toEqual([RECORD]);
    } finally {
      await peer.close();
    }
  });
});
