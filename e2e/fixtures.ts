import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { APIRequestContext, expect, Page, test as base } from '@playwright/test';

/** The development peer that serves the application and its data to one test worker. */
export interface Peer {
  url: string;
  /** E-mail addresses, one for each profile. */
  accounts: string[];
  password: string;
}

/** Faults that the peer can be asked for: see peer/switches.ts. */
export class PeerControl {
  constructor(
    readonly peer: Peer,
    private readonly request: APIRequestContext,
  ) {}

  async set(switches: Record<string, unknown>): Promise<void> {
    await this.request.post(`${this.peer.url}/test/switches`, { data: switches });
  }

  async reset(): Promise<void> {
    await this.request.post(`${this.peer.url}/test/reset`);
    await this.request.post(`${this.peer.url}/test/log/clear`);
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

export async function startPeer(...options: string[]): Promise<Peer & { close(): Promise<void> }> {
  const folder = await mkdtemp(join(tmpdir(), 'brenthal-'));
  const child = spawn(
    process.execPath,
    ['--import', 'tsx', 'peer/main.ts', '--port', '0', '--test', ...options].concat(
      options.includes('--data') ? [] : ['--data', join(folder, 'peer.sqlite')],
    ),
    { stdio: ['ignore', 'pipe', 'inherit'] },
  );
  const [line] = await once(createInterface(child.stdout), 'line');
  return {
    ...JSON.parse(line),
    close: async () => {
      const ended = once(child, 'exit');
      child.kill();
      await ended;
      await rm(folder, { recursive: true, force: true });
    },
  };
}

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
  control: async ({ peer, request }, use) => {
    const control = new PeerControl(peer, request);
    await use(control);
    await control.reset();
  },
});

/** Logs a sample account in as a user does: `await login(page, peer.accounts[2], peer.password)`. Ends on its own page. */
export async function login(page: Page, email: string, password: string): Promise<void> {
  await page.goto('/account');
  const dialog = page.locator('ion-modal');
  await dialog.getByLabel('Email').fill(email);
  await dialog.getByLabel('Password').fill(password);
  await dialog.getByLabel('Password').press('Enter');
  await expect(dialog).toHaveCount(0);
}

export { expect };
