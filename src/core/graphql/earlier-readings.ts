import type { NormalizedCacheObject } from '@apollo/client/cache';
import type { ObservableCache } from './persistent-cache';

type CachedRecord = NonNullable<NormalizedCacheObject[string]>;

interface KeptReadings {
  data: NormalizedCacheObject;
  earlier?: NormalizedCacheObject;
}

/** More than that would take the memory of the device, and seconds to write. */
const MAX_RECORDS = 100_000;

/**
 * What was read in earlier connections to a server. Each connection begins with an empty cache, so that lists and records
 * are asked for anew; without network, all that was read counts.
 */
export class EarlierReadings {
  private records: NormalizedCacheObject = {};
  /** Of the run before. It is taken apart when it is needed: done at once, that would delay the first page. */
  private kept?: string;

  constructor(private readonly cache: ObservableCache) {}

  /** Before the cache is emptied for a new connection. */
  keep(): void {
    this.add(this.cache.extract());
  }

  /** When there is no network. */
  recall(): void {
    this.cache.acceptsOlderRecords = true;
    if (this.isEmpty) return;
    this.cache.restore(layOver(this.earlier, this.cache.extract()));
    this.earlier = {};
  }

  forget(): void {
    this.earlier = {};
  }

  get isEmpty(): boolean {
    return Object.keys(this.earlier).length === 0;
  }

  /** With what this connection has read. */
  toText(): string {
    const readings: KeptReadings = { data: this.cache.extract(), earlier: this.earlier };
    return JSON.stringify(readings);
  }

  /** A new run is a new connection: what the one before has read may have changed since. */
  restore(text: string): void {
    this.kept = text;
  }

  private get earlier(): NormalizedCacheObject {
    if (this.kept) {
      const { data, earlier = {} } = parseReadings(this.kept);
      this.earlier = earlier;
      this.add(data);
    }
    return this.records;
  }
  private set earlier(records: NormalizedCacheObject) {
    this.records = records;
    this.kept = undefined;
  }

  private add(newer: NormalizedCacheObject): void {
    const all = layOver(this.earlier, newer);
    this.earlier = Object.keys(all).length > MAX_RECORDS ? newer : all;
  }
}

/** A damaged copy must not keep the application from working offline. */
function parseReadings(text: string): KeptReadings {
  try {
    return JSON.parse(text);
  } catch (error) {
    console.error('[graphql] Unable to read the persisted cache: ', error);
    return { data: {} };
  }
}

function layOver(
  older: NormalizedCacheObject,
  newer: NormalizedCacheObject,
): NormalizedCacheObject {
  const merged = { ...older, ...newer };
  for (const [key, record] of Object.entries(newer)) {
    const before = older[key];
    if (before && record) merged[key] = mergeRecord(before, record);
  }
  return merged;
}

/**
 * A record that was read only in part since it changed keeps its former date: the server then refuses an edit of it, which
 * would else write the old rest over the new one.
 */
function mergeRecord(older: CachedRecord, newer: CachedRecord): CachedRecord {
  const merged = { ...older, ...newer };
  const isPart = Object.keys(older).some((field) => !(field in newer));
  if (isPart && older['updateDate']) merged['updateDate'] = older['updateDate'];
  return merged;
}
