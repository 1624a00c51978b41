import { InjectionToken } from '@angular/core';

/** Nothing on pages without https, where browsers offer no locks. */
export const TAB_LOCKS = new InjectionToken<LockManager | null>('TAB_LOCKS', {
  factory: () => globalThis.navigator?.locks ?? null,
});

/** A page that is being reloaded gives its lock up a moment after the new one has asked for it. */
const PATIENCE_MS = 1000;

/**
 * Held by one tab at a time, until it is closed. Tabs share what the device stores but not what they have in memory:
 * two that write the same data would erase each other's.
 */
export class TabLock {
  private release: (() => void) | null = null;

  constructor(
    private readonly locks: LockManager | null,
    private readonly name: string,
  ) {}

  /** False when another tab holds it; `onFree` is then called as soon as this tab has it. */
  acquire(onFree: () => void): Promise<boolean> {
    const { locks } = this;
    if (!locks || this.release) return Promise.resolve(true);
    return new Promise((resolve) => {
      let waiting = false;
      const patience = setTimeout(() => {
        waiting = true;
        resolve(false);
      }, PATIENCE_MS);
      const hold = () =>
        new Promise<void>((release) => {
          this.release = release;
          clearTimeout(patience);
          if (waiting) onFree();
          else resolve(true);
        });
      locks.request(this.name, hold).catch((error) => {
        console.warn(`[tab-lock] No lock "${this.name}": other tabs are not kept out`, error);
        clearTimeout(patience);
        resolve(true);
      });
    });
  }

  free(): void {
    this.release?.();
    this.release = null;
  }
}
