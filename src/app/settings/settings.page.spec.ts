/*
 * Tests the settings page against a record that lives in memory. The fake settings service reads
 * and replaces that record, while the other fakes note restarts, probed addresses and clearing
 * steps in arrays. A test opens the page with a record, edits controls as a user would, saves, and
 * compares the record with what the form shows. The template is reduced to the options form,
 * because the page can't work without that child.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { provideTranslateService } from '@ngx-translate/core';
import { BehaviorSubject, Subject } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { Alerts } from '@core/messages/alerts';
import { NetworkService } from '@core/network/network.service';
import { Peer } from '@core/network/peer';
import { PlatformService } from '@core/platform/platform.service';
import { APP_LOCALES, LocalSettings } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { PropertiesForm } from '@shared/forms/properties.form';
import { SettingsPage } from './settings.page';

/**
 * A complete record that follows the user. Its language and its format both differ from those of
 * the account in beforeEach, so a test can tell where a value comes from.
 */
const SETTINGS: LocalSettings = {
  accountInheritance: true,
  locale: 'en',
  latLongFormat: 'DDMM',
  usageMode: 'DESK',
  peerUrl: 'http://localhost',
  pageHistory: [{ title: 'Trip 1', path: '/trips/1' }],
  properties: { zoom: '3' },
};

