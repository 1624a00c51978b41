import { inject } from '@angular/core';
import { ApolloClient } from '@apollo/client/core';
import { ApolloLink } from '@apollo/client/link';
import { Platform } from '@ionic/angular/platform';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import {
  Observable,
  Subject,
  delay,
  exhaustMap,
  filter,
  firstValueFrom,
  merge,
  skip,
  throttleTime,
  timer,
} from 'rxjs';
import { TabLogin } from '@core/account/tab-login';
import { ENVIRONMENT } from '@core/config/environment';
import { GRAPHQL_TYPE_POLICIES } from '@core/config/graphql-type-policies';
import { pageHidden } from '@core/device/page-hidden';
import { AppError, appError } from '@core/functions';
import { Toasts } from '@core/messages/toasts';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { ConnectionType, NetworkService } from '@core/network/network.service';
import { ANSWER_TIMEOUT } from '@core/network/node-info';
import type { Peer } from '@core/network/peer';
import { StorageService } from '@core/storage/storage.service';
import { EarlierReadings } from './earlier-readings';
import { mapFailure } from './error-mapping';
import { GraphqlTransport } from './graphql-transport';
import { lateAnswersLink } from './links/late-answers-link';
import { RefusedMutation } from './links/mutation-tracker-link';
import { portionsLink } from './links/portions-link';
import { ObservableCache } from './observable-cache';
import { CachePersistence } from './persistent-cache';

/** Pages that have lost an answer ask again after such a pause, and after twice as long each time that fails. */
const FIRST_PAUSE_MS = 500;
const LONGEST_PAUSE_MS = 60_000;

/**
 * The life of the GraphQL client: built once, pointed at a server each time the connection is made anew, with the
 * credentials that the account service hands in.
 */
export abstract class GraphqlClientService {
  protected readonly network = inject(NetworkService);
  protected readonly environment = inject(ENVIRONMENT);
  protected readonly debug = !this.environment.production;
  private readonly sequence = inject(ConnectionSequence);
  protected readonly transport = inject(GraphqlTransport);
  private readonly storage = inject(StorageService);
  private readonly tabLogin = inject(TabLogin);
  private readonly platform = inject(Platform);
  private readonly typePolicies = inject(GRAPHQL_TYPE_POLICIES, { optional: true });
  private readonly toastController = inject(ToastController);
  private readonly translate = inject(TranslateService);

  private apollo?: ApolloClient;
  private readings?: EarlierReadings;
  private persistence?: CachePersistence;
  private isStarted = false;
  /** How often the client was stopped, which ends all that is under way. */
  protected stops = 0;
  private pendingStart?: Promise<void>;
  private pause = FIRST_PAUSE_MS;
  private nextAttempt = 0;
  private readonly starts = new Subject<void>();
  private readonly failedStarts = new Subject<void>();
  protected readonly networkErrors = new Subject<AppError>();
  protected readonly listsResumed = new Subject<void>();

  /**
   * The client speaks to its server, nobody is authenticated yet. What needs the login joins the connection sequence
   * instead, as the account service does.
   */
  readonly onStart = this.starts.asObservable();
  readonly onNetworkError = this.networkErrors.asObservable();

  constructor() {
    this.sequence.join('client', (peer) => this.restart(peer));
    this.sequence.join('lists', () => this.listsResumed.next());
    this.sequence.join('mutations', () => this.releaseMutations());
    this.network.on('resetCache', () => this.ready().then(() => this.clearCache()));
    this.network.on<ConnectionType | null>(
      'statusChanged',
      (type) => type === 'none' && this.onNetworkLost(),
    );
    merge(this.lostAnswers(), this.lostNetwork()).subscribe(
      () => void this.sequence.retryReading(),
    );
    this.transport.tracker.onRestored.subscribe(() => this.sendWaitingMutations());
    this.transport.tracker.onRefused.subscribe((refused) => void this.showRefusal(refused));
  }

  get started(): boolean {
    return this.isStarted;
  }

