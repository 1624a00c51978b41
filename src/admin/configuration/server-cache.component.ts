/*
 * Reads the statistics of the server's caches and empties the caches on request. Both ways go
 * through run, which alone sets the loading flag and the error. After clearing, the statistics are
 * read again within the same run, and the totals follow from their signal.
 */
import {
  booleanAttribute,
  Component,
  computed,
  inject,
  input,
  OnInit,
  signal,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { AlertController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { map } from 'rxjs';
import { FormErrorComponent, getErrorText } from '@app/form-error.component';
import { CacheStatistics, ConfigService } from '@core/config/config.service';
import { Alerts } from '@core/messages/alerts';
import { NetworkService } from '@core/network/network.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { SharedModule } from '@shared/shared.module';
import { FileSizePipe } from './file-size.pipe';

/** Shows what the server's caches hold, and empties them. */
@Component({
  selector: 'app-server-cache',
  templateUrl: './server-cache.component.html',
  styleUrl: './server-cache.component.scss',
  imports: [FileSizePipe, FormErrorComponent, SharedModule],
})
export class ServerCacheComponent implements OnInit {
  readonly canClear = input(false, { transform: booleanAttribute });

  readonly cacheStatistics = signal<(CacheStatistics & { name: string })[]>([]);
  readonly cacheStatisticTotal = computed(() => sumOf(this.cacheStatistics()));

  protected readonly loading = signal(false);
  protected readonly error = signal<string | null>(null);
  private readonly configService = inject(ConfigService);
  private readonly network = inject(NetworkService);
  private readonly settings = inject(LocalSettingsService);
  private readonly alertCtrl = inject(AlertController);
  private readonly translate = inject(TranslateService);
  /**
   * The event only tells when to look again: the value is taken from network.online. Until the
   * first event the signal is undefined.
   */
  protected readonly online = toSignal(
    this.network.onNetworkStatusChanges.pipe(map(() => this.network.online)),
  );

  ngOnInit(): void {
    void this.loadCacheStat();
  }

  loadCacheStat(): Promise<void> {
    return this.run(() => this.readStatistics());
  }

  /** Empties one cache of the server, or all of them, and then what this device has kept of their content. */
  async clearCache(event?: Event, cacheName?: string): Promise<void> {
    const { alertCtrl, translate } = this;
    // A refusal ends here, before run starts, so an error shown from before stays.
    if (!(await Alerts.askActionConfirmation(alertCtrl, translate, true, event))) return;
    await this.run(async () => {
      // The server first: lists read again at once would else keep its old answers.
      await this.configService.clearCache({ cacheName });
      // Reached only when the server has emptied its cache: a failure above leaves the action, and
      // the device keeps its copies.
      await this.network.clearCache();
      this.settings.outdateOfflineFeatures();
      void this.configService.showToast({ type: 'info', message: 'INFO.CACHE_CLEARED' });
      // Not loadCacheStat, which would start a second run within this one and change its loading
      // flag and error.
      await this.readStatistics();
    });
  }

  private async readStatistics(): Promise<void> {
    const statistics = await this.configService.getCacheStatistics();
    // The answer is keyed by the cache's name: { persons: { size: 2 } } becomes [{ size: 2, name:
    // 'persons' }].
    this.cacheStatistics.set(
      Object.entries(statistics).map(([name, values]) => ({ ...values, name })),
    );
  }

  /**
   * A failure of the action is logged and kept as a text instead of being passed on, so ngOnInit
   * can drop the promise. The old error goes at the start, and loading ends in either case.
   */
  private async run(action: () => Promise<void>): Promise<void> {
    this.loading.set(true);
    this.error.set(null);
    try {
      await action();
    } catch (error) {
      console.error('[configuration] The server did not answer on its caches', error);
      this.error.set(getErrorText(error));
    } finally {
      this.loading.set(false);
    }
  }
}

function sumOf(statistics: CacheStatistics[]): CacheStatistics {
  // The sum starts at 0, so the totals are 0 before the first statistics arrive.
  const sum = (key: keyof CacheStatistics) =>
    statistics.reduce((total, cache) => total + cache[key], 0);
  return {
    size: sum('size'),
    heapSize: sum('heapSize'),
    offHeapSize: sum('offHeapSize'),
    diskSize: sum('diskSize'),
  };
}
