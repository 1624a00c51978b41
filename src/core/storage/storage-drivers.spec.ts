import { capSQLiteQueryOptions, capSQLiteSetOptions } from '@capacitor-community/sqlite';
import { DeviceDatabaseDriver } from './device-database-driver';
import { IndexedDbDriver } from './indexed-db-driver';
import { LocalStorageDriver } from './local-storage-driver';
import { StorageDriver } from './storage-driver';

interface Database {
  exec(statements: string): void;
  prepare(statement: string): {
    run(...values: unknown[]): void;
    all(...values: unknown[]): Record<string, unknown>[];
  };
}
interface Sqlite {
  DatabaseSync: new (path: string) => Database;
}

/** The plugin with a real database of 8 MB, and its connection that outlives the page. */
function fakeDatabase() {
  const { process } = globalThis as unknown as {
    process: { getBuiltinModule(name: 'node:sqlite'): Sqlite };
  };
  const { DatabaseSync } = process.getBuiltinModule('node:sqlite');
  const create = () => {
    const created = new DatabaseSync(':memory:');
    created.exec('PRAGMA max_page_count = 2000');
    return created;
  };
  let database = create();
  let connected = false;
  return {
    /** Of the largest call, in characters. */
    largest: 0,
    /** How many calls still reach it before the application is killed. */
    callsLeft: Infinity,
    closeConnection: async () => {
      if (!connected) throw new Error('No available connection');
      connected = false;
    },
    createConnection: async () => {
      if (connected) throw new Error('Connection already exists');
      connected = true;
    },
    open: async () => undefined,
    execute: async ({ statements }: { statements: string }) => {
      database.exec(statements);
      return {};
    },
    deleteDatabase: async () => void (database = create()),
    async executeSet({ set = [] }: capSQLiteSetOptions) {
      if (this.callsLeft-- <= 0) await new Promise(() => undefined);
      this.largest = Math.max(this.largest, JSON.stringify(set).length);
      database.exec('BEGIN');
      try {
        for (const { statement, values } of set) database.prepare(statement!).run(...values!);
        database.exec('COMMIT');
      } catch (error) {
        database.exec('ROLLBACK');
        throw error;
      }
      return {};
    },
    async query({ statement, values = [] }: capSQLiteQueryOptions) {
      const rows = database.prepare(statement!).all(...values);
      this.largest = Math.max(this.largest, JSON.stringify(rows).length);
      return { values: rows };
    },
  };
}

const TOO_LONG = 'x'.repeat(9_000_000);

describe.each<[string, () => StorageDriver, unknown]>([
  ['the browser database', () => new IndexedDbDriver('test'), () => 'no data'],
  ['the local storage', () => new LocalStorageDriver('test'), TOO_LONG],
  ['the device database', () => new DeviceDatabaseDriver('test', fakeDatabase()), TOO_LONG],
])('%s', (_name, create, refused) => {
  it('changes all of several values, or none', async () => {
    const driver = create();
    await driver.set('trip', 'old');
    const changes = new Map<string, unknown>([
      ['trip', undefined],
      ['operation', { tripId: 7 }],
    ]);
    await expect(driver.setAll(new Map([...changes, ['photo', refused]]))).rejects.toThrow();
    expect([await driver.keys(), await driver.get('trip')]).toEqual([['trip'], 'old']);

    await driver.setAll(changes);
    expect(await driver.keys()).toEqual(['operation']);
    expect(await driver.get('operation')).toEqual({ tripId: 7 });
    await driver.drop();
  });

  it('keeps, lists, removes and drops values', async () => {
    const driver = create();
    const record = { id: -1, gears: [{ label: "L'OTB" }], none: null };
    await driver.set('entities#TripVO', record);
    await driver.set('settings', '{"locale":"fr"}');
    await driver.set('settings', '{"locale":"en"}');
    expect(await driver.get('entities#TripVO')).toEqual(record);
    expect(await driver.get('settings')).toBe('{"locale":"en"}');
    expect((await driver.keys()).sort()).toEqual(['entities#TripVO', 'settings']);

    await driver.remove('settings');
    expect(await driver.get('settings')).toBeUndefined();

    await driver.drop();
    expect(await driver.keys()).toEqual([]);
  });
});

it('The browser database is left without an open transaction, which Safari keeps with the page', async () => {
  const driver = new IndexedDbDriver('left');
  const begin = vi.spyOn(IDBDatabase.prototype, 'transaction');
  const end = vi.spyOn(IDBTransaction.prototype, 'commit');
  await driver.set('settings', {});
  await driver.get('settings');
  await driver.keys();
  expect(begin).toHaveBeenCalledTimes(3);
  expect(end).toHaveBeenCalledTimes(3);
  vi.restoreAllMocks();
});

describe('A long value in the device database', () => {
  const locations = 'Île 🐟 '.repeat(400_000);

  it('is written and read in several calls, also after a reload of the page', async () => {
    const plugin = fakeDatabase();
    const driver = new DeviceDatabaseDriver('test', plugin);
    const written = driver.set('entities#LocationVO', locations);
    const later = driver.set('entities#LocationVO', `${locations}!`);
    await Promise.all([written, later, driver.set('settings', {})]);
    const reloaded = new DeviceDatabaseDriver('test', plugin);
    expect(await reloaded.keys()).toEqual(['entities#LocationVO', 'settings']);
    expect((await reloaded.get('entities#LocationVO')) === `${locations}!`).toBe(true);
    expect(plugin.largest).toBeLessThan(2_500_000);
  });

  it('takes the place of the former one as a whole, or not at all', async () => {
    const plugin = fakeDatabase();
    await new DeviceDatabaseDriver('test', plugin).set('locations', 'former');
    const found = [];
    for (const calls of [0, 1, 2, 3]) {
      plugin.callsLeft = calls;
      void new DeviceDatabaseDriver('test', plugin).set('locations', locations);
      await new Promise((resolve) => setTimeout(resolve, 50));
      plugin.callsLeft = Infinity;
      found.push(await new DeviceDatabaseDriver('test', plugin).get('locations'));
    }
    expect(found.map((value) => (value === locations ? 'new' : value))).toEqual([
      'former',
      'former',
      'former',
      'new',
    ]);
  });
});
