import { BehaviorSubject, defer, lastValueFrom, Observable, retry, throwError, timer } from 'rxjs';
import { AppError } from './app-error';
import { ErrorCodes } from './error-codes';
import { LoadResult } from './load-result';
import { isNil, isNotNil } from './values';

export interface JobOptions {
  /** What the job adds to the progression in all. */
  maxProgression?: number;
  /** Rows asked per page. */
  fetchSize?: number;
  onPageLoaded?: (page: LoadResult<unknown>) => void;
  /** Put before the log lines, such as "[landing-service]". */
  logPrefix?: string;
}

/** A long operation that adds to a progression as it advances. */
export type Job<O extends JobOptions = JobOptions> = (
  progression: BehaviorSubject<number>,
  options?: O,
) => Promise<unknown>;

export class JobUtils {
  /** Starts the job and returns its progression, which ends or fails with it. */
  static run<O extends JobOptions>(job: Job<O>, options?: O): BehaviorSubject<number> {
    const progression = new BehaviorSubject(0);
    const start = async () => job(progression, options);
    start().then(
      () => {
        if (isNotNil(options?.maxProgression)) progression.next(options.maxProgression);
        progression.complete();
      },
      (error) => progression.error(error),
    );
    return progression;
  }

  /** Runs the job at each subscription. */
  static defer<O extends JobOptions>(job: Job<O>, options?: O): Observable<number> {
    return defer(() => JobUtils.run(job, options));
  }

  static defers<O extends JobOptions>(jobs: readonly Job<O>[], options?: O): Observable<number>[] {
    return jobs.map((job) => JobUtils.defer(job, options));
  }

  /** Four times when no answer comes: a weak line must not cost all that was fetched before. */
  static askAgain<T>(load: () => Promise<T>): Promise<T> {
    const delay = (error: AppError, attempt: number) =>
      error?.code === ErrorCodes.UNKNOWN_NETWORK_ERROR
        ? timer(500 * 2 ** attempt)
        : throwError(() => error);
    return lastValueFrom(defer(load).pipe(retry({ count: 3, delay })));
  }

  /** Loads a list page by page and adds exactly `maxProgression` to the progression. */
  static async fetchAllPages<T>(
    loadPage: (offset: number, size: number) => Promise<LoadResult<T>>,
    progression: BehaviorSubject<number>,
    options: JobOptions = {},
  ): Promise<LoadResult<T>> {
    const size = options.fetchSize || 1000;
    const data: T[] = [];
    let total: number | undefined;
    let step: number | undefined;
    let remaining = options.maxProgression ?? 0;
    const advance = (amount: number) => {
      const part = Math.min(amount, remaining);
      if (part > 0) progression.next(progression.value + part);
      remaining -= part;
    };

    const known = new Set<unknown>();
    let page: LoadResult<T>;
    let added: T[];
    do {
      if (options.logPrefix) {
        console.debug(`${options.logPrefix} Fetching page #${data.length / size}...`);
      }
      page = await JobUtils.askAgain(() => loadPage(data.length, size));
      // A server may repeat rows, or give the same page again and again.
      added = (page.data ?? []).filter((row) => !known.has(numberOf(row)));
      for (const row of added) {
        data.push(row);
        if (isNotNil(numberOf(row))) known.add(numberOf(row));
      }
      if (isNil(total) && isNotNil(page.total)) {
        total = page.total;
        step = remaining / (Math.floor(total / size) + 1);
      }
      if (step) advance(step);
      options.onPageLoaded?.(page);
    } while (added.length && (isNil(total) ? page.data.length === size : data.length < total));

    if (isNotNil(total) && data.length < total) {
      console.warn(
        `A function loadAll() returned a bad total (less than all page's data)! Expected ${total} but fetch ${data.length}`,
      );
      total = data.length;
    }
    advance(remaining);
    return { data, total };
  }
}

function numberOf(row: unknown): unknown {
  return (row as { id?: unknown } | null)?.id;
}
