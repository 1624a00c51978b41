import { browserIdle, framePainted } from '@core/functions';
import { concat, defer, Observable, of, OperatorFunction, switchMap, tap } from 'rxjs';

/** More than a screen shows. */
const FIRST_ROWS = 30;
const ROWS_OF_A_TURN = 90;
/** A list is soon whole, also on a page that never rests. */
const LONGEST_PAUSE_MS = 300;

/**
 * Draws a long list in turns: the rows in sight come first, then all else that the page has to do, such as showing the
 * record above the list, and taps. Rows that are there already are never taken away for that, and a few that the user adds
 * come at once: who types goes on in them.
 */
export function inTurns<T>(): OperatorFunction<T[], T[]> {
  return (lists$) => {
    let drawn = 0;
    const draw = (rows: T[], count: number): Observable<T[]> =>
      rows.length <= count
        ? of(rows)
        : concat(
            of(rows.slice(0, count)),
            defer(() => othersFirst()).pipe(switchMap(() => draw(rows, count + ROWS_OF_A_TURN))),
          );
    return lists$.pipe(
      switchMap((rows) => draw(rows, drawn + FIRST_ROWS)),
      tap(({ length }) => (drawn = length)),
    );
  };
}

async function othersFirst(): Promise<void> {
  await framePainted();
  await browserIdle(LONGEST_PAUSE_MS);
}
