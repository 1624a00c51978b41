import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';

/** The development peer that serves the application and its data to one test worker. */
export interface Peer {
  url: string;
  /** E-mail addresses, one for each profile. */
  accounts: string[];
  password: string;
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