describe('SettingsPage', () => {
  let fixture: ComponentFixture<SettingsPage>;
  let page: SettingsPage;
  let record: LocalSettings;
  let failure: Error | undefined;
  let restarts: string[];
  let probed: string[];
  let account: object | undefined;
  let cleared: string[];
  const network = {
    offline: false,
    tryOnline: async () => false,
    showOfflineToast: async () => false,
    onNetworkStatusChanges: new BehaviorSubject('wifi'),
    // Notes the address and gives undefined, which the validator takes as no answer from a server.
    checkPeerAlive: async (url: string) => void probed.push(url),
    clearCache: async () => void cleared.push('cache'),
    restart: async (peer: Peer) => void restarts.push(peer.url),
  };
  const logins = new Subject<void>();

  async function open(stored: LocalSettings = SETTINGS): Promise<void> {
    // Set before the component is created, because the page reads the record through the fake
    // service while it opens.
    record = stored;
    fixture = TestBed.createComponent(SettingsPage);
    page = fixture.componentInstance;
    await fixture.whenStable();
  }

  function edit(name: string, value: unknown): void {
    page.form.controls[name].setValue(value);
    // setValue does not mark a control as dirty, unlike typing. The page reads a new server
    // address only from a dirty control.
    page.form.controls[name].markAsDirty();
  }

  // Language, format, and whether the language can be edited; the last is false while the device
  // follows its user.
  const shown = () => {
    const { locale, latLongFormat } = page.form.controls;
    return [locale.value, latLongFormat.value, locale.enabled];
  };

  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
    failure = undefined;
    restarts = [];
    probed = [];
    cleared = [];
    account = { settings: { locale: 'fr', latLongFormat: 'DD' } };
    // The network object is shared by the tests, and some of them set it offline.
    network.offline = false;
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: NetworkService, useValue: network },
        {
          provide: PlatformService,
          useValue: {
            mobile: false,
            ready: async () => undefined,
            showToast: async () => cleared.push('told'),
          },
        },
        { provide: APP_LOCALES, useValue: [] },
        {
          provide: AccountService,
          useValue: {
            onLogin: logins,
            onLogout: new Subject(),
            isLogin: () => !!account,
            get account() {
              return account;
            },
          },
        },
        {
          provide: LocalSettingsService,
          useValue: {
            optionDefs: [{ key: 'zoom', label: 'Zoom', type: 'integer' }],
            // A getter, because apply replaces the record and the page must then see the new one.
            get settings() {
              return record;
            },
            get locale() {
              return record.locale ?? 'en';
            },
            apply: async (changes: LocalSettings) => {
              // Thrown before the record changes, like a store that could not write.
              if (failure) throw failure;
              record = { ...record, ...changes };
            },
            outdateOfflineFeatures: () => cleared.push('dates of imports'),
          },
        },
      ],
    }).overrideComponent(SettingsPage, {
      set: {
        template: `<app-properties-form
          [definitions]="propertyDefinitions"
          [formArray]="propertiesForm"
          [options]="{ allowEmptyArray: true }"
        />`,
        imports: [PropertiesForm],
      },
    });
  });

  it('shows and stores the preferences of the user, and brings back those of the device', async () => {
    await open({ ...SETTINGS, accountInheritance: false });
    page.setAccountInheritance(true);
    expect(shown()).toEqual(['fr', 'DD', false]);
    // Following was switched on but not saved, so the values of the record come back: en and DDMM
    // instead of fr and DD.
    page.setAccountInheritance(false);
    expect(shown()).toEqual(['en', 'DDMM', true]);
    page.setAccountInheritance(true);
    await page.save();
    expect(record).toMatchObject({ accountInheritance: true, locale: 'fr', latLongFormat: 'DD' });
  });

  it('leaves the language that the user has chosen on the home page', async () => {
    await open();
    // The record follows the user already, so its language en wins over the account's fr, while
    // the format DD still comes from the account.
    expect(shown()).toEqual(['en', 'DD', false]);
    edit('usageMode', 'FIELD');
    await page.save();
    expect(record.locale).toBe('en');
  });

  it('lets a user whose login is restored meanwhile stop following the preferences', async () => {
    const user = account;
    // The page is created without a login. The account returns before opening has finished, so the
    // page has to read the login again after loading.
    account = undefined;
    const opening = open();
    account = user;
    await opening;
    expect([page.isLogin(), ...shown()]).toEqual([true, 'en', 'DD', false]);
  });

  it('keeps the chosen language through a failed save and a login', async () => {
    await open({ ...SETTINGS, accountInheritance: false });
    edit('locale', 'en-US');
    // The save fails, so the edit must stay in the form and remain dirty. The login that follows
    // must not overwrite it, as this device does not follow its user.
    failure = new Error('Disk full');
    await page.save();
    logins.next();
    expect([page.error, page.dirty, ...shown()]).toEqual([
      'Disk full',
      true,
      'en-US',
      'DDMM',
      true,
    ]);
  });

  it('clears the cache, and keeps the imports that an offline login needs', async () => {
    vi.spyOn(Alerts, 'askActionConfirmation').mockResolvedValue(true);
    await open();
    await page.clearCache();
    // The order counts: the cache is cleared first, then the dates are outdated, and the message
    // comes last.
    expect(cleared).toEqual(['cache', 'dates of imports', 'told']);
  });

  it('clears the cache only with a network that can fill it again', async () => {
    // The static method may still be mocked by an earlier test, whose calls must not count here.
    const question = vi.spyOn(Alerts, 'askActionConfirmation').mockClear();
    network.offline = true;
    await open();
    await page.clearCache();
    expect(cleared).toEqual([]);
    expect(question).not.toHaveBeenCalled();
  });

  it('fills in what an incomplete record lacks', async () => {
    account = undefined;
    // No account and nearly no settings: the other values have to come from the defaults of the
    // page and the locale of the service.
    await open({ peerUrl: 'http://localhost' });
    expect(page.form.value).toMatchObject({
      accountInheritance: true,
      locale: 'en',
      latLongFormat: 'DDMMSS',
      usageMode: 'DESK',
    });
  });

  it('goes to another server only when its address was changed', async () => {
    await open();
    edit('usageMode', 'FIELD');
    await page.save();
    // An address that was not edited leads to no restart, and the page history is kept.
    expect([restarts, record.pageHistory]).toEqual([[], SETTINGS.pageHistory]);

    edit('peerUrl', 'localhost:8080');
    await page.save();
    // This text can't be read as an address, so the save is refused before anything is stored and
    // the form stays dirty.
    expect([restarts, record.peerUrl, page.dirty]).toEqual([[], 'http://localhost', true]);

    edit('peerUrl', 'https://sea.example.org/peer/');
    await page.save();
    // The address is stored without its final slash, and the page history is emptied with the
    // change of server.
    expect(restarts).toEqual(['https://sea.example.org/peer']);
    expect(record).toMatchObject({ peerUrl: 'https://sea.example.org/peer', pageHistory: [] });
  });

  it('refuses a value whose option is not chosen', async () => {
    await open();
    const options = fixture.debugElement.children[0].componentInstance as PropertiesForm;
    options.add();
    // Index 0 holds the zoom option of the record. A value without a key makes the options form
    // invalid, so the edit of usageMode is not stored either.
    options.fieldForms[1].setValue({ key: null, value: '7' });
    edit('usageMode', 'FIELD');
    await page.save();
    expect([record.properties, page.dirty]).toEqual([SETTINGS.properties, true]);
  });

  it('drops blank options, and takes the last of those with the same key', async () => {
    await open();
    const options = fixture.debugElement.children[0].componentInstance as PropertiesForm;
    options.add();
    options.fieldForms[1].setValue({ key: 'zoom', value: 7 });
    options.add();
    await page.save();
    // The rows are zoom 3, zoom 7 and a blank one. The blank row is removed, which leaves two, and
    // the later zoom wins as text.
    expect(record.properties).toEqual({ zoom: '7' });
    expect(options.length).toBe(2);
  });

  it('asks whether a server answers, unless there is no network', async () => {
    await open();
    // Fake timers start after the page has opened, since opening waits for it to become stable.
    // They are put back even if an expectation fails.
    vi.useFakeTimers();
    try {
      const { peerUrl } = page.form.controls;
      edit('peerUrl', 'http://localhost:9');
      await vi.advanceTimersByTimeAsync(500);
      expect([probed.at(-1), peerUrl.errors]).toEqual(['http://localhost:9', { peerAlive: true }]);
      network.offline = true;
      network.onNetworkStatusChanges.next('none');
      // The status event validates the address again, and offline the check passes at once, so no
      // timer has to run.
      expect(peerUrl.errors).toBeNull();
    } finally {
      vi.useRealTimers();
    }
  });
});
