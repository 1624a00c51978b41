import { HttpErrorResponse } from '@angular/common/http';
import {
  defer,
  ignoreElements,
  interval,
  merge,
  MonoTypeOperatorFunction,
  Observable,
  startWith,
  Subject,
  switchMap,
  tap,
} from 'rxjs';
import { ConnectionType, NetworkService } from '@core/network/network.service';
import { ANSWER_TIMEOUT } from '@core/network/node-info';

/**
 * For questions: a long silence has the server looked for, and without network nobody waits any longer. A line that
 * brings anything, be it for another question, isn't silent.
 */
export function whileConnected<T>(network: NetworkService): MonoTypeOperatorFunction<T> {
  const arrivals = new Subject<void>();
  const silence$ = arrivals.pipe(
    startWith(undefined),
    switchMap(() => interval(ANSWER_TIMEOUT)),
    tap(() => void network.checkPeer()),
  );
  const offline$ = defer(() => network.onNetworkStatusChanges).pipe(tap(failWithoutNetwork));
  const watch$: Observable<never> = merge(offline$, silence$).pipe(ignoreElements());
  return (events$) => merge(watch$, events$.pipe(tap(() => arrivals.next())));
}

function failWithoutNetwork(type: ConnectionType | null): void {
  if (type === 'none') throw new HttpErrorResponse({ status: 0, statusText: 'No network' });
}
