import { isNotEmptyArray } from './arrays';

/** Nothing to wait for, not even a turn of the event loop, when the duration is 0 or less. */
export function sleep(milliseconds?: number): Promise<void> | undefined {
  if (milliseconds !== undefined && milliseconds <= 0) return undefined;
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

/** Resolves once the user sees what has been drawn, or at once in a background tab, where nothing is painted. */
export function framePainted(): Promise<void> {
  return new Promise((resolve) => {
    if (document.hidden) setTimeout(resolve);
    else requestAnimationFrame(() => setTimeout(resolve));
  });
}

/** Resolves once the browser has nothing else to do, after the timeout in any case. Not all browsers tell: then at once. */
export function browserIdle(timeout?: number): Promise<void> {
  return new Promise((resolve) => {
    if (typeof requestIdleCallback === 'function')
      requestIdleCallback(() => resolve(), { timeout });
    else resolve();
  });
}

/** Starts each promise when the one before has resolved. Gives null, not a promise, when there is none. */
export function chainPromises<T>(
  factories: readonly (() => Promise<T>)[] | null | undefined,
): Promise<T[]> | null {
  return isNotEmptyArray(factories) ? runInTurn(factories) : null;
}

async function runInTurn<T>(factories: readonly (() => Promise<T>)[]): Promise<T[]> {
  const results: T[] = [];
  for (const factory of factories) results.push(await factory());
  return results;
}

/** Runs tasks one after the other, so that each builds on what the one before has left. */
export class Turns {
  private last: Promise<unknown> = Promise.resolve();

  /** A failure is for who has given the task: the next one runs all the same. */
  take<T>(task: () => Promise<T>): Promise<T> {
    const turn = this.last.then(task);
    this.last = turn.catch(() => undefined);
    return turn;
  }
}
