import { Injectable } from '@angular/core';
import type { Peer } from './peer';

/** What services do when the application comes back to a server, in this order. */
export interface ConnectionSteps {
  /** The GraphQL client speaks to the peer. */
  client: (peer: Peer) => Promise<unknown>;
  /** The account service restores the login or authenticates the user again. */
  authentication: () => Promise<unknown>;
  /** Open lists ask the server again. */
  lists: () => unknown;
  /** Mutations that were held back are sent. */
  mutations: () => unknown;
}

/**
 * Coming back to a server, from top to bottom. A service takes its place with `join` when it is built; each step
 * starts when the one before has ended.
 */
@Injectable({ providedIn: 'root' })
export class ConnectionSequence {
  private readonly steps: Partial<ConnectionSteps> = {};

  join<S extends keyof ConnectionSteps>(step: S, action: ConnectionSteps[S]): void {
    this.steps[step] = action;
  }

  /** Settles when the steps under way have ended; at once when there are none. */
  settled(): Promise<void> {
    throw new Error('to come');
  }
}
