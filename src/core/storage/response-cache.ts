import { inject, Injectable } from '@angular/core';
import { concatMap, defer, Observable, of, switchMap } from 'rxjs';
import { TabLogin } from '@core/account/tab-login';
import { ENVIRONMENT } from '@core/config/environment';
import { isNil } from '@core/functions/values';
import { KeyValueStorage } from './key-value-storage';

/** Answers with a value that must not be kept, such as one read from the device while offline. */
export class Unkept<T> {
  constructor(readonly value: T) {}
}

/** The answer itself, whether it may be kept or not. */
export function answerOf<T>(answer: T | Unkept<T>): T {
  return answer instanceof Unkept ? answer.value : answer;
}

interface Entry {
  value: unknown;
  /** Milliseconds since 1970. Those of earlier versions have neither this nor a version. */
  written?: number;
  /** Of the application that has read the value: the next one may ask for more. */
  version?: string;
}

const PREFIX = 'cache#';
/** Address of the server whose answers are kept. */
const PEER_KEY = 'cache-peer';

/**
 * Keeps answers of one server on the device for a while, by key and in groups that are emptied as a whole. Values are
 * plain records; nothing (null) is never kept.
 */
@Injectable({ providedIn: 'root' })
export class ResponseCache {
  /** How long values are good, in seconds. */
  timeToLive = 3600;
  /** Offline nothing expires, since an old answer is better than none, and nothing is kept: it would count as a new one. */
  online = globalThis.navigator?.onLine ?? true;

  private readonly storage = inject(KeyValueStorage);
  private readonly tabLogin = inject(TabLogin);
  private readonly version = inject(ENVIRONMENT).version;
  private readonly running = new Map<string, Promise<unknown>>();
  /** Counts how often values were removed: one whose reading began before that is not kept. */
  private generation = 0;
  /** Reads wait for it, so that they don't find what is being removed. */
  private removal: Promise<unknown> = Promise.resolve();
  /** When each value was read from the server, or that of which it was made. */
  private readonly ages = new WeakMap<object, number>();

  ready(): Promise<void> {
    return this.storage.ready();
  }

  /** The kept value, else the loaded one, which is then kept. Calls made at the same time share one loading. */
  getOrSet<T>(key: string, load: () => Promise<T | Unkept<T>>, group = ''): Promise<T> {
    const path = pathOf(group, key);
    return this.share(path, () => this.readOrLoad(path, load));
  }

  /** The loaded value, which takes the place of the kept one. Calls made at the same time share one loading. */
  renew<T>(key: string, load: () => Promise<T | Unkept<T>>, group = ''): Promise<T> {
    const path = pathOf(group, key);
    return this.share(`new ${path}`, () => this.loadAndKeep(path, load));
  }

  /** The kept value, else every value of the source, each of which is then kept. */
  watch<T>(key: string, source: () => Observable<T | Unkept<T>>, group = ''): Observable<T> {
    const path = pathOf(group, key);
    return defer(() => this.read(path)).pipe(
      switchMap((entry) => {
        if (entry) return of(entry.value as T);
        const generation = this.beginReading();
        return source().pipe(concatMap((value) => this.keep(path, value, generation)));
      }),
    );
  }

  /** For what is made of a value that this cache has given: kept, it expires with that. Gives it back. */
  withAgeOf<T extends object>(made: T, value: object): T {
    this.ages.set(made, this.ages.get(value) ?? Date.now());
    return made;
  }

  clearGroup(group: string): Promise<void> {
    return this.removeAll(pathOf(group, ''));
  }

  clearAll(): Promise<void> {
    return this.removeAll(PREFIX);
  }

  /** Forgets the answers of another server. True when there was another one before. */
  usePeer(url: string): Promise<boolean> {
    return this.remove(async () => {
      const previous = await this.storage.get<string>(PEER_KEY);
      if (previous === url) return false;
      await this.removeKeys(PREFIX);
      await this.storage.set(PEER_KEY, url);
      return !!previous;
    });
  }

  private share<T>(name: string, load: () => Promise<T>): Promise<T> {
    const running = this.running.get(name);
    if (running) return running as Promise<T>;
    const result = load().finally(() => {
      if (this.running.get(name) === result) this.running.delete(name);
    });
    this.running.set(name, result);
    return result;
  }

  private async readOrLoad<T>(path: string, load: () => Promise<T | Unkept<T>>): Promise<T> {
    const entry = await this.read(path);
    return entry ? (entry.value as T) : this.loadAndKeep(path, load);
  }

  private async loadAndKeep<T>(path: string, load: () => Promise<T | Unkept<T>>): Promise<T> {
    const generation = this.beginReading();
    return this.keep(path, await load(), generation);
  }

  private async read(path: string): Promise<Entry | undefined> {
    await this.removal;
    const entry = await this.storage.get<Entry>(path);
    if (!entry || (this.online && !this.isFresh(entry))) return undefined;
    this.noteAge(entry.value, entry.written);
    return entry;
  }

  /** The clock of the device may have been wrong when the value was written. */
  private isFresh({ written = NaN, version }: Entry): boolean {
    const age = Date.now() - written;
    return version === this.version && age >= 0 && age < this.timeToLive * 1000;
  }

  /** Nothing while offline, when there is nothing to keep. */
  private beginReading(): number | undefined {
    return this.online ? this.generation : undefined;
  }

  private async keep<T>(path: string, value: T | Unkept<T>, generation?: number): Promise<T> {
    if (value instanceof Unkept) return value.value;
    if (isNil(value) || generation !== this.generation || !this.tabLogin.isCurrent) return value;
    const written = this.noteAge(value);
    try {
      await this.storage.set<Entry>(path, { value, written, version: this.version });
    } catch (error) {
      console.error(`[response-cache] Unable to keep ${path}`, error);
    }
    return value;
  }

  private noteAge(value: unknown, written = Date.now()): number {
    if (typeof value !== 'object' || !value) return written;
    const age = this.ages.get(value) ?? written;
    this.ages.set(value, age);
    return age;
  }

  private removeAll(prefix: string): Promise<void> {
    return this.remove(() => this.removeKeys(prefix));
  }

  private remove<T>(action: () => Promise<T>): Promise<T> {
    this.generation++;
    this.running.clear();
    const result = this.removal.then(action);
    this.removal = result.catch(() => undefined);
    return result;
  }

  private async removeKeys(prefix: string): Promise<void> {
    for (const key of await this.storage.keys()) {
      if (key.startsWith(prefix)) await this.storage.remove(key);
    }
  }
}

function pathOf(group: string, key: string): string {
  return `${PREFIX}${group}#${key}`;
}
