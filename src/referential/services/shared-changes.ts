import { catchError, defer, NEVER, Observable, share } from 'rxjs';

/**
 * Changes of records on the server, with one subscription for all who listen to the same record. It ends with its last
 * listener. After a failure the listeners hear nothing more, and the next one starts a new subscription.
 */
export class SharedChanges<T> {
  private readonly streams = new Map<number, Observable<T>>();

  constructor(private readonly subscribe: (id: number, interval: number) => Observable<T>) {}

  listen(id: number, interval = 10): Observable<T> {
    let changes = this.streams.get(id);
    if (!changes) {
      changes = defer(() => this.subscribe(id, interval)).pipe(share());
      this.streams.set(id, changes);
    }
    return changes.pipe(catchError(() => NEVER));
  }
}
