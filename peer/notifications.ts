import type { Change, Store } from './store';

/**
 * An event for each set of changes that the test accepts, read when the listener asks for it, and one at each interval
 * when there is one. Ending it lets go of everything at once.
 */
export function changes<T>(
  store: Store,
  test: (change: Change) => boolean,
  read: (changes: Change[]) => T,
  intervalMs?: number,
): AsyncIterableIterator<T> {
  let waiting: Change[][] = [];
  let wake: (() => void) | null = null;
  let ended = false;
  const push = (found: Change[]) => {
    waiting.push(found);
    wake?.();
  };
  const stopListening = store.onChange((all) => {
    const found = all.filter(test);
    if (found.length) push(found);
  });
  const timer = intervalMs ? setInterval(() => waiting.length || push([]), intervalMs) : undefined;
  return {
    [Symbol.asyncIterator]() {
      return this;
    },
    async next(): Promise<IteratorResult<T>> {
      while (!waiting.length && !ended) await new Promise<void>((resolve) => (wake = resolve));
      if (ended) return { done: true, value: undefined };
      const found = waiting.flat();
      waiting = [];
      return { done: false, value: read(found) };
    },
    async return(): Promise<IteratorResult<T>> {
      ended = true;
      stopListening();
      clearInterval(timer);
      wake?.();
      return { done: true, value: undefined };
    },
  };
}

/** The record under the name of the subscription, at each of its changes. */
export function changesOf(
  store: Store,
  subscription: string,
  kind: string,
  id: number | undefined,
) {
  return changes(
    store,
    (change) => change.kind === kind && change.id === id,
    () => ({ [subscription]: store.get(kind, id) }),
  );
}
