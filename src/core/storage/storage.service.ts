import { inject, Injectable } from '@angular/core';
import { Observable, ReplaySubject } from 'rxjs';
import { appError } from '@core/functions/app-error';
import { KeyValueStorage } from './key-value-storage';
import { DEVICE_STORE } from './device-store';
import { StorageDriver } from './storage-driver';
import { StorageUtils } from './storage-utils';

export type StorageMigration = 'started' | 'succeeded' | 'failed';

/** Stands in the new store while an older one is being copied into it: what it holds is not complete. */
const INCOMPLETE_KEY = 'migration#incomplete';

/** Owns the device's store: opens it, moves an older one into it, and reads and writes it. */
@Injectable({ providedIn: 'root' })
export class StorageService extends KeyValueStorage {
  private readonly store = inject(DEVICE_STORE);
  private readonly migrations = new ReplaySubject<StorageMigration>();
  private opening?: Promise<StorageDriver>;

  /** How the move of an older store goes, from its beginning; silent when there is nothing to move. */
  readonly onMigration: Observable<StorageMigration> = this.migrations.asObservable();

  async ready(): Promise<void> {
    try {
      await this.driver();
    } catch (details) {
      throw { ...appError('ENTITY_STORAGE_UNAVAILABLE', 'ERROR.STORAGE_REFUSED'), details };
    }
  }

  async get<T>(key: string): Promise<T | null> {
    return ((await (await this.driver()).get(key)) as T | undefined) ?? null;
  }

  async set<T>(key: string, value: T): Promise<void> {
    await (await this.driver()).set(key, value);
  }

  async remove(key: string): Promise<void> {
    await (await this.driver()).remove(key);
  }

  async setAll(values: ReadonlyMap<string, unknown>): Promise<void> {
    await (await this.driver()).setAll(values);
  }

  async keys(): Promise<string[]> {
    return (await this.driver()).keys();
  }

  private driver(): Promise<StorageDriver> {
    this.opening ??= this.open().catch((error) => {
      this.opening = undefined;
      throw error;
    });
    return this.opening;
  }

  private async open(): Promise<StorageDriver> {
    console.info('[platform] Starting storage...');
    const { current, older } = this.store;
    const keys = await current.keys();
    const driver = older ? await this.replace(older, current, keys) : current;
    console.info(`[platform] Starting storage [OK] {driver: '${driver.name}'}`);
    return driver;
  }

  /**
   * Gives the store to work with. That is the older one until each of its keys has been copied: what is written
   * meanwhile would else be overwritten by the next attempt.
   */
  private async replace(
    older: StorageDriver,
    current: StorageDriver,
    currentKeys: string[],
  ): Promise<StorageDriver> {
    const olderKeys = await older.keys();
    if (!olderKeys.length) {
      this.drop(older);
      return current;
    }
    if (currentKeys.length && !currentKeys.includes(INCOMPLETE_KEY)) return current;

    console.info('[platform] Starting storage migration...');
    this.migrations.next('started');
    try {
      await this.copy(older, current, currentKeys);
    } catch (error) {
      console.error('[platform] Storage migration failed', error);
      this.migrations.next('failed');
      return older;
    }
    console.info('[platform] Starting storage migration [OK]');
    this.migrations.next('succeeded');
    this.drop(older);
    return current;
  }

  private async copy(older: StorageDriver, current: StorageDriver, leftovers: string[]) {
    await current.set(INCOMPLETE_KEY, true);
    for (const key of leftovers.filter((key) => key !== INCOMPLETE_KEY)) await current.remove(key);
    await StorageUtils.copy(older, current);
    await current.remove(INCOMPLETE_KEY);
  }

  /** Nobody waits for it: browsers delay it as long as something else has the store open. */
  private drop(older: StorageDriver): void {
    console.info(`[platform] Drop old storage {driver: '${older.name}'}`);
    older.drop().catch((error) => console.error('[platform] Old storage remains', error));
  }
}
