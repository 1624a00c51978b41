import {
  Cache,
  InMemoryCache,
  InMemoryCacheConfig,
  MissingTree,
  Reference,
} from '@apollo/client/cache';
import { Observable, Subject, debounce, timer } from 'rxjs';
import { ADDED_FIELD } from '@core/config/graphql-type-policies';
import { KeyValueStorage } from '@core/storage/key-value-storage';
import type { EarlierReadings } from './earlier-readings';

const STORAGE_KEY = 'graphqlCache';

interface StoredCache {
  /** Address of the server that the data comes from. */
  peerUrl: string;
  /** Missing in what former versions have stored: they kept the parts of this text beside the address. */
  readings?: string;
}

type DiffResult = Cache.InternalDiffResultWithDataState<never>;

/** A cache that tells when its content has changed, and that gives what older versions of the application have read. */
export class ObservableCache extends InMemoryCache {
  private readonly changes = new Subject<void>();
  private readonly resets = new Subject<void>();
  readonly onChange = this.changes.asObservable();
  readonly onReset = this.resets.asObservable();
  /** True while nobody can be asked for the fields that older versions did not read. */
  acceptsOlderRecords = false;
  /** Answers that were brought in before the client does it. */
  readonly written = new WeakSet<object>();

  constructor(config: InMemoryCacheConfig) {
    super(config);
  }

  override write(options: Parameters<InMemoryCache['write']>[0]): Reference | undefined {
    return this.written.has(options.result as object) ? undefined : super.write(options);
  }

  override diff(options: Cache.DiffOptions): DiffResult {
    const diff = super.diff(options) as DiffResult;
    if (!this.acceptsOlderRecords || !diff.missing) return diff;
    const whole = super.diff({ ...options, returnPartialData: true }) as DiffResult;
    if (!this.isAdded(diff.missing.missing, whole.result)) return diff;
    return { ...whole, complete: true, dataState: 'complete', missing: undefined } as DiffResult;
  }

  override reset(options?: Parameters<InMemoryCache['reset']>[0]): Promise<void> {
    this.acceptsOlderRecords = false;
    const done = super.reset(options);
    this.resets.next();
    return done;
  }

  /** Whether only fields that a newer version has added are missing in this part of a result. */
  private isAdded(missing: MissingTree, part: unknown): boolean {
    if (typeof missing === 'string') return false;
    const record = (part ?? {}) as Record<string, unknown> & { __typename?: string };
    return Object.entries(missing).every(
      ([field, below]) =>
        this.policies.getReadFunction(record.__typename, field) === ADDED_FIELD.read ||
        this.isAdded(below, record[field]),
    );
  }

  /** Called after every change, whatever made it. */
  protected override broadcastWatches(
    options?: Parameters<InMemoryCache['broadcastWatches']>[0],
  ): void {
    super.broadcastWatches(options);
    this.changes?.next();
  }
}

/** Keeps the client's cache on the device from one run to the next. */
export class CachePersistence {
  constructor(
    private readonly cache: ObservableCache,
    private readonly readings: EarlierReadings,
    private readonly storage: KeyValueStorage,
    private readonly peerUrl: () => string,
    /** False after a logout, also in another tab: what its user has read must not come back. */
    private readonly isAllowed: () => boolean,
  ) {}

  /** What can't be read is deleted: a damaged copy must not keep the application from its server. */
  async restore(): Promise<void> {
    try {
      const stored = await this.storage.get<StoredCache>(STORAGE_KEY);
      if (stored?.peerUrl !== this.peerUrl()) return;
      this.readings.restore(stored.readings ?? JSON.stringify(stored));
    } catch (error) {
      console.error('[graphql] Unable to restore the persisted cache: ', error);
      await this.remove();
    }
  }

  /** Writes the cache 1000 ms after its last change, or when told to. */
  follow(writeNow?: Observable<unknown>): void {
    this.cache.onChange.pipe(debounce(() => writeNow ?? timer(1000))).subscribe(() => this.write());
    this.cache.onReset.subscribe(() => void (this.readings.isEmpty ? this.remove() : this.write()));
  }

  async write(): Promise<void> {
    if (!this.isAllowed()) return;
    const stored = { peerUrl: this.peerUrl(), readings: this.readings.toText() };
    await this.storage.set<StoredCache>(STORAGE_KEY, stored).catch(logWriteFailure);
  }

  /** At once: the data of someone who has logged out must not come back. */
  private async remove(): Promise<void> {
    await this.storage.remove(STORAGE_KEY).catch(logWriteFailure);
  }
}

function logWriteFailure(error: unknown): void {
  console.error('[graphql] Unable to write the persisted cache: ', error);
}
