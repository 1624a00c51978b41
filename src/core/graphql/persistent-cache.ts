import { Observable, debounce, timer } from 'rxjs';
import { KeyValueStorage } from '@core/storage/key-value-storage';
import { EarlierReadings, Readings } from './earlier-readings';
import type { ObservableCache } from './observable-cache';

/** Former versions have kept all under this key. */
const STORAGE_KEY = 'graphqlCache';
/** Followed by the number of the part, and a mark of its own: other tabs write, too. */
const PART_KEY = `${STORAGE_KEY}#`;
/** With more of them, they are joined. */
const MAX_PARTS = 200;
/** So many take no time that anybody would notice. */
const RECORDS_PER_PART = 2000;

interface StoredPart {
  /** Address of the server that the data comes from. */
  peerUrl: string;
  /** Missing in what former versions have stored: they kept the parts of this text beside the address. */
  readings?: string;
}

/**
 * Keeps the client's cache on the device from one run to the next. Each write adds what has come since the last one: all
 * together, after weeks, would stop the page at each answer.
 */
export class CachePersistence {
  private lastNumber = 0;
  private parts = 0;
  private joining = false;
  /** Counts how often all was removed. */
  private removals = 0;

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
      const keys = await this.findParts();
      const texts = await Promise.all(keys.map((key) => this.readPart(key)));
      const found = texts.filter((text) => text !== undefined);
      if (!found.length) return await this.remove();
      this.lastNumber = numberOf(keys.at(-1)!);
      this.parts = keys.length;
      this.readings.restore(found);
    } catch (error) {
      console.error('[graphql] Unable to restore the persisted cache: ', error);
      await this.remove();
    }
  }

  /** Writes the cache 1000 ms after its last change, or when told to. */
  follow(writeNow?: Observable<unknown>): void {
    this.cache.onChange.pipe(debounce(() => writeNow ?? timer(1000))).subscribe(() => this.write());
    this.cache.onReset.subscribe(() => void (this.readings.isEmpty && this.remove()));
  }

  /** What has changed by now, whatever comes while it is being written. */
  async write(): Promise<void> {
    if (!this.isAllowed()) return;
    const data = this.cache.takeChanges();
    if (!Object.keys(data).length) return;
    try {
      // By the time, what several tabs have read is in its order.
      this.lastNumber = Math.max(this.lastNumber + 1, Date.now());
      await this.writePart(this.lastNumber, data);
      if (++this.parts > MAX_PARTS) await this.join();
    } catch (error) {
      console.error('[graphql] Unable to write the persisted cache: ', error);
    }
  }

  /** Leaves each record once. The page can react between any two parts; a join that is cut off has lost nothing. */
  private async join(): Promise<void> {
    if (this.joining) return;
    this.joining = true;
    const { removals } = this;
    try {
      const keys = await this.findParts();
      const all = new Readings();
      for (const key of keys) {
        const text = await this.readPart(key);
        if (text) all.addText(text);
      }
      all.forgetOldest();
      const records = Object.entries(all.records);
      this.parts = 0;
      while (records.length) {
        const data = Object.fromEntries(records.splice(0, RECORDS_PER_PART));
        if (removals !== this.removals || !this.isAllowed()) return;
        await this.writePart(numberOf(keys.at(-1)!), data);
        this.parts++;
      }
      for (const key of keys) await this.storage.remove(key);
    } finally {
      this.joining = false;
    }
  }

  private writePart(number: number, data: object): Promise<void> {
    const key = `${PART_KEY}${number}-${Math.random().toString(36).slice(2)}`;
    const part = { peerUrl: this.peerUrl(), readings: JSON.stringify({ data }) };
    return this.storage.set<StoredPart>(key, part);
  }

  /** Nothing of another server. */
  private async readPart(key: string): Promise<string | undefined> {
    const part = await this.storage.get<StoredPart>(key);
    return part?.peerUrl === this.peerUrl() ? (part.readings ?? JSON.stringify(part)) : undefined;
  }

  /** The oldest first. */
  private async findParts(): Promise<string[]> {
    const keys = await this.storage.keys();
    return keys
      .filter((key) => key === STORAGE_KEY || key.startsWith(PART_KEY))
      .sort((a, b) => numberOf(a) - numberOf(b));
  }

  /** In one write: who logs out of a shared phone and closes the application must leave nothing to the next user. */
  private async remove(): Promise<void> {
    this.removals++;
    this.parts = 0;
    try {
      const keys = await this.findParts();
      if (keys.length) await this.storage.setAll(new Map(keys.map((key) => [key, undefined])));
    } catch (error) {
      console.error('[graphql] Unable to remove the persisted cache: ', error);
    }
  }
}

function numberOf(key: string): number {
  return parseInt(key.slice(PART_KEY.length)) || 0;
}
