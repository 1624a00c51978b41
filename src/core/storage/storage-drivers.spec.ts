import { DeviceDatabaseDriver } from './device-database-driver';
import { IndexedDbDriver } from './indexed-db-driver';
import { LocalStorageDriver } from './local-storage-driver';
import { StorageDriver } from './storage-driver';

/** The plugin's answers to the few statements of the driver. */
function fakeDatabase() {
  const items = new Map<string, string>();
  return {
    createConnection: async () => undefined,
    open: async () => undefined,
    execute: async () => ({}),
    deleteDatabase: async () => items.clear(),
    run: async ({ statement = '', values = [] }: { statement?: string; values?: string[] }) => {
      if (statement.startsWith('DELETE')) items.delete(values[0]);
      else items.set(values[0], values[1]);
      return {};
    },
    query: async ({ values = [] }: { values?: string[] }) => ({
      values: [...items]
        .map(([key, value]) => ({ key, value }))
        .filter(({ key }) => !values.length || key === values[0]),
    }),
  };
}

describe.each<[string, () => StorageDriver]>([
  ['the browser database', () => new IndexedDbDriver('test')],
  ['the local storage', () => new LocalStorageDriver('test')],
  ['the device database', () => new DeviceDatabaseDriver('test', fakeDatabase())],
])('%s', (_name, create) => {
  it('keeps, lists, removes and drops values', async () => {
    const driver = create();
    const record = { id: -1, gears: [{ label: "L'OTB" }], none: null };
    await driver.set('entities#TripVO', record);
    await driver.set('settings', '{"locale":"fr"}');
    expect(await driver.get('entities#TripVO')).toEqual(record);
    expect((await driver.keys()).sort()).toEqual(['entities#TripVO', 'settings']);

    await driver.remove('settings');
    expect(await driver.get('settings')).toBeUndefined();

    await driver.drop();
    expect(await driver.keys()).toEqual([]);
  });
});
