import { computed, inject, Injectable, Injector, Signal, untracked } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { catchError, map, of } from 'rxjs';
import { isNil } from '@core/functions';
import { Outbox, Waiting } from '@data/services/outbox';

export type WaitingById = ReadonlyMap<number, Waiting>;

interface WaitingOfType {
  own: Signal<WaitingById>;
  beneath: Signal<WaitingById>;
}

/** What waits for the server. Read once for all rows of all tables of one type. */
@Injectable({ providedIn: 'root' })
export class WaitingRecords {
  private readonly outbox = inject(Outbox);
  private readonly injector = inject(Injector);
  private readonly byType = new Map<string, WaitingOfType>();

  /** By the number of the record. */
  ofType(type: string): Signal<WaitingById> {
    return this.read(type).own;
  }

  /** One record of the type for each parent, by the parent's number: the first that was refused, if any. */
  beneath(type: string): Signal<WaitingById> {
    return this.read(type).beneath;
  }

  private read(type: string): WaitingOfType {
    const known = this.byType.get(type);
    if (known) return known;
    const entries = untracked(() => this.watch(type));
    const waiting = {
      own: computed(() => new Map(entries().map((entry) => [entry.record.id, entry]))),
      beneath: computed(() => firstByParent(entries())),
    };
    this.byType.set(type, waiting);
    return waiting;
  }

  private watch(type: string): Signal<Waiting[]> {
    const waiting$ = this.outbox.watch(type).pipe(
      map((entries) => entries.filter(({ sent }) => !sent)),
      catchError((error) => {
        console.error(`[quality] Cannot tell what waits of ${type}`, error);
        return of([]);
      }),
    );
    return toSignal(waiting$, { initialValue: [], injector: this.injector });
  }
}

function firstByParent(entries: Waiting[]): WaitingById {
  const firsts = new Map<number, Waiting>();
  for (const entry of entries) {
    const { parentId, error } = entry;
    if (isNil(parentId)) continue;
    const first = firsts.get(parentId);
    if (!first || (error && !first.error)) firsts.set(parentId, entry);
  }
  return firsts;
}
