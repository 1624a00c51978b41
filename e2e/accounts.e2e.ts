/*
 * Tests the account in a real browser against a test server: how a login is kept and removed, how
 * it is refused, and how changes from elsewhere reach an open page. The tests watch the page from
 * three sides: what it shows, what it has stored, and which GraphQL operations it sends. Through
 * `control` they make the server misbehave, and a second client plays the other device.
 */
import { Page } from '@playwright/test';
import { TestClient } from '../peer/test-client';
import { expect, login, test } from './fixtures';
import { stored } from './stored-values';

const READ = `{
  account {
    id firstName lastName email pubkey updateDate department { id } settings { id updateDate }
  }
}`;
const SAVE = 'mutation ($account: AccountVOInput) { saveAccount(account: $account) { id } }';

/** The operations that the page sends, marked when they carry credentials. */
function followRequests(page: Page): string[] {
  // The listener keeps adding to this one array after the function has returned, so callers see
  // later requests in it. An entry reads 'Auth' or 'Account with credentials'.
  const operations: string[] = [];
  page.on('request', (request) => {
    if (request.method() !== 'POST' || !request.url().endsWith('/graphql')) return;
    const mark = request.headers()['authorization'] ? ' with credentials' : '';
    operations.push(request.postDataJSON().operationName + mark);
  });
  return operations;
}

test('keeps a login over a reload without a readable secret, until the logout', async ({
  page,
  peer,
}) => {
  await login(page, peer.accounts[1], peer.password);
  const secrets = () => Promise.all(['seckey', 'token'].map((key) => stored(page, key)));
  expect(await secrets()).toEqual([
    expect.stringMatching(/^enc1:[\w+/=]+$/),
    expect.stringMatching(/^enc1:[\w+/=]+$/),
  ]);

  // Follows from before the new load, so that its first requests are in the list.
  const operations = followRequests(page);
  await page.goto('/');
  const logout = page.getByRole('button', { name: 'Disconnect this account' });
  await expect(logout).toBeVisible();
  expect(operations).toContain('Auth');
  // The page logs in again from what it has stored: a challenge would mean a login from the start.
  expect(operations).not.toContain('AuthChallenge');

  await logout.click();
  await expect(logout).toHaveCount(0);
  // Asked repeatedly, since the button can be gone before the stored values are.
  await expect.poll(secrets).toEqual([undefined, undefined]);
});

test('signs only what the server has sent, and forgets refused credentials', async ({
  page,
  peer,
  control,
}) => {
  await page.goto('/account');
  const dialog = page.locator('ion-modal');
  const error = dialog.getByRole('alert');
  const password = dialog.getByRole('textbox', { name: 'Password' });
  await dialog.getByRole('textbox', { name: 'Email' }).fill(peer.accounts[2]);
  const operations = followRequests(page);
  const fail = async (text: string, message: string): Promise<string[]> => {
    // Emptied in place, because the listener holds this same array. It is also what `fail`
    // returns, so a result must be compared before the next call.
    operations.length = 0;
    await password.fill(text);
    // The old message must be gone before the next attempt, or it could pass for the new one.
    await expect(error).toHaveCount(0);
    await password.press('Enter');
    await expect(error).toContainText(message);
    return operations;
  };
  const attempt = ['AuthChallenge', 'Auth'];

  await control.set({ badChallenge: true });
  expect(await fail(peer.password, 'loading challenge failed')).toEqual(['AuthChallenge']);

  // Three refusals, and the expected list has three full attempts: each begins with a new
  // challenge.
  await control.set({ badChallenge: false, refusedTokens: 3 });
  expect(await fail(peer.password, 'Error during authentication on the server')).toEqual([
    ...attempt,
    ...attempt,
    ...attempt,
  ]);

  expect(await fail('wrong', 'Incorrect password.')).toEqual([
    ...attempt,
    'Account with credentials',
    'IsEmailExists with credentials',
  ]);
  operations.length = 0;
  await password.fill(peer.password);
  await password.press('Enter');
  await expect(dialog).toHaveCount(0);
  // Only the start is compared; what the page asks for after the login is open.
  expect(operations.slice(0, 3)).toEqual([...attempt, 'Account with credentials']);
});

for (const [protocol, olderSockets] of [
  ['newer', false],
  ['older', true],
] as const) {
  test(`follows what another device changes, over a lost connection of the ${protocol} protocol`, async ({
    page,
    peer,
    control,
  }) => {
    const user = await TestClient.login(peer.url, peer.accounts[3]);
    const rename = async (lastName: string) => {
      // Read anew for each change, so that the saved account carries the current `updateDate` and
      // only the name differs.
      const account = await user.read<object>(READ);
      await user.read(SAVE, { account: { ...account, lastName } });
    };
    const connections = async () => (await control.log('updateAccount')).length;
    // Set before the page logs in, so that its first connection already meets this setting.
    await control.set({ olderSockets });
    await login(page, peer.accounts[3], peer.password);
    // A change made before the page listens would not show that it is told of changes.
    await expect.poll(connections).toBe(1);
    await rename('Ribeiro');
    await expect(page.getByLabel('Last name')).toHaveValue('Ribeiro');

    await user.test('close-sockets');
    // The second entry in the log is the page's new subscription after the loss; the next name, a
    // different one, can only come after it.
    await expect.poll(connections).toBe(2);
    await rename('Ribeira');
    await expect(page.getByLabel('Last name')).toHaveValue('Ribeira');
  });
}
