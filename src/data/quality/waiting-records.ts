import { inject, Injectable, Injector, Signal, untracked } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { catchError, map, of } from 'rxjs';
import { Outbox, Waiting } from '@data/services/outbox';

export type WaitingById = ReadonlyMap<number, Waiting>;

const NONE: WaitingById = new Map();

/** What waits for the server, by the number of its record. Read once for all rows of all tables of one type. */
@Injectable({ providedIn: 'root' })
export class WaitingRecords {
  private readonly outbox = inject(Outbox);
  private readonly injector = inject(Injector);
  private readonly byType = new Map<string, Signal<WaitingById>>();

  ofType(type: string): Signal<WaitingById> {
    const known = this.byType.get(type);
    if (known) return known;
    const waiting = untracked(() => this.watch(type));
    this.byType.set(type, waiting);
    return waiting;
  }

  private watch(type: string): Signal<WaitingById> {
    const waiting$ = this.outbox.watch(type).pipe(
      map((entries) => entries.filter(({ sent }) => !sent)),
      map((entries) => new Map(entries.map((entry) => [entry.record.id, entry]))),
      catchError((error) => {
        console.error(`[quality] Cannot tell what waits of ${type}`, error);
        return of(NONE);
      }),
    );
    return toSignal(waiting$, { initialValue: NONE, injector: this.injector });
  }
}
