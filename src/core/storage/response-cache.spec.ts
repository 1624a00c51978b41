import { TestBed } from '@angular/core/testing';
import { firstValueFrom, of, Subject } from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { KeyValueStorage } from './key-value-storage';
import { ResponseCache, Unkept } from './response-cache';
import { StorageService } from './storage.service';

describe('ResponseCache', () => {
  let cache: ResponseCache;

  beforeEach(async () => {
    TestBed.configureTestingModule({
      providers: [
        { provide: KeyValueStorage, useExisting: StorageService },
        { provide: ENVIRONMENT, useValue: { version: '2.0.0' } },
      ],
    });
    cache = TestBed.inject(ResponseCache);
    cache.online = true;
    await cache.clearAll();
  });

  afterEach(() => vi.useRealTimers());

  /** What the cache gives for a key whose value at the server is now the given one. */
  const read = (value: unknown, key = 'program|OBS', group = 'program') =>
    cache.getOrSet(key, async () => value, group);

  it('answers with the kept value until its group is emptied', async () => {
    await read('v1');
    await read('other', 'strategy|1', 'strategy');
    expect(await read('v2')).toBe('v1');
    expect(await firstValueFrom(cache.watch('program|OBS', () => of('v2'), 'program'))).toBe('v1');

    void cache.clearGroup('program');
    expect(await read('v3')).toBe('v3');
    expect(await read('changed', 'strategy|1', 'strategy')).toBe('other');
  });

  it('does not keep a value whose reading began before the emptying', async () => {
    const answer = new Subject<string>();
    const early = firstValueFrom(cache.watch('program|OBS', () => answer, 'program'));
    await vi.waitUntil(() => answer.observed);
    await cache.clearGroup('program');
    answer.next('old');
    expect(await early).toBe('old');
    expect(await read('new')).toBe('new');
  });

  it('keeps no answer that says so, and no missing record', async () => {
    expect(await cache.getOrSet('gears', async () => new Unkept('from the device'))).toBe(
      'from the device',
    );
    await read(null, 'gears', '');
    expect(await read('from the server', 'gears', '')).toBe('from the server');
  });

  it('asks again after the time to live, but never while offline', async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    await read('v1');
    vi.advanceTimersByTime(3_600_000);
    cache.online = false;
    expect(await read('v2')).toBe('v1');
    cache.online = true;
    expect(await read('v3')).toBe('v3');
  });

  it('lets go of what was made of a value together with it', async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    await read({ version: 1 });
    vi.advanceTimersByTime(3_000_000);
    const program = (await read({ version: 2 })) as object;
    await read(cache.withAgeOf(['of 1'], program), 'fields');
    expect(await read(['of 2'], 'fields')).toEqual(['of 1']);
    vi.advanceTimersByTime(600_000);
    expect(await read(['of 2'], 'fields')).toEqual(['of 2']);
  });

  it('keeps nothing that was worked out offline', async () => {
    const answer = new Subject<string>();
    cache.online = false;
    cache.timeToLive = 30 * 24 * 3600;
    const begun = firstValueFrom(cache.watch('fields', () => answer));
    await vi.waitUntil(() => answer.observed);
    expect(await read('old fields', 'gears', '')).toBe('old fields');
    cache.online = true;
    answer.next('old fields');
    expect(await begun).toBe('old fields');
    expect(await read('new fields', 'fields', '')).toBe('new fields');
    expect(await read('new gears', 'gears', '')).toBe('new gears');
  });

  it('asks again for what has a date in the future, or was read by another version', async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2028-01-01') });
    await read('v1');
    vi.setSystemTime(new Date('2027-01-01'));
    expect(await read('v2')).toBe('v2');

    const storage = TestBed.inject(KeyValueStorage);
    const path = 'cache#program#program|OBS';
    await storage.set(path, { value: 'v2', expires: Date.now() + 3_600_000 });
    cache.online = false;
    expect(await read('v3')).toBe('v2');
    cache.online = true;
    expect(await read('v3')).toBe('v3');
  });

  it('forgets the answers of another server', async () => {
    await cache.usePeer('https://a');
    await read('a');
    expect(await cache.usePeer('https://a')).toBe(false);
    expect(await read('b')).toBe('a');
    const changed = cache.usePeer('https://b');
    expect(await read('b')).toBe('b');
    expect(await changed).toBe(true);
  });
});
