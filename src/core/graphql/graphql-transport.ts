import { HttpClient } from '@angular/common/http';
import { Injectable, inject } from '@angular/core';
import { ApolloLink } from '@apollo/client/link';
import { Platform } from '@ionic/angular/platform';
import { OperationTypeNode } from 'graphql';
import { Subject, filter, firstValueFrom, race, timer } from 'rxjs';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { NetworkService } from '@core/network/network.service';
import type { Peer } from '@core/network/peer';
import { StorageService } from '@core/storage/storage.service';
import { TAB_LOCKS } from '@core/storage/tab-lock';
import { Credentials, authorizationLink } from './links/authorization-link';
import { httpLink } from './links/http-link';
import { loggingLink } from './links/logging-link';
import { MutationQueueLink } from './links/mutation-queue-link';
import { MutationTrackerLink } from './links/mutation-tracker-link';
import { ownerLink } from './links/owner-link';
import { renewalLink } from './links/renewal-link';
import { SerializerLink } from './links/serializer-link';
import { SubscriptionLink } from './links/subscription-link';
import { TrackedMutationStorage } from './tracked-mutation-storage';
import { whileConnected } from './while-connected';

const MAX_RETRY_WAIT = 30_000;

/** The ways of an operation to the server, with the address and the credentials of the moment. */
@Injectable({ providedIn: 'root' })
export class GraphqlTransport {
  private readonly http = inject(HttpClient);
  private readonly platform = inject(Platform);
  private readonly network = inject(NetworkService);
  private readonly sequence = inject(ConnectionSequence);

  /** On a computer, mutations wait while the network is off. */
  readonly isDesktop = !this.platform.is('mobile') && !this.platform.is('mobileweb');
  /** What waits to be sent belongs to one user on one server. */
  readonly owner = () => `${this.user ?? ''}@${this.peerUrl}`;
  /** Whose text stands on open pages: after a logout in another tab, still that of the user from before. */
  readonly author = () => `${this.lastUser}@${this.peerUrl}`;
  readonly queue = new MutationQueueLink(this.owner);
  readonly tracker = new MutationTrackerLink(
    new TrackedMutationStorage(inject(StorageService), inject(TAB_LOCKS)),
    this.owner,
  );

  renewToken: () => Promise<unknown> = () => Promise.reject(new Error('Nobody is logged in'));
  user?: string;
  lastUser = '';
  peerUrl = '';
  private credentials: Credentials = {};
  private readonly reopening = new Subject<void>();
  private readonly subscriptions = new SubscriptionLink({
    url: async () => {
      await this.sequence.settled();
      return this.webSocketUri;
    },
    connectionParams: () => this.credentials,
    retryAttempts: Infinity,
    shouldRetry: () => true,
    retryWait: (retries) => this.waitToReopen(retries),
    on: {
      connected: (_socket, _answer, isAgain) => isAgain && this.sequence.tellOfMissedNews(),
    },
  });

  readonly link = this.createLink();

  get httpUri(): string {
    return `${this.peerUrl}/graphql`;
  }

  get webSocketUri(): string {
    return `${this.httpUri.replace(/^http/, 'ws')}/websocket`;
  }

  /** Credentials are made for one server: another one must not see them. */
  connectTo(peer: Peer): void {
    if (peer.url === this.peerUrl) return;
    this.peerUrl = peer.url;
    console.info(`[graphql] Base uri: ${this.httpUri}`);
    console.info(`[graphql] Subscription uri: ${this.webSocketUri}`);
    this.credentials = {};
    this.reopenSocket();
  }

  setCredential(name: keyof Credentials, value: string | undefined): void {
    if (this.credentials[name] === value) return;
    this.credentials = { ...this.credentials, [name]: value };
    this.reopenSocket();
  }

  /** An open connection keeps the identity and the server with which it was opened. */
  private reopenSocket(): void {
    this.subscriptions.terminate();
    this.reopening.next();
  }

  /** Sooner when there are new credentials, not at all while the application is offline. */
  private async waitToReopen(retries: number): Promise<void> {
    const delay = retries === 0 ? 0 : Math.min(1000 * 2 ** retries, MAX_RETRY_WAIT);
    await firstValueFrom(race(timer(delay), this.reopening));
    await firstValueFrom(
      this.network.onNetworkStatusChanges.pipe(filter((type) => type !== 'none')),
    );
  }

  private createLink(): ApolloLink {
    const renewal = renewalLink(() => this.renewToken());
    const request = ApolloLink.from([
      ownerLink(this.owner),
      renewal,
      authorizationLink(() => this.credentials),
      httpLink(this.http, () => this.httpUri, whileConnected(this.network)),
    ]);
    const heldMutation = ApolloLink.from([
      loggingLink(),
      this.tracker,
      this.queue,
      new SerializerLink(),
      request,
    ]);
    return ApolloLink.split(
      ({ operationType }) => operationType === OperationTypeNode.SUBSCRIPTION,
      ApolloLink.from([renewal, this.subscriptions]),
      ApolloLink.split(
        ({ operationType }) => this.isDesktop && operationType === OperationTypeNode.MUTATION,
        heldMutation,
        request,
      ),
    );
  }
}
