/*
 * Opens a list of 500 rows, then three times edits one row under the sampling CPU profiler. The
 * samples of each round are summed per function in two ways: time in the function itself, and time
 * in it with all that it called. The largest of both go to the console, in milliseconds.
 */
import { chromium } from '@playwright/test';
import { startPeer } from './e2e/peer';
import { readFileSync } from 'node:fs';
const peer = await startPeer('--app', '/tmp/devdist/browser', '--large');
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' });
const page = await (await browser.newContext({ serviceWorkers: 'block' })).newPage();
await page.goto(`${peer.url}/referential/list?entity=Location`);
await page.getByLabel(/e-?mail/i).fill('admin@example.org');
await page.getByLabel(/password/i).first().fill(peer.password);
await page.keyboard.press('Enter');
await page.locator('tr.mat-mdc-row').first().waitFor();
await page.locator('.mat-mdc-paginator-touch-target').click();
await page.getByRole('option', { name: '500' }).click();
await page.locator('tr.mat-mdc-row').nth(499).waitFor();
await page.waitForTimeout(2000);
for (let round = 0; round < 3; round++) {
  await page.locator('tr.mat-mdc-row').nth(400 - round).scrollIntoViewIfNeeded();
  await page.waitForTimeout(1500);
  // The interval is in microseconds, so a sample every 0.2 ms; it has to be set before the
  // profiler starts.
  const cdp = await page.context().newCDPSession(page); await cdp.send('Profiler.enable'); await cdp.send('Profiler.setSamplingInterval', { interval: 200 }); await cdp.send('Profiler.start');
  await page.locator('tr.mat-mdc-row').nth(400 - round).locator('td').nth(3).click();
  await page.locator('tr.mat-mdc-row').nth(400 - round).locator('input:not([type=checkbox])').first().click();
  await page.keyboard.type('harbour', { delay: 60 });
  await page.waitForTimeout(300);
  const { profile } = (await cdp.send('Profiler.stop')) as any;
  const byId = new Map(profile.nodes.map((n: any) => [n.id, n]));
  // Nodes list only their children; the way from a sample up to its callers needs the reverse.
  const parent = new Map(); for (const n of profile.nodes) for (const c of n.children ?? []) parent.set(c, n.id);
  const self: Record<string, number> = {}, total: Record<string, number> = {};
  profile.samples.forEach((id: number, i: number) => {
    const dt = profile.timeDeltas[i] / 1000; let n: any = byId.get(id); const name = (n: any) => n.callFrame.functionName + '@' + n.callFrame.url.split('/').pop() + ':' + n.callFrame.lineNumber;
    // Without this, waiting between the keys would lead both lists.
    if (['(idle)', '(program)'].includes(n.callFrame.functionName)) return;
    self[name(n)] = (self[name(n)] ?? 0) + dt; const seen = new Set();
    // Walks from the sampled function up to the root. A recursive function is on the stack more
    // than once, but `seen` lets it count once per sample: for a > b > a and 0.2 ms, both a and b
    // get 0.2 in total, and only a gets it as its own.
    for (let k: any = id; k != null; k = parent.get(k)) { const key = name(byId.get(k)); if (!seen.has(key)) { seen.add(key); total[key] = (total[key] ?? 0) + dt; } }
  });
  const top = (o: any, n: number) => Object.entries(o).sort((a: any, b: any) => b[1] - a[1]).slice(0, n).map(([k, v]: any) => `${v.toFixed(0)} ${k}`).join('\n');
  console.log('ROUND', round, '\nSELF\n' + top(self, 25) + '\nTOTAL\n' + top(total, 90));
}
await browser.close(); await peer.close(); process.exit(0);
