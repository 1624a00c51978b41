import { TestBed } from '@angular/core/testing';
import { DEVICE_STORE } from './device-store';
import { StorageDriver } from './storage-driver';
import { StorageMigration, StorageService } from './storage.service';

class MemoryDriver implements StorageDriver {
  readonly refused = new Set<string>();
  dropped = false;

  constructor(
    readonly name: string,
    public values: Record<string, unknown> = {},
  ) {}

  async get(key: string) {
    return this.values[key];
  }
  async set(key: string, value: unknown) {
    if (this.refused.has(key)) throw new Error(`No room for ${key}`);
    this.values[key] = value;
  }
  async remove(key: string) {
    delete this.values[key];
  }
  async setAll(values: ReadonlyMap<string, unknown>) {
    for (const [key, value] of values) await this.set(key, value);
  }
  async keys() {
    return Object.keys(this.values);
  }
  async drop() {
    this.values = {};
    this.dropped = true;
  }
}

describe('StorageService', () => {
  let current: MemoryDriver;
  let older: MemoryDriver;

  beforeEach(() => {
    current = new MemoryDriver('current');
    older = new MemoryDriver('older', { settings: '{}', 'entities#TripVO': [{ id: -1 }] });
  });

  /** A service as the next start of the application builds it, and what it tells of the move. */
  async function start(): Promise<{ storage: StorageService; migrations: StorageMigration[] }> {
    TestBed.resetTestingModule();
    TestBed.configureTestingModule({
      providers: [{ provide: DEVICE_STORE, useValue: { current, older } }],
    });
    const storage = TestBed.inject(StorageService);
    const migrations: StorageMigration[] = [];
    storage.onMigration.subscribe((migration) => migrations.push(migration));
    await storage.ready();
    return { storage, migrations };
  }

  it('moves the older store into an empty one before anybody reads', async () => {
    TestBed.configureTestingModule({
      providers: [{ provide: DEVICE_STORE, useValue: { current, older } }],
    });
    expect(await TestBed.inject(StorageService).get('settings')).toBe('{}');
    expect(current.values).toEqual({ settings: '{}', 'entities#TripVO': [{ id: -1 }] });
    expect(older.dropped).toBe(true);
  });

  it('drops an older store that is empty without a word', async () => {
    older.values = {};
    const { migrations } = await start();
    expect(migrations).toEqual([]);
    expect(older.dropped).toBe(true);
  });

  it('works on with the older store after a failure, and keeps what is written there', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    current.refused.add('entities#TripVO');
    const failed = await start();
    expect(failed.migrations).toEqual(['started', 'failed']);
    await failed.storage.set('entities#TripVO', [{ id: -1 }, { id: -2 }]);
    await failed.storage.remove('settings');

    current.refused.clear();
    const moved = await start();
    expect(moved.migrations).toEqual(['started', 'succeeded']);
    expect(await moved.storage.keys()).toEqual(['entities#TripVO']);
    expect(await moved.storage.get('entities#TripVO')).toEqual([{ id: -1 }, { id: -2 }]);
  });

  it('never writes old values over a store in use', async () => {
    current.values = { 'entities#TripVO': [{ id: -9 }] };
    const { storage } = await start();
    expect(await storage.get('entities#TripVO')).toEqual([{ id: -9 }]);
    expect(await storage.get('settings')).toBeNull();
  });
});
