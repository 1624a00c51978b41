import type { Desk, Row } from './desk';
import type { BrowserOfUser } from './device';
import { Kind, PARENTS, Step, textOf } from './steps';

interface Made {
  kind: Kind;
  title: string;
  parent?: string;
  /** As the device knew it last. */
  id?: number;
}

/** Something that was told to be saved. */
interface Promised {
  word: string;
  of: string;
  by: string;
}

const FIRST_DAY = Date.UTC(2016, 0, 1);
const DAY = 86_400_000;
const TRIES = 3;
/** For as long, nothing changes: longer than the device waits for a server that may be busy still. */
const PATIENCE_MS = 3500;

/** Lives a journey, and compares the server with what was acknowledged. */
export class Journey {
  readonly differences: string[] = [];
  cuts = 0;
  private readonly day: string;
  private readonly made = new Map<string, Made>();
  private readonly promised: Promised[] = [];
  /** With what is below. */
  private readonly deleted = new Set<string>();
  /** By the user, who was told so. */
  private readonly deletedHere = new Set<string>();
  private givesWay = false;
  /** What the user has typed, and given up for the server's text. */
  private readonly trashed = new Set<string>();
  private words = 0;
  private isOffline = false;

  constructor(
    private readonly browser: BrowserOfUser,
    private readonly desk: Desk,
    private readonly run: number,
    private readonly log: (text: string) => void = () => undefined,
  ) {
    this.day = new Date(FIRST_DAY + run * DAY).toISOString();
  }

  async live(steps: Step[]): Promise<void> {
    for (const step of steps) {
      this.log(textOf(step));
      const wasHit = await this.browser.cutDuring(step.cut, () =>
        this.take(step).catch((error) => void this.log(`   ${String(error).slice(0, 300)}`)),
      );
      if (wasHit) this.cuts++;
      if (step.cut && wasHit && step.cut.then === 'loses the network') this.isOffline = true;
    }
    const left = await this.finish().catch((error) => [`all: ${String(error).slice(0, 200)}`]);
    await this.browser.settled();
    await this.compare(left);
  }

  private async take(step: Step): Promise<void> {
    if (step.does === 'gives way') return void (this.givesWay = true);
    if (step.does === 'connects') return this.connect();
    if (step.does === 'disconnects') return this.setOffline(true);
    if (step.who === 'desk') return this.takeAtDesk(step);
    if (step.does === 'makes') return this.make(step);
    if (step.does === 'changes') return this.change(step);
    if (step.does === 'sends') return this.send(step);
    if (step.does === 'deletes') return this.delete(step);
    return this.validate(step);
  }

  private async setOffline(isOffline: boolean): Promise<void> {
    this.isOffline = isOffline;
    await this.browser.setOffline(isOffline);
  }

  /** What waits sets out by itself. */
  private async connect(): Promise<void> {
    await this.setOffline(false);
    await this.browser.call('settle', []);
  }

  private async make(step: Step): Promise<void> {
    const { kind, parent, landing, vessel, minute = 0 } = step;
    if (vessel) await this.make({ ...step, kind: 'vessel', of: vessel, vessel: undefined });
    const vesselId = vessel ? this.made.get(vessel)?.id : step.vesselId;
    if (vesselId === undefined) return;
    const parentId = parent ? await this.idOf(parent) : undefined;
    const landingId = landing ? await this.idOf(landing) : undefined;
    const made: Made = { kind: kind!, title: this.titleOf(step.of!), parent };
    this.made.set(step.of!, made);
    const start = this.timeOf(minute);
    const parentKind = PARENTS[made.kind];
    const { title } = made;
    await this.browser.call('create', [
      { kind: made.kind, title, start, vesselId, parentKind, parentId, landingId },
    ]);
    await this.save(step, title);
  }

  private async change(step: Step): Promise<void> {
    const { who, of, anew = false } = step;
    const made = this.made.get(of!);
    if (!made) return;
    const tab = who === 'user' ? 0 : 1;
    const word = this.newWord(made);
    const type = async (isNew: boolean) =>
      this.browser.call('change', [made.kind, made.title, await this.idOf(of!), word, isNew], tab);
    await type(anew);
    if (await this.save(step, word, tab)) return;
    // Somebody else has changed it: read again, it takes the same words.
    if (!this.browser.isOpen(tab)) return;
    await type(true);
    await this.save(step, word, tab);
  }

  /** Its user tries again as long as the page is there. */
  private async save({ of, who }: Step, word: string, tab = 0): Promise<boolean> {
    const made = this.made.get(of!)!;
    for (let i = 0; i < TRIES; i++) {
      try {
        made.id = await this.browser.call('save', [made.kind, made.title], tab);
        this.promised.push({ word, of: of!, by: who });
        this.log(`   saved as ${made.id}`);
        return true;
      } catch (error) {
        this.log(`   ${String(error).slice(0, 300)}`);
        if (!this.browser.isOpen(tab)) return false;
      }
    }
    return false;
  }

  private async send({ of }: Step): Promise<void> {
    const id = await this.idOf(of!);
    if (id < 0) await this.browser.call('send', [this.made.get(of!)!.kind, id]);
  }

  /** Nobody knows what came of it when that fails. */
  private async delete({ of }: Step): Promise<void> {
    const { kind } = this.made.get(of!)!;
    const id = await this.idOf(of!);
    this.deleted.add(of!);
    await this.browser.call('delete', [kind, id]);
    this.deletedHere.add(of!);
  }

