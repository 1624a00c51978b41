import { Injectable } from '@angular/core';
import { filter, fromEvent, merge, Observable } from 'rxjs';

/** Names the last change of the stored login. Not in the device's store, since it must be read at once. */
const MARK_KEY = 'brenthal-login';
const UNDER_WAY = 'changing-';

/**
 * The tabs of one browser share the login that the device stores, but each has it in memory, too. When one tab changes
 * it, the others may write nothing more of their user's, until they have followed.
 */
@Injectable({ providedIn: 'root' })
export class TabLogin {
  private known = readMark();

  /** Another tab has logged somebody in or out. A tab that was asleep learns it when it is shown again. */
  readonly onOtherTab: Observable<unknown> = merge(
    fromEvent(window, 'storage'),
    fromEvent(document, 'visibilitychange'),
  ).pipe(filter(() => !this.isCurrent && !readMark()?.startsWith(UNDER_WAY)));

  /** False when the stored login may be somebody else's. */
  get isCurrent(): boolean {
    return readMark() === this.known;
  }

  follow(): void {
    this.known = readMark();
  }

  /** The other tabs stop writing before the change, and follow after it. */
  async change(write: () => Promise<void>): Promise<void> {
    const mark = `${Date.now()}-${Math.random()}`;
    this.mark(UNDER_WAY + mark);
    try {
      await write();
    } finally {
      this.mark(mark);
    }
  }

  private mark(value: string): void {
    try {
      localStorage.setItem(MARK_KEY, value);
    } catch (error) {
      console.warn('[account] Unable to tell other tabs of the login', error);
    }
    this.follow();
  }
}

function readMark(): string | null {
  try {
    return localStorage.getItem(MARK_KEY);
  } catch {
    return null; // a browser that keeps nothing
  }
}
