/*
 * Lives journeys of steps in a test browser and at a desk against one running peer, and gathers
 * the differences they report. A run without cuts comes first, as later differences mean little if
 * even that one differs. Then either the single journey asked for is lived with a log, or several
 * workers draw journey numbers until enough cuts are made. The workers share the counters and the
 * findings, in which a differing journey is grouped by what differs and by its shortened steps.
 */
import { parseArgs } from 'node:util';
import { startPeer } from '../e2e/peer';
import { TestClient } from '../peer/test-client';
import { Desk } from './desk';
import { BrowserOfUser } from './device';
import { journeyOf, Step, textOf } from './steps';
import { Journey } from './journey';
import { knownWays, UNDISTURBED } from './ways';

const { values } = parseArgs({
  options: {
    seed: { type: 'string', default: '1' },
    cuts: { type: 'string', default: '1000' },
    workers: { type: 'string', default: '4' },
    /** How long the server is busy at most with a message whose answer was lost. */
    busy: { type: 'string', default: '1900' },
    /** Only the journey of this number, step by step. */
    journey: { type: 'string' },
  },
});
const busyMs = Number(values.busy);
const wantedCuts = Number(values.cuts);

/** The shortest way to a difference. */
interface Way {
  steps: Step[];
  differences: string[];
  journeys: number[];
}

/** By what differs, and there by the way that led to it. */
const findings = new Map<string, { journeys: number[]; ways: Map<string, Way> }>();
/** Of further journeys with the same difference, the way is not looked for. */
const SHORTENED = 3;
let cuts = 0;
let journeys = 0;
let runs = 0;

const peer = await startPeer('--app', 'out/interruptions/browser');
const desk = new Desk(await TestClient.login(peer.url, peer.accounts[0]));
const user = { username: peer.accounts[1], password: peer.password };
const firstBrowser = new BrowserOfUser(peer.url, user);
const prepared = await firstBrowser.prepare();

function stepsOf(journey: number): Step[] {
  // The known ways take the first numbers, later ones are random but repeatable. With seed 1,
  // journey 250 is made from 100250, so the same seed, number and busy time give the same steps
  // again.
  return knownWays(busyMs)[journey] ?? journeyOf(Number(values.seed) * 100_000 + journey, busyMs);
}

async function live(
  browser: BrowserOfUser,
  steps: Step[],
  log?: (text: string) => void,
): Promise<Journey> {
  await browser.reset(prepared);
  // Runs while shortening count here too, so this number differs from that of the journey.
  const journey = new Journey(browser, desk, ++runs, log);
  await journey.live(steps);
  return journey;
}

/** Finds out what each kind of record holds when nothing disturbs it. */
async function requireWhole(): Promise<void> {
  const browser = new BrowserOfUser(peer.url, user);
  const { differences } = await live(
    browser,
    UNDISTURBED,
    values.journey ? console.log : undefined,
  );
  await browser.close();
  if (differences.length) throw new Error(`Without any cut, too:\n${differences.join('\n')}`);
}

/** Without what differs from one journey to the next. */
function withoutNames(text: string): string {
  // Letters of records go first, then times: "the user changes B; the device is killed 12 ms
  // later" becomes "the user changes; the device is killed".
  return text
    .replace(/ \d*[A-Z]v?\d*(?= |;|,|$)/g, '')
    .replace(/ (after )?\d+ (ms|minutes)( later)?/g, '');
}

function kindOf(differences: string[]): string {
  // The set and the sort make repetition and order irrelevant, so two records that differ alike
  // give the same kind as one.
  return [...new Set(differences.map(withoutNames))].sort().join('\n');
}

/** Leaves out one step or cut after the other, as long as the same differs. */
async function shorten(browser: BrowserOfUser, steps: Step[], kind: string): Promise<Step[]> {
  let shortest = steps;
  const tryWith = async (fewer: Step[]) => {
    const { differences } = await live(browser, fewer);
    if (kindOf(differences) === kind) shortest = fewer;
  };
  for (const step of steps.toReversed()) {
    // Compares objects, not contents: a constant such as LEAVE that stands twice in a known way
    // goes at both places at once.
    await tryWith(shortest.filter((other) => other !== step));
    // Without a cut, or once the whole step is gone, there is nothing more to take away.
    if (!step.cut || !shortest.includes(step)) continue;
    await tryWith(shortest.map((other) => (other === step ? { ...step, cut: undefined } : other)));
  }
  return shortest;
}

async function work(): Promise<void> {
  const browser = new BrowserOfUser(peer.url, user);
  try {
    while (cuts < wantedCuts) {
      // Taken before anything is awaited, so two workers can't get the same number.
      const number = journeys++;
      const steps = stepsOf(number);
      const journey = await live(browser, steps);
      cuts += journey.cuts;
      // Awaited because shortening uses this worker's browser. Its extra runs add nothing to the
      // cuts.
      if (journey.differences.length) await note(browser, journey, steps, number);
    }
  } finally {
    await browser.close();
  }
}

async function note(
  browser: BrowserOfUser,
  { differences }: Journey,
  steps: Step[],
  number: number,
): Promise<void> {
  const kind = kindOf(differences);
  const finding = findings.get(kind) ?? { journeys: [], ways: new Map<string, Way>() };
  // Stored before the first await, so that another worker with the same kind adds to this entry
  // instead of replacing it.
  findings.set(kind, finding);
  // The new length comes back from push: the first three journeys go on, the fourth and later ones
  // are just counted.
  if (finding.journeys.push(number) > SHORTENED) return;
  console.log(`Journey ${number} differs, and its shortest way is looked for:\n${kind}`);
  const shortest = await shorten(browser, steps, kind);
  const name = shortest.map((step) => withoutNames(textOf(step))).join('\n');
  const way = finding.ways.get(name) ?? { steps: shortest, differences, journeys: [] };
  finding.ways.set(name, way);
  // Told at once for the first journey of a way; later numbers appear in the summary.
  if (way.journeys.push(number) === 1) tell(kind, way);
}

function tell(kind: string, { steps, journeys: numbers }: Way): void {
  console.log(`\n${kind}\n  journey ${numbers.join(', ')}, in short:`);
  steps.forEach((step, i) => console.log(`  ${i + 1}. ${textOf(step)}`));
}

function summarise(): void {
  const sorted = [...findings].sort(([, a], [, b]) => b.journeys.length - a.journeys.length);
  for (const [kind, { journeys: found, ways }] of sorted) {
    console.log(`\n==== ${found.length} journeys`);
    ways.forEach((way) => tell(kind, way));
  }
  const count = sorted.reduce((sum, [, found]) => sum + found.journeys.length, 0);
  console.log(`\n${cuts} cuts in ${journeys} journeys, ${count} of them with a difference`);
}

// Ended early, it tells what it has found so far.
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => {
    summarise();
    void peer.close();
    process.exit(1);
  });
}

try {
  await requireWhole();
  if (values.journey) {
    const steps = stepsOf(Number(values.journey));
    const browser = new BrowserOfUser(peer.url, user);
    const start = Date.now();
    const { differences } = await live(browser, steps, (text) =>
      console.log(`${String(Date.now() - start).padStart(6)} ${text}`),
    );
    console.log(differences.join('\n'));
    await browser.close();
  } else {
    await Promise.all(Array.from({ length: Number(values.workers) }, work));
    summarise();
  }
} finally {
  await Promise.all([firstBrowser.close(), peer.close()]);
}
process.exit(findings.size ? 1 : 0);
