import { HttpClient } from '@angular/common/http';
import { DestroyRef, Injectable, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Platform } from '@ionic/angular/platform';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import {
  BehaviorSubject,
  Observable,
  Subject,
  Subscription,
  asapScheduler,
  distinctUntilChanged,
  filter,
  firstValueFrom,
  interval,
  map,
  merge,
  observeOn,
  switchMap,
  timer,
} from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { DeviceNetwork } from '@core/device/device-network';
import { VersionUtils, isNotNil, isNotNilOrBlank, noTrailingSlash, sleep } from '@core/functions';
import { ShowToastOptions, ToastResult, Toasts } from '@core/messages/toasts';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ResponseCache } from '@core/storage/response-cache';
import { ConnectionSequence } from './connection-sequence';
import { HttpGetOptions, NetworkUtils, NodeInfo, NodeInfoUtils } from './node-info';
import { Peer } from './peer';
import { PeerFinder, SelectPeerOptions } from './peer-finder';

export type ConnectionType = 'none' | 'unknown' | 'wifi' | 'cell' | 'ethernet';

export interface TryOnlineOptions {
  showLoadingToast?: boolean;
  showOnlineToast?: boolean;
  showOfflineToast?: boolean;
}

export interface ForceOfflineOptions {
  showToast?: boolean;
  /** Not the user's choice but the server's fault: it ends when the server answers again. */
  untilAnswer?: boolean;
}

export interface ShowOfflineToastOptions {
  message?: string;
  showRetryButton?: boolean;
  showRetrySuccessToast?: boolean;
  showRetryLoadingToast?: boolean;
  onRetrySuccess?: () => void;
}

type Hook = (arg: unknown) => unknown;

/** Between the two questions that a server must leave without an answer before it counts as silent. */
const SECOND_PROBE_MS = 2000;
/** A server that fell silent is asked again after so long, then after twice as long each time. */
const FIRST_RETURN_MS = 10_000;
/** A server that answers, but lets nobody in, sends the application offline again before that. */
const NEW_FAULT_MS = 60_000;

/** Knows which peer the application talks to and whether it can be reached. */
@Injectable({ providedIn: 'root' })
export class NetworkService {
  private readonly http = inject(HttpClient);
  private readonly environment = inject(ENVIRONMENT);
  private readonly device = inject(DeviceNetwork);
  private readonly settings = inject(LocalSettingsService);
  private readonly finder = inject(PeerFinder);
  private readonly sequence = inject(ConnectionSequence);
  private readonly responseCache = inject(ResponseCache);
  private readonly toastController = inject(ToastController);
  private readonly translate = inject(TranslateService);
  private readonly lifetime = inject(DestroyRef);
  private readonly mobile = inject(Platform).is('mobile');
  private readonly debug = !this.environment.production;
  private readonly refreshPeriod = this.mobile ? 600_000 : 300_000;

  private currentPeer?: Peer;
  private isStarted = false;
  private pendingStart?: Promise<void>;
  private forcedOffline = false;
  private isOfflineChosen = false;
  private deviceType?: ConnectionType;
  private deviceChanges?: Subscription;
  private refreshTimer?: Subscription;
  /** Servers that have answered a probe: the silence of others may only mean that they have nothing at its address. */
  private readonly answering = new Set<string>();
  private checking?: Promise<void>;
  /** When the server has answered again. */
  private returned = 0;
  /** Offers to try again, until the application is online. */
  private offlineToast?: HTMLIonToastElement;
  private readonly hooks = new Map<string, Hook[]>();

  private readonly starts = new Subject<Peer>();
  private readonly status = new BehaviorSubject<ConnectionType | null>(null);
  private readonly cacheResets = new Subject<void>();

  readonly onStart: Observable<Peer> = this.starts.asObservable();
  /** The peer's address, when it differs from the one that this listener saw before. */
  readonly onPeerChanges: Observable<string> = this.starts.pipe(
    map(({ url }) => url),
    filter(isNotNilOrBlank),
    distinctUntilChanged(),
  );
  /** The current value first; null before any change. */
  readonly onNetworkStatusChanges: Observable<ConnectionType | null> = this.status.asObservable();
  readonly onResetNetworkCache: Observable<void> = this.cacheResets.pipe(observeOn(asapScheduler));
  /** Parts of the page that tell of a lost connection themselves: a message would only cover it. */
  readonly offlineNotices = new Set<object>();