  get client(): ApolloClient | undefined {
    return this.apollo;
  }

  get cache(): ObservableCache | undefined {
    return this.apollo?.cache as ObservableCache | undefined;
  }

  /** Never rejects: a failure is logged, and the next connection tries again. */
  start(peer?: Peer): Promise<void> {
    if (this.isStarted) return Promise.resolve();
    this.pendingStart ??= this.startNow(peer).finally(() => (this.pendingStart = undefined));
    return this.pendingStart;
  }

  ready(): Promise<void> {
    return this.start();
  }

  async stop(): Promise<void> {
    console.info('[graphql] Stopping graphql service...');
    this.isStarted = false;
    this.stops++;
    await this.resetClient();
  }

  async restart(peer?: Peer): Promise<void> {
    if (this.isStarted) {
      if (!peer || peer.url === this.transport.peerUrl) this.keepReadings();
      else this.readings?.forget();
      await this.stop();
    }
    return this.start(peer);
  }

  setAuthToken(token: string | null | undefined): void {
    this.setCredential('authToken', 'token', token);
  }

  setAuthBasic(credentials: string | null | undefined): void {
    this.setCredential('authBasic', 'basic', credentials);
  }

  /** Asked when the server no longer accepts the token. Requests that were refused are then sent again. */
  setTokenRenewal(renew: () => Promise<unknown>): void {
    this.transport.renewToken = renew;
  }

  /**
   * Public key of who is logged in, online or offline; nothing after a logout, but kept while the account service
   * restarts. Mutations that are held back belong to their user, and are sent when the same one is there again.
   */
  setUser(pubkey: string | null | undefined): void {
    this.transport.user = pubkey ?? undefined;
    if (pubkey) this.transport.lastUser = pubkey;
    this.sendWaitingMutations();
    this.transport.queue.release();
  }

  async clearCache(client = this.apollo): Promise<void> {
    this.readings?.forget();
    // Not the client's own reset, which rejects the queries under way.
    await client?.cache.reset();
  }

  async resetClient(client = this.apollo): Promise<void> {
    if (!client) return;
    client.stop();
    await client.clearStore();
    await client.cache.reset();
  }

  /** Waits for a start under way or to come. Fails when there is no hope of one: offline, with no client. */
  protected async whenStarted(): Promise<void> {
    while (!this.isStarted) {
      if (this.network.offline && !this.pendingStart) {
        throw appError('UNKNOWN_NETWORK_ERROR', 'ERROR.NOT_ON_DEVICE');
      }
      const statusChanges = this.network.onNetworkStatusChanges.pipe(skip(1));
      await firstValueFrom(merge(this.starts, this.failedStarts, statusChanges));
    }
  }

  private async startNow(chosenPeer?: Peer): Promise<void> {
    console.info('[graphql] Starting graphql...');
    try {
      await this.connect(chosenPeer ?? (await this.findPeer()));
      if (this.network.offline) this.recallReadings();
      this.isStarted = true;
      this.starts.next();
      console.info('[graphql] Starting graphql [OK]');
    } catch (error) {
      console.error(error instanceof Error ? error.message : error);
      this.failedStarts.next();
    }
  }

  /** Going offline doesn't forget the peer, so that the client can also be built without network. */
  private async findPeer(): Promise<Peer> {
    if (!this.network.peer) await this.network.ready();
    if (this.network.peer) return this.network.peer;
    throw new Error('[graphql] Missing peer. Unable to start graphql service');
  }

  private async connect(peer: Peer): Promise<void> {
    this.transport.connectTo(peer);
    if (this.apollo) return;
    this.apollo = await this.createClient();
    if (this.transport.isDesktop) this.transport.tracker.restore();
  }

  private async createClient(): Promise<ApolloClient> {
    const cache = new ObservableCache({ typePolicies: this.typePolicies ?? undefined });
    this.readings = new EarlierReadings(cache);
    if (this.environment.persistCache) await this.persistCache(cache, this.readings);
    return new ApolloClient({
      cache,
      link: ApolloLink.from([
        lateAnswersLink(cache, () => this.transport.user),
        portionsLink(cache),
        this.transport.link,
      ]),
      devtools: { enabled: this.debug },
    });
  }

