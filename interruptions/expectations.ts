import type { Row } from './desk';
import type { Shown, Trashed } from './main';
import { Kind, PARENTS, wordsOf } from './steps';

export interface Made {
  kind: Kind;
  /** Stands in its comment, where it is looked for. */
  title: string;
  by: 'user' | 'desk';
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

/** What a device and the server have in the end. */
export interface Outcome {
  rows: Row[];
  lists: Shown[];
  trash: Trashed[];
}

/** What each kind of record holds when nothing disturbs it: the first journey finds that out. */
const wholes = new Map<string, string>();

/** What people were told on a journey, and whether that holds. */
export class Expectations {
  readonly made = new Map<string, Made>();
  /** Its user is told that the device can keep nothing more. */
  isFull = false;
  private readonly promised: Promised[] = [];
  /** With what is below. */
  private readonly deleted = new Set<string>();
  /** By the user, who was told so. */
  private readonly deletedHere = new Set<string>();
  private readonly trashedHere = new Set<string>();
  /** Whether the input of a trip or visit is complete in the end. Nothing where several have had a say. */
  private readonly isComplete = new Map<string, boolean>();
  /** Words that a person has let go, having seen both texts. */
  private readonly givenUp = new Set<string>();
  private words = 0;

  constructor(private readonly run: number) {}

  get hasDeletedHere(): boolean {
    return this.deletedHere.size > 0;
  }

  titleOf(letter: string): string {
    return `${this.run}${letter}`;
  }

  newWord(letter: string): string {
    return `${this.titleOf(letter)}${++this.words}`;
  }

  promise(word: string, of: string, by: string): void {
    this.promised.push({ word, of, by });
    this.findAgain(of);
    if (this.made.get(of)?.parent) this.touchBelow(of);
    else if (word !== this.titleOf(of)) this.isComplete.set(of, false);
  }

  /** As complete: it becomes so whenever it arrives. */
  sent(letter: string): void {
    this.isComplete.set(letter, true);
  }

  /** At last: what was changed since it was sent may have arrived by itself before. */
  sentAgain(letter: string): void {
    if (!this.isComplete.get(letter)) this.isComplete.delete(letter);
  }

  /** The device has ended during a save: if that has arrived, what was complete is open again. */
  unanswered(letter: string): void {
    if (this.isComplete.get(letter)) this.isComplete.delete(letter);
    this.touchBelow(letter);
  }

  /** Whether it is complete in the end depends on who was first. */
  checked(letter: string): void {
    this.isComplete.delete(letter);
  }

  delete(letter: string): void {
    this.deleted.add(letter);
    this.touchBelow(letter);
  }

  /**
   * After its deletion, in a page or on the server's list: what is typed there, or beneath it, waits until the server says
   * that it is gone.
   */
  findAgain(letter?: string): void {
    if (!letter) return;
    this.deletedHere.delete(letter);
    this.findAgain(this.made.get(letter)?.parent);
  }

  deleteHere(letter: string, id: number): void {
    this.deletedHere.add(letter);
    if (id < 0) this.trashedHere.add(letter);
  }

  /** What gives way with its title is a whole record: the server's stays as it is, complete or open. */
  giveUp(words: string[]): void {
    words.forEach((word) => this.givenUp.add(word));
    for (const [letter, { title }] of this.made) if (words.includes(title)) this.checked(letter);
  }

  /**
   * What the lists of the device must never show, whatever is on its way.
   * @param isJudged its user has said which records are the same: before, one that a desk has corrected may stand there beside
   * the one that got no answer here
   */
  compareLists(lists: Shown[], isJudged: boolean): string[] {
    const differences: string[] = [];
    for (const [letter, { kind, title }] of this.made) {
      const count = lists.filter(({ comments }) => wordsOf(comments).includes(title)).length;
      const isAsked = !isJudged && this.isCorrected(letter);
      if (count > 1 && !isAsked) differences.push(`listed twice: ${kind} ${letter}`);
      if (count && this.isGone(letter)) differences.push(`deleted, but listed: ${kind} ${letter}`);
    }
    return differences;
  }

