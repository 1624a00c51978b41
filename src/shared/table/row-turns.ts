import { framePainted } from '@core/functions';
import { concat, defer, Observable, of, OperatorFunction, switchMap, tap } from 'rxjs';

/** More than a screen shows. */
const FIRST_ROWS = 30;
const ROWS_OF_A_TURN = 90;

/**
 * Draws a long list in turns, with a frame after each: the rows in sight come first, and the page takes taps between the
 * others. Rows that are there already are never taken away for that, and a few that the user adds come at once: who types
 * goes on in them.
 */
export function inTurns<T>(): OperatorFunction<T[], T[]> {
  return (lists$) => {
    let drawn = 0;
    const draw = (rows: T[], count: number): Observable<T[]> =>
      rows.length <= count
        ? of(rows)
        : concat(
            of(rows.slice(0, count)),
            defer(() => framePainted()).pipe(switchMap(() => draw(rows, count + ROWS_OF_A_TURN))),
          );
    return lists$.pipe(
      switchMap((rows) => draw(rows, drawn + FIRST_ROWS)),
      tap(({ length }) => (drawn = length)),
    );
  };
}