  private async persistCache(cache: ObservableCache, readings: EarlierReadings): Promise<void> {
    console.info('[graphql] Starting persistence cache...');
    const persistence = new CachePersistence(
      cache,
      readings,
      this.storage,
      () => this.transport.peerUrl,
      () => !!this.transport.user && this.tabLogin.isCurrent,
    );
    await persistence.restore();
    this.persistence = persistence;
    persistence.follow(this.platform.is('android') ? pageHidden : undefined);
  }

  private setCredential(
    name: 'authToken' | 'authBasic',
    label: string,
    value: string | null | undefined,
  ): void {
    const action = value ? 'Apply' : 'Remove';
    const preposition = value ? 'to' : 'from';
    console.info(`[graphql] ${action} ${label} authentication ${preposition} headers`);
    this.transport.setCredential(name, value || undefined);
    if (!value) void this.clearCache();
  }

  /** A failed request may be the server's end or only the request's: the server's own answer tells. */
  private lostAnswers(): Observable<unknown> {
    const isOnline = filter(() => this.network.online);
    return this.networkErrors.pipe(
      // The last one counts, too: the first may be of before a connection, or of an attempt that is over.
      throttleTime(300, undefined, { leading: true, trailing: true }),
      isOnline,
      exhaustMap(() => this.network.checkPeer()),
      isOnline,
      exhaustMap(() => timer(this.nextPause())),
    );
  }

  /** The questions under way end first, so that their pages can ask the device. */
  private lostNetwork(): Observable<unknown> {
    return this.network.onNetworkStatusChanges.pipe(
      filter((type) => type === 'none'),
      delay(FIRST_PAUSE_MS),
    );
  }

  private nextPause(): number {
    const isNewFault = Date.now() > this.nextAttempt + ANSWER_TIMEOUT;
    this.pause = isNewFault ? FIRST_PAUSE_MS : Math.min(2 * this.pause, LONGEST_PAUSE_MS);
    this.nextAttempt = Date.now() + this.pause;
    return this.pause;
  }

  private onNetworkLost(): void {
    this.recallReadings();
    this.holdMutations();
  }

  private keepReadings(): void {
    this.readings?.keep();
    void this.persistence?.write();
  }

  /** At once on the device, too: at sea, the application may be closed at any time. */
  private recallReadings(): void {
    this.readings?.recall();
    void this.persistence?.write();
  }

  private holdMutations(): void {
    if (!this.transport.isDesktop) return;
    this.transport.queue.close();
    this.sendWaitingMutations();
  }

  private releaseMutations(): void {
    if (!this.transport.isDesktop) return;
    this.sendWaitingMutations();
    this.transport.queue.open();
  }

  /** What could not be sent goes through the client once more; a closed queue holds it in its old place. */
  private sendWaitingMutations(): void {
    this.transport.tracker
      .waiting()
      .forEach(({ query, variables, getContext }) =>
        this.apollo
          ?.mutate({ mutation: query, variables, context: getContext() })
          .catch((error) => mapFailure(error)),
      );
  }

  private async showRefusal({ recordName, error, givenUp }: RefusedMutation): Promise<void> {
    const reason = mapFailure(error) as Partial<AppError> | string;
    const key = typeof reason === 'string' ? reason : reason.message;
    const text: string = key ? this.translate.instant(key) : '';
    await Toasts.show(this.toastController, this.translate, {
      type: 'error',
      message: givenUp ? 'NETWORK.ERROR.CHANGE_GIVEN_UP' : 'NETWORK.ERROR.CHANGE_REFUSED',
      // One message within another: its markup would show.
      messageParams: { name: recordName, reason: text.replace(/<[^>]*>/g, ' ') },
      showCloseButton: true,
      duration: 0,
    });
  }
}
