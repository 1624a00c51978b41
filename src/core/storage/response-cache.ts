import { Injectable } from '@angular/core';
import { Observable } from 'rxjs';

const soon = (): never => {
  throw new Error('Not written yet');
};

/** Answers with a value that must not be kept, such as one read from the device while offline. */
export class Unkept<T> {
  constructor(readonly value: T) {}
}

/**
 * Keeps answers of a server on the device for a while, by key and in groups that are emptied as a whole. Values are
 * plain records.
 */
@Injectable({ providedIn: 'root' })
export class ResponseCache {
  ready(): Promise<void> {
    return soon();
  }
  /** The kept value, else the loaded one, which is then kept. */
  getOrSet<T>(_key: string, _load: () => Promise<T | Unkept<T>>, _group?: string): Promise<T> {
    return soon();
  }
  /** The kept value, else every value of the source, each of which is then kept. */
  watch<T>(_key: string, _source: () => Observable<T | Unkept<T>>, _group?: string): Observable<T> {
    return soon();
  }
  clearGroup(_group: string): Promise<void> {
    return soon();
  }
  clearAll(): Promise<void> {
    return soon();
  }
}
