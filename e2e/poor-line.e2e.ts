import { Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, test } from './fixtures';

const row = (page: Page, text: string) => page.getByRole('row').filter({ hasText: text }).first();
const open = (page: Page, name: string) => page.getByRole('link', { name, exact: true }).click();

test('a day with a line that loses every tenth answer and falls silent needs no reload', async ({
  page,
  peer,
  control,
}) => {
  test.slow();
  await login(page, peer.accounts[0], peer.password);
  await page.evaluate(() => Object.assign(window, { isSameDay: true }));
  let answers = 0;
  let isSilent = false;
  // Not the code of the application, which is on the device.
  await page.route(/graphql$|node\/info$/, async (route) => {
    if (isSilent) return;
    if (++answers % 10) return route.continue();
    await route.fetch().catch(() => undefined);
    return route.abort('connectionreset').catch(() => undefined);
  });
  const lists = {
    Trips: 'Belle Étoile',
    Users: 'Morvan',
    Referential: 'BATCH',
    Programs: 'SEA-OBS',
  };
  const readLists = async () => {
    for (const [name, text] of Object.entries(lists)) {
      await open(page, name);
      await expect(row(page, text)).toBeVisible();
    }
  };
  await readLists();
  await open(page, 'Trips');
  await row(page, 'Belle Étoile').click();
  const comments = page.getByRole('textbox', { name: 'Comments' });
  await expect(comments).toBeEditable();

  // The login expires, too.
  await control.set({ tokensSince: Date.now() });
  await readLists();

  isSilent = true;
  await open(page, 'Trips');
  await row(page, 'Belle Étoile').click();
  await expect(comments).toBeEditable({ timeout: 60_000 });
  await comments.fill('Written in the silence');
  const save = page.getByRole('button', { name: 'Save', exact: true }).first();
  await save.click();
  await expect(save).toBeDisabled();
  isSilent = false;

  const desk = await TestClient.login(peer.url, peer.accounts[0]);
  const written = async () =>
    (await desk.read<{ comments: string }[]>('{ trips { comments } }')).filter(
      (trip) => trip.comments === 'Written in the silence',
    );
  await expect.poll(written, { timeout: 60_000 }).toHaveLength(1);
  await readLists();
  expect(await page.evaluate(() => 'isSameDay' in window)).toBe(true);
});

test.describe('with the application on the device', () => {
  test.use({ serviceWorkers: 'allow' });

  test('lists that could not be read come back with the network', async ({
    page,
    context,
    peer,
  }) => {
    test.slow(); // the browser first fetches the whole application
    await login(page, peer.accounts[0], peer.password);
    const shareOnDevice = () =>
      page.evaluate(async () => {
        const { hashTable } = await (await fetch('/ngsw.json')).json();
        const files = Object.keys(hashTable);
        const found = await Promise.all(files.map((file) => caches.match(file)));
        return found.filter(Boolean).length / files.length;
      });
    await expect.poll(shareOnDevice, { timeout: 90_000 }).toBe(1);
    for (const [path, text] of [
      ['/referential/list?entity=Gear', 'DRB'],
      ['/referential/programs', 'SEA-OBS'],
      ['/admin/users', 'Morvan'],
    ]) {
      await context.setOffline(true);
      await page.goto(path);
      await expect(page.getByRole('alert').getByRole('button', { name: 'Retry' })).toBeVisible();
      await context.setOffline(false);
      await expect(row(page, text)).toBeVisible();
    }
  });
});
