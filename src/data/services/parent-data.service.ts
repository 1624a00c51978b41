import { Directive, inject } from '@angular/core';
import { combineLatest, firstValueFrom, map, Observable, of, switchMap } from 'rxjs';
import {
  AppError,
  fromDateISOString,
  isNil,
  isNotNil,
  LoadResult,
  SortDirection,
} from '@core/functions';
import { EntitySource, PlainObject, SAVE_LOCALLY_AS_OBJECT_OPTIONS } from '@core/model';
import { requireOnline } from '@core/network/require-online';
import {
  BaseEntityQueries,
  BaseEntitySubscriptions,
  EntityListOptions,
  EntityLoadOptions,
  EntitySaveOptions,
} from '@core/services/base-entity.service';
import { StoreChange } from '@core/storage/entities-storage';
import { DataRootEntityUtils } from '@data/model/data-root-entity-utils';
import { RootDataEntity } from '@data/model/root-data-entity';
import { RootFilter } from '@data/model/root-filter';
import { RootEntityMutations } from './base-root-data.service';
import { DeviceTrash } from './device-trash';
import { Outbox } from './outbox';
import { dateOf, numberOf, Waiting } from './outbox-waiting';
import { refusalOf } from './refusal';
import { DeleteOptions, RootDataSynchroService } from './root-data-synchro.service';
import { numberKey, Numbers } from './sent-numbers';

export interface ParentListOptions extends EntityListOptions {
  trash?: boolean;
}

export interface ParentLoadOptions extends EntityLoadOptions {
  /** False: as the server has it, whatever waits on the device. */
  withWaiting?: boolean;
}

/** Records that are saved one by one, beneath a parent. */
export interface ChildRecords {
  type: string;
  /** Where each of them has the number of its parent. */
  parentKey: string;
  /** Where a parent in the trash of the device keeps them. */
  listKey: string;
}

/**
 * Base of the services of root records beneath which others are recorded, such as operations of trips. A parent is listed,
 * judged and deleted with what still waits beneath it.
 */
@Directive()
export abstract class ParentDataService<
  T extends RootDataEntity,
  F extends RootFilter,
  Q extends BaseEntityQueries = BaseEntityQueries,
  M extends RootEntityMutations = RootEntityMutations,
  S extends BaseEntitySubscriptions = BaseEntitySubscriptions,
