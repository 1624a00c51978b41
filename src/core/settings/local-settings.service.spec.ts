/*
 * Drives the settings service over a storage made of three variables: the stored text, the number
 * of writes and an error to throw on reading. `startWith` puts a record in place, creates the
 * service and waits until it is ready, while `create` alone leaves that step to the test. Timers
 * are fake, so a delayed write happens only when a test moves the clock. Services created one
 * after another share the stored text, which lets them act as two tabs.
 */
import { TestBed } from '@angular/core/testing';
import { Platform } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { ENVIRONMENT, Environment } from '@core/config/environment';
import { Toasts } from '@core/messages/toasts';
import { KeyValueStorage } from '@core/storage/key-value-storage';
import { LocalSettings } from './local-settings';
import { LocalSettingsService } from './local-settings.service';

const ENVIRONMENT_VALUES: Partial<Environment> = { production: true, defaultLocale: 'en' };

describe('LocalSettingsService', () => {
  let stored: string | null;
  let writes: number;
  let unreadable: Error | undefined;

  beforeEach(() => {
    stored = null;
    writes = 0;
    unreadable = undefined;
    vi.useFakeTimers();
  });
  afterEach(() => vi.useRealTimers());

  // The traits are the platform names to which `is` answers true; with none, the service finds
  // itself at a desk.
  function create(...traits: string[]): LocalSettingsService {
    TestBed.resetTestingModule();
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: ENVIRONMENT, useValue: ENVIRONMENT_VALUES },
        {
          provide: Platform,
          useValue: { ready: async () => '', is: (name: string) => traits.includes(name) },
        },
        {
          provide: KeyValueStorage,
          useValue: {
            get: async () => {
              if (unreadable) throw unreadable;
              return stored;
            },
            set: async (_key: string, value: string) => {
              writes++;
              stored = value;
            },
          },
        },
      ],
    });
    return TestBed.inject(LocalSettingsService);
  }

  async function startWith(record?: LocalSettings): Promise<LocalSettingsService> {
    // Without a record the stored text stays as it is, so a second service starts from what the
    // first one wrote.
    if (record) stored = JSON.stringify(record);
    const service = create();
    await service.ready();
    return service;
  }

  // Each case gives its name, the platform traits, the stored text and part of the expected
  // settings. In the third, `usageMode` and `locale` survive from the record, while `mobile` and
  // `touchUi` are stored as false but come out true, because the device decides them.
  it.each<[string, string[], string | null, Partial<LocalSettings>]>([
    ['nothing stored, at a desk', [], null, { usageMode: 'DESK', mobile: false, touchUi: false }],
    ['nothing stored, on a phone', ['mobile'], null, { usageMode: 'FIELD', touchUi: true }],
    [
      'the use chosen earlier, the device as it is',
      ['mobile'],
      '{"usageMode":"DESK","mobile":false,"touchUi":false,"locale":"fr"}',
      { usageMode: 'DESK', mobile: true, touchUi: true, locale: 'fr' },
    ],
    ['the defaults for an unreadable text', [], '{', { locale: 'en', latLongFormat: 'DDMM' }],
  ])('starts with %s', async (_case, traits, text, expected) => {
    vi.spyOn(console, 'error').mockReturnValue();
    const service = create(...traits);
    const emitted: LocalSettings[] = [];
    // Subscribed before `ready`, to catch what is emitted at the start: exactly one value, equal
    // to the settings.
    service.onChange.subscribe((settings) => emitted.push(settings));
    stored = text;

    await service.ready();
    expect(service.settings).toMatchObject(expected);
    expect(emitted).toEqual([service.settings]);
  });

  it('starts with the defaults and says so when the device cannot give the record', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const toasts = vi.spyOn(Toasts, 'show').mockResolvedValue(undefined);
    unreadable = new Error('damaged');
    // The storage throws before this record can be read, so the locale is the default 'en' and not
    // 'fr'.
    const service = await startWith({ locale: 'fr' });
    expect(service.settings).toMatchObject({ locale: 'en', latLongFormat: 'DDMM' });
    expect(toasts).toHaveBeenCalledTimes(1);
  });

  it('writes once after several changes, and at once when asked', async () => {
    const service = await startWith();
    // Not awaited, because the write waits for the fake clock, which moves only below.
    void service.apply({ locale: 'fr' });
    void service.applyProperty('latLongFormat', 'DD');
    // The delay is 2000 ms: nothing is written at 1999, and one write at 2000 carries both
    // changes.
    await vi.advanceTimersByTimeAsync(1999);
    expect(writes).toBe(0);
    await vi.advanceTimersByTimeAsync(1);
    expect(writes).toBe(1);
    expect(JSON.parse(stored ?? '')).toMatchObject({ locale: 'fr', latLongFormat: 'DD' });

    // The clock does not move here, so the second write cannot come from the delay.
    await service.apply({ locale: 'en' }, { persistImmediate: true });
    expect(writes).toBe(2);
  });

  it('writes when the page is left, which may be the end of the application', async () => {
    const service = await startWith();
    void service.savePageSetting('trips', 'Nordet', 'filter');
    // The event says merely that the visibility changed; the direction is read from
    // `document.hidden`, which has no setter and is therefore replaced through its getter.
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    document.dispatchEvent(new Event('visibilitychange'));
    hidden.mockRestore();
    // Lets pending promises settle without reaching the two seconds, so the write must come from
    // the event.
    await vi.advanceTimersByTimeAsync(0);
    expect(stored).toContain('Nordet');
  });

  it('leaves in place what was set in another tab, also while it has changes to write', async () => {
    // The two are created in turn, each in a fresh test module, so they are separate instances
    // over the same stored text.
    const [tab, other] = [await startWith(), await startWith()];
    void other.apply({ usageMode: 'FIELD' });
    await tab.apply({ latLongFormat: 'DD' }, { persistImmediate: true });
    // Browsers send `storage` events to the other tabs of an origin, not to the one that wrote.
    // Here both tabs share one window, so the event is raised by hand for each key present.
    for (const key of Object.keys(localStorage)) {
      window.dispatchEvent(new StorageEvent('storage', { key }));
    }
    await vi.advanceTimersByTimeAsync(0);
    await other.apply({ locale: 'fr' }, { persistImmediate: true });
    // All three must survive: 'DD' written by the first tab, 'FIELD' still waiting in the other
    // when the event came, and 'fr' set after it.
    expect(JSON.parse(stored ?? '')).toMatchObject({
      latLongFormat: 'DD',
      locale: 'fr',
      usageMode: 'FIELD',
    });
  });

  it('does not overwrite the stored record before it has been read', async () => {
    stored = '{"locale":"fr"}';
    const service = create();
    void service.apply({ latLongFormat: 'DD' });
    // `ready` was not called. Five seconds are well past the delay, yet a write now would replace
    // the stored 'fr' with a record that never contained it.
    await vi.advanceTimersByTimeAsync(5000);
    expect(writes).toBe(0);
  });

  it('reads device options by key or definition', async () => {
    const service = await startWith({
      properties: { 'brenthal.field.gear.attributes': 'name,label' },
    });
    const burst = { key: 'burst', label: '', type: 'boolean', defaultValue: 'true' } as const;
    expect(service.getFieldDisplayAttributes('gear')).toEqual(['name', 'label']);
    expect(service.getFieldDisplayAttributes('vessel', ['code'])).toEqual(['code']);
    // Nothing is stored for this key yet, so the default of the definition applies, its text
    // 'true' read as a boolean.
    expect(service.getPropertyAsBoolean(burst)).toBe(true);
    service.setProperty(burst, false);
    expect(service.getPropertyAsBoolean(burst)).toBe(false);
    // Null takes the value away. Read by the bare key there is no definition, hence no default,
    // and the result is undefined instead of true.
    service.setProperty(burst, null);
    expect(service.getPropertyAsBoolean('burst')).toBeUndefined();
    expect(service.getPropertyAsNumbers('ids', '2,3')).toEqual([2, 3]);

    service.registerOption(burst);
    // A key can be registered once; the error names the key that was already there.
    expect(() => service.registerOptions([burst])).toThrow('{burst}');
  });

  it('keeps the settings of each page', async () => {
    const service = await startWith();
    void service.savePageSetting('/trips/', ['id', 'vessel'], 'columns');
    void service.savePageSetting('/trips/', { program: { defaultValue: 4 } }, 'field');
    // Each slash of the page name turns into two underscores in the stored key, while callers go
    // on using the name with slashes.
    expect(service.settings.pages).toHaveProperty('__trips__');
    expect(service.getPageSettings('/trips/', 'columns')).toEqual(['id', 'vessel']);
    expect(service.getPageFieldDefaultValue('/trips/', 'program')).toBe(4);
    expect(service.getPageSettings('/landings', 'columns')).toBeUndefined();

    // Tables keep their columns for each program, whose label may hold a dot.
    void service.savePageSetting('samples-OBS.2021', ['size'], 'columns');
    expect(service.getPageSettings('samples-OBS.2021', 'columns')).toEqual(['size']);
  });

  describe('offline features', () => {
    it('finds them in any case and in the older form, which the next import replaces', async () => {
      // Fixes the clock, because a feature marked without a date takes the current time.
      vi.setSystemTime('2024-05-01T10:00:00Z');
      // The older form is one text, name and date joined by '#'; the newer one is an object whose
      // date may be missing.
      const service = await startWith({
        offlineFeatures: ['Trip#2021-03-04T08:05:00Z', { name: 'observedlocation' }],
      });
      expect(service.getOfflineFeature('TRIP')?.lastSyncDate).toBe('2021-03-04T08:05:00Z');
      expect(service.hasOfflineFeature('observedLocation')).toBe(true);
      expect(service.hasOfflineFeature('vessel')).toBe(false);

      service.markOfflineFeatureAsSync('trip');
      // The old 'Trip' entry is replaced in its place, not joined by a second one, and takes the
      // spelling used in the call.
      expect(service.settings.offlineFeatures).toEqual([
        { name: 'trip', lastSyncDate: '2024-05-01T10:00:00.000Z' },
        { name: 'observedlocation' },
      ]);
      service.markOfflineFeatureAsSync('trip', dayjs('2024-05-01T09:30:00Z'));
      expect(service.getOfflineFeature('trip')?.lastSyncDate).toBe('2024-05-01T09:30:00.000Z');
      // The next start knows it, however soon the device is switched off.
      expect(stored).toContain('2024-05-01T09:30:00.000Z');
    });

    it('keeps them, out of date, when the server changes', async () => {
      const service = await startWith({ offlineFeatures: ['trip#2021-03-04T08:05:00Z'] });
      service.outdateOfflineFeatures();
      // The feature is still listed, but its date is now the start of 1970.
      expect(service.getOfflineFeatureLastSyncDate('trip')?.valueOf()).toBe(0);
    });
  });

  describe('page history', () => {
    // Pages share one time unless told otherwise, so the order expected in these tests follows the
    // calls and not the dates.
    const page = (path: string, time = '2024-01-01T00:00:00Z') => ({
      path,
      title: path,
      time: dayjs(time),
    });
    const paths = (service: LocalSettingsService) => service.pageHistory.map(({ path }) => path);

    it('puts a page opened again first, with its children, and drops the oldest', async () => {
      const service = await startWith();
      for (const path of ['/trips/1', '/trips/2', '/trips/3', '/trips/2/operation/5']) {
        await service.addToPageHistory(page(path));
      }
      // The operation went under its trip as a child. That neither used up one of the three places
      // nor moved '/trips/2' to the front.
      expect(paths(service)).toEqual(['/trips/3', '/trips/2', '/trips/1']);
      await service.addToPageHistory(page('/trips/2'));
      // Begins with the same characters as '/trips/1' but is a page of its own, not a child. As
      // the fourth page it pushes out the oldest, '/trips/1'.
      await service.addToPageHistory(page('/trips/12'));
      expect(paths(service)).toEqual(['/trips/12', '/trips/2', '/trips/3']);
      expect(service.pageHistory[1].children?.[0].path).toBe('/trips/2/operation/5');
    });

    it('lists as many operations of a trip as pages, the last ones first', async () => {
      const service = await startWith();
      await service.addToPageHistory(page('/trips/1'));
      for (const id of [1, 2, 3, 4, 5]) {
        await service.addToPageHistory(page(`/trips/1/operation/${id}`));
      }
      const { children } = service.pageHistory[0];
      // The limit of three also holds for children: 1 and 2 have dropped out.
      expect(children!.map(({ path }) => path.slice(-1))).toEqual(['5', '4', '3']);
    });

    it('cleans title and address', async () => {
      const service = await startWith();
      const title = "<small>Trip</small> <b class='hidden-xs hidden-sm'>Navire</b>";
      await service.addToPageHistory({ path: '/trips/12?tab=1', title });
      // The query part of the address is gone, and so are the `small` element with its text and
      // the classes of the `b` element; the blank between the two elements stays.
      expect(service.pageHistory[0]).toMatchObject({ path: '/trips/12', title: ' <b>Navire</b>' });
    });

    it('removes a page wherever it stands', async () => {
      const service = await startWith();
      for (const path of ['/trips/1', '/trips/1/operation/5', '/trips/2', '/trips/2/gear/7']) {
        await service.addToPageHistory(page(path));
      }
      // Found among the children of '/trips/1', not at the top level. The second call finds
      // nothing left and says so with false.
      expect(await service.removePageHistory('/trips/1/operation/5')).toBe(true);
      expect(await service.removePageHistory('/trips/1/operation/5')).toBe(false);
      await service.clearPageHistory();
      // Read from the storage without moving the clock, so clearing the history is written at
      // once.
      expect(JSON.parse(stored ?? '').pageHistory).toEqual([]);
    });
  });
});
