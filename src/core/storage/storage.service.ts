import { Injectable } from '@angular/core';
import { KeyValueStorage } from './key-value-storage';

const soon = (): never => {
  throw new Error('Not written yet');
};

/** Owns the device's store: opens it, moves an older one into it, and reads and writes it. */
@Injectable({ providedIn: 'root' })
export class StorageService extends KeyValueStorage {
  ready(): Promise<void> {
    return soon();
  }
  get<T>(_key: string): Promise<T | null> {
    return soon();
  }
  set<T>(_key: string, _value: T): Promise<void> {
    return soon();
  }
  remove(_key: string): Promise<void> {
    return soon();
  }
  keys(): Promise<string[]> {
    return soon();
  }
}
