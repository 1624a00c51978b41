import type { NormalizedCacheObject } from '@apollo/client/cache';
import { fromDateISOString } from '@core/functions';
import type { ObservableCache } from './observable-cache';

type CachedRecord = NonNullable<NormalizedCacheObject[string]>;

interface KeptReadings {
  data: NormalizedCacheObject;
  /** Of former versions, which kept all in one text. */
  earlier?: NormalizedCacheObject;
}

/** More than that would take the memory of the device. */
const MAX_RECORDS = 100_000;
/** Names all that was asked. */
const ROOT = 'ROOT_QUERY';

/**
 * What was read in earlier connections to a server. Each connection begins with an empty cache, so that lists and records
 * are asked for anew; without network, all that was read counts.
 */
export class EarlierReadings {
  private ofThisRun = new Readings();
  /** Of the runs before. They are taken apart when they are needed: done at once, that would delay the first page. */
  private ofFormerRuns: string[] = [];

  constructor(private readonly cache: ObservableCache) {}

  /** Before the cache is emptied for a new connection. */
  keep(): void {
    this.ofThisRun.add(this.cache.extract());
    this.ofThisRun.forgetOldest();
  }

  /** When there is no network. */
  recall(): void {
    this.cache.acceptsOlderRecords = true;
    if (this.isEmpty) return;
    const all = new Readings();
    this.ofFormerRuns.forEach((text) => all.addText(text));
    all.add(this.ofThisRun.records);
    all.add(this.cache.extract());
    all.forgetOldest();
    this.cache.restore(all.records);
    this.forget();
  }

  forget(): void {
    this.ofThisRun = new Readings();
    this.ofFormerRuns = [];
  }

  get isEmpty(): boolean {
    return !this.ofFormerRuns.length && !Object.keys(this.ofThisRun.records).length;
  }

  /** A new run is a new connection: what those before have read may have changed since. The oldest come first. */
  restore(texts: string[]): void {
    this.ofFormerRuns = texts;
  }
}

/** Records of several readings, those that were read last at the end. */
export class Readings {
  readonly records: NormalizedCacheObject = {};

  /** A damaged text must not keep the application from working offline. */
  addText(text: string): void {
    try {
      const { data, earlier = {} }: KeptReadings = JSON.parse(text);
      this.add(earlier);
      this.add(data);
    } catch (error) {
      console.error('[graphql] Unable to read the persisted cache: ', error);
    }
  }

  add(newer: NormalizedCacheObject): void {
    const { records } = this;
    for (const [key, record] of Object.entries(newer)) {
      const before = records[key];
      delete records[key];
      records[key] = before && record ? mergeRecord(before, record) : record;
    }
  }

  /** With them go the lists that name them: a list that is shorter than it was would pass for whole. */
  forgetOldest(): void {
    const { records } = this;
    const keys = Object.keys(records);
    if (keys.length <= MAX_RECORDS) return;
    const forgotten = new Set(keys.slice(0, keys.length - MAX_RECORDS));
    forgotten.delete(ROOT);
    forgotten.forEach((key) => delete records[key]);
    const isKnown = (value: unknown) =>
      [value]
        .flat()
        .every((one) => !forgotten.has((one as { __ref?: string } | null)?.__ref ?? ''));
    const answers = Object.entries(records[ROOT] ?? {}).filter(([, value]) => isKnown(value));
    records[ROOT] = Object.fromEntries(answers);
  }
}

/**
 * A record that was read only in part since it changed is a state that its server has never had. A date just after the former
 * one tells it from what a page has shown before. The server refuses an edit of it, which would else write the old rest over
 * the new one.
 */
function mergeRecord(older: CachedRecord, newer: CachedRecord): CachedRecord {
  const merged = { ...older, ...newer };
  const isPart = Object.keys(older).some((field) => !(field in newer));
  const former = older['updateDate'] as string | undefined;
  if (isPart && former && merged['updateDate'] !== former) {
    merged['updateDate'] = fromDateISOString(former)?.add(1, 'millisecond').toISOString();
  }
  return merged;
}
