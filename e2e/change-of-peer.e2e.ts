/*
 * Moves one browser from a first server to a second through the settings page, and checks that the
 * second is sent no credential that the first received. Both servers are started and given a label
 * and a token type before the page opens. A request listener then sorts what the browser sends
 * into two collections, which are compared at the end.
 */
import { TestClient } from '../peer/test-client';
import { expect, login, test } from './fixtures';
import { startPeer } from './peer';

const READ = '{ configuration { id label name properties updateDate } }';
const SAVE =
  'mutation ($config: ConfigurationVOInput) { saveConfiguration(config: $config) { id } }';

async function configure(url: string, label: string, tokenType: string): Promise<void> {
  const admin = await TestClient.login(url, 'admin@example.org');
  const config = await admin.read<{ properties: Record<string, string> }>(READ);
  // Everything read is sent back, so the save alters only the label and this one property.
  const properties = { ...config.properties, 'brenthal.auth.token.type': tokenType };
  await admin.read(SAVE, { config: { ...config, label, properties } });
}

test('shows another server its own configuration, and no token or password of the former one', async ({
  page,
}) => {
  const first = await startPeer('--app', 'dist/browser');
  const second = await startPeer();
  try {
    await configure(first.url, 'FIRST', 'basic-and-token');
    await configure(second.url, 'SECOND', 'token');
    const secrets = new Set<string>();
    const seen: string[] = [];
    page.on('request', (request) => {
      const { authorization = '' } = request.headers();
      // The scheme word is cut off: "Basic abc" is kept as "abc", which is then also found under
      // another scheme or inside a body.
      if (request.url().startsWith(second.url)) seen.push(authorization, request.postData() ?? '');
      else if (authorization) secrets.add(authorization.replace(/^\w+ /, ''));
    });

    await page.goto(first.url);
    await expect(page.getByText('Welcome to the FIRST')).toBeVisible();
    await login(page, first.accounts[1], first.password, first.url);
    await page.getByRole('link', { name: 'Settings', exact: true }).click();
    await page.getByLabel('Network node address').fill(second.url);
    await page.getByRole('button', { name: 'Save', exact: true }).click();
    await page.getByRole('link', { name: 'Home' }).click();
    await expect(page.getByText('Welcome to the SECOND')).toBeVisible();

    // Without this wait the comparison could run before the page has tried to authenticate, and
    // would pass on an almost empty list.
    await expect.poll(() => seen.join()).toContain('authenticate(token');
    // Guards the loop below, which would prove nothing over an empty set.
    expect(secrets.size).toBe(2);
    for (const secret of secrets) expect(seen.join()).not.toContain(secret);
  } finally {
    await first.close();
    await second.close();
  }
});
