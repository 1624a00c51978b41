import { Directive, inject } from '@angular/core';
import { combineLatest, firstValueFrom, map, Observable, of, switchMap, tap } from 'rxjs';
import {
  AppError,
  fromDateISOString,
  isNil,
  isNotNil,
  ListArguments,
  LoadResult,
} from '@core/functions';
import { EntitySource, PlainObject, SAVE_LOCALLY_AS_OBJECT_OPTIONS } from '@core/model';
import { requireOnline } from '@core/network/require-online';
import {
  EntityListOptions,
  EntityLoadOptions,
  EntitySaveOptions,
} from '@core/services/base-entity.service';
import { EntitiesStorage, StoreChange } from '@core/storage/entities-storage';
import {
  FOLLOWS_BY_ITSELF,
  FOLLOWS_WITH_SPACE,
  NO_LONGER_ON_DEVICE,
} from '@data/model/data-error-codes';
import { DataRootEntityUtils } from '@data/model/data-root-entity-utils';
import { RootDataEntity } from '@data/model/root-data-entity';
import { RootFilter } from '@data/model/root-filter';
import { SynchronizationStatusEnum } from '@data/model/synchronization-status';
import { DeviceSender } from './device-sender';
import { DeviceTrash, toTrash } from './device-trash';
import { FormTries } from './form-tries';
import { Outbox } from './outbox';
import { ChildRecords } from './outbox-couriers';
import { OutboxTrash } from './outbox-trash';
import { dateOf, isStoppedBefore, UNKNOWN_DATE, Waiting } from './outbox-waiting';
import { refusalOf } from './refusal';
import { DeleteOptions, RootDataSynchroService } from './root-data-synchro.service';
import { isWhole } from './whole-answer';

/** Of the server, as it waits. */
export type WaitingRecord = PlainObject & { id?: number };

export interface ParentListOptions extends EntityListOptions {
  trash?: boolean;
}

export interface ParentSaveOptions extends EntitySaveOptions {
  /** Of a new record on the device: it was made with network, and waits for no other word of its user. */
  leavesByItself?: boolean;
}

export interface ParentLoadOptions extends EntityLoadOptions {
  /** False: as the server has it, whatever waits on the device. */
  withWaiting?: boolean;
  /** Of a record of the device. */
  withChildren?: boolean;
}

/**
 * Base of the services of root records beneath which others are recorded, such as operations of trips. A parent is listed,
 * judged and deleted with what still waits beneath it.
 */
@Directive()
export abstract class ParentDataService<
  T extends RootDataEntity,
  F extends RootFilter,
