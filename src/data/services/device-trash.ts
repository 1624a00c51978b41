import { inject, Injectable, Injector } from '@angular/core';
import { combineLatest, map, Observable } from 'rxjs';
import { PlainObject } from '@core/model';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { COURIER_LOADERS } from './outbox-couriers';
import { TRASH_KEEPER, TrashKeeper } from './trash-keeper';

/** What is kept with a record that goes into the trash. */
export interface TrashNote {
  /** What the record was called: others may name it still. */
  number?: number;
  parent?: PlainObject;
  /** The server's text was taken in its place: there to be read, not to become a second record. */
  gaveWay?: boolean;
  /** Others have deleted its parent on the server. */
  isOrphan?: boolean;
}

export interface TrashedRecord {
  type: string;
  /** In the trash of its type. */
  id: number;
  deletedAt: string;
  record: PlainObject;
  note: TrashNote;
}

/** What was deleted or given up on this device. */
@Injectable({ providedIn: 'root' })
export class DeviceTrash {
  private readonly entities = inject(EntitiesStorage);
  private readonly injector = inject(Injector);
  private readonly loadKeeper = inject(TRASH_KEEPER);
  private readonly types = Object.keys(inject(COURIER_LOADERS));

  /** Out of their store. */
  async move(type: string, ids: number[]): Promise<void> {
    await this.entities.moveManyToTrash<PlainObject>(ids, {
      entityName: type,
      change: async (record) => toTrash(record, await this.noteOf(record)),
    });
  }

  async noteOf(record: PlainObject): Promise<TrashNote> {
    return { number: record['id'] as number, parent: await this.findParent(record) };
  }

  /** Never fails: without its parent, a record can still be read. */
  async findParent(record: PlainObject): Promise<PlainObject | undefined> {
    try {
      return await (await this.findKeeper())?.findParent(record);
    } catch (error) {
      console.warn('[trash] Cannot tell what the record belongs to', error);
      return undefined;
    }
  }

  /** A record that waits, and that the server never had. */
  async delete(type: string, record: PlainObject): Promise<void> {
    await (await this.findKeeper())?.delete(type, record);
  }

  /** The last one first. */
  watch(): Observable<TrashedRecord[]> {
    const lists = this.types.map((type) =>
      this.entities
        .watchAll<PlainObject>(type, { trash: true }, { fullLoad: true })
        .pipe(map(({ data }) => data.map((source) => toTrashed(type, source)))),
    );
    return combineLatest(lists).pipe(
      map((all) => all.flat().sort((a, b) => b.deletedAt.localeCompare(a.deletedAt))),
    );
  }

  async restore(trashed: TrashedRecord): Promise<void> {
    if (trashed.note.gaveWay) throw new Error('[trash] This text gave way to that of the server');
    await (await this.findKeeper())!.restore(trashed);
  }

  /** As it was deleted here, with all beneath it. */
  async find(type: string, number: number): Promise<TrashedRecord | undefined> {
    const store = EntitiesStorage.TRASH_PREFIX + type;
    const { data } = await this.entities.loadAll<PlainObject>(store, {}, { fullLoad: true });
    return data
      .map((source) => toTrashed(type, source))
      .findLast(({ note }) => note.number === number && !note.gaveWay);
  }

  async empty(): Promise<void> {
    for (const type of this.types) await this.entities.clearTrash(type);
  }

  private async findKeeper(): Promise<TrashKeeper | undefined> {
    return this.loadKeeper ? this.injector.get(await this.loadKeeper()) : undefined;
  }
}

/** As it lies there: without number, and with the date of the deletion. */
export function toTrash(record: object, trash: TrashNote): PlainObject {
  return { ...record, id: undefined, updateDate: new Date().toISOString(), trash };
}

function toTrashed(type: string, source: PlainObject): TrashedRecord {
  const { trash, ...record } = source;
  return {
    type,
    id: record['id'] as number,
    deletedAt: String(record['updateDate'] ?? ''),
    record,
    note: (trash as TrashNote | undefined) ?? {},
  };
}
