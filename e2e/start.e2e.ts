/*
 * Opens the application in three settings: as the server delivers it, under a strict content
 * security policy, and at a plain http address. The last two change requests or answers within the
 * browser, so the server needs no settings of its own for them.
 */
import { expect, login, test } from './fixtures';

test('shows the label of the server', async ({ page, request, peer }) => {
  const info = await (await request.get('/api/node/info')).json();
  await page.goto(peer.url);
  await expect(page.getByRole('heading')).toContainText(info.nodeLabel);
});

/** Styles of components are part of the code, and small pictures part of the styles. */
const STRICT_POLICY =
  "default-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data:; frame-ancestors 'none'";

test('works on a server that forbids code within pages', async ({ page }) => {
  // Only the start page gets the header, which is enough: the policy of a document also governs
  // the scripts, styles and pictures it loads.
  await page.route('/', async (route) => {
    const response = await route.fetch();
    const headers = { ...response.headers(), 'content-security-policy': STRICT_POLICY };
    await route.fulfill({ response, headers });
  });
  // Runs before the scripts of the page, so that violations during loading are recorded too.
  await page.addInitScript(() => {
    const refused: string[] = ((window as unknown as { refused: string[] }).refused = []);
    document.addEventListener('securitypolicyviolation', ({ violatedDirective, blockedURI }) =>
      refused.push(`${violatedDirective}: ${blockedURI}`),
    );
  });
  await page.goto('/');
  await expect(page.getByRole('button', { name: 'Log In' })).toBeVisible();
  expect(await page.evaluate(() => (window as unknown as { refused: string[] }).refused)).toEqual(
    [],
  );
});

test('logs in at a plain http address, where browsers lack some functions', async ({
  page,
  peer,
}) => {
  const address = 'http://brenthal.test';
  // The browser sees an origin that is neither https nor localhost, and so withholds what needs a
  // secure context, such as crypto.subtle. Only the target of the request changes.
  await page.route(`${address}/**`, (route) =>
    route.continue({ url: route.request().url().replace(address, peer.url) }),
  );
  await login(page, peer.accounts[2], peer.password, address);
  await expect(page.getByRole('textbox', { name: 'Email' })).toHaveValue(peer.accounts[2]);
});
