import { ApolloLink } from '@apollo/client/link';
import { Observable, Subscriber, Subscription } from 'rxjs';
import { replaces, serializationKey } from './mutation-record';

interface HeldMutation {
  operation: ApolloLink.Operation;
  forward: ApolloLink.ForwardFunction;
  owner: string;
  /** More than one when this mutation replaced older ones. */
  observers: Subscriber<ApolloLink.Result>[];
  sending: Subscription;
}

/**
 * Holds tracked mutations back while it is closed, and passes them on in their order when it opens. A mutation waits for
 * the user who made it.
 */
export class MutationQueueLink extends ApolloLink {
  private closed = false;
  private held: HeldMutation[] = [];

  constructor(private readonly currentOwner: () => string) {
    super();
  }

  close(): void {
    if (!this.closed) console.info('[graphql] offline mode: enable mutations buffer');
    this.closed = true;
  }

  open(): void {
    if (this.closed) console.info('[graphql] online mode: disable mutations buffer');
    this.closed = false;
    this.release();
  }

  /** Sends what the current user's mutations were waiting for, unless the queue is closed. */
  release(): void {
    if (this.closed) return;
    const owner = this.currentOwner();
    const released = this.held.filter((mutation) => mutation.owner === owner);
    this.held = this.held.filter((mutation) => !released.includes(mutation));
    released.forEach((mutation) => this.send(mutation));
  }

  override request(
    operation: ApolloLink.Operation,
    forward: ApolloLink.ForwardFunction,
  ): Observable<ApolloLink.Result> {
    return new Observable((observer) => {
      // One that the device does not keep would be lost with the tab: its caller learns at once that it can't be sent.
      const isKept = operation.getContext()['tracked'] === true;
      if (!this.closed || !isKept) return forward(operation).subscribe(observer);
      return this.hold(operation, forward, observer);
    });
  }

  private hold(
    operation: ApolloLink.Operation,
    forward: ApolloLink.ForwardFunction,
    observer: Subscriber<ApolloLink.Result>,
  ): () => void {
    const owner = this.currentOwner();
    const older = this.findReplaced(operation, owner);
    this.held = this.held.filter((mutation) => mutation !== older);
    const observers = [...(older?.observers ?? []), observer];
    const mutation = { operation, forward, owner, observers, sending: new Subscription() };
    this.held.push(mutation);
    return () => {
      mutation.observers = mutation.observers.filter((other) => other !== observer);
      if (mutation.observers.length) return;
      mutation.sending.unsubscribe();
      this.held = this.held.filter((other) => other !== mutation);
    };
  }

  /** Only the last mutation of the same record: one before it may be what the last one builds on. */
  private findReplaced(operation: ApolloLink.Operation, owner: string): HeldMutation | undefined {
    const key = serializationKey(operation);
    const last = this.held.findLast((other) => serializationKey(other.operation) === key);
    return last && last.owner === owner && replaces(operation, last.operation) ? last : undefined;
  }

  private send({ operation, forward, observers, sending }: HeldMutation): void {
    sending.add(
      forward(operation).subscribe({
        next: (result) => observers.forEach((observer) => observer.next(result)),
        error: (error) => observers.forEach((observer) => observer.error(error)),
        complete: () => observers.forEach((observer) => observer.complete()),
      }),
    );
  }
}
