/*
 * Creates the application component without rendering it and watches its effects: the title and
 * icon of the document, and the department field that it registers with the account service.
 * Platform, configuration, accounts and settings are small fakes. Time is faked as well, so that
 * reactions to changed settings can be brought about without waiting.
 */
import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ConfigService } from '@core/config/config.service';
import { Configuration } from '@core/config/configuration';
import { Department } from '@core/model';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { AppComponent } from './app.component';

describe('AppComponent', () => {
  // Plain subjects, which replay nothing: a configuration reaches those components that exist when
  // it is sent.
  const configs = new Subject<Configuration>();
  const settingsChanges = new Subject<void>();
  let attributes: string[];
  let department: FormFieldDefinition;

  // The head gets the two elements that the component changes, found by their ids. Advancing the
  // clock by 0 ms lets the promises of the start settle before a test begins.
  beforeEach(async () => {
    vi.useFakeTimers();
    document.head.innerHTML =
      '<title id="appTitle">Loading...</title><link id="appFavicon" href="a.ico">';
    attributes = ['label', 'name'];
    const provide = (token: unknown, useValue: object) => ({ provide: token, useValue });
    TestBed.configureTestingModule({
      providers: [
        provide(PlatformService, { start: async () => undefined }),
        provide(ConfigService, { config: configs }),
        provide(AccountService, {
          // Keeps the definition registered last, which the tests then examine.
          registerAdditionalField: (field: FormFieldDefinition) => (department = field),
        }),
        provide(LocalSettingsService, {
          ready: async () => undefined,
          getFieldDisplayAttributes: () => attributes,
          onChange: settingsChanges,
        }),
      ],
    });
    TestBed.runInInjectionContext(() => new AppComponent());
    await vi.advanceTimersByTimeAsync(0);
  });

  // Imports that the component has begun are awaited, so that none ends in the middle of the next
  // test. Real timers come back first, as that wait would not advance with fake ones.
  afterEach(async () => {
    vi.useRealTimers();
    await vi.dynamicImportSettled();
  });

  // Title and icon fall back differently: without a name the title is the label alone, and without
  // a configured icon the one in the page stays.
  it('takes title and icon from the configuration', () => {
    configs.next(Configuration.fromObject({ label: 'A', name: 'B' }));
    expect(document.title).toBe('A - B');
    expect(document.getElementById('appFavicon')!.getAttribute('href')).toBe('a.ico');

    configs.next(
      Configuration.fromObject({ label: 'A', properties: { 'brenthal.favicon': 'b.png' } }),
    );
    expect(document.title).toBe('A');
    expect(document.getElementById('appFavicon')!.getAttribute('href')).toBe('b.png');
  });

  it('knows what accounts are asked for before all else has started', async () => {
    const former = department;
    // This start never ends, so a second component can register its field only if it does not wait
    // for the platform. A new object in `department` proves that it did.
    TestBed.inject(PlatformService).start = () => new Promise(() => undefined);
    TestBed.runInInjectionContext(() => new AppComponent());
    await vi.advanceTimersByTimeAsync(0);
    expect(department).not.toBe(former);
  });

  it('shows departments as the settings say, after several quick changes too', async () => {
    const port = Object.assign(new Department(), { label: 'PORT', name: 'Port office' });
    // Reads `department` anew at each call, so it makes no difference whether a change of settings
    // replaces the definition or alters it.
    const shown = () => department.autocomplete!.displayWith!(port);
    expect(shown()).toBe('PORT - Port office');
    // Both changes come without any time between them. After 400 ms the last one must count, with
    // name before label, and not the first, which would show 'PORT' alone.
    for (const changed of [['label'], ['name', 'label']]) {
      attributes = changed;
      settingsChanges.next();
    }
    await vi.advanceTimersByTimeAsync(400);
    expect(shown()).toBe('Port office - PORT');
  });
});
