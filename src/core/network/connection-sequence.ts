import { Injectable } from '@angular/core';
import {
  filter,
  merge,
  MonoTypeOperatorFunction,
  Observable,
  pipe,
  retry,
  Subject,
  tap,
} from 'rxjs';
import type { Peer } from './peer';

/** What each service does when the application comes to a server. Nothing happens for a step that nobody has joined. */
export interface ConnectionSteps {
  /** The network service asks the device whether it has a connection at all. */
  device: () => Promise<unknown>;
  /** The network service chooses the peer, unless one is given, and announces it. Known without network too. */
  peer: (chosen?: Peer) => Promise<Peer>;
  /** The GraphQL client speaks to the peer. */
  client: (peer: Peer) => Promise<unknown>;
  /** The account service restores the login and, online, authenticates the user again. */
  authentication: () => Promise<unknown>;
  /** Open lists ask the server again. */
  lists: () => unknown;
  /** Mutations that were held back are sent. */
  mutations: () => unknown;
  /** What was recorded without network sets out. Nobody waits for its arrival. */
  records: () => void;
}

/**
 * The way to a server, at the first start and whenever the application comes back. Services take their place in it
 * with `join` when they are built; each step starts when the one before has ended.
 *
 * Going offline needs no sequence: the network service announces the status "none", on which mutations are held back.
 * Peer, client, login and lists stay as they are until the way is taken again.
 */
@Injectable({ providedIn: 'root' })
export class ConnectionSequence {
  private readonly steps: Partial<ConnectionSteps> = {};
  /** Counts the connections: a newer one takes over from the one under way. */
  private latest = 0;
  private following: Promise<void> = Promise.resolve();
  private readonly logins = new Subject<void>();
  private readonly chances = new Subject<void>();
  /**
   * What could not be read before may be readable now: a server answers, and the user is authenticated there, or the
   * application has gone offline and asks the device instead.
   */
  readonly onReadable: Observable<void> = merge(this.logins, this.chances);
  /** The user is authenticated again, after the first start: what was read before may be out of date. */
  readonly onReturn: Observable<void> = this.logins.pipe(filter(() => this.latest > 1));
  private readonly gaps = new Subject<void>();
  /** The server tells of changes again. It could not for a while, as when the computer was asleep, though nobody was offline. */
  readonly onMissedNews: Observable<void> = this.gaps;

  join<S extends keyof ConnectionSteps>(step: S, action: ConnectionSteps[S]): void {
    this.steps[step] = action;
  }

  /** Tells why a page can't be given what it needs, and asks again with the next chance. */
  retryWhenReadable<T>(onError: (error: unknown) => void): MonoTypeOperatorFunction<T> {
    return pipe(tap({ error: onError }), retry({ delay: () => this.onReadable }));
  }

  tellOfMissedNews(): void {
    this.gaps.next();
  }

  /** For a chance that comes without a new connection. */
  async retryReading(): Promise<void> {
    await this.settled();
    this.chances.next();
  }

  /** Settles when the peer is known; the steps that need it follow by themselves. */
  async connect(chosen: Peer | undefined, isOnline: () => boolean): Promise<void> {
    await this.steps.device?.();
    const peer = await this.steps.peer?.(chosen);
    if (!peer) return;
    const connection = ++this.latest;
    const isCurrent = () => connection === this.latest;
    this.following = this.following.then(() => this.follow(peer, isCurrent, isOnline));
  }

  /** Settles when the steps under way have ended; at once when there are none. */
  async settled(): Promise<void> {
    const { following } = this;
    await following;
    if (following !== this.following) await this.settled();
  }

  private async follow(
    peer: Peer,
    isCurrent: () => boolean,
    isOnline: () => boolean,
  ): Promise<void> {
    try {
      if (isCurrent()) await this.steps.client?.(peer);
      if (isCurrent()) await this.steps.authentication?.();
      if (isCurrent() && isOnline()) await this.steps.lists?.();
      if (isCurrent() && isOnline()) this.logins.next();
      if (isCurrent() && isOnline()) await this.steps.mutations?.();
      if (isCurrent() && isOnline()) this.steps.records?.();
    } catch (error) {
      console.error('[network] Unable to finish the connection: ', error);
    }
  }
}
