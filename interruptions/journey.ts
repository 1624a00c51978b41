/*
 * Plays the steps of a user's device and of a desk one after another, and gathers in `differences`
 * whatever does not hold afterwards. Each step drives the browser or the desk, and notes in
 * Expectations what people were told; both classes share one map of records, keyed by letter.
 * After the last step, the lists are looked at while pages are open, all is sent, and the server,
 * the lists and the trash are compared with those notes. `live` runs all of this, so the results
 * are complete when it ends.
 */
import type { Desk } from './desk';
import type { BrowserOfUser } from './device';
import { Expectations, Made } from './expectations';
import type { Shown } from './main';
import { PARENTS, Step, textOf, wordsOf } from './steps';

const FIRST_DAY = Date.UTC(2016, 0, 1);
const DAY = 86_400_000;
/**
 * For one call of `save`. A change that has to be typed again gets as many once more, so six at
 * most.
 */
const TRIES = 3;
/** For as long, nothing changes: longer than the device waits for a server that may be busy still. */
const PATIENCE_MS = 3500;

/** Lives a journey, and compares the server with what was acknowledged. */
export class Journey {
  readonly differences: string[] = [];
  cuts = 0;
  private readonly day: string;
  private readonly told: Expectations;
  private readonly made: Map<string, Made>;
  private givesWay = false;
  /**
   * The journey's own note of the network, which decides whether numbers are taken from the server
   * and whether waiting makes sense.
   */
  private isOffline = false;

  constructor(
    private readonly browser: BrowserOfUser,
    private readonly desk: Desk,
    private readonly run: number,
    private readonly log: (text: string) => void = () => undefined,
  ) {
    // Run 0 has 2016-01-01 and run 31 has 2016-02-01, so journeys with different numbers read
    // different days from the desk and the lists.
    this.day = new Date(FIRST_DAY + run * DAY).toISOString();
    this.told = new Expectations(run);
    // The same map, not a copy: what is entered here is known to the expectations at once.
    this.made = this.told.made;
  }

  async live(steps: Step[]): Promise<void> {
    for (const step of steps) {
      this.log(textOf(step));
      // A step that fails is only logged, and the next one follows: people go on too.
      const wasHit = await this.browser.cutDuring(step.cut, () =>
        this.take(step).catch((error) => void this.log(`   ${String(error).slice(0, 300)}`)),
      );
      if (wasHit) this.cuts++;
      // Such a cut does not pass through `setOffline`, so the note has to follow here.
      if (step.cut && wasHit && step.cut.then === 'loses the network') this.isOffline = true;
    }
    this.differences.push(...(await this.lookAtLists()));
    // A failure counts as something left, which also keeps the comparison below from running.
    const left = await this.finish().catch((error) => [`all: ${String(error).slice(0, 200)}`]);
    await this.browser.settled();
    this.differences.push(...left.map((text) => `stays on the device: ${text}`));
    // With something still on the device, the server can't have everything yet, and records that
    // merely wait would count as lost.
    if (!left.length) this.differences.push(...(await this.compare()));
  }

  private async take(step: Step): Promise<void> {
    if (step.does === 'gives way') return void (this.givesWay = true);
    if (step.does === 'connects') return this.connect();
    if (step.does === 'disconnects') return this.setOffline(true);
    // A server that compares no dates would complete the record with what is changed before.
    if (step.does === 'changes') await this.browser.completed();
    if (step.who === 'desk') return this.takeAtDesk(step);
    if (step.does === 'makes') return this.make(step);
    if (step.does === 'opens') return this.open(step);
    if (step.does === 'changes') return this.change(step);
    if (step.does === 'sends') return this.send(step);
    if (step.does === 'sends all') return this.sendAll();
    if (step.does === 'fills the device') return this.fill();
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
    // The vessel comes first, as the record needs its number. Without `vessel` in the copied step,
    // this goes one level deep. If the vessel could not be saved, it has no number, and the record
    // is not made either.
    if (vessel) await this.make({ ...step, kind: 'vessel', of: vessel, vessel: undefined });
    const vesselId = vessel ? this.made.get(vessel)?.id : step.vesselId;
    if (vesselId === undefined) return;
    const parentId = parent ? await this.idOf(parent) : undefined;
    const landingId = landing ? await this.idOf(landing) : undefined;
    const made: Made = { kind: kind!, title: this.told.titleOf(step.of!), by: 'user', parent };
    // Entered before its page exists, since `save` looks it up. If no save succeeds, nothing is
    // promised, and its absence is not reported as lost.
    this.made.set(step.of!, made);
    const start = this.timeOf(minute);
    const parentKind = PARENTS[made.kind];
    const { title } = made;
    await this.browser.call('create', [
      { kind: made.kind, title, start, vesselId, parentKind, parentId, landingId },
    ]);
    await this.save(step, title);
  }

