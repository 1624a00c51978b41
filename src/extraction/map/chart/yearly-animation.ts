import { signal } from '@angular/core';
import { sleep } from '@core/functions';

const YEAR_MS = 500;

/** Shows one year after the other, until it is stopped. What it has read it keeps for the next round. */
export class YearlyAnimation {
  readonly running = signal(false);
  private readonly answers = new Map<string, Promise<unknown>>();
  private run?: symbol;

  /** `show` ends when the year is on screen, with false when it can't be shown. */
  constructor(private readonly show: (year: number) => Promise<boolean>) {}

  async start(years: number[]): Promise<void> {
    if (!years.length) return;
    const run = (this.run = Symbol());
    this.running.set(true);
    await sleep(YEAR_MS);
    for (let index = 0; run === this.run; index = (index + 1) % years.length) {
      const [isShown] = await Promise.all([this.show(years[index]), sleep(YEAR_MS)]);
      if (!isShown && run === this.run) this.stop();
    }
  }

  stop(): void {
    this.run = undefined;
    this.running.set(false);
    this.answers.clear();
  }

  /** Reads something once for the whole animation, unless that fails; each time while none is running. */
  read<T>(question: unknown, load: () => Promise<T>): Promise<T> {
    if (!this.running()) return load();
    const key = JSON.stringify(question);
    const known = this.answers.get(key) as Promise<T> | undefined;
    const answer = known ?? load();
    this.answers.set(key, answer);
    answer.catch(() => this.answers.delete(key));
    return answer;
  }
}
