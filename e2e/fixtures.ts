import { APIRequestContext, expect, Page, test as base } from '@playwright/test';
import { Peer, startPeer } from './peer';

/** Faults that the peer can be asked for: see peer/switches.ts. */
export class PeerControl {
  constructor(
    readonly peer: Peer,
    private readonly request: APIRequestContext,
  ) {}

  async set(switches: Record<string, unknown>): Promise<void> {
    await this.request.post(`${this.peer.url}/test/switches`, { data: switches });
  }

  /** Switches off all faults, empties the log and gives back the sample data. */
  async reset(): Promise<void> {
    await this.request.post(`${this.peer.url}/test/reset`);
  }

  /** The operations received since the last reset. */
  async log(
    operation?: string,
  ): Promise<{ operation: string; variables: Record<string, unknown> }[]> {
    const log = await (await this.request.get(`${this.peer.url}/test/log`)).json();
    return operation
      ? log.filter((entry: { operation: string }) => entry.operation === operation)
      : log;
  }
}

/** For `test.use`. */
export const PHONE = {
  viewport: { width: 390, height: 844 },
  isMobile: true,
  hasTouch: true,
  userAgent:
    'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 Chrome/126.0.0.0 Mobile Safari/537.36',
};

/** Each worker has a peer of its own, which also serves the built application. */
export const test = base.extend<{ control: PeerControl }, { peer: Peer }>({
  peer: [
    // eslint-disable-next-line no-empty-pattern
    async ({}, use) => {
      const peer = await startPeer('--app', 'dist/browser');
      await use(peer);
      await peer.close();
    },
    { scope: 'worker' },
  ],
  baseURL: async ({ peer }, use) => use(peer.url),
  control: [
    async ({ peer, request }, use) => {
      const control = new PeerControl(peer, request);
      await control.reset();
      await use(control);
    },
    // Also for tests that ask for no faults: each begins with the sample data.
    { auto: true },
  ],
});

/** Logs a sample account in as a user does: `await login(page, peer.accounts[2], peer.password)`. Ends on its own page. */
export async function login(page: Page, email: string, password: string, url = ''): Promise<void> {
  await page.goto(`${url}/account`);
  const dialog = page.locator('ion-modal');
  const field = (name: string | RegExp) => dialog.getByRole('textbox', { name });
  await field(/Email|Username/).fill(email);
  await field('Password').fill(password);
  await field('Password').press('Enter');
  await expect(dialog).toHaveCount(0);
}

export { expect };
