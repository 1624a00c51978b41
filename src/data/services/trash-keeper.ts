import { InjectionToken, Type } from '@angular/core';
import type { PlainObject } from '@core/model';
import type { TrashedRecord } from './device-trash';

/** What the trash asks of the features whose records it holds. */
export interface TrashKeeper {
  /** The trip or observed location of a record, as it was read last. */
  findParent(record: PlainObject): Promise<PlainObject | undefined>;
  /**
   * Makes a new record below the same parent, which is restored as well when it is gone. In the same write, the record leaves
   * the trash. Fails with the reason when it can't.
   */
  restore(trashed: TrashedRecord): Promise<unknown>;
  /** As its own page does: what names the record has to let go of it. */
  delete(type: string, record: PlainObject): Promise<unknown>;
}

/** It comes only when something goes into the trash, or out of it. */
export type TrashKeeperLoader = () => Promise<Type<TrashKeeper>>;

export const TRASH_KEEPER = new InjectionToken<TrashKeeperLoader | null>('TRASH_KEEPER', {
  factory: () => null,
});
