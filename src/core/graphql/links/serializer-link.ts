import { ApolloLink } from '@apollo/client/link';
import { Observable, Subscription, tap } from 'rxjs';
import { findUpdateDate, serializationKey, withUpdateDate } from './mutation-record';

interface Waiting {
  operation: ApolloLink.Operation;
  start: () => void;
}

/**
 * Sends the mutations of one record one after another. A mutation that waited is dated like the answer before it: the
 * server refuses a change that was made on an older version.
 */
export class SerializerLink extends ApolloLink {
  /** For each key, the mutation under way and those behind it. */
  private readonly lines = new Map<string, Waiting[]>();

  override request(
    operation: ApolloLink.Operation,
    forward: ApolloLink.ForwardFunction,
  ): Observable<ApolloLink.Result> {
    const key = serializationKey(operation);
    if (!key) return forward(operation);
    return new Observable((observer) => {
      const sending = new Subscription();
      const waiting: Waiting = {
        operation,
        start: () =>
          sending.add(
            forward(operation)
              .pipe(tap(({ data }) => this.dateFollowers(key, data)))
              .subscribe(observer),
          ),
      };
      this.join(key, waiting);
      return () => {
        sending.unsubscribe();
        this.leave(key, waiting);
      };
    });
  }

  private join(key: string, waiting: Waiting): void {
    const line = this.lines.get(key) ?? [];
    this.lines.set(key, [...line, waiting]);
    if (!line.length) waiting.start();
  }

  private leave(key: string, waiting: Waiting): void {
    const line = this.lines.get(key) ?? [];
    const rest = line.filter((other) => other !== waiting);
    if (rest.length) this.lines.set(key, rest);
    else this.lines.delete(key);
    if (line[0] === waiting) rest[0]?.start();
  }

  private dateFollowers(key: string, data: ApolloLink.Result['data']): void {
    const updateDate = findUpdateDate(data, key);
    if (!updateDate) return;
    this.lines.get(key)?.forEach(({ operation }) => {
      operation.variables = withUpdateDate(operation.variables, key, updateDate);
    });
  }
}