  private async open({ of }: Step): Promise<void> {
    const { kind, title } = this.made.get(of!)!;
    await this.browser.call('open', [kind, title, await this.idOf(of!)]);
  }

  private async fill(): Promise<void> {
    // From here on, saves promise nothing and deletions are not held against the device.
    this.told.isFull = true;
    await this.browser.call('fill', []);
  }

  private async change(step: Step): Promise<void> {
    const { who, of, anew = false } = step;
    const made = this.made.get(of!);
    if (!made) return;
    const tab = who === 'user' ? 0 : 1;
    const word = this.told.newWord(of!);
    // In run 12, the first change of A gives 12A1, and a next one of B gives 12B2: the letters
    // share one counter.
    const type = async (isNew: boolean) => {
      // Asked for each time, because the number may be another one once the record has arrived.
      const id = await this.idOf(of!);
      await this.browser.call('change', [made.kind, made.title, id, word, isNew], tab);
      if (isNew) this.told.findAgain(of!);
    };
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
        // Only after the answer: before it, nobody was told that the word is saved.
        if (!this.told.isFull) this.told.promise(word, of!, who);
        this.log(`   saved as ${made.id}`);
        return true;
      } catch (error) {
        this.log(`   ${String(error).slice(0, 300)}`);
        // With its page gone, nobody can try again or learn whether the save has arrived, so no
        // word is promised, and completeness is left open where it was expected.
        if (!this.browser.isOpen(tab)) {
          this.told.unanswered(of!);
          return false;
        }
      }
    }
    return false;
  }

  private async send({ of }: Step): Promise<void> {
    const id = await this.idOf(of!);
    if (id >= 0) return;
    // Noted before the call, so that it stands even if the answer is cut off.
    this.told.sent(of!);
    await this.browser.call('send', [this.made.get(of!)!.kind, [id]]);
  }

  private async sendAll(): Promise<void> {
    const seen: string[] = [];
    // Operations and landings are found here too, but `sendLists` gives no comments of theirs, so
    // their expectation is dropped again below.
    for (const [letter, { kind, title }] of this.made)
      if ((await this.browser.call('find', [kind, title])) !== undefined) seen.push(letter);
    seen.forEach((letter) => this.told.sent(letter));
    const sent = this.findIn(await this.browser.call('sendLists', []));
    // What has arrived by itself in between was in no list any more.
    seen.filter((letter) => !sent.includes(letter)).forEach((letter) => this.told.checked(letter));
  }

  /** The letters of the records with these comments. */
  private findIn(comments: string[]): string[] {
    const words = comments.flatMap(wordsOf);
    return [...this.made]
      .filter(([, { title }]) => words.includes(title))
      .map(([letter]) => letter);
  }

  /** Nobody knows what came of it when that fails. */
  private async delete({ of }: Step): Promise<void> {
    const { kind } = this.made.get(of!)!;
    const id = await this.idOf(of!);
    // It is in a list, which has looked for what got no answer.
    if (id >= 0 && !this.isOffline) await this.browser.call('settle', []);
    // Before the call, so that a record whose deletion fails halfway is not missed if it is gone.
    // That it must stay away is noted only after the answer.
    this.told.delete(of!);
    await this.browser.call('delete', [kind, id]);
    if (!this.told.isFull) this.told.deleteHere(of!, id);
  }

  private async validate({ of }: Step): Promise<void> {
    const id = await this.idOf(of!);
    this.told.checked(of!);
    if (id >= 0) await this.browser.call('validate', [this.made.get(of!)!.kind, id]);
  }

  private async takeAtDesk({ does, of, kind, parent, minute, vesselId }: Step): Promise<void> {
    const rows = await this.desk.read(this.day);
    const find = (letter?: string) =>
      rows.find(({ comments }) => wordsOf(comments).includes(this.told.titleOf(letter!)));
    // A new record is put beneath its parent, so for `makes` the parent's row is the one needed.
    const row = find(does === 'makes' ? parent : of);
    if (!row) return void this.log('   not there');
    if (does === 'changes') {
      // `take` has waited already, but reading the rows took time in which a completion may have
      // begun.
      await this.completed();
      const word = this.told.newWord(of!);
      await this.desk.change(row, word);
      this.told.promise(word, of!, 'desk');
    } else if (does === 'deletes') {
      await this.desk.delete(row);
      this.told.delete(of!);
    } else if (does === 'validates') {
      this.told.checked(of!);
      await this.desk.validate(row);
    } else {
      const title = this.told.titleOf(of!);
      await this.desk.add(row, title, this.timeOf(minute ?? 0), vesselId!);
      // Before the promise, which looks up the parent here to drop the expectation that it is
      // complete. No number is noted; `idOf` has to find it.
      this.made.set(of!, { kind: kind!, title, by: 'desk', parent });
      this.told.promise(title, of!, 'desk');
    }
  }

  /** A server may complete a record with what was changed in that very moment. */
  private async completed(): Promise<void> {
    if (this.isOffline || !this.browser.isOpen()) return;
    // Asks about every 50 ms, and goes on after 3.5 seconds even if the server is still at it.
    for (const end = Date.now() + PATIENCE_MS; Date.now() < end; await sleep(50))
      if (!(await this.browser.call('isCompleting', []))) return;
  }

  /** In the end, there is a network, and its user sends all there is. */
  private async finish(): Promise<string[]> {
    await this.setOffline(false);
    await this.browser.closePages();
    for (let last: string | undefined, end = 0; ;) {
      await this.desk.takeValidationsBack(this.day);
      const { left, replaced, complete, isCompleting } = await this.browser.call('sendAll', [
        this.givesWay,
      ]);
      this.told.giveUp(replaced);
      this.findIn(complete).forEach((letter) => this.told.sentAgain(letter));
      // Each change in what is left starts the 3.5 seconds anew, so slow progress is no failure.
      // The first round always sets them, as `last` is undefined then.
      if (left.join() !== last) end = Date.now() + PATIENCE_MS;
      last = left.join();
      if ((!left.length && !isCompleting) || Date.now() > end) return left;
      await sleep(500);
    }
  }

  /** While its pages are open still: a new start may hide what they show. */
  private async lookAtLists(): Promise<string[]> {
    if (!this.browser.isOpen()) return [];
    // It may have been deleted on its way.
    if (this.told.hasDeletedHere) await this.browser.settled();
    return this.compareLists((lists) => this.told.compareLists(lists, false));
  }

  /** They may take a moment to show what has just arrived. */
  private async compareLists(compare: (lists: Shown[]) => string[]): Promise<string[]> {
    for (const end = Date.now() + PATIENCE_MS; ;) {
      // What can't be read shows nothing.
      const lists = await this.browser.call('list', [this.day]).catch(() => []);
      const differences = compare(lists);
      // Only the last look counts: a difference that vanishes within the time is not reported.
      if (!differences.length || Date.now() > end) return differences;
      await sleep(500);
    }
  }

  private async compare(): Promise<string[]> {
    const trash = await this.browser.call('findTrashed', []);
    // What gave way lies in the trash with all its words, so none of them may count as
    // overwritten.
    this.told.giveUp(trash.filter(({ gaveWay }) => gaveWay).flatMap(({ words }) => words));
    this.findIn(this.browser.leftOpen).forEach((letter) => this.told.checked(letter));
    const rows = await this.desk.read(this.day);
    const differences = await this.compareLists((lists) =>
      this.told.compare({ rows, lists, trash }),
    );
    // `told.compare` passes over vessels, so they are counted at the desk by title.
    for (const [letter, { kind, title }] of this.made)
      if (kind === 'vessel' && (await this.desk.countVessels(title)) > 1)
        differences.push(`doubled: ${kind} ${letter}`);
    return differences;
  }

  /** As its user finds it: in the lists of the device, else in those of the server. */
  private async idOf(letter: string): Promise<number> {
    const made = this.made.get(letter);
    if (!made) throw new Error(`${letter} was never made`);
    // The device's own lists go first: what waits there may not be on the server yet. Offline, the
    // number of the last save has to do.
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

  private timeOf(minute: number): string {
    // Minutes count from 8:00 UTC: 90 gives 9:30, and from 960 on the time would fall on the next
    // day, which belongs to another run.
    return new Date(Date.parse(this.day) + 8 * 3_600_000 + minute * 60_000).toISOString();
  }
}

function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
