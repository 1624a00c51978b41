import { HttpErrorResponse } from '@angular/common/http';
import {
  defer,
  filter,
  ignoreElements,
  interval,
  merge,
  MonoTypeOperatorFunction,
  Observable,
  skip,
  startWith,
  Subject,
  switchMap,
  tap,
} from 'rxjs';
import { NetworkService } from '@core/network/network.service';
import { ANSWER_TIMEOUT } from '@core/network/node-info';

/**
 * For questions: a long silence has the server looked for, and nobody waits any longer once the application is offline.
 * A line that brings anything, be it for another question, isn't silent.
 */
export function whileConnected<T>(network: NetworkService): MonoTypeOperatorFunction<T> {
  const arrivals = new Subject<void>();
  const silence$ = arrivals.pipe(
    startWith(undefined),
    switchMap(() => interval(ANSWER_TIMEOUT)),
    tap(() => void network.checkPeer()),
  );
  const changes$ = defer(() => network.onNetworkStatusChanges).pipe(skip(1));
  const end$ = merge(changes$, silence$).pipe(
    filter(() => network.offline),
    tap(() => {
      throw new HttpErrorResponse({ status: 0, statusText: 'No network' });
    }),
  );
  const watch$: Observable<never> = end$.pipe(ignoreElements());
  return (events$) => merge(watch$, events$.pipe(tap(() => arrivals.next())));
}
