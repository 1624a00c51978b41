/*
 * Checks that the application, once installed by its service worker, still opens when the network
 * or the server lets it down. Each test gets a server with its own copy of the built files, which
 * it may spoil. `install` waits until the caches hold everything that the manifest `ngsw.json`
 * lists. Three tests then bring the trouble about and reload; the last one spoils the manifest
 * first and installs afterwards.
 */
import { cp, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Page } from '@playwright/test';
import { expect, PHONE, test as base } from './fixtures';
import { Peer, startPeer } from './peer';

/** A server whose copy of the application can be changed. */
const test = base.extend<{ server: Peer & { app: string } }>({
  // eslint-disable-next-line no-empty-pattern
  server: async ({}, use, testInfo) => {
    const app = testInfo.outputPath('app');
    await cp('dist/browser', app, { recursive: true });
    const server = await startPeer('--app', app);
    await use({ ...server, app });
    await server.close();
    await rm(app, { recursive: true });
  },
});
test.use({ ...PHONE, serviceWorkers: 'allow' });

const welcome = (page: Page) => page.getByRole('heading', { name: /Welcome/ });

/** Until every file of the application is on the device. */
async function install(page: Page, { url }: Peer): Promise<void> {
  // A busy computer takes its time for some three hundred files.
  const timeout = 90_000;
  await page.goto(url);
  await expect(welcome(page)).toBeVisible({ timeout });
  const shareOnDevice = () =>
    page.evaluate(async () => {
      // The keys of `hashTable` are the paths of the files. The share found in the caches reaches
      // 1 only when none is missing.
      const { hashTable } = await (await fetch('ngsw.json')).json();
      const files = Object.keys(hashTable);
      const found = await Promise.all(files.map((file) => caches.match(file)));
      return found.filter(Boolean).length / files.length;
    });
  await expect.poll(shareOnDevice, { timeout }).toBe(1);
}

/** What the worker does by itself after an opening. */
async function checkForUpdate(page: Page): Promise<void> {
  await page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        const { serviceWorker } = navigator;
        // The listener is in place before the message goes out, or a quick answer would be missed.
        // A controller must exist by then, so this is for pages that the worker already serves.
        serviceWorker.addEventListener('message', ({ data }) => {
          if (data.type === 'OPERATION_COMPLETED') resolve();
        });
        serviceWorker.controller!.postMessage({ action: 'CHECK_FOR_UPDATES', nonce: 1 });
      }),
  );
}

test('the installed application outlives whatever a portal answers', async ({
  page,
  context,
  request,
  server,
}) => {
  test.slow(); // the browser first fetches the whole application
  await install(page, server);
  for (const portal of [200, 404, 502]) {
    // `control` would reach the peer shared by the tests of one worker; this server is another
    // one, so its switch is set directly.
    await request.post(`${server.url}/test/switches`, { data: { portal } });
    await checkForUpdate(page);
    await page.reload();
    await expect(welcome(page)).toBeVisible();
  }
  await context.setOffline(true);
  await page.reload();
  await expect(welcome(page)).toBeVisible();
});

test('opens without network after an update that was cut off', async ({
  page,
  context,
  server,
}) => {
  test.slow();
  await install(page, server);
  const file = join(server.app, 'ngsw.json');
  const manifest = JSON.parse(await readFile(file, 'utf8'));
  // The worker sees a new version, but the page it downloads does not match this hash, so the
  // update cannot be completed and the earlier version has to serve.
  manifest.hashTable['/index.html'] = 'that of a page which never arrives';
  await writeFile(file, JSON.stringify(manifest));
  await checkForUpdate(page);
  await context.setOffline(true);
  await page.reload();
  await expect(welcome(page)).toBeVisible();
});

test('opens on a full device', async ({ page, context, server }) => {
  test.slow();
  await install(page, server);
  const device = await context.newCDPSession(page);
  const quota = { origin: server.url, quotaSize: 1000 };
  await device.send('Storage.overrideQuotaForOrigin', quota);
  await page.reload();
  await expect(welcome(page)).toBeVisible();
  await context.setOffline(true);
  await page.reload();
  await expect(welcome(page)).toBeVisible();
});

test('an installation that failed is taken up again at the next visit', async ({
  page,
  server,
}) => {
  test.slow();
  const file = join(server.app, 'ngsw.json');
  const manifest = await readFile(file, 'utf8');
  await writeFile(file, '<h1>Please accept our terms</h1>');
  await page.goto(server.url);
  await expect(welcome(page)).toBeVisible();
  // The bad manifest must leave no registration behind, so that the next visit starts afresh with
  // the real one.
  await expect
    .poll(() =>
      page.evaluate(async () => (await navigator.serviceWorker.getRegistrations()).length),
    )
    .toBe(0);
  await writeFile(file, manifest);
  await install(page, server);
});
