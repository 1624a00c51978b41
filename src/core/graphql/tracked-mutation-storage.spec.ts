import { KeyValueStorage } from '@core/storage/key-value-storage';
import { TrackedMutationStorage, TrackedQuery } from './tracked-mutation-storage';

/** Locks of one browser, which are passed on when a tab is closed. */
class FakeLocks {
  private readonly held = new Map<string, Promise<unknown>>();

  tab(): { locks: LockManager; close: () => void } {
    let close = () => undefined as void;
    const closed = new Promise<void>((resolve) => (close = resolve));
    const request = (name: string, work: () => Promise<unknown>) => {
      const previous = this.held.get(name) ?? Promise.resolve();
      const result = previous.then(() => work());
      this.held.set(name, Promise.race([result, closed]));
      return result;
    };
    return { locks: { request } as unknown as LockManager, close };
  }
}

describe('Tracked mutations on the device', () => {
  const query = (id: string) => ({ id }) as TrackedQuery;
  const values = new Map<string, unknown>();
  const storage = {
    get: async (key: string) => values.get(key) ?? null,
    set: async (key: string, value: unknown) => void values.set(key, value),
  } as unknown as KeyValueStorage;

  beforeEach(() => values.clear());

  it('are neither erased nor taken by another tab, until theirs is closed', async () => {
    const browser = new FakeLocks();
    const [first, second] = [browser.tab(), browser.tab()];
    const firstStorage = new TrackedMutationStorage(storage, first.locks);
    await firstStorage.save([query('a'), query('b')]);

    const secondStorage = new TrackedMutationStorage(storage, second.locks);
    const adopted: string[] = [];
    void secondStorage.takeOver((queries) => adopted.push(...queries.map(({ id }) => id)));
    await secondStorage.save([query('c')]);
    await firstStorage.save([query('b')]);
    expect(adopted).toEqual([]);

    first.close();
    await vi.waitFor(() => expect(adopted).toEqual(['b']));
    await secondStorage.save([]);
    expect([...values.values()]).toEqual(['[]']);
  });

  it('do not keep new ones from being stored when they are damaged', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    const tracked = new TrackedMutationStorage(storage, null);
    values.set('trackedMutations', '[{');
    await tracked.takeOver(vi.fn());
    await tracked.save([query('a')]);
    expect(values.get('trackedMutations')).toContain('"a"');
  });
});
