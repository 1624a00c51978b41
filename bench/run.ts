/*
 * Measures how quickly the built application and its services respond, and compares each figure
 * with a limit. Two servers run: one with the application itself, one with a bench page whose
 * methods are called through `window.bench`. The measurements run strictly one after another,
 * since two at once would slow each other down. Each hands its figures to `report`, which collects
 * them in `rows`; at the end these are printed as a table and decide the exit code.
 */
import { Browser, BrowserContext, BrowserContextOptions, chromium, Page } from '@playwright/test';
import { Peer, startPeer } from '../e2e/peer';
import { TestClient } from '../peer/test-client';
import { Action, measureWaits, Wait } from './waits';

/**
 * Without the variable the path is undefined, and Playwright takes its own browser.
 */
const LAUNCH = { executablePath: process.env['CHROMIUM_PATH'] };
const RECORDS = 50_000;
/** Other programs disturb single measurements: the median of several counts. */
const ROUNDS = 5;
/** Of what takes less time than the browser's own tidying up in between. */
const SHORT_ROUNDS = 25;
/** From the tap to the first frame with the content, and the longest pause. */
const WAITS: Record<Action, { name: string; limits: Wait }> = {
  home: { name: 'home to trips', limits: { content: 550, pause: 165 } },
  trip: { name: 'a trip opens', limits: { content: 660, pause: 154 } },
  short: { name: 'back from an operation', limits: { content: 352, pause: 99 } },
  long: { name: 'back among 300 operations', limits: { content: 440, pause: 187 } },
  operation: { name: 'an operation among 300', limits: { content: 550, pause: 132 } },
  address: { name: '300 operations by address', limits: { content: 1650, pause: 209 } },
  landing: { name: '100 samples by address', limits: { content: 1540, pause: 198 } },
};
/** Each is in the names of thousands of vessels. */
const TYPED = ['mer', 'ven', 'dor', 'pel', 'nau'];

/**
 * Gets the number of the round, from 0, and gives milliseconds.
 */
type Measure = (round: number) => Promise<number>;

interface Times {
  write: number;
  read: number;
}

/**
 * What the bench page offers. Arguments and results pass between two processes, so only plain data
 * can go through.
 */
interface Bench {
  login(auth: { username: string; password: string }): Promise<void>;
  saveAndReadRecords(count: number): Promise<Times>;
  writeAndReadAlone(count: number): Promise<Times>;
  importReferences(): Promise<void>;
  importVessels(): Promise<void>;
  readForDays(days: number): Promise<void>;
  readGears(): Promise<void>;
  goOffline(): Promise<void>;
}
/**
 * Exists only in the page: it can be used inside functions given to `page.evaluate`, not in this
 * process.
 */
declare const bench: Bench;

const rows: { figure: string; measured: string; limit: string; ok: boolean }[] = [];

/**
 * Compares the exact value, not the rounded text: 100.4 against a limit of 100 shows '100 ms'
 * twice and is still not ok.
 */
function report(figure: string, value: number, limit: number, unit: string): void {
  const text = (n: number) => `${n < 10 ? n.toFixed(1) : Math.round(n)} ${unit}`;
  rows.push({ figure, measured: text(value), limit: text(limit), ok: value <= limit });
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** Takes what belongs together in turns, and gives the median of each. */
function mediansOf(...measures: Measure[]): Promise<number[]> {
  return mediansIn(ROUNDS, ...measures);
}

/**
 * Goes through all measures in each round (A, B, A, B) rather than finishing one first, so that a
 * slow spell of the computer touches all of them. Each is awaited before the next, so a measure
 * can use what an earlier one left in the same round.
 */
async function mediansIn(rounds: number, ...measures: Measure[]): Promise<number[]> {
  const results: number[][] = measures.map(() => []);
  for (let round = 0; round < rounds; round++) {
    for (const [i, measure] of measures.entries()) results[i].push(await measure(round));
  }
  return results.map(median);
}

/**
 * Needs an odd number of values: 5 give index 2 and 25 give index 12, but 4 would give 1.5 and
 * thus undefined. The comparison is needed because sorting without it goes by text, with 1000
 * before 200.
 */
function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[(values.length - 1) / 2];
}