  constructor() {
    this.sequence.join('device', () => this.followDevice());
    this.sequence.join('peer', (chosen) => this.connectTo(chosen));
  }

  get started(): boolean {
    return this.isStarted;
  }

  /** A copy. Setting it restarts the service on the given peer. */
  get peer(): Peer | undefined {
    return this.currentPeer?.clone();
  }

  set peer(peer: Peer) {
    void this.restart(peer);
  }

  get connectionType(): ConnectionType {
    if (this.forcedOffline || !this.isDeviceConnected) return 'none';
    return (this.isStarted && this.deviceType) || 'unknown';
  }

  get online(): boolean {
    return this.connectionType !== 'none';
  }

  get offline(): boolean {
    return this.connectionType === 'none';
  }

  start(peer?: Peer): Promise<void> {
    if (this.isStarted) return Promise.resolve();
    this.pendingStart ??= this.startNow(peer).finally(() => (this.pendingStart = undefined));
    return this.pendingStart;
  }

  /** Offline, everything is ready once the peer is known. */
  ready(): Promise<void> {
    return this.offline && this.currentPeer ? Promise.resolve() : this.start();
  }

  async stop(): Promise<void> {
    this.halt();
    this.currentPeer = undefined;
  }

  async restart(peer?: Peer): Promise<void> {
    await this.pendingStart?.catch(() => undefined);
    if (this.isStarted) await this.stop();
    return this.start(peer);
  }

  /** Events "start", "peerChanged", "statusChanged" and "resetCache"; any other name is a hook, run by `emit`. */
  on<T = void>(eventName: string, callback: (arg: T) => unknown): Subscription {
    const call = (arg?: unknown) => void callback(arg as T);
    switch (eventName) {
      case 'start':
        return this.onStart.subscribe(() => call());
      case 'peerChanged':
        return this.onPeerChanges.subscribe(() => call());
      case 'statusChanged':
        return this.onNetworkStatusChanges.subscribe(call);
      case 'resetCache':
        return this.onResetNetworkCache.subscribe(() => call());
      default:
        return this.addHook(eventName, callback as Hook);
    }
  }

  /** Runs the callbacks of a hook and waits for them; a failing one is logged. */
  async emit<T>(hookName: string, arg?: T): Promise<void> {
    const callbacks = this.hooks.get(hookName) ?? [];
    if (!callbacks.length) return;
    console.info(`[network-service] Trigger ${hookName} hook: ${callbacks.length} callbacks`);
    await Promise.all(
      callbacks.map(async (callback) => {
        try {
          await callback(arg);
        } catch (error) {
          console.error(`Error while executing hook ${hookName}`, error);
        }
      }),
    );
  }

  /** True when the application is online at the end. */
  async tryOnline(options: TryOnlineOptions = {}): Promise<boolean> {
    // The device may have found its connection again without telling.
    const wasOffline = this.offline;
    await this.onDeviceConnectionChanged(await this.device.type());
    if (!this.forcedOffline) return wasOffline && this.online;
    if (!this.isDeviceConnected) return false;

    const hideLoadingToast = await this.showLoadingToast(options);
    try {
      const peer = await this.finder.stored();
      if (!peer) return false;
      await this.reconnect(peer);
    } catch (error) {
      console.error('[network] Unable to go online: ', error);
    }
    await hideLoadingToast();

    if (this.online && options.showOnlineToast !== false) {
      await this.showToast({ type: 'info', message: 'NETWORK.INFO.ONLINE' });
    }
    if (this.offline && options.showOfflineToast) {
      return !!(await this.showOfflineToast({ showRetryButton: false }));
    }
    return this.isStarted && this.online;
  }

