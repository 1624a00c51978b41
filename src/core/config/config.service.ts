import { inject, Injectable } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import type { OperationVariables } from '@apollo/client/core';
import type { DocumentNode } from 'graphql';
import { Observable, ReplaySubject, take, takeUntil } from 'rxjs';
import { FileService } from '@core/device/file.service';
import { appError, isNotNil, isString } from '@core/functions';
import { FetchPolicy } from '@core/graphql/graphql-options';
import { ShowToastOptions, ToastResult, Toasts } from '@core/messages/toasts';
import { EntityUtils } from '@core/model';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import { ANSWER_TIMEOUT } from '@core/network/node-info';
import { KeyValueStorage } from '@core/storage/key-value-storage';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { embedImages } from './config-images';
import {
  CACHE_STATISTICS_QUERY,
  CLEAR_CACHE_QUERY,
  CONFIGURATION_QUERY,
  SAVE_CONFIGURATION_MUTATION,
} from './config.queries';
import { Configuration, ConfigurationSource } from './configuration';
import { CoreConfigOptions, EXTRA_CONFIG_OPTIONS } from './core-config-options';
import { updateModelEnumerations } from './model-enumerations';
import { LoadSoftwareOptions, SoftwareService } from './software.service';

/** What a server tells of one of its caches. */
export interface CacheStatistics {
  size: number;
  heapSize: number;
  offHeapSize: number;
  diskSize: number;
}

export interface LoadConfigOptions {
  query?: DocumentNode;
  variables?: OperationVariables;
  fetchPolicy?: FetchPolicy;
  timeout?: number;
}

/** Copies of older versions don't tell whose they are. */
type StoredConfiguration = ConfigurationSource & { peerUrl?: string };

const STORAGE_KEY = 'configuration';
const STORE_DELAY_MS = 1000;
const LOAD_ERROR = appError('LOAD_CONFIG_ERROR');
const LOAD_CACHE_ERROR = { ...LOAD_ERROR, message: 'CONFIGURATION.ERROR.LOAD_CACHE' };
const CLEAR_CACHE_ERROR = { ...LOAD_ERROR, message: 'CONFIGURATION.ERROR.CLEAR_CACHE' };
const SAVE_ERROR = appError('SAVE_CONFIG_ERROR');

/** Publishes the server's configuration, from the device while the server does not answer. */
@Injectable({ providedIn: 'root' })
export class ConfigService extends SoftwareService<Configuration> {
  private readonly storage = inject(KeyValueStorage);
  private readonly network = inject(NetworkService);
  private readonly sequence = inject(ConnectionSequence);
  private readonly platform = inject(Platform);
  private readonly files = inject(FileService);
  private readonly toastController = inject(ToastController);
  private readonly translate = inject(TranslateService);

  private readonly published = new ReplaySubject<Configuration>(1);
  private current?: Configuration;
  /** The server that the current configuration belongs to. */
  private peerUrl?: string;
  private _started = false;
  private starting?: Promise<void>;
  /** Set when another load was asked for while one was running: its result is of an older server. */
  private outdated = false;

  /** For the configuration editor. */
  readonly optionDefs: FormFieldDefinition[] = Object.values({
    ...CoreConfigOptions,
    ...inject(EXTRA_CONFIG_OPTIONS, { optional: true }),
  });

  constructor() {
    super();
    this.graphql.onStart.subscribe(() => {
      this.leaveFormerServer();
      void this.restart();
    });
    void this.recallEnumerations();
    if (this.graphql.started) void this.start();
  }

  /** The current configuration first, never an empty one. */
  get config(): Observable<Configuration> {
    if (!this._started) void this.start();
    return this.published.asObservable();
  }

  get started(): boolean {
    return this._started;
  }

  start(): Promise<void> {
    if (this._started) return Promise.resolve();
    this.starting ??= this.publishConfiguration().finally(() => (this.starting = undefined));
    return this.starting;
  }

  ready(): Promise<void> {
    return this.start();
  }

  stop(): void {
    this._started = false;
  }

  restart(): Promise<void> {
    this.outdated = true;
    this.stop();
    return this.start();
  }

  override load(_id?: number, options?: LoadSoftwareOptions): Promise<Configuration | undefined> {
    console.warn(
      '[config] Invalid call of configService.load(id). Please use loadDefault() instead',
    );
    return this.loadDefault({ fetchPolicy: options?.fetchPolicy });
  }

  async loadDefault(options?: LoadConfigOptions): Promise<Configuration | undefined> {
    const { data } = await this.graphql.query<{ data?: ConfigurationSource | null }>({
      query: options?.query ?? CONFIGURATION_QUERY,
      variables: options?.variables,
      fetchPolicy: options?.fetchPolicy,
      timeout: options?.timeout,
      error: LOAD_ERROR,
    });
    return Configuration.fromObject(data) ?? undefined;
  }

  /** Gives the configuration as the server has it now, or as it was saved when that can't be read. */
  override async save(config: Configuration): Promise<Configuration> {
    const { saveConfiguration } = await this.graphql.mutate<{
      saveConfiguration?: ConfigurationSource;
    }>({
      mutation: SAVE_CONFIGURATION_MUTATION,
      variables: { config: withoutImages(config).asObject() },
      error: SAVE_ERROR,
    });
    EntityUtils.copyIdAndUpdateDate(saveConfiguration, config);

    const saved = (await this.loadAfterSave()) ?? Configuration.fromObject(saveConfiguration);
    if (saved && saved.label === this.current?.label) this.publish(saved.clone());
    return saved ?? config;
  }