/** The longest time that the page could not react, while something was done on it. Browsers tell none below 50 ms. */
async function longestPause(page: Page, work: () => Promise<unknown>): Promise<number> {
  await page.evaluate(() => {
    // Starting with 50 gives a result even when no long task comes. Each call has its own list,
    // and observers of earlier calls on the same page keep filling theirs.
    const pauses = ((window as unknown as { pauses: number[] }).pauses = [50]);
    new PerformanceObserver((list) =>
      list.getEntries().forEach((entry) => pauses.push(entry.duration)),
    ).observe({ type: 'longtask' });
  });
  await work();
  // Entries arrive after the task that they describe, so the last ones need a moment.
  await page.waitForTimeout(300);
  return page.evaluate(() => Math.max(...(window as unknown as { pauses: number[] }).pauses));
}

/**
 * The context is new, so the first visit finds an empty cache, and service workers are allowed in
 * it, which the visit without network depends on.
 */
async function measureStart(browser: Browser, peer: Peer): Promise<void> {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 } });
  const page = await context.newPage();
  const devtools = await context.newCDPSession(page);
  await devtools.send('Network.enable');
  let bytes = 0;
  // Counts bytes as they came over the network, compressed where the server does so. The sum is
  // reported as soon as the home page shows; what is loaded later stays out of it.
  devtools.on('Network.loadingFinished', ({ encodedDataLength }) => (bytes += encodedDataLength));
  const home = () => page.locator('app-page-home .welcome ion-button').first().waitFor();
  const online = await timeOf(async () => {
    await page.goto(peer.url);
    await home();
  });
  report('Sent until the home page works', bytes / 1000, 356, 'kB');
  report('Home page, first visit', online, 3000, 'ms');

  // Only the waiting matters here; the registration itself stays in the page.
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
  // Answered only when the whole application is on the device.
  await page.reload();
  await home();
  await context.setOffline(true);
  const offline = await timeOf(async () => {
    await page.goto(peer.url);
    await home();
  });
  report('Home page, without network', offline, 3000, 'ms');
  await context.close();
}

/** Opens a page that asks who is there. */
async function openAsAdmin(context: BrowserContext, peer: Peer, path: string): Promise<Page> {
  const page = await context.newPage();
  await page.goto(peer.url + path);
  await page.getByLabel(/e-?mail/i).fill('admin@example.org');
  await page
    .getByLabel(/password/i)
    .first()
    .fill(peer.password);
  await page.keyboard.press('Enter');
  await page.locator('tr.mat-mdc-row').first().waitFor();
  return page;
}

async function measureTable(context: BrowserContext, peer: Peer): Promise<void> {
  const page = await openAsAdmin(context, peer, '/referential/list?entity=Location');
  // Opens the menu of page sizes before the measurement, which is about the rows alone.
  await page.locator('.mat-mdc-paginator-touch-target').click();
  let opening = 0;
  const pause = await longestPause(page, async () => {
    // Timed inside, because `longestPause` adds a wait of 300 ms that is not part of the opening.
    opening = await timeOf(async () => {
      await page.getByRole('option', { name: '500' }).click();
      await page.locator('tr.mat-mdc-row').nth(499).waitFor();
    });
  });
  report('Table: opening 500 rows', opening, 2000, 'ms');
  report('Table: longest pause while opening', pause, 1000, 'ms');
  const scrolling = await longestPause(page, async () => {
    // The wheel acts on what is under the pointer, so this puts it over the table.
    await page.locator('tr.mat-mdc-row').nth(250).hover();
    for (let i = 0; i < 10; i++) await page.mouse.wheel(0, 800);
  });
  report('Table: longest pause while scrolling', scrolling, 100, 'ms');
  const editing = await longestPause(page, async () => {
    // The click on the cell comes first, and the field is then looked for in the same row. Both
    // clicks are part of the measured editing.
    await page.locator('tr.mat-mdc-row').nth(400).locator('td').nth(3).click();
    await page
      .locator('tr.mat-mdc-row')
      .nth(400)
      .locator('input:not([type=checkbox])')
      .first()
      .click();
    await page.keyboard.type('harbour', { delay: 60 });
  });
  report('Table: longest pause while editing', editing, 100, 'ms');
  await page.close();
}

/** Its browser keeps a profile, as that of a phone does: in a private window, each start compiles all code anew. */
async function measurePhone(options: BrowserContextOptions, peer: Peer): Promise<void> {
  const context = await chromium.launchPersistentContext('', { ...LAUNCH, ...options });
  // The context keeps the login after this page is closed, so the rounds open their own pages
  // without the form.
  await (await openAsAdmin(context, peer, '/trips')).close();
  const rounds: Record<Action, Wait>[] = [];
  while (rounds.length < ROUNDS) rounds.push(await measureWaits(context, peer.url));
  // Content and pause each get a median of their own, so the two may come from different rounds.
  // Contents of 500, 520, 480, 510 and 530 give 510.
  for (const [action, { name, limits }] of Object.entries(WAITS)) {
    const waits = rounds.map((round) => round[action as Action]);
    report(`Phone: ${name}`, median(waits.map(({ content }) => content)), limits.content, 'ms');
    report(
      `Phone: ${name}, longest pause`,
      median(waits.map(({ pause }) => pause)),
      limits.pause,
      'ms',
    );
  }
  await context.close();
}

