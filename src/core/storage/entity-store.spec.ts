import { firstValueFrom, take, toArray } from 'rxjs';
import { LoadResult } from '@core/functions';
import { EntityStore } from './entity-store';
import { EntityStoreTypePolicy } from './entity-store-policy';
import { FakeStorage } from './fake-storage';

interface Trip {
  id?: number;
  label?: string;
  gears?: string[];
}

const BY_ID: EntityStoreTypePolicy = { mode: 'by-id', lightFieldsExcludes: ['gears'] };
const trip = (id: number, label = `trip ${id}`): Trip => ({ id, label, gears: [`gear ${label}`] });

function createStore(storage = new FakeStorage(), policy?: EntityStoreTypePolicy) {
  return new EntityStore<Trip>('TripVO', storage, policy);
}

async function restoreFrom(content: Map<string, unknown>, policy?: EntityStoreTypePolicy) {
  const store = createStore(new FakeStorage(new Map(content)), policy);
  await store.restore();
  const { data } = await store.loadAll(undefined, { fullLoad: true });
  return { store, records: data };
}

describe('EntityStore', () => {
  beforeEach(() => {
    vi.spyOn(console, 'warn').mockImplementation(() => undefined);
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
  });

  describe('identifiers', () => {
    it.each([
      { saved: undefined, id: -6, next: -7 },
      { saved: -3, id: -6, next: -7 },
      { saved: -5, id: -5, next: -6 },
      { saved: -9, id: -9, next: -10 },
      { saved: 12, id: 12, next: -6 },
    ])('with -5 handed out, $saved is saved as $id and $next follows', ({ saved, id, next }) => {
      const store = createStore();
      for (let i = 0; i < 5; i++) store.nextValue();
      const record: Trip = { id: saved };
      expect(store.save(record)).toBe(record);
      expect(record.id).toBe(id);
      expect(store.nextValue()).toBe(next);
    });

    it('are not given out twice when the first records arrive together', () => {
      const store = createStore();
      const reserved = store.nextValue();
      const saved = store.saveAll<Trip>([{ label: 'a' }, { label: 'b' }]);
      expect(saved.map(({ id }) => id)).toEqual([-2, -3]);
      expect(store.save({ id: reserved }).id).toBe(-4);
    });

    it('go on below the lowest one, whatever happens to the records', async () => {
      const content = new Map([['entities#TripVO', [trip(-1), trip(-7), trip(12)]]]);
      const { store } = await restoreFrom(content);
      store.continueFrom(-5);
      expect(store.nextValue()).toBe(-8);
      store.reset();
      expect(store.nextValue()).toBe(-9);
      store.saveAll([trip(-1)], { reset: true });
      expect(store.nextValue()).toBe(-10);
    });
  });

  it('saves frozen records and keeps its own copy of each', async () => {
    const store = createStore();
    const frozen: Trip = Object.freeze({ label: 'frozen' });
    expect(store.save(frozen)).toEqual({ id: -1, label: 'frozen' });

    const record: Trip = { label: 'as saved' };
    store.save(record);
    record.label = 'changed later';
    expect(await store.load(-2)).toEqual({ id: -2, label: 'as saved' });
  });

  it.each([
    { query: { offset: 10, size: 10 }, first: -11, count: 10, total: 25 },
    { query: { offset: 20, size: 10 }, first: -21, count: 5, total: 25 },
    { query: { offset: 30 }, first: undefined, count: 0, total: 25 },
    { query: { size: 0 }, first: undefined, count: 0, total: 25 },
    { query: { size: -1, sortBy: 'id' }, first: -25, count: 25, total: 25 },
    // All are alike: turned round, the last one comes first.
    {
      query: { size: 5, sortBy: 'date', sortDirection: 'desc' as const },
      first: -25,
      count: 5,
      total: 25,
    },
    { query: { size: 2, filter: ({ id }: Trip) => id! < -20 }, first: -21, count: 2, total: 5 },
  ])('answers $query', async ({ query, first, count, total }) => {
    const store = createStore();
    store.saveAll(Array.from({ length: 25 }, (_, i) => trip(-i - 1)));
    const result = await store.loadAll(query);
    expect([result.data[0]?.id, result.data.length, result.total]).toEqual([first, count, total]);
  });

  it('tells its watchers of every change, unless asked not to', async () => {
    const store = createStore();
    const totals = firstValueFrom(store.watchAll().pipe(take(4), toArray()));
    store.saveAll([trip(-1), trip(-2), trip(-3)]);
    store.save(trip(-4), { emitEvent: false });
    store.delete(-1);
    store.delete(-1);
    store.deleteMany([-2, -3]);
    expect((await totals).map(({ total }) => total)).toEqual([0, 3, 3, 1]);
  });

  it('never lets an older full list follow a newer one', async () => {
    const storage = new FakeStorage();
    const store = createStore(storage, BY_ID);
    store.saveAll([trip(-1), trip(-2)]);
    await store.persist();
    const lists: LoadResult<Trip>[] = [];
    store.watchAll(undefined, { fullLoad: true }).subscribe((list) => lists.push(list));
    store.delete(-1);
    await vi.waitFor(() => expect(lists).toHaveLength(1));
    await new Promise((resolve) => setTimeout(resolve, 10));
    expect(lists).toEqual([{ data: [trip(-2)], total: 1 }]);
  });

  it('holds light copies of what the device has, and gives whole records back', async () => {
    const store = createStore(new FakeStorage(), BY_ID);
    store.save(trip(-1));
    expect((await store.load(-1, { fullLoad: false }))?.gears).toHaveLength(1);
    await store.persist();
    expect((await store.load(-1, { fullLoad: false }))?.gears).toBeUndefined();
    expect(await store.load(-1)).toEqual(trip(-1));
    store.save(trip(-1, 'edited'));
    expect(await store.load(-1)).toEqual(trip(-1, 'edited'));
  });

  it('gives the whole record while it is being written', async () => {
    const storage = new FakeStorage();
    storage.writesLeft = 0;
    const store = createStore(storage, BY_ID);
    store.save(trip(-1));
    void store.persist();
    await new Promise((resolve) => setTimeout(resolve));
    expect(storage.writes).toContain('entities#TripVO#-1');
    expect(await store.load(-1)).toEqual(trip(-1));
  });

  it('never writes a light copy over the whole record', async () => {
    const storage = new FakeStorage();
    const store = createStore(storage, BY_ID);
    store.saveAll([trip(-1), trip(-2)]);
    await store.persist();
    store.markAsDirty();
    await store.persist();
    expect((await restoreFrom(storage.content, BY_ID)).records).toEqual([trip(-1), trip(-2)]);
  });

  it('keeps a deletion made while the record is being written', async () => {
    const storage = new FakeStorage();
    const store = createStore(storage, BY_ID);
    store.saveAll([trip(-1), trip(-2)]);
    const written = store.persist();
    await Promise.resolve();
    store.delete(-1);
    await written;
    await store.persist();
    expect([...storage.content.keys()]).toEqual(['entities#TripVO#ids', 'entities#TripVO#-2']);
  });

  it.each([undefined, BY_ID])(
    'leaves nothing of an emptied store on the device',
    async (policy) => {
      const storage = new FakeStorage();
      const store = createStore(storage, policy);
      store.saveAll([trip(-1), trip(-2)]);
      await store.persist();
      store.reset();
      await store.persist();
      expect(storage.content.size).toBe(0);
    },
  );

  it('drops records of the server from stores that are for local ones', async () => {
    const content = new Map([['entities#TripVO', [trip(12), null, trip(-1)]]]);
    const { records } = await restoreFrom(content, { skipNonLocalEntities: true });
    expect(records).toEqual([trip(-1)]);
  });

  it('takes a large list over from an earlier version, and then writes only the part that has changed', async () => {
    const vessels = Array.from({ length: 5000 }, (_, i) => trip(i + 1));
    const storage = new FakeStorage(new Map([['entities#TripVO', [trip(-1), ...vessels]]]));
    const store = createStore(storage);
    await store.restore();
    store.save(trip(-2));
    await store.persist();
    const lengths = [...storage.content.values()].map((list) => (list as unknown[]).length);
    expect(Math.max(...lengths)).toBeLessThan(1001);

    storage.writes.length = 0;
    store.delete(-1);
    store.save(trip(-3));
    await store.persist();
    expect(storage.writes).toEqual(['entities#TripVO', 'entities#TripVO#from#-1000']);
    const { records } = await restoreFrom(storage.content);
    expect(records).toEqual([...vessels, trip(-2), trip(-3)]);

    store.saveAll([trip(7)], { reset: true });
    await store.persist();
    expect([...storage.content.keys()]).toEqual(['entities#TripVO']);
  });

  it('does not take a list for whole whose parts are damaged', async () => {
    const content = new Map<string, unknown>([['entities#TripVO', [0, 1000]]]);
    content.set('entities#TripVO#from#0', [trip(1)]);
    await expect(restoreFrom(content)).rejects.toThrow('from#1000');
  });

  describe('when the device refuses writes', () => {
    it.each([1, 2, 3])('write %i: the next attempt makes up for it', async (refused) => {
      const storage = new FakeStorage();
      const store = createStore(storage, BY_ID);
      storage.refuses = (_, writeNumber) => writeNumber === refused;
      store.saveAll([trip(-1), trip(-2)]);
      await expect(store.persist()).rejects.toThrow();
      expect(store.dirty).toBe(true);
      expect((await store.loadAll(undefined, { fullLoad: true })).data).toEqual([
        trip(-1),
        trip(-2),
      ]);
      await store.persist();
      expect(store.dirty).toBe(false);
      expect((await restoreFrom(storage.content, BY_ID)).records).toEqual([trip(-1), trip(-2)]);
    });

    it('moves a store to its new layout at a later attempt', async () => {
      const storage = new FakeStorage(new Map([['entities#TripVO', [trip(-1)]]]));
      storage.refuses = () => true;
      const store = createStore(storage, BY_ID);
      await expect(store.restore()).rejects.toMatchObject({
        code: 11,
        message: 'ERROR.ENTITY_STORAGE_MIGRATION_FAILED',
      });
      expect(await store.load(-1)).toEqual(trip(-1));
      expect(store.dirty).toBe(true);
      storage.refuses = () => false;
      await store.persist();
      expect([...storage.content.keys()]).toEqual(['entities#TripVO#ids', 'entities#TripVO#-1']);
    });
  });

  describe('when the application is killed', () => {
    /** Runs a task again and again, killed after one more write each time, and looks at what the device has then. */
    async function killAtEachWrite(
      content: Map<string, unknown>,
      policy: EntityStoreTypePolicy | undefined,
      task: (store: EntityStore<Trip>) => Promise<unknown>,
      check: (records: Trip[]) => void,
    ): Promise<void> {
      const complete = new FakeStorage(new Map(content));
      await task(createStore(complete, policy));
      expect(complete.writes.length).toBeGreaterThan(0);
      for (let writes = 0; writes <= complete.writes.length; writes++) {
        const storage = new FakeStorage(new Map(content));
        storage.writesLeft = writes;
        const ended = task(createStore(storage, policy));
        await Promise.race([ended, new Promise((resolve) => setTimeout(resolve, 5))]);
        check((await restoreFrom(storage.content, policy)).records);
      }
    }

    it('keeps each record whole, as it was or as it is', async () => {
      const storage = new FakeStorage();
      const store = createStore(storage, BY_ID);
      store.saveAll([trip(-1), trip(-2)]);
      await store.persist();
      await killAtEachWrite(
        storage.content,
        BY_ID,
        async (edited) => {
          await edited.restore();
          edited.save(trip(-1, 'edited'));
          edited.save(trip(-3));
          await edited.persist();
        },
        (records) => {
          expect(records).toContainEqual(trip(-2));
          const first = records.find(({ id }) => id === -1);
          expect([trip(-1), trip(-1, 'edited')]).toContainEqual(first);
          const added = records.filter(({ id }) => id === -3);
          expect([[], [trip(-3)]]).toContainEqual(added);
        },
      );
    });

    const asArray = new Map<string, unknown>([['entities#TripVO', [trip(-1), trip(-2), trip(-3)]]]);
    const byId = new Map<string, unknown>([
      ['entities#TripVO#ids', [-1, -2, -3]],
      ...[-1, -2, -3].map((id): [string, Trip] => [`entities#TripVO#${id}`, trip(id)]),
    ]);
    it.each([
      { name: 'an array to one key for each record', content: asArray, policy: BY_ID, keys: 4 },
      { name: 'one key for each record to an array', content: byId, policy: undefined, keys: 1 },
    ])('loses nothing while moving from $name', async ({ content, policy, keys }) => {
      await killAtEachWrite(
        content,
        policy,
        (store) => store.restore(),
        (records) => expect(records).toEqual([trip(-1), trip(-2), trip(-3)]),
      );
      const storage = new FakeStorage(new Map(content));
      await createStore(storage, policy).restore();
      expect(storage.content.size).toBe(keys);
    });

    it('finds records that an older version had listed but not yet moved', async () => {
      const content = new Map(asArray);
      content.set('entities#TripVO#ids', [-1, -2, -3]);
      content.set('entities#TripVO#-1', trip(-1, 'moved'));
      expect((await restoreFrom(content, BY_ID)).records).toEqual([
        trip(-1, 'moved'),
        trip(-2),
        trip(-3),
      ]);
    });
  });
});
