import { Injectable } from '@angular/core';
import { Observable, Subscription } from 'rxjs';
import { NodeInfo } from './node-info';
import { Peer } from './peer';

export type ConnectionType = 'none' | 'unknown' | 'wifi' | 'cell' | 'ethernet';

export interface TryOnlineOptions {
  showLoadingToast?: boolean;
  showOnlineToast?: boolean;
  showOfflineToast?: boolean;
}

export interface ShowOfflineToastOptions {
  message?: string;
  showRetryButton?: boolean;
  showRetrySuccessToast?: boolean;
  showRetryLoadingToast?: boolean;
  onRetrySuccess?: () => void;
}

/** Knows which peer the application talks to and whether it can be reached. */
@Injectable({ providedIn: 'root' })
export class NetworkService {
  readonly onStart: Observable<Peer> = new Observable();
  /** The peer's address, when it differs from the one that this listener saw before. */
  readonly onPeerChanges: Observable<string> = new Observable();
  /** The current value first; null before any change. */
  readonly onNetworkStatusChanges: Observable<ConnectionType | null> = new Observable();
  readonly onResetNetworkCache: Observable<void> = new Observable();

  get started(): boolean {
    throw new Error('to come');
  }

  /** A copy. Setting it restarts the service on the given peer. */
  get peer(): Peer | undefined {
    throw new Error('to come');
  }

  set peer(_peer: Peer) {
    throw new Error('to come');
  }

  get connectionType(): ConnectionType {
    throw new Error('to come');
  }

  get online(): boolean {
    return this.connectionType !== 'none';
  }

  get offline(): boolean {
    return this.connectionType === 'none';
  }

  start(_peer?: Peer): Promise<void> {
    throw new Error('to come');
  }

  ready(): Promise<void> {
    throw new Error('to come');
  }

  stop(): Promise<void> {
    throw new Error('to come');
  }

  restart(_peer?: Peer): Promise<void> {
    throw new Error('to come');
  }

  /** Events "start", "peerChanged", "statusChanged" and "resetCache"; any other name is a hook, run by `emit`. */
  on<T = void>(_eventName: string, _callback: (arg: T) => unknown): Subscription {
    throw new Error('to come');
  }

  /** Runs the callbacks of a hook and waits for them; a failing one is logged. */
  emit<T>(_hookName: string, _arg?: T): Promise<void> {
    throw new Error('to come');
  }

  /** True when the application is online at the end. */
  tryOnline(_options?: TryOnlineOptions): Promise<boolean> {
    throw new Error('to come');
  }

  /** True when back online, false when not, nothing when the application was online already. */
  showOfflineToast(_options?: ShowOfflineToastOptions): Promise<boolean | undefined> {
    throw new Error('to come');
  }

  setForceOffline(_value?: boolean, _options?: { showToast?: boolean }): Promise<void> {
    throw new Error('to come');
  }

  checkPeerAlive(_peer?: Peer | string): Promise<NodeInfo | undefined> {
    throw new Error('to come');
  }

  checkPeerCompatible(
    _nodeInfo: NodeInfo | undefined,
    _options?: { showToast?: boolean },
  ): Promise<boolean> {
    throw new Error('to come');
  }

  getNodeInfo(_peer?: Peer | string): Promise<NodeInfo | undefined> {
    throw new Error('to come');
  }

  /** A JSON resource; a path is relative to the current peer. */
  get<T>(_path: string, _options?: Record<string, unknown>): Promise<T> {
    throw new Error('to come');
  }

  clearCache(_options?: { emitEvent?: boolean }): Promise<void> {
    throw new Error('to come');
  }

  showSelectPeerModal(_options?: {
    canCancel?: boolean;
    allowSelectDownPeer?: boolean;
  }): Promise<Peer | undefined> {
    throw new Error('to come');
  }

  getDefaultPeers(): Promise<Peer[]> {
    throw new Error('to come');
  }

  startRefreshTimer(): void {
    throw new Error('to come');
  }

  stopRefreshTimer(): void {
    throw new Error('to come');
  }

  onDeviceConnectionChanged(_type: string | null | undefined): Promise<void> {
    throw new Error('to come');
  }
}
