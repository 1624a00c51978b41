import { EventEmitter } from '@angular/core';

/** A question to the one listener of an event, who answers through `detail`. */
export interface PromiseEvent<R = unknown, D extends object = object> {
  type: string;
  detail: D & {
    success(answer: R): void;
    /** The reason "CANCELLED" means that the user cancelled: no error is shown. */
    error(reason: unknown): void;
  };
}

/** Delivers its events after the code that emits them has returned, and so holds its promise. */
export function createPromiseEventEmitter<R = unknown, D extends object = object>(): EventEmitter<
  PromiseEvent<R, D>
> {
  return new EventEmitter<PromiseEvent<R, D>>(true);
}

/** Never settles without a listener: ask only when the emitter is `observed`. */
export function emitPromiseEvent<R = unknown, D extends object = object>(
  emitter: EventEmitter<PromiseEvent<R, D>>,
  type: string,
  init?: { detail?: D },
): Promise<R> {
  return new Promise<R>((success, error) =>
    emitter.emit({ type, detail: { ...(init?.detail as D), success, error } }),
  );
}
