/*
 * Creates the component with stubs that write their names into done, so that the tests can check
 * which steps ran and in what order. With failure set, the stubs made by step throw instead. Both
 * variables are shared and set anew before each test.
 */
import { TestBed } from '@angular/core/testing';
import { AlertController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { BehaviorSubject } from 'rxjs';
import { ConfigService } from '@core/config/config.service';
import { Alerts } from '@core/messages/alerts';
import { NetworkService } from '@core/network/network.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ServerCacheComponent } from './server-cache.component';

describe('ServerCacheComponent', () => {
  let done: string[];
  let failure: Error | undefined;

  function open() {
    const step = (name: string) => async () => {
      // Read at the time of the call, so a test can set failure after open() has made the stubs.
      if (failure) throw failure;
      done.push(name);
    };
    const sizes = { size: 2, heapSize: 1024, offHeapSize: 0, diskSize: 0 };
    const provide = (token: unknown, useValue: object) => ({ provide: token, useValue });
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        provide(AlertController, {}),
        provide(ConfigService, {
          clearCache: step('server'),
          showToast: step('told'),
          getCacheStatistics: async () => {
            done.push('statistics');
            return { persons: sizes, gears: sizes };
          },
        }),
        provide(NetworkService, {
          online: true,
          onNetworkStatusChanges: new BehaviorSubject('wifi'),
          clearCache: step('device'),
        }),
        provide(LocalSettingsService, { outdateOfflineFeatures: () => done.push('imports') }),
      ],
    });
    return TestBed.createComponent(ServerCacheComponent);
  }

  beforeEach(() => {
    [done, failure] = [[], undefined];
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    // clearCache does nothing until the user confirms, so the answer is given here.
    vi.spyOn(Alerts, 'askActionConfirmation').mockResolvedValue(true);
  });

  it("clears the device's copies only after the server's", async () => {
    const fixture = open();
    const cache = fixture.componentInstance;
    // The fixture isn't awaited before this: ngOnInit would add a 'statistics' of its own to done.
    await cache.clearCache(undefined, 'persons');
    expect(done).toEqual(['server', 'device', 'imports', 'told', 'statistics']);
    // Two caches with the same sizes are added: 2 + 2 = 4 and 1024 + 1024 = 2048.
    expect(cache.cacheStatisticTotal()).toMatchObject({ size: 4, heapSize: 2048 });
  });

  it('keeps what the device has when the server refuses, and says so', async () => {
    const fixture = open();
    await fixture.whenStable();
    // Drops the statistics read at the start, so that done shows only what clearCache does.
    done = [];
    failure = new Error('Not <now>');
    await fixture.componentInstance.clearCache();
    await fixture.whenStable();
    expect(done).toEqual([]);
    // As markup, "<now>" would be an element and missing from textContent.
    expect(fixture.nativeElement.textContent).toContain('Not <now>');
  });
});
