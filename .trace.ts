/*
 * Opens a list of 500 rows in Chromium, then three times clicks into a cell, types a word and
 * records a browser trace of just that. Each trace is written to a file, read back, and reduced to
 * the four tasks of the page's main thread with the most CPU time, printed with what ran inside
 * them. The rounds share one page and login, so each takes the row above the last one.
 */
import { chromium } from '@playwright/test';
import { startPeer } from './e2e/peer';
import { readFileSync } from 'node:fs';
const peer = await startPeer('--app', 'dist/browser', '--large');
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' });
const page = await (await browser.newContext({ serviceWorkers: 'block' })).newPage();
await page.goto(`${peer.url}/referential/list?entity=Location`);
await page.getByLabel(/e-?mail/i).fill('admin@example.org');
await page.getByLabel(/password/i).first().fill(peer.password);
await page.keyboard.press('Enter');
await page.locator('tr.mat-mdc-row').first().waitFor();
await page.locator('.mat-mdc-paginator-touch-target').click();
await page.getByRole('option', { name: '500' }).click();
// Counted from 0, so this is the 500th row: the larger page is complete.
await page.locator('tr.mat-mdc-row').nth(499).waitFor();
await page.waitForTimeout(2000);
for (let round = 0; round < 3; round++) {
  await page.locator('tr.mat-mdc-row').nth(400 - round).scrollIntoViewIfNeeded();
  await page.waitForTimeout(1500);
  await browser.startTracing(page, { path: `/tmp/trace${round}.json`, categories: ['devtools.timeline', 'disabled-by-default-devtools.timeline', 'toplevel'] });
  await page.locator('tr.mat-mdc-row').nth(400 - round).locator('td').nth(3).click();
  await page.locator('tr.mat-mdc-row').nth(400 - round).locator('input:not([type=checkbox])').first().click();
  await page.keyboard.type('harbour', { delay: 60 });
  await page.waitForTimeout(300);
  await browser.stopTracing();
  const { traceEvents } = JSON.parse(readFileSync(`/tmp/trace${round}.json`, 'utf8'));
  // Several renderer processes can each have a thread of this name; the page's own is the one
  // whose process also dispatched input events.
  const main = traceEvents.find((e: any) => e.name === 'thread_name' && e.args.name === 'CrRendererMain' && traceEvents.some((f: any) => f.pid === e.pid && f.name === 'EventDispatch'));
  // Complete events ('X') carry start and duration in one record, in microseconds.
  const own = traceEvents.filter((e: any) => e.pid === main.pid && e.tid === main.tid && e.ph === 'X');
  const tasks = own.filter((e: any) => e.name === 'RunTask' || e.name === 'ThreadControllerImpl::RunTask').sort((a: any, b: any) => b.tdur - a.tdur).slice(0, 4);
  for (const task of tasks) {
    console.log('task', round, (task.tdur / 1000).toFixed(0), 'ms cpu', (task.dur / 1000).toFixed(0), 'wall');
    const inner: Record<string, number> = {};
    // Counts events that lie wholly within the task and took over 1 ms of CPU. Nested ones count
    // in full: 30 ms inside an event of 40 ms adds to both names.
    for (const e of own) if (e.ts >= task.ts && e.ts + e.dur <= task.ts + task.dur && e !== task && e.tdur > 1000) inner[e.name + (e.args?.data?.type ? ':' + e.args.data.type : '')] = (inner[e.name + (e.args?.data?.type ? ':' + e.args.data.type : '')] ?? 0) + e.tdur / 1000;
    console.log(Object.entries(inner).sort((a, b) => b[1] - a[1]).slice(0, 9).map(([k, v]) => `${k} ${v.toFixed(0)}`).join(', '));
  }
}
await browser.close(); await peer.close(); process.exit(0);
