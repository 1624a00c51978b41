import { inject, Injectable, Injector, Signal, untracked } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { catchError, map, of } from 'rxjs';
import { isNil } from '@core/functions';
import { PlainObject } from '@core/model';
import { Outbox } from '@data/services/outbox';
import { Waiting } from '@data/services/outbox-waiting';
import type { ChildRecords } from '@data/services/outbox-couriers';

export type WaitingById = ReadonlyMap<number, Waiting>;

/** Which records lie beneath others, and where each has the number of its parent. */
export type ChildrenOfParent = Pick<ChildRecords, 'type' | 'parentKey'>;

/** What waits for the server. Read once for all rows of all tables. */
@Injectable({ providedIn: 'root' })
export class WaitingRecords {
  private readonly outbox = inject(Outbox);
  private readonly injector = inject(Injector);
  private readonly lists = new Map<string, Signal<WaitingById>>();

  /** By the number of the record. */
  ofType(type: string): Signal<WaitingById> {
    return this.read(type, type, byId);
  }

  /** One record for each parent, by the parent's number: the first that was refused, if any. */
  beneath({ type, parentKey }: ChildrenOfParent): Signal<WaitingById> {
    return this.read(`${type}.${parentKey}`, type, (entries) => firstByParent(entries, parentKey));
  }

  private read(
    key: string,
    type: string,
    toMap: (entries: Waiting[]) => WaitingById,
  ): Signal<WaitingById> {
    const known = this.lists.get(key);
    if (known) return known;
    const list = untracked(() => this.watch(type, toMap));
    this.lists.set(key, list);
    return list;
  }

  private watch(type: string, toMap: (entries: Waiting[]) => WaitingById): Signal<WaitingById> {
    const waiting$ = this.outbox.watch(type).pipe(
      map((entries) => toMap(entries.filter(({ sent }) => !sent))),
      catchError((error) => {
        console.error(`[quality] Cannot tell what waits of ${type}`, error);
        return of(byId([]));
      }),
    );
    return toSignal(waiting$, { initialValue: byId([]), injector: this.injector });
  }
}

function byId(entries: Waiting[]): WaitingById {
  return new Map(entries.map((entry) => [entry.record.id, entry]));
}

function firstByParent(entries: Waiting[], parentKey: string): WaitingById {
  const firsts = new Map<number, Waiting>();
  for (const entry of entries) {
    const parentId = (entry.record as PlainObject)[parentKey] as number | null | undefined;
    if (isNil(parentId)) continue;
    const first = firsts.get(parentId);
    if (!first || (entry.error && !first.error)) firsts.set(parentId, entry);
  }
  return firsts;
}