/** The longest trip of the sample data, on a phone. */
async function measureTrip(context: BrowserContext, peer: Peer): Promise<void> {
  const path = '/trips/5?tab=2';
  const page = await openAsAdmin(context, peer, path);
  const operations = page.locator('app-operations-table tr.mat-mdc-row');
  const comments = page.locator('app-form-operation textarea');
  // Rows take no tap while their list is loading.
  const open = async (round: number) => {
    await page.locator('app-operations-table app-table-view[aria-busy=false]').waitFor();
    await operations.nth(round).click();
    await comments.click();
  };
  const [typing] = await mediansOf(async (round) => {
    await open(round);
    const pause = await longestPause(page, () => page.keyboard.type('Nets torn', { delay: 60 }));
    // Back to the list by its address, after the pause is taken, so that the loading is not
    // measured and the next round finds the rows.
    await page.goto(peer.url + path);
    return pause;
  });
  report('Operation: longest pause while typing', typing, 100, 'ms');
  await page.close();
}

/** How long the table takes for other rows, without the server's part in it. */
async function timeOfRows(page: Page, ask: () => Promise<void>): Promise<number> {
  // Listens before `ask` runs: a quick answer could otherwise pass unnoticed. Requests without a
  // body count as not matching.
  const answer = page.waitForResponse(
    (response) => !!response.request().postData()?.includes('extractionRows'),
  );
  const total = await timeOf(async () => {
    await ask();
    // Without the answer first, the frame could still be idle from before the click, and the next
    // wait would end at once.
    await answer;
    await page.locator('app-sheet-frame[aria-busy=false]').waitFor();
  });
  const request = (await answer).request();
  // The end of the response is known only once its body has arrived. It counts from the start of
  // the request: of 900 ms in total with the response complete at 650, 250 remain.
  await (await answer).finished();
  return total - request.timing().responseEnd;
}

async function measureExtractions(context: BrowserContext, peer: Peer): Promise<void> {
  const page = await openAsAdmin(
    context,
    peer,
    '/extraction/data?category=LIVE&label=catches&sheet=CT',
  );
  const [turning, sorting] = await mediansOf(
    () => timeOfRows(page, () => page.getByRole('button', { name: 'Next page' }).click()),
    () => timeOfRows(page, () => page.getByRole('button', { name: 'Weight' }).click()),
  );
  report('Extraction: next of 200,000 rows, beside the server', turning, 1000, 'ms');
  report('Extraction: sorting them, beside the server', sorting, 1000, 'ms');

  // Saves an aggregation through the interface of the server, not through the page, and opens the
  // map with the label that comes back.
  const client = await TestClient.login(peer.url, 'admin@example.org');
  const { label } = await client.read<{ label: string }>(
    'mutation { saveAggregation(type: { label: "catches-new", name: "Squares", statusId: 1 }) { label } }',
  );
  await page.goto(`${peer.url}/extraction/map?category=PRODUCT&label=${label}&q=year%3D2024`);
  await page.locator('app-map-legend').waitFor();
  const moving = await longestPause(page, async () => {
    await page.locator('app-map').hover();
    // Each drag begins where the last one ended: the second goes from (720, 480) to (580, 340).
    // The ten steps give the map moves to follow, not one jump.
    for (const distance of [80, -60, 40]) {
      await page.mouse.down();
      await page.mouse.move(640 + distance, 400 + distance, { steps: 10 });
      await page.mouse.up();
    }
  });
  report('Map: longest pause while moving 25,000 cells', moving, 300, 'ms');
  await page.close();
}

async function openServices(context: BrowserContext, peer: Peer): Promise<Page> {
  const page = await context.newPage();
  await page.goto(peer.url);
  await page.waitForFunction(() => 'bench' in window);
  const auth = { username: 'user@example.org', password: peer.password };
  // The login data go in as an argument, since a function that runs in the page does not see the
  // variables around it here.
  await page.evaluate((user) => bench.login(user), auth);
  return page;
}

