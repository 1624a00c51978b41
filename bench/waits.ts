import type { BrowserContext, Locator } from '@playwright/test';

/** A phone of some years against the computer that measures. */
const SLOWER = 4;
/** Before the next tap, the page has done all that it does for the last one. */
const REST_MS = 1000;

const TRIPS = 'app-trips-table tr.mat-mdc-row';
const OPERATIONS = 'app-operations-table tr.mat-mdc-row';
const OPERATION = 'app-form-operation mat-date-time-field input';
const SAMPLES = 'app-sampling-samples-table tr.mat-mdc-row';

/** What somebody sees of an action, in milliseconds. */
export interface Wait {
  /** From the tap to the end of the first frame with the content. */
  content: number;
  /** The longest time that the page could not react. Browsers tell none below 50 ms. */
  pause: number;
}

interface Watched {
  content: string;
  /** False: what the browser does since it was given the address. */
  tapped: boolean;
}

/** Runs inside the page: a test tool that asks it now and then would measure itself. */
async function watch({ content, tapped }: Watched): Promise<Wait> {
  const tasks: PerformanceEntry[] = [];
  new PerformanceObserver((list) => tasks.push(...list.getEntries())).observe({
    type: 'longtask',
    buffered: true,
  });
  const start = tapped
    ? await new Promise<number>((resolve) =>
        addEventListener('pointerdown', (event) => resolve(event.timeStamp), { capture: true }),
      )
    : 0;
  while (
    ![...document.querySelectorAll<HTMLInputElement>(content)].some(
      (element) => element.checkVisibility() && element.value !== '',
    )
  ) {
    await new Promise(requestAnimationFrame);
  }
  await new Promise((resolve) => setTimeout(resolve));
  const end = performance.now();
  await new Promise((resolve) => setTimeout(resolve, 500));
  const pauses = tasks.filter((task) => task.startTime + task.duration > start);
  return {
    content: end - start,
    pause: Math.max(50, ...pauses.map(({ duration }) => duration)),
  };
}

export type Action = 'home' | 'trip' | 'short' | 'operation' | 'long' | 'address' | 'landing';

/** One round of what an observer does on a phone, as somebody who is logged in. */
export async function measureWaits(
  context: BrowserContext,
  url: string,
): Promise<Record<Action, Wait>> {
  const page = await context.newPage();
  const devtools = await context.newCDPSession(page);
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWER });
  const open = async (path: string, content: string) => {
    await page.goto(url + path, { waitUntil: 'commit' });
    return page.evaluate(watch, { content, tapped: false });
  };
  const tap = async (target: Locator, content: string) => {
    await target.waitFor();
    await page.waitForTimeout(REST_MS);
    const wait = page.evaluate(watch, { content, tapped: true });
    await target.tap();
    return wait;
  };
  const back = page.locator('app-toolbar').getByRole('button', { name: 'Back' });
  const operations = page.locator(OPERATIONS);

  await open('/', 'app-page-home ion-button');
  const home = await tap(page.getByText('Trips data entry'), TRIPS);
  const trip = await tap(page.locator(TRIPS).first(), 'form-trip mat-date-time-field input');
  await tap(page.getByRole('tab', { name: 'Operations' }), OPERATIONS);
  await tap(operations.first(), OPERATION);
  const short = await tap(back, OPERATIONS);
  const address = await open('/trips/5?tab=2', OPERATIONS);
  const operation = await tap(operations.nth(2), OPERATION);
  const long = await tap(back, OPERATIONS);
  const landing = await open('/observations/1/sampling/5?tab=1', SAMPLES);
  await page.close();
  return { home, trip, short, address, operation, long, landing };
}