  private async validate({ of }: Step): Promise<void> {
    const id = await this.idOf(of!);
    if (id >= 0) await this.browser.call('validate', [this.made.get(of!)!.kind, id]);
  }

  private async takeAtDesk({ does, of, kind, parent, minute, vesselId }: Step): Promise<void> {
    const rows = await this.desk.read(this.day);
    const find = (letter?: string) =>
      rows.find(({ comments }) => wordsOf(comments).includes(this.titleOf(letter!)));
    const row = find(does === 'makes' ? parent : of);
    if (!row) return void this.log('   not there');
    if (does === 'changes') {
      const word = this.newWord({ title: this.titleOf(of!) });
      await this.desk.change(row, word);
      this.promised.push({ word, of: of!, by: 'desk' });
    } else if (does === 'deletes') {
      await this.desk.delete(row);
      this.deleted.add(of!);
    } else if (does === 'validates') {
      await this.desk.validate(row);
    } else {
      const title = this.titleOf(of!);
      await this.desk.add(row, title, this.timeOf(minute ?? 0), vesselId!);
      this.made.set(of!, { kind: kind!, title, parent });
      this.promised.push({ word: title, of: of!, by: 'desk' });
    }
  }

  /** In the end, there is a network, and its user sends all there is. */
  private async finish(): Promise<string[]> {
    await this.setOffline(false);
    await this.browser.closePages();
    for (let last = '', end = 0; ;) {
      await this.desk.takeValidationsBack(this.day);
      const left = await this.browser.call('sendAll', [this.givesWay]);
      if (left.join() !== last) end = Date.now() + PATIENCE_MS;
      last = left.join();
      if (!left.length || Date.now() > end) {
        (await this.browser.call('findTrashed', [])).forEach((word) => this.trashed.add(word));
        return left;
      }
      await new Promise((resolve) => setTimeout(resolve, 500));
    }
  }

  private async compare(left: string[]): Promise<void> {
    const { differences } = this;
    const rows = await this.desk.read(this.day);
    const holding = (word: string) =>
      rows.filter(({ comments }) => wordsOf(comments).includes(word));
    for (const text of left) differences.push(`stays on the device: ${text}`);
    for (const [letter, { kind, title, parent }] of this.made) {
      if (kind === 'vessel') {
        const count = await this.desk.countVessels(title);
        if (count > 1) differences.push(`doubled: ${kind} ${letter}`);
        continue;
      }
      const found = holding(title);
      if (found.length > 1) differences.push(`doubled: ${kind} ${letter}`);
      const isCorrected = [...this.made].some(
        ([other, { parent }]) =>
          [other, parent].includes(letter) &&
          this.promised.some(({ of, by }) => of === other && by === 'desk'),
      );
      if (found.length && this.deletedHere.has(letter) && !isCorrected)
        differences.push(`deleted, but there again: ${kind} ${letter}`);
      if (this.isDeleted(letter)) continue;
      const isPromised = this.promised.some(({ of }) => of === letter);
      if (!found.length && isPromised) differences.push(`lost: ${kind} ${letter}`);
      if (!found.length) continue;
      if (!found[0].isWhole) differences.push(`incomplete: ${kind} ${letter}`);
      const above = rows.find(
        (row) => row.id === found[0].parentId && row.kind === PARENTS[kind],
      )?.comments;
      if (parent && !wordsOf(above).includes(this.titleOf(parent)))
        differences.push(`below another parent: ${kind} ${letter}`);
      for (const { word, of, by } of this.promised)
        if (of === letter && !holding(word).length && !this.trashed.has(word))
          differences.push(`overwritten: what the ${by} changed in ${kind} ${letter}`);
    }
    if (!this.deleted.size) this.compareLandings(rows);
  }

  /** Each landed trip has one landing, and without a comment there are no others. */
  private compareLandings(rows: Row[]): void {
    const landings = rows.filter(({ kind }) => kind === 'landing');
    for (const trip of rows.filter(({ kind }) => kind === 'landed trip')) {
      const count = landings.filter(({ tripId }) => tripId === trip.id).length;
      if (count !== 1) this.differences.push(`a landed trip has ${count} landings`);
    }
    if (landings.some(({ comments, tripId }) => !comments && !tripId))
      this.differences.push('a landing that nobody has made');
  }

  private isDeleted(letter?: string): boolean {
    if (!letter) return false;
    return this.deleted.has(letter) || this.isDeleted(this.made.get(letter)?.parent);
  }

  /** As its user finds it: in the lists of the device, else in those of the server. */
  private async idOf(letter: string): Promise<number> {
    const made = this.made.get(letter);
    if (!made) throw new Error(`${letter} was never made`);
    const stored = await this.browser.call('find', [made.kind, made.title]);
    if (stored !== undefined) return stored;
    if (!this.isOffline || made.id === undefined) {
      const rows = await this.desk.read(this.day);
      const row = rows.find(({ comments }) => wordsOf(comments).includes(made.title));
      if (row && !this.isOffline) return row.id;
    }
    if (made.id === undefined) throw new Error(`${letter} is not there`);
    return made.id;
  }

  private titleOf(letter: string): string {
    return `${this.run}${letter}`;
  }

  private newWord({ title }: Pick<Made, 'title'>): string {
    return `${title}${++this.words}`;
  }

  private timeOf(minute: number): string {
    return new Date(Date.parse(this.day) + 8 * 3_600_000 + minute * 60_000).toISOString();
  }
}

function wordsOf(comments?: string | null): string[] {
  return comments?.split(' ') ?? [];
}
