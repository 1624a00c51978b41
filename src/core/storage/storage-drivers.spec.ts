import { capSQLiteSetOptions } from '@capacitor-community/sqlite';
import { DeviceDatabaseDriver } from './device-database-driver';
import { IndexedDbDriver } from './indexed-db-driver';
import { LocalStorageDriver } from './local-storage-driver';
import { StorageDriver } from './storage-driver';

/** The plugin's answers to the few statements of the driver, with its connection that outlives the page. */
function fakeDatabase() {
  let rows: { key: string; part: number; value: string }[] = [];
  let connected = false;
  return {
    closeConnection: async () => {
      if (!connected) throw new Error('No available connection');
      connected = false;
    },
    createConnection: async () => {
      if (connected) throw new Error('Connection already exists');
      connected = true;
    },
    open: async () => undefined,
    execute: async () => ({}),
    deleteDatabase: async () => void (rows = []),
    executeSet: async ({ set = [], transaction }: capSQLiteSetOptions) => {
      const before = rows;
      for (const { statement, values: [key, part, value] = [] } of set) {
        rows = rows.filter((row) => row.key !== key || row.part !== (part ?? row.part));
        if (!statement?.startsWith('DELETE')) rows.unshift({ key, part, value });
        if (rows.length < 20) continue;
        if (transaction) rows = before;
        throw new Error('The disk is full');
      }
      return {};
    },
    query: async ({ values = [] }: { values?: string[] }) => {
      const found = rows.filter(({ key, part }) => (values.length ? key === values[0] : !part));
      if (found.some(({ value }) => value.length > 500_000)) throw new Error('Row too big');
      return { values: found.sort((a, b) => a.part - b.part) };
    },
  };
}

const TOO_LONG = 'x'.repeat(6_000_000);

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

it('reads long values back from the device database, also after a reload of the page', async () => {
  const plugin = fakeDatabase();
  const locations = 'Île 🐟 '.repeat(200_000);
  await new DeviceDatabaseDriver('test', plugin).set('entities#LocationVO', locations);
  const reloaded = new DeviceDatabaseDriver('test', plugin);
  expect(await reloaded.keys()).toEqual(['entities#LocationVO']);
  expect((await reloaded.get('entities#LocationVO')) === locations).toBe(true);
});