> extends RootDataSynchroService<T, F> {
  protected readonly outbox = inject(Outbox);
  private readonly outboxTrash = inject(OutboxTrash);
  private readonly deviceSender = inject(DeviceSender);
  private readonly forms = inject(FormTries);
  private readonly trashOfDevice = inject(DeviceTrash);
  abstract readonly children: ChildRecords;
  /** Sorts the lists for which no other column is chosen. */
  protected abstract readonly dateColumn: string;
  protected abstract readonly sendingFailure: AppError;

  override watchAll(
    ...[offset, size, sortBy, sortDirection, filter, options]: ListArguments<F, ParentListOptions>
  ): Observable<LoadResult<T>> {
    const status = filter?.synchronizationStatus;
    if (this.network.offline || (status && status !== 'SYNC')) {
      return this.watchAllLocally(offset, size, sortBy, sortDirection, filter, options);
    }
    const isTrash = !!options?.trash;
    const column = sortBy || (isTrash ? 'updateDate' : this.dateColumn);
    const direction = sortDirection || (isTrash ? 'desc' : 'asc');
    const rows$ = super.watchAll(offset, size || 20, column, direction, filter, {
      ...options,
      variables: { trash: isTrash },
      fetchPolicy: options?.fetchPolicy ?? 'cache-and-network',
    });
    if (offset || isTrash) return rows$;
    const looked$ = rows$.pipe(tap(() => this.onListed()));
    return combineLatest([looked$, this.watchFollowing(filter)]).pipe(
      map(([{ data, total }, following]) => ({
        data: [...following, ...data],
        total: isNil(total) ? total : total + following.length,
      })),
    );
  }

  /** The server's list is shown. */
  protected onListed(): void {
    void this.outbox.lookForUnanswered(this.typeName);
  }

  /** What the device has. Without network, first those of the server beneath which something waits. */
  watchAllLocally(
    ...[offset, size, sortBy, sortDirection, filter, options]: ListArguments<F, ParentListOptions>
  ): Observable<LoadResult<T>> {
    const trash = !!options?.trash;
    const [start, pageSize] = [offset || 0, size || 20];
    const end = pageSize < 0 ? undefined : start + pageSize;
    const waiting$ = this.network.offline && !trash ? this.watchWaiting(filter) : of([]);
    return waiting$.pipe(
      switchMap((waiting) => {
        const first = waiting.slice(start, end);
        const query = {
          offset: Math.max(0, start - waiting.length),
          size: pageSize < 0 ? pageSize : pageSize - first.length,
          sortBy: sortBy || this.dateColumn,
          sortDirection: sortDirection || 'asc',
          trash,
          filter: this.filterFnFactory(filter),
        };
        return this.entities.watchAll<T>(this.typeName, query).pipe(
          map(({ data, total }) => ({
            data: [
              ...first,
              ...data.map((source) => this.convert(source as EntitySource<T>, options)!),
            ],
            total: (total ?? data.length) + waiting.length,
          })),
        );
      }),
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

  override async synchronizeById(id: number): Promise<T | undefined> {
    const sentId = await this.outbox.findNumber(this.typeName, id);
    return id < 0 && sentId > 0 ? this.completeArrival(sentId) : super.synchronizeById(id);
  }

  private async completeArrival(id: number): Promise<T | undefined> {
    await this.deviceSender.completeArrival(this.typeName, id);
    return this.load(id);
  }

  /**
   * Sends a record of the device with its children, once, and removes them there. The result carries no children. Fails
   * with an error that `isFollowing` when no answer came.
   */
  async synchronize(entity: T): Promise<T> {
    const { id } = entity;
    if (isNil(id) || id >= 0) throw new Error('Entity must be a local entity');
    await requireOnline(this.network);
    const sentId = await this.outbox.findNumber(this.typeName, id);
    if (sentId !== id) return (await this.completeArrival(sentId))!;
    let saved: EntitySource<T> | undefined;
    try {
      saved = await this.deviceSender.sendComplete<EntitySource<T>>(this.typeName, id);
    } catch (error) {
      if (error === NO_LONGER_ON_DEVICE) {
        const arrivedId = await this.outbox.findNumber(this.typeName, id);
        if (arrivedId >= 0) return (await this.completeArrival(arrivedId))!;
      }
      throw this.sendingError(error as AppError);
    }
    if (!saved) throw await this.findDelay(id);
    const sent = new this.dataType();
    await super.takeAnswer(saved, sent);
    return sent;
  }

  override async deleteAll(entities: T[], options?: DeleteOptions): Promise<unknown> {
    for (const entity of entities) {
      this.copyIdAndUpdateDate(await this.findArrived(entity), entity);
    }
    const result = await super.deleteAll(entities, options);
    if (entities.some(DataRootEntityUtils.isLocal)) return result;
    // What waited for a parent that is gone could never be sent.
    const ids = entities.map((entity) => entity.id).filter(isNotNil);
    for (const id of ids) {
      for (const { type, record } of await this.waitingFor(id)) {
        await this.outbox.delete(type, record.id);
      }
    }
    await this.outbox.forget(this.typeName, ids);
    return result;
  }

  /** The trash keeps a parent with its children. */
  override async deleteAllLocally(entities: T[], options?: DeleteOptions): Promise<unknown> {
    const ids = entities.filter(DataRootEntityUtils.isLocal).map(({ id }) => id);
    for (const id of ids.filter(isNotNil)) {
      await this.entities.saveTogether(() => this.findDeletionOf(id, options?.trash !== false));
    }
    return undefined;
  }

  /**
   * A new record that a form has made with network is on the device before it leaves. Without an answer it stays there, and
   * leaves by itself; refused, its form still has it. Gives the answer.
   */
  protected async create(
    entity: T,
    options?: ParentSaveOptions,
  ): Promise<EntitySource<T> | undefined> {
    await this.saveLocally(entity, { ...options, leavesByItself: true });
    return this.sendAtOnce(entity, options?.form, async () => {
      await this.deleteAllLocally([entity], { trash: false });
      Object.assign(entity, { id: undefined, synchronizationStatus: undefined });
    });
  }

  /** Any other change on the device has to be completed and sent again. */
  protected async fillStatus(
    entity: T,
    stored: PlainObject | undefined,
    options?: ParentSaveOptions,
  ): Promise<void> {
    await this.fillOfflineDefaultProperties(entity);
    const { SYNC } = SynchronizationStatusEnum;
    const leavesByItself = stored?.['synchronizationStatus'] === SYNC || options?.leavesByItself;
    if (leavesByItself) entity.synchronizationStatus = SYNC;
  }

  /** @param takeBack removes a new one that its form has still, since it was refused */
  protected async sendAtOnce(
    { id }: T,
    form?: object,
    takeBack?: () => Promise<void>,
  ): Promise<EntitySource<T> | undefined> {
    const { deviceSender, typeName } = this;
    const saved = await deviceSender.sendForForm<EntitySource<T>>(typeName, id!, form, takeBack);
    if (saved) void this.refetchLists();
    return saved;
  }

  /** A record that arrives while its page is about to save it here is saved as one of the server. */
  override async save(entity: T, options?: ParentSaveOptions): Promise<T> {
    try {
      return await this.saveWhereItIs(entity, options);
    } catch (error) {
      const hasArrived = error === NO_LONGER_ON_DEVICE && (await this.findArrived(entity, options));
      if (!hasArrived) throw error;
      return this.saveWhereItIs(entity, options);
    }
  }

  protected abstract saveWhereItIs(entity: T, options?: ParentSaveOptions): Promise<T>;

  /** An open page has the numbers from before its record was sent. */
  protected async findArrived(
    entity: T,
    { form }: ParentSaveOptions = {},
  ): Promise<EntitySource<T> | undefined> {
    const id = entity.id ?? (await this.forms.findArrived(this.typeName, form));
    if (isNil(id) || id >= 0) return undefined;
    const entry = await this.outbox.load<EntitySource<T> & object>(this.typeName, id);
    // With its date, the page would overwrite what others have corrected.
    return entry?.sent && entry.isCorrected
      ? { ...entry.sent, updateDate: UNKNOWN_DATE }
      : entry?.sent;
  }

  /** What was typed before the validation has waited for this. */
  override async unvalidate(entity: T): Promise<T> {
    const open = await super.unvalidate(entity);
    void this.outbox.sendAll();
    return open;
  }

  protected override async beforeQualityChange(entity: T): Promise<void> {
    // As long as it is validated, nothing of it can be sent.
    if (!entity.validationDate) await this.requireAllSent(entity.id!);
    // A page has the date from before its change was sent: the server would take it for an old state.
    const { id, updateDate } = entity;
    const current = await this.outbox.catchUp(this.typeName, { id, updateDate });
    entity.updateDate = fromDateISOString(dateOf(current));
    const unread = await this.outbox.readUnread(this.typeName, id!);
    if (unread) await this.takeAnswer(unread as EntitySource<T>, entity);
  }

  /** The server can judge a record only when it has all of it. */
  private async requireAllSent(id: number): Promise<void> {
    await this.outbox.sendAll();
    const [waiting] = await this.waitingFor(id);
    const isExplained = waiting?.error && refusalOf(waiting.error) === 'other';
    if (isExplained) throw waiting.error;
    if (waiting) throw { code: 0, message: 'QUALITY.ERROR.RECORDS_WAITING' };
  }

  protected abstract saveLocally(entity: T, options?: ParentSaveOptions): Promise<T>;

  protected override async takeAnswer(answer: EntitySource<T>, entity: T): Promise<void> {
    const saved = isWhole(answer) ? answer : await this.readAnew(entity);
    if (!saved) {
      const checks = answer as EntitySource<RootDataEntity>;
      DataRootEntityUtils.copyControlAndValidationDate(checks, entity);
      DataRootEntityUtils.copyQualificationDateAndFlag(checks, entity);
      return;
    }
    await super.takeAnswer(saved, entity);
    await this.outbox.keepAnswers(this.typeName, [saved]);
  }

  private async readAnew({ id }: T): Promise<EntitySource<T> | undefined> {
    const reading = this.outbox.readStored({ type: this.typeName, record: { id: id! } });
    return reading.catch(() => undefined) as Promise<EntitySource<T> | undefined>;
  }

  /** The server's state that a record was typed on, as far as it is known without network. */
  protected async readBase(
    record: WaitingRecord,
    options?: ParentLoadOptions,
  ): Promise<PlainObject> {
    const entry = await this.outbox.load<PlainObject>(this.typeName, record.id!);
    const last = entry?.base ?? entry?.sent ?? entry?.known;
    if (last && dateOf(last) === dateOf(record)) return last;
    const read = await this.load(record.id!, { ...options, withWaiting: false });
    return this.asObject(read!, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
  }

  /** Why no answer came. */
  private async findDelay(id: number): Promise<AppError> {
    const entry = await this.outbox.load(this.typeName, id);
    if (entry && isStoppedBefore(entry))
      return { code: 0, message: 'QUALITY.ERROR.STOPPED_BEFORE', messageParams: entry.failures };
    return this.entities.isFull ? FOLLOWS_WITH_SPACE : FOLLOWS_BY_ITSELF;
  }

  private sendingError(error: AppError): AppError {
    return {
      ...error,
      ...this.sendingFailure,
      serverCode: error.serverCode ?? error.code,
      details: error.details ?? error.message,
    };
  }

  protected async refetchLists(): Promise<void> {
    for (const query of [this.queries.loadAll, this.queries.loadAllWithTotal]) {
      await this.refetchMutableQuery({ query });
    }
  }

  /** A request for help takes the children along: without them, nobody could bring the record back. */
  protected override async loadLocally(
    id: number,
    options?: ParentLoadOptions,
  ): Promise<T | undefined> {
    if (!options?.withChildren) return super.loadLocally(id, options);
    const record = await super.loadLocally(id, { toEntity: false });
    const children = await this.loadChildrenLocally(id);
    const whole = { ...record, [this.children.listKey]: children };
    return this.convert(whole as EntitySource<T>, options);
  }

  /** All that the device has beneath the record, whole. */
  protected async loadChildrenLocally(id: number): Promise<PlainObject[]> {
    const { type, parentKey } = this.children;
    const filter = (child: PlainObject) => child[parentKey] === id;
    return (await this.entities.loadAll(type, { filter }, { fullLoad: true })).data;
  }

  /** All that a deletion changes on the device. */
  protected async findDeletionOf(id: number, withTrash: boolean): Promise<StoreChange[]> {
    const { typeName } = this;
    const { type, listKey } = this.children;
    const record = await this.entities.load<PlainObject>(id, typeName);
    if (!record) return [];
    const children = await this.loadChildrenLocally(id);
    const whole = { ...record, [listKey]: children };
    const trashed = toTrash(whole, await this.trashOfDevice.noteOf(record));
    return [
      { entityName: typeName, delete: [id] },
      { entityName: type, delete: children.map((child) => child['id'] as number) },
      { entityName: EntitiesStorage.TRASH_PREFIX + typeName, save: withTrash ? [trashed] : [] },
      ...(await this.outboxTrash.findDeletion(typeName, id)),
    ];
  }

  /**
   * Made with network, and still without an answer: they stand before those of the server, whose lists are read again when
   * one has arrived.
   */
  private watchFollowing(filter?: F | null): Observable<T[]> {
    let count = 0;
    return this.outbox.watch(this.typeName).pipe(
      map((entries) => entries.filter(({ ofDevice, sent }) => ofDevice && !sent)),
      tap(({ length }) => {
        if (length < count) void this.refetchLists();
        count = length;
      }),
      switchMap((entries) =>
        this.loadFound(
          entries.map(({ record }) => record.id),
          filter,
        ),
      ),
      map((found) => found.filter(({ synchronizationStatus }) => synchronizationStatus === 'SYNC')),
    );
  }

  private async loadFound(ids: number[], filter?: F | null): Promise<T[]> {
    const criteria = { ...filter, synchronizationStatus: undefined } as F;
    const isFound = this.filterFnFactory(criteria) ?? (() => true);
    const found = await Promise.all(ids.map((id) => this.load(id).catch(() => undefined)));
    return found.filter(isNotNil).filter(isFound);
  }

  /** Those of the server that wait, or beneath which a child waits. */
  private watchWaiting(filter?: F | null): Observable<T[]> {
    return this.watchOutbox().pipe(
      switchMap((entries) => {
        const ids = new Set(entries.map((entry) => this.parentIdOf(entry)).filter(isNotNil));
        // Those of the device are in its own list.
        const ofServer = [...ids].filter((id) => id >= 0);
        return this.loadFound(ofServer, filter);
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
