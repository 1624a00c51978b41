/*
 * Feeds `inTurns` a long list and then a slightly longer one, and compares the lengths that come
 * out.
 */
import { Subject } from 'rxjs';
import { inTurns } from './row-turns';

const rows = (count: number) => Array.from({ length: count }, (_, index) => index);

it('draws a long list in turns, and a row that is added to it at once', async () => {
  const lists$ = new Subject<number[]>();
  const counts: number[] = [];
  lists$.pipe(inTurns()).subscribe(({ length }) => counts.push(length));
  lists$.next(rows(300));
  expect(counts).toEqual([30]);
  await vi.waitFor(() => expect(counts.at(-1)).toBe(300));
  expect(counts.length).toBeGreaterThan(2);

  counts.length = 0;
  // With 300 rows drawn, the first turn allows 330, so 301 fit.
  lists$.next(rows(301));
  expect(counts).toEqual([301]);
});
