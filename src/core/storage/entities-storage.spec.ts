import { createEnvironmentInjector, EnvironmentInjector } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ToastController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { Toasts } from '@core/messages/toasts';
import { EntitiesStorage, EntitiesStorageOptions } from './entities-storage';
import { LOCAL_STORAGE_TYPE_POLICIES } from './entity-store-policy';
import { FakeStorage } from './fake-storage';
import { StorageService } from './storage.service';
import { TAB_LOCKS } from './tab-lock';

interface Operation {
  id?: number;
  __typename?: string;
  batches?: string[];
}

const POLICIES = { OperationVO: { mode: 'by-id', lightFieldsExcludes: ['batches'] } };
const operation = (id?: number): Operation => ({
  id,
  __typename: 'OperationVO',
  batches: [`batch of ${id}`],
});
const OPERATIONS = { entityName: 'OperationVO' };
const photo = (name: string): { id?: number; name: string } => ({ name });
const PHOTOS: EntitiesStorageOptions = { entityName: 'PhotoVO' };

/** Grants each lock to one holder at a time, in the order of the requests. */
function createLocks(): LockManager {
  let last: Promise<unknown> = Promise.resolve();
  const request = (_name: string, callback: () => Promise<unknown>) =>
    (last = last.then(() => callback()));
  return { request } as unknown as LockManager;
}

const tabs: EnvironmentInjector[] = [];

/** In a tab of its own, beside those opened before. */
function open(storage: FakeStorage, locks: LockManager | null = null): EntitiesStorage {
  const tab = createEnvironmentInjector(
    [
      EntitiesStorage,
      { provide: StorageService, useValue: storage },
      { provide: LOCAL_STORAGE_TYPE_POLICIES, useValue: POLICIES },
      { provide: TAB_LOCKS, useValue: locks },
      { provide: ENVIRONMENT, useValue: { production: true } },
      { provide: ToastController, useValue: {} },
      { provide: TranslateService, useValue: {} },
    ],
    TestBed.inject(EnvironmentInjector),
  );
  tabs.push(tab);
  return tab.get(EntitiesStorage);
}