  /** True when back online, false when not, nothing when the application was online already. */
  async showOfflineToast(options: ShowOfflineToastOptions = {}): Promise<boolean | undefined> {
    if (this.online) return undefined;
    const { message = 'ERROR.NETWORK_REQUIRED', showRetryButton = true } = options;
    void this.offlineToast?.dismiss();
    if (showRetryButton) {
      const text = this.translate.instant('NETWORK.BTN_CHECK_ALIVE');
      const result = await this.showToast({
        type: 'warning',
        message,
        duration: 100_000,
        buttons: [{ text, role: 'refresh' }],
        showCloseButton: true,
        onWillPresent: (toast) => (this.offlineToast = toast),
      });
      if (result?.role !== 'refresh') return this.online;
      if (await this.retry(options)) return true;
    }
    void this.showToast({ type: 'error', message, showCloseButton: showRetryButton });
    return false;
  }

  /** Leaving the mode connects anew. */
  async setForceOffline(value = true, options?: ForceOfflineOptions): Promise<void> {
    if (value === this.forcedOffline) return;
    this.applyForceOffline(value, options);
    // Soon after a return, the wait for that one goes on.
    const isNewFault = Date.now() > this.returned + NEW_FAULT_MS;
    if (options?.untilAnswer && isNewFault) void this.awaitAnswer();
    if (!value && this.isDeviceConnected) await this.restart();
  }

  async checkPeerAlive(peer?: Peer | string): Promise<NodeInfo | undefined> {
    const target = peer ?? this.currentPeer ?? (await this.finder.stored());
    if (!target) return undefined;
    const url = typeof target === 'string' ? target : target.url;
    const nodeInfo = await this.getNodeInfo(target).catch(() => {
      if (this.debug) console.debug('[network] Cannot get /api/node/info from peer');
      return undefined;
    });
    if (nodeInfo) this.answering.add(url);
    return nodeInfo;
  }

  /** For who waits for an answer in vain: goes offline when the server gives none here, either. */
  checkPeer(): Promise<void> {
    this.checking ??= this.probe()
      .then((nodeInfo) => this.follow(nodeInfo))
      .finally(() => (this.checking = undefined));
    return this.checking;
  }

  async checkPeerCompatible(
    nodeInfo: NodeInfo | undefined,
    options?: { showToast?: boolean },
  ): Promise<boolean> {
    const version = this.environment.peerMinVersion;
    if (!version) return true;
    const { softwareVersion } = nodeInfo ?? {};
    if (softwareVersion && VersionUtils.isCompatible(version, softwareVersion)) return true;
    if (options?.showToast !== false) {
      await this.showToast({
        type: 'error',
        message: 'NETWORK.ERROR.NOT_COMPATIBLE_PEER',
        messageParams: { version },
        showCloseButton: true,
      });
    }
    return false;
  }

  async getNodeInfo(peer?: Peer | string): Promise<NodeInfo | undefined> {
    const target = peer ?? this.currentPeer;
    return target ? NodeInfoUtils.getNodeInfo(this.http, target) : undefined;
  }

