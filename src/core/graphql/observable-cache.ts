import {
  Cache,
  InMemoryCache,
  InMemoryCacheConfig,
  MissingTree,
  NormalizedCacheObject,
  Reference,
  StoreObject,
} from '@apollo/client/cache';
import { Subject } from 'rxjs';
import { ADDED_FIELD } from '@core/config/graphql-type-policies';

type DiffResult = Cache.InternalDiffResultWithDataState<never>;

/** What the library keeps to itself: its records, and the place where it tells which field of which has changed. */
interface Store {
  group: { dirty(id: string, field: string): void };
  lookup(id: string): StoreObject | undefined;
}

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

  /** Names of the changed fields, by record. */
  private readonly changed = new Map<string, Set<string>>();

  constructor(config: InMemoryCacheConfig) {
    super(config);
    this.followStore();
  }

  /**
   * The records that have changed since the last call, found without a look at all others. Those at the root name all that
   * was ever asked: of them, only what has changed.
   */
  takeChanges(): NormalizedCacheObject {
    const changes: NormalizedCacheObject = {};
    for (const [id, fields] of this.changed) {
      const record = this.store.lookup(id);
      if (record) changes[id] = id.startsWith('ROOT_') ? pick(record, fields) : record;
    }
    this.changed.clear();
    return changes;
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
    this.changed.clear();
    this.followStore();
    this.resets.next();
    return done;
  }

  override restore(data: NormalizedCacheObject): this {
    super.restore(data);
    this.followStore();
    return this;
  }

  private get store(): Store {
    return (this as unknown as { data: Store }).data;
  }

  /** Each reset begins with a new one. */
  private followStore(): void {
    const { group } = this.store;
    const tell = group.dirty.bind(group);
    group.dirty = (id, field) => {
      const fields = this.changed.get(id) ?? new Set();
      this.changed.set(id, fields.add(field));
      tell(id, field);
    };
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

function pick(record: StoreObject, fields: ReadonlySet<string>): StoreObject {
  return Object.fromEntries(Object.entries(record).filter(([name]) => fields.has(name)));
}