describe('EntitiesStorage', () => {
  let storage: FakeStorage;
  let entities: EntitiesStorage;
  const toasts = vi.spyOn(Toasts, 'show');

  beforeEach(() => {
    for (const level of ['info', 'warn', 'error'] as const) {
      vi.spyOn(console, level).mockImplementation(() => undefined);
    }
    toasts.mockReset().mockResolvedValue(undefined);
    storage = new FakeStorage();
    entities = open(storage);
  });

  afterEach(() => {
    tabs.splice(0).forEach((tab) => tab.destroy());
    vi.useRealTimers();
  });

  it('finds its records again after a restart', async () => {
    await entities.save(operation());
    await entities.saveAll([{ id: 5, name: 'gear' }], { entityName: 'GearVO' });
    await entities.persist();

    const reopened = open(storage);
    const list = await firstValueFrom(reopened.watchAll('OperationVO'));
    expect(list).toMatchObject({ total: 1, data: [{ id: -1 }] });
    expect(await reopened.load(5, 'GearVO')).toEqual({ id: 5, name: 'gear' });
    expect(await reopened.loadAll('TripVO')).toEqual({ data: [], total: 0 });
  });

  it('has written a record made offline once it is saved, and those saved together in one go', async () => {
    const saves = Array.from({ length: 20 }, () => entities.save(operation()));
    await Promise.all(saves);
    const keys = storage.writes.filter((key) => key.startsWith('entities#OperationVO#-'));
    expect([keys.length, new Set(keys).size]).toEqual([20, 20]);
    expect((await open(storage).loadAll('OperationVO')).total).toBe(20);
  });

  it('reserves identifiers from the highest down', async () => {
    expect(await entities.nextValues('BatchVO', 3)).toBe(-1);
    expect(await entities.nextValue('BatchVO')).toBe(-4);
  });

  it('never gives a number again, neither of a deleted record nor one that was only reserved', async () => {
    await entities.save(operation());
    await entities.moveManyToTrash([-1], OPERATIONS);
    await entities.clearTrash('OperationVO');
    await entities.nextValues('BatchVO', 3);
    await entities.persist();

    const reopened = open(storage);
    expect((await reopened.save(operation())).id).toBe(-2);
    expect((await reopened.saveToTrash(operation())).id).toBe(-2);
    // Killed: what was written until now has to do.
    expect(await open(storage).nextValue('BatchVO')).toBe(-4);
    expect(await open(storage).nextValue('BatchVO')).toBe(-5);
  });

  it('asks for a name where it cannot tell the store', async () => {
    await expect(entities.deleteById(-1, {})).rejects.toThrow(
      "Missing argument 'opts' or 'entityName'",
    );
    await expect(entities.moveManyToTrash([-1], {})).rejects.toThrow(
      "Missing argument 'opts.entityName'",
    );
    await expect(entities.save({ label: 'of no type' })).rejects.toThrow(
      'Unable to detect entityName of object',
    );
  });

  describe('trash', () => {
    it('takes whole records, also of those that memory holds only in part', async () => {
      const saved = await entities.save(operation());
      await entities.persist();
      expect(await entities.moveToTrash(saved)).toBe(saved);
      expect((await entities.loadAll('OperationVO')).total).toBe(0);
      const trash = await entities.loadAll<Operation>('OperationVO', undefined);
      expect(trash.data).toEqual([]);
      expect(await entities.load(saved.id!, 'Trash#OperationVO')).toMatchObject({
        id: -1,
        batches: operation(undefined).batches,
      });
    });

    it('takes records as their owner changes them, and none when that fails', async () => {
      await entities.saveAll([operation(-1), operation(-2)]);
      await entities.persist();
      const change = async (record: Operation) => ({
        ...record,
        batches: [...record.batches!, 'child'],
      });
      await entities.moveManyToTrash([-1], { ...OPERATIONS, change });
      const failing = () => Promise.reject(new Error('no children'));
      await expect(
        entities.moveManyToTrash([-2], { ...OPERATIONS, change: failing }),
      ).rejects.toThrow();

      const trash = await entities.loadAll<Operation>('Trash#OperationVO');
      expect(trash.data.map(({ batches }) => batches)).toEqual([['batch of -1', 'child']]);
      expect(await entities.load(-2, 'OperationVO')).toEqual(operation(-2));
    });

    it('never takes the place of a record that is already there', async () => {
      await entities.saveToTrash(operation(-1));
      const second = await entities.saveToTrash(operation(-1));
      expect([second.id, (await entities.loadAll('Trash#OperationVO')).total]).toEqual([-2, 2]);
    });

    it('leaves the device when it is emptied', async () => {
      await entities.saveToTrash(operation());
      await entities.persist();
      expect(storage.content.has('entities#Trash#OperationVO')).toBe(true);
      await entities.clearTrash('OperationVO');
      await entities.persist();
      expect([...storage.content.keys()]).toEqual(['local-numbers']);
    });

    it('has a record or its store has it, never both, whenever the application is killed', async () => {
      await entities.saveAll([operation(-1), operation(-2)]);
      await entities.persist();
      for (let writes = 0; writes < 8; writes++) {
        const device = new FakeStorage(new Map(storage.content));
        device.writesLeft = writes;
        const killed = open(device);
        const ended = killed.moveManyToTrash([-1, -2], OPERATIONS).then(() => killed.persist());
        await Promise.race([ended, new Promise((resolve) => setTimeout(resolve, 5))]);

        const reopened = open(new FakeStorage(new Map(device.content)));
        const names = ['OperationVO', 'Trash#OperationVO'];
        const lists = await Promise.all(
          names.map((name) => reopened.loadAll<Operation>(name, undefined, { fullLoad: true })),
        );
        const batches = lists.flatMap(({ data }) => data.flatMap((record) => record.batches));
        expect(batches.sort()).toEqual(['batch of -1', 'batch of -2']);
      }
    });

    it('is not filled when the device refuses the copy', async () => {
      await entities.save(operation(-1));
      await entities.persist();
      storage.refuses = (key) => key.startsWith('entities#Trash#');
      await expect(entities.moveManyToTrash([-1], OPERATIONS)).rejects.toThrow();
      expect(await entities.load(-1, 'OperationVO')).toEqual(operation(-1));
      expect((await entities.loadAll('Trash#OperationVO')).total).toBe(0);
    });
  });

  it('changes a record as it is when it has been read', async () => {
    const { id } = await entities.save(operation());
    await entities.persist();
    const add = (batch: string) => (record: Operation) => ({
      ...record,
      batches: [...record.batches!, batch],
    });
    const updates = ['a', 'b'].map((batch) => entities.update(id!, 'OperationVO', add(batch)));
    const typed = entities.save({ ...operation(id), batches: ['typed'] });
    await Promise.all([...updates, typed]);
    const { batches } = (await open(storage).load<Operation>(id!, 'OperationVO'))!;
    expect(batches).toEqual(['typed', 'a', 'b']);
  });

  describe('changes that belong together', () => {
    const TRASH = 'Trash#PhotoVO';
    const arrive = () =>
      entities.saveTogether([
        { entityName: 'OperationVO', delete: [-1] },
        { entityName: 'GearVO', save: [{ id: 77 }, { label: 'new' }] },
        { entityName: TRASH, save: [photo('old')] },
      ]);
    /** What a start would find of each change. */
    const onDevice = async () => {
      const reopened = open(new FakeStorage(new Map(storage.content)));
      const names = ['OperationVO', 'GearVO', TRASH];
      const lists = await Promise.all(names.map((name) => reopened.loadAll(name)));
      return lists.map(({ total }) => total);
    };

    beforeEach(async () => {
      await entities.save(operation(-1));
      await entities.persist();
    });

    it('give the saved records, and tell watchers when all are there', async () => {
      const seen: unknown[] = [];
      const gears = await entities.loadAll('GearVO');
      entities.watchAll('OperationVO').subscribe(async ({ total }) => {
        seen.push([total, (await entities.loadAll('GearVO')).total]);
      });
      await vi.waitFor(() => expect(seen).toEqual([[1, gears.total]]));
      expect(await arrive()).toEqual([
        [],
        [{ id: 77 }, { id: -1, label: 'new' }],
        [{ id: -1, name: 'old' }],
      ]);
      expect(seen).toEqual([
        [1, 0],
        [0, 2],
      ]);
    });

    it('are made anew when what they depend on was changed while it was read', async () => {
      const sending = entities.saveTogether(async () => {
        const record = (await entities.load<Operation>(-1, 'OperationVO'))!;
        return [{ entityName: 'SentVO', save: [{ batches: record.batches }] }];
      });
      await entities.save({ ...operation(-1), batches: ['typed'] });
      expect(await sending).toEqual([[{ id: -1, batches: ['typed'] }]]);
      expect((await entities.loadAll('SentVO')).total).toBe(1);
    });

    it.each([
      {
        writer: 'a save in one of the stores',
        write: () => entities.save(photo('x'), { entityName: TRASH }),
      },
      { writer: 'the next run', write: () => entities.persist() },
      {
        writer: 'the page when it is left',
        write: () => window.dispatchEvent(new Event('pagehide')),
      },
    ])(
      'are still written as one by $writer after the device has refused them',
      async ({ write }) => {
        storage.refuses = (key) => key === 'entities#GearVO';
        await arrive();
        expect(toasts).toHaveBeenCalledTimes(1);
        expect(await onDevice()).toEqual([1, 0, 0]);
        storage.refuses = () => false;
        storage.writesLeft = 1;
        void write();
        await vi.waitFor(async () => expect(await onDevice()).toEqual([0, 2, expect.any(Number)]));
        expect((await onDevice())[2]).toBeGreaterThan(0);
      },
    );
  });

  describe('when one store cannot be written', () => {
    it('writes the others, fails, and tells the user once', async () => {
      storage.refuses = (key) => key === 'entities#PhotoVO';
      await entities.save({ name: 'too large' }, { entityName: 'PhotoVO' });
      await entities.save(operation());
      await expect(entities.persist()).rejects.toThrow('Cannot write entities#PhotoVO');
      await expect(entities.persist()).rejects.toThrow();
      expect(toasts).toHaveBeenCalledTimes(1);
      expect((await open(storage).loadAll('OperationVO')).total).toBe(1);

      storage.refuses = () => false;
      await entities.persist();
      expect((await open(storage).loadAll('PhotoVO')).total).toBe(1);
    });

    it('tells the user again once there was room in between', async () => {
      for (const isFull of [true, false, true]) {
        storage.refuses = () => isFull;
        await entities.save(operation());
        expect(entities.isFull).toBe(isFull);
      }
      expect(toasts).toHaveBeenCalledTimes(2);
    });
  });

  describe('when the device cannot give what it holds', () => {
    beforeEach(async () => {
      await entities.save(operation());
      await entities.save(photo('old'), PHOTOS);
      await entities.persist();
    });

    it.each([
      { damage: 'refuses a store', key: 'entities#PhotoVO', value: undefined },
      { damage: 'has no list for a store', key: 'entities#PhotoVO', value: { 0: 'old' } },
    ])('works on beside a store when it $damage, until it can be read again', async (damaged) => {
      const before = storage.content.get(damaged.key);
      const read = storage.get.bind(storage);
      if (damaged.value) storage.content.set(damaged.key, damaged.value);
      else storage.get = (key) => (key === damaged.key ? Promise.reject(new Error()) : read(key));
      const left = storage.content.get(damaged.key);

      const first = open(storage);
      expect((await first.save(photo('new'), PHOTOS)).id).toBe(-2);
      expect(toasts).toHaveBeenCalledTimes(1);
      const second = open(storage);
      expect((await second.save(photo('newer'), PHOTOS)).id).toBe(-3);
      expect((await second.loadAll('OperationVO')).total).toBe(1);
      await second.persist();
      expect(storage.content.get(damaged.key)).toEqual(left);
      expect(storage.content.has('entities#PhotoVO#2')).toBe(true);

      storage.get = read;
      storage.content.set(damaged.key, before);
      const healed = open(storage);
      const names = [
        { id: -1, name: 'old' },
        { id: -2, name: 'new' },
        { id: -3, name: 'newer' },
      ];
      expect((await healed.loadAll('PhotoVO')).data).toEqual(names);
      await healed.persist();
      expect(storage.content.has('entities#PhotoVO#2')).toBe(false);
      expect((await open(storage).loadAll('PhotoVO')).data).toEqual(names);
    });

    it.each([
      { damage: 'damaged', get: () => Promise.resolve('damaged') },
      { damage: 'damaged in part', get: () => Promise.resolve(['OperationVO', null]) },
      { damage: 'refused', get: () => Promise.reject(new Error('refused')) },
    ])('finds all stores when their list is $damage', async ({ get }) => {
      const read = storage.get.bind(storage);
      storage.get = (key) => (key === 'entities' ? get() : read(key)) as Promise<never>;
      const reopened = open(storage);
      expect((await reopened.loadAll('PhotoVO')).total).toBe(1);
      expect((await reopened.loadAll('OperationVO')).total).toBe(1);
      await reopened.persist();
      expect(storage.content.get('entities')).toEqual(['OperationVO', 'PhotoVO']);
    });

    it('gives no number twice when those in use are not known', async () => {
      await entities.deleteById(-1, PHOTOS);
      await entities.persist();
      const read = storage.get.bind(storage);
      storage.get = (key) =>
        key === 'local-numbers' ? Promise.reject(new Error('refused')) : read(key);
      const { id } = await open(storage).save(photo('new'), PHOTOS);
      expect(id).toBeLessThan(-1);
    });
  });

  it('lists a store at its next save when the device has refused the list', async () => {
    storage.refuses = (key) => key === 'entities';
    await entities.save(operation());
    storage.refuses = () => false;
    await entities.save(operation());
    // Killed: nothing more is written.
    expect((await open(storage).loadAll('OperationVO')).total).toBe(2);
  });

  it('persists what was saved while an earlier write was under way', async () => {
    await entities.save(operation(-1));
    const first = entities.persist();
    await entities.save(operation(-2));
    await entities.persist();
    expect(storage.content.get('entities#OperationVO#ids')).toEqual([-1, -2]);
    await first;
  });

  describe('without being asked', () => {
    const writes = () => storage.writes.filter((key) => key === 'entities#GearVO').length;
    const save = () => entities.save({ id: 1 }, { entityName: 'GearVO' });

    beforeEach(async () => {
      vi.useFakeTimers();
      await entities.ready();
      await vi.advanceTimersByTimeAsync(60_000);
    });

    it('writes the first save at once, and later ones within ten seconds', async () => {
      await save();
      await vi.advanceTimersByTimeAsync(1);
      expect(writes()).toBe(1);
      await vi.advanceTimersByTimeAsync(2000);
      await save();
      await vi.advanceTimersByTimeAsync(1000);
      expect(writes()).toBe(1);
      await vi.advanceTimersByTimeAsync(7000);
      expect(writes()).toBe(2);
    });

    it.each([
      ['the page is left', () => window.dispatchEvent(new Event('pagehide'))],
      ['the device pauses the application', () => document.dispatchEvent(new Event('pause'))],
    ])('hands everything to the device as soon as %s, however slow it is', async (_, leave) => {
      await save();
      await vi.advanceTimersByTimeAsync(1);
      storage.writesLeft = 0;
      await save();
      await entities.save({ id: 2 }, { entityName: 'MetierVO' });
      storage.writes.length = 0;
      leave();
      await vi.advanceTimersByTimeAsync(0);
      expect(storage.writes).toEqual(
        expect.arrayContaining(['entities', 'entities#GearVO', 'entities#MetierVO']),
      );
    });
  });

  it('belongs to one tab until that one is closed', async () => {
    const locks = createLocks();
    const first = open(storage, locks);
    await first.save(operation(-1));

    const second = open(storage, locks);
    await second.ready();
    await expect(second.save(operation())).rejects.toMatchObject({
      message: 'ERROR.OFFLINE_DATA_IN_OTHER_TAB',
    });
    await first.stop();
    await firstValueFrom(second.onStart);
    expect(await second.load(-1, 'OperationVO')).toEqual(operation(-1));
    expect((await second.save(operation())).id).toBe(-2);
  });
});