  async getCacheStatistics(): Promise<Record<string, CacheStatistics>> {
    const { cacheStatistics } = await this.graphql.query<{
      cacheStatistics: Record<string, CacheStatistics>;
    }>({ query: CACHE_STATISTICS_QUERY, fetchPolicy: 'network-only', error: LOAD_CACHE_ERROR });
    return cacheStatistics;
  }

  /** Empties the named cache of the server, or all of them. */
  async clearCache(options?: { cacheName?: string }): Promise<unknown> {
    const { clearCache } = await this.graphql.query<{ clearCache: unknown }>({
      query: CLEAR_CACHE_QUERY,
      variables: { name: options?.cacheName },
      fetchPolicy: 'network-only',
      error: CLEAR_CACHE_ERROR,
    });
    return clearCache;
  }

  showToast(options: ShowToastOptions): Promise<ToastResult | void> {
    return Toasts.show(this.toastController, this.translate, options);
  }

  /** A failure here is none of the save. */
  private async loadAfterSave(): Promise<Configuration | undefined> {
    try {
      return await this.loadDefault({ fetchPolicy: 'network-only' });
    } catch (error) {
      console.warn('[config] Unable to read what was saved', error);
      return undefined;
    }
  }

  private async publishConfiguration(): Promise<void> {
    console.info('[config] Starting configuration...');
    try {
      let config: Configuration;
      do {
        await this.graphql.ready();
        this.outdated = false;
        config = await this.loadOrRestoreLocally();
      } while (this.outdated);
      this.publish(config);
      this._started = true;
    } catch (error) {
      console.error('[config] Unable to start', error);
    }
  }

  /** At once: the former server's identifiers and options must not decide what the new one is asked for. */
  private leaveFormerServer(): void {
    const isKnown = this.current || this.peerUrl;
    if (isKnown && this.peerUrl !== this.network.peer?.url) this.publish(this.defaults());
  }

  /** Pages open before a slow server answers: until then, they know its profiles and records as at the last start. */
  private async recallEnumerations(): Promise<void> {
    const stored = await this.readStored();
    if (!stored || this.current || this.isOfAnother(stored)) return;
    this.peerUrl = stored.peerUrl;
    updateModelEnumerations(Configuration.fromObject(stored));
  }

  private async loadOrRestoreLocally(): Promise<Configuration> {
    const loaded = this.graphql.started ? await this.loadFromServer() : undefined;
    if (!loaded) this.loadOnceReadable();
    if (!loaded || !isComplete(loaded)) {
      return (await this.restoreLocally()) ?? loaded ?? this.defaults();
    }
    if (!this.outdated) this.storeSoon(loaded, this.network.peer?.url);
    return loaded;
  }

  private async loadFromServer(): Promise<Configuration | undefined> {
    try {
      return await this.loadDefault({ fetchPolicy: 'network-only', timeout: ANSWER_TIMEOUT });
    } catch (error) {
      console.error('[config] Unable to load the configuration', error);
      return undefined;
    }
  }

  /** Each new connection loads it anyway. */
  private loadOnceReadable(): void {
    this.sequence.onReadable
      .pipe(take(1), takeUntil(this.graphql.onStart))
      .subscribe(() => void this.restart());
  }

  private publish(config: Configuration): void {
    config.label ||= this.environment.name;
    if (config.name === config.label) config.name = undefined;
    updateModelEnumerations(config);
    this.current = config;
    this.peerUrl = this.network.peer?.url;
    this.published.next(config);
  }

  private defaults(): Configuration {
    return Configuration.fromObject(this.environment as ConfigurationSource);
  }

  /** Nothing when the device has none of this server. */
  private async restoreLocally(): Promise<Configuration | undefined> {
    const stored = await this.readStored();
    return stored && !this.isOfAnother(stored) ? Configuration.fromObject(stored) : undefined;
  }

  private isOfAnother({ peerUrl }: StoredConfiguration): boolean {
    const current = this.network.peer?.url;
    return !!current && !!peerUrl && peerUrl !== current;
  }

  /** What cannot be read counts as none. */
  private async readStored(): Promise<StoredConfiguration | null> {
    try {
      const stored = await this.storage.get<StoredConfiguration | string>(STORAGE_KEY);
      return isString(stored) ? JSON.parse(stored) : stored;
    } catch (error) {
      console.error('[config] Failed to parse config found in local storage:', error);
      return null;
    }
  }

  private storeSoon(config: Configuration, peerUrl: string | undefined): void {
    setTimeout(() => {
      this.storeLocally(config, peerUrl).catch((error) => {
        console.error('[config] Unable to store the configuration', error);
      });
    }, STORE_DELAY_MS);
  }

  /** On a phone, with its images: on a copy, since the screens show the published one. */
  private async storeLocally(config: Configuration, peerUrl?: string): Promise<void> {
    const copy = config.clone();
    if (this.network.online && this.platform.is('mobile')) {
      const screen = { maxWidth: this.platform.width(), maxHeight: this.platform.height() };
      await embedImages(copy, (url, options) => this.files.getImage(url, options), screen);
    }
    await this.storage.set(STORAGE_KEY, { ...copy.asObject(), peerUrl });
  }
}

/** The server keeps its images: they come with its present address, which it would keep for good. */
function withoutImages(config: Configuration): Configuration {
  const target = config.clone();
  target.smallLogo = target.largeLogo = target.backgroundImages = undefined;
  target.partners?.forEach((partner) => (partner.logo = undefined));
  return target;
}

/** Anything else is no server's configuration, and must not replace a good one on the device. */
function isComplete({ id, label }: Configuration): boolean {
  return isNotNil(id) && !!label;
}