  compare({ rows, lists, trash }: Outcome): string[] {
    const differences = this.compareLists(lists, true);
    for (const [letter, made] of this.made) {
      if (made.kind === 'vessel') continue;
      const name = `${made.kind} ${letter}`;
      const found = rows.filter(({ comments }) => wordsOf(comments).includes(made.title));
      if (found.length > 1) differences.push(`doubled: ${name}`);
      if (found.length && this.isGone(letter))
        differences.push(`deleted, but there again: ${name}`);
      const isTrashed = trash.some(({ words }) => words.includes(made.title));
      if (this.trashedHere.has(letter) && !found.length && !isTrashed)
        differences.push(`deleted, but in no trash: ${name}`);
      if (this.isDeleted(letter)) continue;
      const isPromised = this.promised.some(({ of }) => of === letter);
      if (!found.length && isPromised) differences.push(`lost: ${name}`);
      if (!found.length) continue;
      differences.push(...this.compareRecord(letter, found[0], rows).map((text) => text + name));
      const isListed = lists.some(({ comments }) => wordsOf(comments).includes(made.title));
      if (!isListed) differences.push(`in no list: ${name}`);
    }
    return this.deleted.size ? differences : [...differences, ...this.compareLandings(rows)];
  }

  private compareRecord(letter: string, row: Row, rows: Row[]): string[] {
    const { kind, by, parent } = this.made.get(letter)!;
    const differences: string[] = [];
    const key = `${kind} by ${by}`;
    if (!wholes.has(key)) wholes.set(key, row.content);
    if (wholes.get(key) !== row.content) differences.push('holds something else: ');
    const isComplete = this.isComplete.get(letter);
    if (isComplete && !row.controlDate) differences.push('sent as complete, but open: ');
    if (isComplete === false && row.controlDate)
      differences.push('completed, though it was changed since: ');
    const above = rows.find(
      ({ id, kind: other }) => id === row.parentId && other === PARENTS[kind],
    );
    if (parent && !wordsOf(above?.comments).includes(this.titleOf(parent)))
      differences.push('below another parent: ');
    const words = rows.flatMap(({ comments }) => wordsOf(comments));
    for (const { word, of, by: author } of this.promised)
      if (of === letter && !words.includes(word) && !this.givenUp.has(word))
        differences.push(`overwritten: what the ${author} changed in `);
    return differences;
  }

  /** The server can judge a record only with all that lies beneath it. */
  private touchBelow(letter: string): void {
    const parent = this.made.get(letter)?.parent;
    if (parent && this.isComplete.get(parent)) this.isComplete.delete(parent);
  }

  /** Deleted here, and corrected by nobody. */
  private isGone(letter: string): boolean {
    return this.deletedHere.has(letter) && !this.isCorrected(letter);
  }

  /** By a desk, also beneath it. */
  private isCorrected(letter: string): boolean {
    return [...this.made].some(
      ([other, { parent }]) =>
        [other, parent].includes(letter) &&
        this.promised.some(({ of, by }) => of === other && by === 'desk'),
    );
  }

  private isDeleted(letter?: string): boolean {
    if (!letter) return false;
    return this.deleted.has(letter) || this.isDeleted(this.made.get(letter)?.parent);
  }

  /** Each landed trip has one landing, and without a comment there are no others. */
  private compareLandings(rows: Row[]): string[] {
    const differences: string[] = [];
    const landings = rows.filter(({ kind }) => kind === 'landing');
    for (const trip of rows.filter(({ kind }) => kind === 'landed trip')) {
      const count = landings.filter(({ tripId }) => tripId === trip.id).length;
      if (count !== 1) differences.push(`a landed trip has ${count} landings`);
    }
    // One may have left before its trip, which a full device loses at its end.
    if (!this.isFull && landings.some(({ comments, tripId }) => !comments && !tripId))
      differences.push('a landing that nobody has made');
    return differences;
  }
}