> extends RootDataSynchroService<T, F, Q, M, S> {
  protected readonly outbox = inject(Outbox);
  private readonly trashOfDevice = inject(DeviceTrash);
  abstract readonly children: ChildRecords;
  /** Sorts the lists for which no other column is chosen. */
  protected abstract readonly dateColumn: string;

  override watchAll(
    offset: number,
    size: number,
    sortBy?: string | null,
    sortDirection?: SortDirection | null,
    filter?: F | null,
    options?: ParentListOptions,
  ): Observable<LoadResult<T>> {
    const status = filter?.synchronizationStatus;
    if (this.network.offline || (status && status !== 'SYNC')) {
      return this.watchAllLocally(offset, size, sortBy, sortDirection, filter, options);
    }
    const isTrash = !!options?.trash;
    const withTotal = options?.withTotal !== false;
    return this.mutableWatchQuery<{ data?: EntitySource<T>[]; total?: number }>({
      queryName: withTotal ? 'LoadAllWithTotal' : 'LoadAll',
      query: (withTotal ? this.queries.loadAllWithTotal : this.queries.loadAll)!,
      arrayFieldName: 'data',
      totalFieldName: withTotal ? 'total' : undefined,
      insertFilterFn: this.filterFnFactory(filter) as never,
      variables: {
        offset: offset || 0,
        size: size || 20,
        sortBy: sortBy || (isTrash ? 'updateDate' : this.dateColumn),
        sortDirection: sortDirection || (isTrash ? 'desc' : 'asc'),
        trash: isTrash,
        filter: this.filterAsObjectFn(filter),
      },
      fetchPolicy: options?.fetchPolicy ?? 'cache-and-network',
      error: this.errors.loadAll,
    }).pipe(map((result) => this.convertList(result, options)));
  }

  /** What the device has. Without network, first those of the server beneath which something waits. */
  watchAllLocally(
    offset: number,
    size: number,
    sortBy?: string | null,
    sortDirection?: SortDirection | null,
    filter?: F | null,
    options?: ParentListOptions,
  ): Observable<LoadResult<T>> {
    const trash = !!options?.trash;
    const local$ = this.entities.watchAll<T>(this.typeName, {
      offset: offset || 0,
      size: size || 20,
      sortBy: sortBy || this.dateColumn,
      sortDirection: sortDirection || 'asc',
      trash,
      filter: this.filterFnFactory(filter),
    });
    const waiting$ = this.network.offline && !trash ? this.watchWaiting(filter) : of([]);
    return combineLatest([local$, waiting$]).pipe(
      map(([{ data, total }, waiting]) => ({
        data: [
          ...(offset ? [] : waiting),
          ...data.map((source) => this.convert(source as EntitySource<T>, options)!),
        ],
        total: (total ?? data.length) + waiting.length,
      })),
    );
  }

  /**
   * With the changes that wait. Without network, one that was sent is as the server has saved it. One that was deleted may
   * have been restored under another number.
   */
  override async load(id: number, options?: ParentLoadOptions): Promise<T | undefined> {
    const isAsked = isNil(id) || (id >= 0 && options?.withWaiting === false);
    const currentId = isAsked ? id : await this.outbox.findNumber(this.typeName, id);
    if (isNil(currentId) || currentId < 0) return super.load(currentId, options);
    const read = (sentId: number) => super.load(sentId, { ...options, toEntity: false });
    const source = await (options?.withWaiting === false
      ? this.outbox.loadSent(this.typeName, currentId, read)
      : this.outbox.loadNewest(this.typeName, currentId, read));
    return this.convert(source as EntitySource<T> | undefined, options);
  }

  /** Sends a record of the device with its children, once, and removes them there. The result carries no children. */
  async synchronize(entity: T, options?: EntitySaveOptions): Promise<T> {
    const { id } = entity;
    if (isNil(id) || id >= 0) throw new Error('Entity must be a local entity');
    await requireOnline(this.network);
    return this.journal.transfer(`${this.typeName}:${id}`, async () => {
      const sentId = await this.outbox.findNumber(this.typeName, id);
      return sentId === id ? this.sendStored(id, options) : (await this.load(sentId))!;
    });
  }

  override async deleteAll(entities: T[], options?: DeleteOptions): Promise<unknown> {
    const result = await super.deleteAll(entities, options);
    if (entities.some(DataRootEntityUtils.isLocal)) return result;
    // What waited for a parent that is gone could never be sent.
    for (const id of entities.map((entity) => entity.id).filter(isNotNil)) {
      for (const { type, record } of await this.waitingFor(id)) {
        await this.outbox.delete(type, record.id);
      }
    }
    return result;
  }

  /** The trash keeps a parent with its children. */
  override async deleteAllLocally(entities: T[], options?: DeleteOptions): Promise<unknown> {
    const ids = entities.filter(DataRootEntityUtils.isLocal).map(({ id }) => id);
    for (const id of ids.filter(isNotNil)) {
      await this.settled(id);
      if (options?.trash === false) {
        await this.entities.deleteMany([id], { entityName: this.typeName });
      } else {
        await this.moveToTrash(id);
      }
      await this.deleteChildrenLocally(id);
    }
    return undefined;
  }

  protected abstract sendStored(id: number, options?: EntitySaveOptions): Promise<T>;
  protected abstract deleteChildrenLocally(parentId: number): Promise<unknown>;

  /** The server can judge a record only when it has all of it. */
  protected override async beforeQualityChange(entity: T): Promise<void> {
    await this.outbox.sendAll();
    const [waiting] = await this.waitingFor(entity.id!);
    const isExplained = waiting?.error && refusalOf(waiting.error) === 'other';
    if (isExplained) throw waiting.error;
    if (waiting) throw { code: 0, message: 'QUALITY.ERROR.RECORDS_WAITING' };
    // A page has the date from before its change was sent: the server would take it for an old state.
    const { id, updateDate } = entity;
    const current = await this.outbox.catchUp(this.typeName, { id, updateDate });
    entity.updateDate = fromDateISOString(dateOf(current));
  }

  protected override async takeAnswer(saved: EntitySource<T>, entity: T): Promise<void> {
    await super.takeAnswer(saved, entity);
    await this.outbox.keepAnswers(this.typeName, [saved]);
  }

  /** The server has the record and its children: the device takes note of that and removes them, all at once. */
  protected settle(
    id: number,
    saved: EntitySource<T>,
    numbers: Numbers = {},
    findOthers: () => Promise<StoreChange[]> = async () => [],
  ): Promise<void> {
    const { type, parentKey } = this.children;
    const all = { ...numbers, [numberKey(this.typeName, id)]: numberOf(saved)! };
    return this.outbox.settle(this.typeName, saved, all, async () => {
      const filter = (child: PlainObject) => child[parentKey] === id;
      const { data } = await this.entities.loadAll(type, { filter });
      return [
        { entityName: this.typeName, delete: [id] },
        { entityName: type, delete: data.map((child) => child['id'] as number) },
        ...(await findOthers()),
      ];
    });
  }

  /** Carries the record, which an administrator can bring back to the device. */
  protected sendingError(error: AppError, reason: AppError, entity: T): AppError {
    return {
      ...error,
      ...reason,
      details: error.details ?? error.message,
      context: entity.asObject(SAVE_LOCALLY_AS_OBJECT_OPTIONS),
    };
  }

  protected async refetchLists(): Promise<void> {
    for (const query of [this.queries.loadAll, this.queries.loadAllWithTotal]) {
      await this.refetchMutableQuery({ query });
    }
  }

  /** All that the device has beneath the record, whole. */
  protected async loadChildrenLocally(id: number): Promise<PlainObject[]> {
    const { type, parentKey } = this.children;
    const filter = (child: PlainObject) => child[parentKey] === id;
    return (await this.entities.loadAll(type, { filter }, { fullLoad: true })).data;
  }

  private async moveToTrash(id: number): Promise<void> {
    const updateDate = new Date().toISOString();
    const children = await this.loadChildrenLocally(id);
    await this.entities.moveManyToTrash<PlainObject>([id], {
      entityName: this.typeName,
      change: async (record) => {
        const trash = await this.trashOfDevice.noteOf(record);
        return { ...record, updateDate, [this.children.listKey]: children, trash };
      },
    });
  }

  /** Those of the server that wait, or beneath which a child waits. */
  private watchWaiting(filter?: F | null): Observable<T[]> {
    const criteria = { ...filter, synchronizationStatus: undefined } as F;
    const isFound = this.filterFnFactory(criteria) ?? (() => true);
    return this.watchOutbox().pipe(
      switchMap(async (entries) => {
        const ids = new Set(entries.map((entry) => this.parentIdOf(entry)));
        const found = await Promise.all(
          [...ids].filter(isNotNil).map((id) => this.load(id).catch(() => undefined)),
        );
        return found.filter(isNotNil).filter(isFound);
      }),
    );
  }

  /** A parent that waits, and the children that wait beneath it. */
  protected async waitingFor(id: number): Promise<Waiting[]> {
    const entries = await firstValueFrom(this.watchOutbox());
    return entries.filter((entry) => this.parentIdOf(entry) === id);
  }

  private watchOutbox(): Observable<Waiting[]> {
    const types = [this.typeName, this.children.type];
    return combineLatest(types.map((type) => this.outbox.watch(type))).pipe(
      map((lists) => lists.flat().filter(({ sent }) => !sent)),
    );
  }

  private parentIdOf({ type, record }: Waiting): number | undefined {
    const isParent = type === this.typeName;
    return isParent ? record.id : ((record as PlainObject)[this.children.parentKey] as number);
  }
}