  /** A JSON resource; a path is relative to the current peer. */
  async get<T>(path: string, options?: HttpGetOptions): Promise<T> {
    if (/^https?:\/\//.test(path)) return NetworkUtils.getResource<T>(this.http, path, options);
    if (!this.currentPeer) throw new Error(`[network] No peer to get ${path} from`);
    const url = `${noTrailingSlash(this.currentPeer.url)}/${path.replace(/^\//, '')}`;
    return NetworkUtils.getResource<T>(this.http, url, options);
  }

  async clearCache(options?: { emitEvent?: boolean }): Promise<void> {
    console.info('[network] Clearing all caches...');
    await this.responseCache.clearAll();
    if (options?.emitEvent !== false) this.cacheResets.next();
  }

  showSelectPeerModal(options?: SelectPeerOptions): Promise<Peer | undefined> {
    return this.finder.ask(options);
  }

  async getDefaultPeers(): Promise<Peer[]> {
    return this.finder.defaultPeers();
  }

  startRefreshTimer(): void {
    if (this.refreshTimer) return;
    console.info(`[network] Starting refresh timer, every ${this.refreshPeriod}ms`);
    this.refreshTimer = interval(this.refreshPeriod).subscribe(() => void this.refresh());
  }

  stopRefreshTimer(): void {
    if (this.debug && this.refreshTimer) console.debug('[network] Refresh timer stopped');
    this.refreshTimer?.unsubscribe();
    this.refreshTimer = undefined;
  }

  async onDeviceConnectionChanged(type: string | null | undefined): Promise<void> {
    const newType = normalize(type);
    if (newType === this.deviceType) return;
    this.deviceType = newType;
    if (this.forcedOffline) {
      if (newType === 'none') this.halt();
      else void this.refresh();
      return;
    }
    this.announceStatus(newType);
    if (newType === 'none') this.loseDeviceConnection();
    else if (this.currentPeer && !this.isStarted && !this.pendingStart) await this.restart();
  }

  private get isDeviceConnected(): boolean {
    return this.deviceType !== 'none';
  }

  private async startNow(peer?: Peer): Promise<void> {
    console.info('[network] Starting network...');
    try {
      await this.sequence.connect(peer, () => this.online);
    } catch (error) {
      console.error(error instanceof Error ? error.message : error);
      this.isStarted = false;
      throw error;
    }
  }

  /** For the whole life of the application: a device that is disconnected must be able to tell when it is back. */
  private async followDevice(): Promise<void> {
    await this.settings.ready(); // with the language of the first message
    this.deviceChanges ??= this.device
      .changes()
      .subscribe((type) => void this.onDeviceConnectionChanged(type));
    await this.onDeviceConnectionChanged(await this.device.type());
  }

  private async connectTo(chosen?: Peer): Promise<Peer> {
    let answer: NodeInfo | undefined;
    const isAlive = async (peer: Peer) => (answer = await this.checkPeerAlive(peer));
    const peer = chosen ?? (await this.finder.find(isAlive));
    this.currentPeer = peer;
    this.isStarted = this.isDeviceConnected;
    this.starts.next(peer);
    await this.settings.ready();
    await this.settings.apply({ peerUrl: peer.url });
    this.startRefreshTimer();
    // The device may have lost or found its connection meanwhile.
    this.isStarted = this.isDeviceConnected;
    const isNew = !this.answering.has(peer.url);
    if (answer) void this.follow(answer);
    else if (isNew && this.environment.peerMinVersion) void this.refresh();
    return peer;
  }

  /** The peer stays known: it is where the application comes back to. */
  private halt(): void {
    this.isStarted = false;
    if (this.isLeftToUser && this.offline) this.stopRefreshTimer();
  }

  private loseDeviceConnection(): void {
    this.forcedOffline = this.isLeftToUser;
    const message = this.isLeftToUser ? 'NETWORK.INFO.OFFLINE_HELP' : 'NETWORK.INFO.OFFLINE';
    this.tellOffline(message);
    this.halt();
  }

  private applyForceOffline(value: boolean, options?: ForceOfflineOptions): void {
    const previousType = this.connectionType;
    this.forcedOffline = value;
    this.isOfflineChosen = value && !options?.untilAnswer;
    const { connectionType } = this;
    if (connectionType === previousType) return;
    this.announceStatus(connectionType);
    if (connectionType === 'none' && options?.showToast !== false) {
      this.tellOffline('NETWORK.INFO.OFFLINE_HELP');
    }
  }

  private tellOffline(message: string): void {
    if (!this.offlineNotices.size) void this.showToast({ message });
  }

  private announceStatus(type: ConnectionType): void {
    console.info(`[network] Connection changed to {${type}}`);
    if (type !== 'none') void this.offlineToast?.dismiss();
    this.status.next(type);
  }

  /** Ends when the connection is complete: the user authenticated, lists and held mutations on their way. */
  private async reconnect(peer: Peer): Promise<void> {
    console.info('[network] Checking connection to pod...');
    const nodeInfo = await this.probe(peer);
    if (!nodeInfo || !(await this.checkPeerCompatible(nodeInfo))) return;
    this.applyForceOffline(false);
    await this.restart(peer);
    await this.sequence.settled();
    await this.emit('beforeTryOnlineFinish', this.online);
  }

  private async retry(options: ShowOfflineToastOptions): Promise<boolean> {
    if (this.online) return true;
    const isOnline = await this.tryOnline({
      showOfflineToast: false,
      showOnlineToast: options.showRetrySuccessToast ?? true,
      showLoadingToast: options.showRetryLoadingToast ?? true,
    });
    if (isOnline && options.onRetrySuccess) setTimeout(options.onRetrySuccess);
    return isOnline;
  }

  /** Whoever has chosen to work offline says when that ends. */
  private get staysOffline(): boolean {
    return this.isOfflineChosen || (this.isLeftToUser && this.offline);
  }

  /**
   * On a phone, whose connection comes and goes, the user decides when to go online again. One that was not prepared for
   * work without network has nothing to choose from until then.
   */
  private get isLeftToUser(): boolean {
    return this.mobile && this.settings.hasOfflineFeature();
  }

  private async refresh(): Promise<void> {
    if (this.staysOffline) return;
    console.info('[network] Checking connection to pod...');
    const nodeInfo = await this.probe();
    if (nodeInfo || this.answering.has(this.currentPeer?.url ?? '')) await this.follow(nodeInfo);
  }

  /** A lost answer says nothing: the server is asked once more. */
  private probe(peer?: Peer): Promise<NodeInfo | undefined> {
    const second = timer(SECOND_PROBE_MS).pipe(
      takeUntilDestroyed(this.lifetime),
      switchMap(() => this.checkPeerAlive(peer)),
    );
    const answers = merge(this.checkPeerAlive(peer), second).pipe(filter(isNotNil));
    return firstValueFrom(answers, { defaultValue: undefined });
  }

  private async follow(nodeInfo: NodeInfo | undefined): Promise<void> {
    if (this.lifetime.destroyed) return;
    // Who is offline has been told why.
    const showToast = this.online;
    const isUsable = !!nodeInfo && (await this.checkPeerCompatible(nodeInfo, { showToast }));
    if (this.staysOffline) return;
    if (isUsable && this.offline) {
      this.returned = Date.now();
      this.applyForceOffline(false);
      await this.restart();
    } else if (!isUsable && this.online) {
      this.applyForceOffline(true, { untilAnswer: true });
      this.halt();
      if (!nodeInfo) void this.awaitAnswer();
    }
  }

  /** A line that was silent for a minute is back before the refresh timer asks. */
  private async awaitAnswer(): Promise<void> {
    for (let pause = FIRST_RETURN_MS; pause < this.refreshPeriod; pause *= 2) {
      await sleep(pause);
      if (this.online || this.staysOffline) return;
      await this.refresh();
    }
  }

  private addHook(name: string, callback: Hook): Subscription {
    this.hooks.set(name, [...(this.hooks.get(name) ?? []), callback]);
    return new Subscription(() => {
      const others = this.hooks.get(name)?.filter((other) => other !== callback) ?? [];
      this.hooks.set(name, others);
    });
  }

  /** Gives what hides the toast again, after the time it takes to read it. */
  private async showLoadingToast(options: TryOnlineOptions): Promise<() => Promise<void>> {
    if (options.showLoadingToast === false) return async () => undefined;
    const start = Date.now();
    let toast: HTMLIonToastElement | undefined;
    await this.showToast({
      message: 'NETWORK.INFO.RETRY_TO_CONNECT',
      duration: 10_000,
      onWillPresent: (presented) => (toast = presented),
    });
    return async () => {
      await sleep(2000 - (Date.now() - start));
      await toast?.dismiss();
    };
  }

  private showToast(options: ShowToastOptions): Promise<ToastResult | void> {
    return Toasts.show(this.toastController, this.translate, options);
  }
}

function normalize(type: string | null | undefined): ConnectionType {
  const name = type?.toLowerCase() || 'unknown';
  return name.startsWith('cell') ? 'cell' : (name as ConnectionType);
}