/** A second after each answer, the device has it, too. */
async function measureTenthDay(context: BrowserContext, peer: Peer): Promise<void> {
  const page = await openServices(context, peer);
  await page.evaluate(() => bench.readForDays(10));
  await page.waitForTimeout(3000);
  // Collects what the ten days left behind, so that this work does not fall into the first round.
  await page.requestGC();
  const [answer] = await mediansOf(() =>
    longestPause(page, async () => {
      await page.evaluate(() => bench.readGears());
      // Longer than the second after which the answer is stored, so that the storing is within the
      // measured time.
      await page.waitForTimeout(1500);
    }),
  );
  report('Tenth day at a desk: longest pause after an answer', answer, 60, 'ms');
  await page.close();
}

async function measureDevice(context: BrowserContext, peer: Peer): Promise<void> {
  const page = await openServices(context, peer);
  let own: Times;
  let alone: Times;
  // The last two measures do no work: they hand over the reading times that the first two brought
  // in the same round. Their order therefore matters.
  const [save, write, read, readAlone] = await mediansIn(
    SHORT_ROUNDS,
    async () => (own = await page.evaluate((n) => bench.saveAndReadRecords(n), RECORDS)).write,
    async () => (alone = await page.evaluate((n) => bench.writeAndReadAlone(n), RECORDS)).write,
    async () => own.read,
    async () => alone.read,
  );
  // The limit moves with the computer: if the plain write takes 400 ms, the store may take 600.
  report(`Offline store: saving ${RECORDS} records`, save, 1.5 * write, 'ms');
  report(`Offline store: reading ${RECORDS} records`, read, 1.5 * readAlone, 'ms');

  // Keeps the requests of an import, with their credentials, so that the same downloads can be
  // repeated without the application. The difference is what the application adds.
  let requests: { headers: Record<string, string>; body: string }[] = [];
  page.on('request', (request) => {
    if (request.method() !== 'POST' || !request.url().endsWith('/graphql')) return;
    const { authorization } = request.headers();
    const headers = { authorization, 'content-type': 'application/json' };
    requests.push({ headers, body: request.postData() ?? '' });
  });
  const [importing, downloading] = await mediansOf(
    () => {
      // Each import starts a new list, so the downloads after it repeat that import only.
      requests = [];
      return timeOf(() => page.evaluate(() => bench.importReferences()));
    },
    () =>
      timeOf(() =>
        page.evaluate(async (all) => {
          for (const request of all)
            await (await fetch('/graphql', { method: 'POST', ...request })).json();
        }, requests.slice()),
      ),
  );
  report('Offline import of the reference data', importing, 1.5 * downloading, 'ms');

  // The vessels must be on the device before the network goes, as the field then has only them to
  // search.
  await page.evaluate(() => bench.importVessels());
  await page.evaluate(() => bench.goOffline());
  const field = page.getByRole('combobox').or(page.locator('mat-autocomplete-field input')).first();
  await page.requestGC();
  const [typing] = await mediansOf((round) =>
    longestPause(page, async () => {
      await field.fill('');
      // One word for each round, so `TYPED` needs at least as many words as there are rounds. A
      // new word also keeps a round from finding the suggestions of the last one.
      await page.keyboard.type(TYPED[round], { delay: 120 });
      await page.locator('mat-option .found', { hasText: TYPED[round] }).first().waitFor();
    }),
  );
  report('Longest pause typing over 30,000 vessels offline', typing, 100, 'ms');
  await page.close();
}

const browser = await chromium.launch(LAUNCH);
const app = await startPeer('--app', 'dist/browser', '--large');
const services = await startPeer('--app', 'out/bench/browser', '--large');
try {
  await measureStart(browser, app);
  await measureTable(await browser.newContext({ serviceWorkers: 'block' }), app);
  const phone = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true };
  await measurePhone({ ...phone, serviceWorkers: 'block' }, app);
  await measureTrip(await browser.newContext({ ...phone, serviceWorkers: 'block' }), app);
  await measureExtractions(await browser.newContext({ serviceWorkers: 'block' }), app);
  await measureTenthDay(await browser.newContext({ serviceWorkers: 'block' }), services);
  await measureDevice(await browser.newContext({ serviceWorkers: 'block' }), services);
} finally {
  // Runs after a failure, too: the figures so far are still shown, and the browser and both
  // servers end. The error then goes on and ends the program before the last line.
  console.table(rows);
  await browser.close();
  await Promise.all([app.close(), services.close()]);
}
// One figure above its limit is enough for exit code 1, which a script can act on.
process.exit(rows.every(({ ok }) => ok) ? 0 : 1);
