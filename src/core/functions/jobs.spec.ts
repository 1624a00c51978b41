/*
 * Drives the paging loop and the job wrapper with loaders and jobs made up here. The paging tests
 * count the calls and compare the collected rows and total; progression is checked both as it
 * advances and at its end.
 */
import { BehaviorSubject, lastValueFrom } from 'rxjs';
import { JobUtils } from '.';

/**
 * The rows are zeros without an id, so the loop never takes them for repeated ones. Past the last
 * row the length is held at 0, which gives an empty page.
 */
function pagesOf(rows: number, total?: number, pageLimit = Infinity) {
  return vi.fn(async (offset: number, size: number) => {
    const length = Math.max(0, Math.min(size, pageLimit, rows - offset));
    return { data: new Array<number>(length).fill(0), total };
  });
}

// With 10 rows per page, 12 rows of an announced 30 take three calls, giving 10, 2 and 0 rows; the
// empty page ends the loop and the total drops to 12.
it.each([
  { name: 'the announced total', rows: 20, total: 20, pages: 2 },
  { name: 'no total', rows: 15, total: undefined, pages: 2 },
  { name: 'short pages', rows: 20, total: 20, pageLimit: 4, pages: 5 },
  { name: 'fewer rows than announced', rows: 12, total: 30, pages: 3, expectedTotal: 12 },
  { name: 'no rows', rows: 0, total: 0, pages: 1 },
])('fetches all pages with $name', async ({ rows, total, pageLimit, pages, expectedTotal }) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Starting at 5 shows that the 100 are added to what is there, ending at 105.
  const progression = new BehaviorSubject(5);
  const steps: number[] = [];
  progression.subscribe((value) => steps.push(value));
  const loadPage = pagesOf(rows, total, pageLimit);

  const result = await JobUtils.fetchAllPages(loadPage, progression, {
    fetchSize: 10,
    maxProgression: 100,
  });

  expect(loadPage).toHaveBeenCalledTimes(pages);
  expect(result.data).toHaveLength(rows);
  expect(result.total).toBe(expectedTotal ?? total);
  expect(progression.value).toBeCloseTo(105);
  expect(Math.max(...steps)).toBeLessThan(105.001);
});

// The second page brings only known ids, so nothing is added and the loop stops, even though 10 of
// 30 rows would otherwise ask for more.
it.each([undefined, 30])(
  'ends when a server repeats its first page, of a total of %s',
  async (total) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const data = Array.from({ length: 10 }, (_, id) => ({ id }));
    const loadPage = vi.fn(async () => ({ data, total }));
    const result = await JobUtils.fetchAllPages(loadPage, new BehaviorSubject(0), {
      fetchSize: 10,
    });
    expect(result.data).toEqual(data);
    expect(loadPage).toHaveBeenCalledTimes(2);
  },
);

it('ends or fails with the job', async () => {
  // The job itself only reaches 1; the 10 is sent when it succeeds, just before completion.
  const done = JobUtils.defer(async (progression) => progression.next(1), { maxProgression: 10 });
  await expect(lastValueFrom(done)).resolves.toBe(10);
  const failing = JobUtils.defer(() => {
    throw 'failed';
  });
  await expect(lastValueFrom(failing)).rejects.toBe('failed');
});
