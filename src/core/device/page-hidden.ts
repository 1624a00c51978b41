import { defer, filter, fromEvent } from 'rxjs';

/** The page is being closed, or left for another one: the last moment at which writing is certain to work. */
export const pageHidden = defer(() => fromEvent(document, 'visibilitychange')).pipe(
  filter(() => document.hidden),
);
