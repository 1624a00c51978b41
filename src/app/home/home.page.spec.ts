import { TestBed } from '@angular/core/testing';
import { ModalController } from '@ionic/angular/modal-controller';
import { provideTranslateService } from '@ngx-translate/core';
import { BehaviorSubject, Subject } from 'rxjs';
import { Account } from '@core/account/account';
import { AccountService } from '@core/account/account.service';
import { ConfigService } from '@core/config/config.service';
import { Configuration, ConfigurationSource } from '@core/config/configuration';
import { ENVIRONMENT } from '@core/config/environment';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { HistoryPageReference, LocalSettings } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { HomePage } from './home.page';

describe('HomePage', () => {
  const account = Account.fromObject({ firstName: 'Ana', lastName: 'Ruiz' });
  let configs: Subject<Configuration>;
  let logouts: Subject<void>;
  let network: { offline: boolean; onNetworkStatusChanges: Subject<string> };
  let pageHistory: HistoryPageReference[];

  beforeEach(() => {
    vi.useFakeTimers();
    configs = new Subject();
    logouts = new Subject();
    // A BehaviorSubject emits on subscription, so the page's offline signal has its value from
    // construction on.
    network = { offline: false, onNetworkStatusChanges: new BehaviorSubject('wifi') };
    pageHistory = [{ title: 'Trip 1', path: '/trips/1' }];
    const provide = (token: unknown, useValue: object) => ({ provide: token, useValue });
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        provide(ENVIRONMENT, { production: true, defaultAppName: 'Default' }),
        provide(ModalController, {}),
        provide(NetworkService, network),
        provide(ConfigService, { config: configs }),
        provide(PlatformService, {
          started: true,
          ready: async () => undefined,
          isWebOrDesktop: () => true,
        }),
        provide(AccountService, {
          restored: async () => undefined,
          isLogin: () => true,
          account,
          onLogin: new Subject(),
          onLogout: logouts,
          onEndedElsewhere: new Subject(),
        }),
        provide(LocalSettingsService, {
          // Reads the variable at the time of the call, so a test may still replace the list
          // before it opens the page.
          ready: async () => ({ pageHistory }),
          onChange: new Subject<LocalSettings>(),
          // Changes the list before the promise is returned, which is what lets closePage show the
          // result at once.
          removePageHistory: async (path: string) => {
            pageHistory.splice(pageHistory.findIndex((page) => page.path === path));
          },
        }),
      ],
    });
  });

  afterEach(() => vi.useRealTimers());

  async function open(config: ConfigurationSource): Promise<HomePage> {
    // The constructor calls inject and toSignal, which need an injection context.
    const page = TestBed.runInInjectionContext(() => new HomePage());
    // Lets the pending promises of start settle. The configuration subject keeps no value, so one
    // sent before the page has subscribed would be lost.
    await vi.advanceTimersByTimeAsync(0);
    configs.next(Configuration.fromObject(config));
    return page;
  }

  // One image at most survives the filter in each case, so the random choice has a single outcome.
  // Offline, the address that starts with http drops out: ray.jpg remains in the second case, and
  // nothing in the third, which falls back to the primary colour.
  it.each<[boolean, string[], string]>([
    [false, ['http://far/"sea".jpg'], 'url("http://far/%22sea%22.jpg") center / cover no-repeat'],
    [true, ['http://far/sea.jpg', 'ray.jpg'], 'url("ray.jpg") center / cover no-repeat'],
    [true, ['http://far/sea.jpg'], '#010203'],
  ])('offline: %s, with the images %o, shows %s behind', async (offline, images, background) => {
    // Must come before open: the page reads the flag when the network status emits, which happens
    // during construction.
    network.offline = offline;
    const page = await open({
      backgroundImages: images,
      properties: { 'brenthal.color.primary': '#010203' },
    });
    expect(page.contentStyle()).toEqual({ '--background': background });

    // A later configuration must leave the chosen background alone.
    configs.next(Configuration.fromObject({ backgroundImages: ['other.jpg'] }));
    expect(page.contentStyle()).toEqual({ '--background': background });
  });

  it('greets the user once the first configuration has been there for a moment', async () => {
    const page = await open({});
    expect(page.loading()).toBe(true);
    // Matches the delay that the page starts when a configuration arrives.
    await vi.advanceTimersByTimeAsync(500);
    expect(page.loading()).toBe(false);
    expect([page.appName(), page.accountName()]).toEqual(['Default', 'Ana Ruiz']);
  });

  it('shows the names of recent pages, whatever markup an earlier version has stored with them', async () => {
    const cover = '<div class="ion-page">';
    pageHistory = [
      { path: '/a', title: 'Les Sables-d&#39;Olonne', subtitle: `${cover}SURVEY` },
      { path: '/b', title: `${cover}R&D`, children: [{ path: '/b/1', title: `${cover}1` }] },
    ];
    const page = await open({});
    // Tags are gone, an existing entity stays as it is, and a bare ampersand becomes one. Children
    // are treated alike. The bracket access reaches a protected member.
    expect(page['recentPages']()).toEqual([
      { path: '/a', title: 'Les Sables-d&#39;Olonne', subtitle: 'SURVEY' },
      { path: '/b', title: 'R&amp;D', children: [{ path: '/b/1', title: '1' }] },
    ]);
  });

  it('forgets a closed page at once, and all of them at logout', async () => {
    pageHistory.push({ title: 'Trip 2', path: '/trips/2' });
    const page = await open({});
    await page.closePage(pageHistory[1]);
    // No settings change has been emitted here: the page shows the shorter list by itself.
    expect(page.pageHistory().map(({ path }) => path)).toEqual(['/trips/1']);
    logouts.next();
    expect(page.pageHistory()).toEqual([]);
    expect(page.isLogin()).toBe(false);
  });
});
