import { inject, Injectable } from '@angular/core';
import {
  BehaviorSubject,
  combineLatest,
  concat,
  debounceTime,
  defer,
  distinctUntilChanged,
  EMPTY,
  firstValueFrom,
  ignoreElements,
  map,
  merge,
  Observable,
  of,
  skip,
  skipWhile,
  switchMap,
  takeUntil,
} from 'rxjs';
import {
  appError,
  isNil,
  isNotNil,
  JobOptions,
  JobUtils,
  ListArguments,
  LoadResult,
  SortDirection,
} from '@core/functions';
import { argumentsOfCachedLists } from '@core/graphql/cached-lists';
import {
  EntitySource,
  EntityUtils,
  PlainObject,
  SAVE_LOCALLY_AS_OBJECT_OPTIONS,
} from '@core/model';
import { requireOnline } from '@core/network/require-online';
import {
  EntityListOptions,
  EntityLoadOptions,
  EntitySaveOptions,
} from '@core/services/base-entity.service';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { NO_LONGER_ON_DEVICE } from '@data/model/data-error-codes';
import { DataRootEntityUtils } from '@data/model/data-root-entity-utils';
import { SynchronizationStatusEnum } from '@data/model/synchronization-status';
import { BaseRootDataService } from '@data/services/base-root-data.service';
import { DeviceTrash } from '@data/services/device-trash';
import { Outbox } from '@data/services/outbox';
import { Waiting, withWaiting } from '@data/services/outbox-waiting';
import { isSameValue } from '@shared/table/same-value';
import { equalDates } from '@trip/model/record-equality';
import { Landing } from '@trip/model/landing';
import { LandingFilter } from '@trip/model/landing-filter';
import { lastOfEachVessel, PageOfLandings, rankLandings } from '@trip/model/landing-ranks';
import { ObservedLocation } from '@trip/model/observed-location';
import { Sample } from '@trip/model/sample';
import { takeIds } from '@trip/model/take-ids';
import { Trip } from '@trip/model/trip';
import { tripError } from '@trip/model/trip-error-codes';
import { VesselService } from '@vessel/services/vessel.service';
import { LandingCourier, LandingRecord } from './landing-courier.service';
import { TripOfLanding } from './trip-of-landing.service';
import { LandingMutations, LandingQueries, LandingSubscriptions } from './landing.queries';

export interface LandingListOptions extends EntityListOptions {
  /** With samples. */
  fullLoad?: boolean;
  /** False leaves the ranks as they are stored: for what is sent or written back. */
  computeRankOrder?: boolean;
  trash?: boolean;
  /** False: as the server has them, whatever waits on the device. */
  withWaiting?: boolean;
}

export interface LandingSaveOptions extends EntitySaveOptions {
  /** Parents of a landing that names none. */
  observedLocationId?: number;
  tripId?: number;
}

export interface LandingImportOptions extends JobOptions {
  filter?: LandingFilter;
}

type LandingSource = EntitySource<Landing>;

/** What the server was asked for. */
interface AskedPage {
  filter: object;
  size: number;
  sortBy: string;
  sortDirection: SortDirection;
}

const IMPORTED = EntitiesStorage.REMOTE_PREFIX + Landing.TYPENAME;
const NOT_READ = appError('UNKNOWN_NETWORK_ERROR', 'ERROR.NOT_ON_DEVICE');
/** The server sorts references by what is read; the device needs the path. */
const SORT_PATHS: Record<string, string> = {
  vessel: 'vesselSnapshot.exteriorMarking',
  observers: 'observers.0.lastName',
  recorderPerson: 'recorderPerson.lastName',
};
const IMPORT_PAGE_SIZE = 5;
const VESSELS_PAGE_SIZE = 1000;
/** Landings of a day are sent one after the other. */
const SENDING_PAUSE_MS = 1000;

/**
 * Landings of observed locations and trips. Those of a parent on the device lie there, too; those of one on the server
 * go there, and wait on the device until it has them.
 */
@Injectable({ providedIn: 'root' })
export class LandingService extends BaseRootDataService<Landing, LandingFilter> {
  /** While a landing is being loaded. It only informs. */
  loading = false;

  private readonly entities = inject(EntitiesStorage);
  private readonly outbox = inject(Outbox);
  private readonly courier = inject(LandingCourier);
  private readonly trash = inject(DeviceTrash);
  private readonly vessels = inject(VesselService);
  private readonly trips = inject(TripOfLanding);

  constructor() {
    super(Landing, {
      queries: LandingQueries,
      mutations: LandingMutations,
      subscriptions: LandingSubscriptions,
      filterAsObjectFn: (filter) => LandingFilter.toPodObject(filter) ?? {},
      filterFnFactory: LandingFilter.searchFilter,
      errors: {
        load: tripError('LOAD_LANDING_ERROR', 'LANDING.ERROR.LOAD_ERROR'),
        loadAll: tripError('LOAD_LANDINGS_ERROR', 'LANDING.ERROR.LOAD_ALL_ERROR'),
        save: tripError('SAVE_LANDINGS_ERROR', 'LANDING.ERROR.SAVE_ALL_ERROR'),
        subscribe: tripError('SUBSCRIBE_LANDING_ERROR', 'LANDING.ERROR.SUBSCRIBE_ERROR'),
      },
    });
    this.outbox.join(this.courier);
  }

  // ---- Reading

  override watchAll(
    ...args: ListArguments<LandingFilter, LandingListOptions>
  ): Observable<LoadResult<Landing>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    const parentId = parentOf(filter);
    if (this.isListOnDevice(filter)) {
      return this.watchAllLocally(offset, size, sortBy, sortDirection, filter, options);
    }
    const waiting$ =
      isNil(parentId) || options?.withWaiting === false
        ? of<Waiting<LandingRecord>[]>([])
        : this.watchWaiting(filter!);
    if (this.network.offline) {
      const online$ = this.network.onNetworkStatusChanges.pipe(
        skipWhile(() => this.network.offline),
      );
      const known$ = this.watchAtSea(waiting$, args).pipe(takeUntil(online$));
      return concat(
        known$,
        defer(() => this.watchAll(...args)),
      );
    }
    const isOfParent = LandingFilter.isEmpty({ ...filter, observedLocationId: null, tripId: null });
    const before = firstValueFrom(waiting$);
    let whole: Promise<LandingSource[]> | undefined;
    const forgetMissing = async (answer: { data?: LandingSource[] | null; total?: number }) => {
      const data = answer.data ?? [];
      await this.trips.forgetDeleted(data);
      const listed = new Set<number | undefined>(data.map(({ id }) => id));
      const missing = (await before).filter(({ sent }) => sent && !listed.has(sent.id));
      if (!isOfParent || !missing.length) return;
      // They may be on another page. That is asked once: the list is read again after each save.
      const isWhole = !offset && answer.total === data.length;
      const all = isWhole ? data : await (whole ??= this.readWhole(filter!));
      await this.outbox.forgetMissing(Landing.TYPENAME, missing, all);
    };
    const [pageSize, column] = [sizeOf(size, filter), columnOf(sortBy)];
    const rows$ = super.watchAll(offset, pageSize, column, sortDirection, filter, {
      ...readingOf(options),
      fetchPolicy: options?.fetchPolicy ?? 'cache-first',
      onNewAnswer: (answer) => {
        void this.outbox.lookForUnanswered(Landing.TYPENAME);
        forgetMissing(answer as object).catch((error) =>
          console.warn(`${this._logPrefix} Cannot tell what others have deleted`, error),
        );
      },
    });
    let latest: LoadResult<Landing> | undefined;
    let sentBefore = new Set<number>();
    const lists$ = combineLatest([rows$, waiting$]).pipe(
      map(([result, waiting]) => {
        const rows = result.data as LandingSource[] as LandingRecord[];
        if (result !== latest) sentBefore = new Set(waiting.filter(isSent).map(numberOf));
        latest = result;
        const entries = waiting
          // New ones stand on the first page.
          .filter((entry) => !offset || entry.record.id >= 0)
          // What was sent since the server gave its list is not in there yet.
          .filter((entry) => !sentBefore.has(numberOf(entry)));
        const data = withWaiting(rows, entries, true);
        const total = (result.total ?? rows.length) + data.length - rows.length;
        const page = { offset, total, sortBy, sortDirection };
        return this.toResult(data as LandingSource[], page, filter, options);
      }),
    );
    return merge(lists$, this.readAgainWhenSent(waiting$));
  }

  /** Pages of all that is known here: nobody can tell on which page of the server stands what was sent. */
  private watchAtSea(
    waiting$: Observable<Waiting<LandingRecord>[]>,
    args: ListArguments<LandingFilter, LandingListOptions>,
  ): Observable<LoadResult<Landing>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    const pageSize = sizeOf(size, filter);
    return combineLatest([this.readKnown(args), waiting$]).pipe(
      map(([{ data: rows, total: count = 0 }, waiting]) => {
        const listed = withWaiting(rows as LandingRecord[], waiting, true);
        const added = listed.splice(0, listed.length - rows.length);
        const created = added.filter(({ id }) => id! < 0);
        const ofServer = [...listed, ...added.filter(({ id }) => id! >= 0)];
        if (offset && offset >= ofServer.length) throw NOT_READ;
        const page = ofServer.slice(offset, pageSize < 0 ? undefined : offset + pageSize);
        const total = Math.max(count, ofServer.length) + created.length;
        // New ones stand on the first page.
        const data = (offset ? page : [...created, ...page]) as LandingSource[];
        return this.toResult(data, { offset, total, sortBy, sortDirection }, filter, options);
      }),
    );
  }

  /** A list that was never read in this order, or by pages of this size, is made of one that was read otherwise. */
  private async readKnown(
    args: ListArguments<LandingFilter, LandingListOptions>,
  ): Promise<LoadResult<LandingSource>> {
    const asked = await this.readKnownPages(args);
    if (asked.data.length) return asked;
    const [, , sortBy, sortDirection, filter, options] = args;
    const others = argumentsOfCachedLists<AskedPage>(this.graphql.cache, 'landings').filter(
      (other) => isSameValue(other.filter, LandingFilter.toPodObject(filter)),
    );
    let longest = asked;
    for (const other of others) {
      const page = [0, other.size, other.sortBy, other.sortDirection, filter, options] as const;
      const known = await this.readKnownPages([...page]);
      if (known.data.length > longest.data.length) longest = known;
    }
    const column = columnOf(sortBy);
    const data = EntityUtils.sort(
      EntityUtils.sort(longest.data, 'id'),
      SORT_PATHS[column] ?? column,
    );
    return { ...longest, data: sortDirection === 'desc' ? data.reverse() : data };
  }

  /** Those that were read in this order, from the first one on. */
  private async readKnownPages([
    _offset,
    size,
    sortBy,
    sortDirection,
    filter,
    options,
  ]: ListArguments<LandingFilter, LandingListOptions>): Promise<LoadResult<LandingSource>> {
    const [pageSize, column] = [sizeOf(size, filter), columnOf(sortBy)];
    const reading = { ...readingOf(options), fetchPolicy: 'cache-first' } as const;
    const known: LoadResult<LandingSource> = { data: [] };
    for (;;) {
      const { data, total } = await super
        .loadAll(known.data.length, pageSize, column, sortDirection, filter, reading)
        .catch((): LoadResult<Landing> => ({ data: [] }));
      known.data.push(...(data as LandingSource[]));
      known.total ??= total;
      if (pageSize < 0 || data.length < pageSize) return known;
    }
  }

  override async loadAll(
    ...args: ListArguments<LandingFilter, LandingListOptions>
  ): Promise<LoadResult<Landing>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    if (this.isListOnDevice(filter)) {
      const { data, total } = await this.entities.loadAll<Landing>(
        storeOf(filter),
        { offset: offset || 0, size, sortBy, sortDirection, filter: searchOf(filter) },
        { fullLoad: options?.fullLoad },
      );
      const page = { offset, total: total ?? data.length, sortBy, sortDirection };
      return this.toResult(data as LandingSource[], page, filter, options);
    }
    const reading = readingOf(options);
    if (this.network.offline) reading.fetchPolicy = 'cache-first';
    const [pageSize, column] = [sizeOf(size, filter), columnOf(sortBy)];
    const result = await super.loadAll(offset, pageSize, column, sortDirection, filter, reading);
    const data = result.data as LandingSource[];
    const page = { offset, total: result.total ?? data.length, sortBy, sortDirection };
    return this.toResult(data, page, filter, options);
  }

  watchAllByObservedLocation(
    filter: LandingFilter,
    options?: LandingListOptions,
  ): Observable<LoadResult<Landing>> {
    return this.watchAll(0, -1, null, null, filter, options);
  }

  /** All of the observed location, read once; what waits to be sent is left out. */
  loadAllByObservedLocation(
    filter: LandingFilter,
    options?: LandingListOptions,
  ): Promise<LoadResult<Landing>> {
    return this.loadAll(0, -1, null, null, filter, options);
  }

  /** Those of one vessel, which the filter names, with those that still wait to be sent. Their ranks are as stored. */
  async loadAllOfVessel(filter: LandingFilter): Promise<Landing[]> {
    const { data } = await this.loadAll(0, -1, null, null, filter, {
      computeRankOrder: false,
      fetchPolicy: 'no-cache',
    });
    const parentId = parentOf(filter);
    if (isNil(parentId) || parentId < 0) return data;
    const waiting = await firstValueFrom(this.watchWaiting(filter));
    const created = waiting
      .filter(({ record, sent }) => record.id < 0 && !sent)
      .map(({ record }) => new Landing().fromObject(record as LandingSource))
      .filter(({ vesselSnapshot }) => vesselSnapshot?.id === filter.vesselId);
    return [...data, ...created];
  }

  /** Those that have a trip, beneath all of these observed locations. Empty when nobody can tell. */
  async findAllWithTrip(visits: ObservedLocation[]): Promise<Landing[]> {
    const options = { computeRankOrder: false };
    const lists = visits.map(({ id }) =>
      this.loadAllByObservedLocation({ observedLocationId: id }, options).catch(() => ({
        data: [],
      })),
    );
    const landings = (await Promise.all(lists)).flatMap(({ data }) => data);
    return landings.filter(({ tripId }) => isNotNil(tripId));
  }

  watchAllLocally(
    ...args: ListArguments<LandingFilter, LandingListOptions>
  ): Observable<LoadResult<Landing>> {
    const [offset, size, sortBy, sortDirection, filter, options] = args;
    if (LandingFilter.isEmpty(filter)) {
      console.warn(`${this._logPrefix} Trying to watch landings without 'filter': skipping.`);
      return EMPTY;
    }
    if ((filter!.observedLocationId ?? -1) >= 0) {
      throw new Error("Invalid 'filter.observedLocationId': must be a local ID (id<0)!");
    }
    const trash = !!options?.trash;
    return this.entities
      .watchAll<Landing>(
        storeOf(filter),
        {
          offset: offset || 0,
          size: sizeOf(size, filter),
          sortBy: columnOf(sortBy, trash ? 'updateDate' : 'dateTime'),
          sortDirection: sortDirection || (trash ? 'desc' : 'asc'),
          trash,
          filter: searchOf(filter),
        },
        { fullLoad: options?.fullLoad },
      )
      .pipe(
        map(({ data, total }) => {
          const page = { offset, total: total ?? data.length, sortBy, sortDirection };
          return this.toResult(data as LandingSource[], page, filter, options);
        }),
      );
  }

  /** Also under the number that a landing had on the device before it was sent. */
  override async load(id: number, options?: EntityLoadOptions): Promise<Landing | undefined> {
    if (isNil(id)) throw new Error("Missing argument 'id'");
    this.loading = true;
    try {
      const source = await this.outbox.loadNewest<object>(Landing.TYPENAME, id, (currentId) =>
        currentId < 0
          ? this.entities.load<PlainObject>(currentId, Landing.TYPENAME)
          : super.load(currentId, { ...options, toEntity: false }),
      );
      return this.convert(source as LandingSource | undefined, options);
    } finally {
      this.loading = false;
    }
  }

  // ---- Saving

  override async save(landing: Landing, options?: LandingSaveOptions): Promise<Landing> {
    this.nameParent(landing, options);
    const { observedLocationId } = landing;
    // The page may be open since before its observed location was sent.
    if (isNotNil(observedLocationId)) {
      const type = ObservedLocation.TYPENAME;
      landing.observedLocationId = await this.outbox.findNumber(type, observedLocationId);
    }
    if (isOnDevice(landing)) return this.saveLocally(landing, options);
    this.fillDefaultProperties(landing, options);
    return this.saveUnchecked(landing, async () => {
      const record = this.toRecord(landing);
      if (this.network.offline && landing.id! >= 0) record.before = await this.readBefore(landing);
      const { TYPENAME } = Landing;
      const saved = await this.outbox.save<LandingRecord>(TYPENAME, record, options?.form);
      this.copyIdAndUpdateDate(saved as LandingSource, landing);
      return landing;
    });
  }

  async saveLocally(landing: Landing, options?: LandingSaveOptions): Promise<Landing> {
    this.nameParent(landing, options);
    if ((landing.observedLocationId ?? -1) >= 0) throw new Error('Must be a local entity');
    const isNew = isNil(landing.id);
    this.fillDefaultProperties(landing, options);
    await this.fillOfflineDefaultProperties(landing);
    const record = this.asObject(landing, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
    const { id, observedLocationId, tripId } = landing;
    // As they are at that moment: its parent can leave at any time.
    const [[saved]] = await this.entities.saveTogether(async () => {
      await this.requireParent(ObservedLocation.TYPENAME, observedLocationId);
      await this.requireParent(Trip.TYPENAME, tripId);
      const stored = await this.entities.load<PlainObject>(id!, Landing.TYPENAME);
      if (!isNew && !stored) throw NO_LONGER_ON_DEVICE;
      const { samples = stored?.['samples'], observers = stored?.['observers'] } = record;
      return [{ entityName: Landing.TYPENAME, save: [{ ...record, samples, observers }] }];
    });
    landing.id = (saved as { id: number }).id;
    return landing;
  }

  /** Changed ones of the server go in one message; new ones, and those that wait, one by one: none arrives twice. */
  override async saveAll(landings: Landing[], options?: LandingSaveOptions): Promise<Landing[]> {
    if (!landings) return landings;
    landings.forEach((landing) => this.nameParent(landing, options));
    const entries = await firstValueFrom(this.outbox.watch(Landing.TYPENAME));
    const waiting = entries.filter((entry) => !isSent(entry)).map(numberOf);
    const changed = this.network.online
      ? landings.filter(
          (landing) =>
            !isOnDevice(landing) && (landing.id ?? -1) >= 0 && !waiting.includes(landing.id!),
        )
      : [];
    if (changed.length > 1) await this.sendTogether(changed, options);
    for (const landing of landings) {
      if (changed.length < 2 || !changed.includes(landing))
        await this.save(landing, { ...options });
    }
    return landings;
  }

  /** New ones as the device keeps them, for the write that brings their observed location there. */
  async toRecords(landings: Landing[]): Promise<PlainObject[]> {
    const records: PlainObject[] = [];
    for (const landing of landings) {
      this.fillDefaultProperties(landing);
      await this.fillOfflineDefaultProperties(landing);
      records.push(this.asObject(landing, SAVE_LOCALLY_AS_OBJECT_OPTIONS));
    }
    return records;
  }

  // ---- Deletion

  override async deleteAll(landings: Landing[], options?: EntitySaveOptions): Promise<unknown> {
    // Before the first one goes: else some are deleted, and others are not.
    if (landings.some(({ id }) => isNotNil(id) && id >= 0)) await requireOnline(this.network);
    const onServer: Landing[] = [];
    for (const landing of landings) {
      const { id } = landing;
      if (isNil(id)) continue;
      if (isOnDevice(landing)) {
        await this.requireParent(ObservedLocation.TYPENAME, landing.observedLocationId);
        await this.trash.move(Landing.TYPENAME, [id]);
      } else if (id >= 0) {
        onServer.push(landing);
        continue;
      } else if (!(await this.outbox.delete(Landing.TYPENAME, id))) {
        const sent = (await this.outbox.load<LandingRecord>(Landing.TYPENAME, id))?.sent;
        if (sent) onServer.push(Landing.fromObject(sent as LandingSource));
      }
      await this.trips.release(id);
    }
    if (!onServer.length) return undefined;
    await requireOnline(this.network);
    const result = await super.deleteAll(onServer, options);
    const ids = onServer.map(({ id }) => id!);
    await this.outbox.forget(Landing.TYPENAME, ids);
    for (const id of ids) await this.trips.release(id);
    return result;
  }

  /** All landings that the device has of an observed location, for good. */
  async deleteLocally(filter: LandingFilter): Promise<unknown> {
    if (isNil(filter?.observedLocationId)) {
      throw new Error("Missing arguments 'filter.observedLocationId'");
    }
    try {
      const search = { filter: searchOf(filter) };
      const { data } = await this.entities.loadAll<Landing>(Landing.TYPENAME, search);
      const ids = data.map(({ id }) => id!);
      return ids.length
        ? await this.entities.deleteMany(ids, { entityName: Landing.TYPENAME })
        : undefined;
    } catch (error) {
      const text = JSON.stringify(filter);
      console.error(`${this._logPrefix} Failed to delete landings ${text}`, error);
      throw error;
    }
  }

  // ---- Import

  /** Brings the landings of a period to the device, where they can be looked up without network. */
  async executeImport(
    progression: BehaviorSubject<number>,
    options: LandingImportOptions = {},
  ): Promise<void> {
    const filter = options.filter ?? {};
    console.info(`${this._logPrefix} Importing remote landings...`, filter);
    const { data } = await JobUtils.fetchAllPages<Landing>(
      // Landings of one place share their date: only by their number does each page follow the last one.
      (offset, size) =>
        super.loadAll(offset, size, 'id', 'asc', filter, {
          toEntity: false,
          fetchPolicy: 'no-cache',
        }),
      progression,
      {
        fetchSize: IMPORT_PAGE_SIZE,
        maxProgression: (options.maxProgression || 100) * 0.9,
        logPrefix: this._logPrefix,
      },
    );
    await this.entities.saveAll(data, { entityName: IMPORTED, reset: true });
  }

  /** Landings reach the server with their observed location. */
  async synchronize(landing: Landing): Promise<Landing> {
    console.warn(`${this._logPrefix} Not implemented`);
    return landing;
  }

  async control(_landing: Landing): Promise<undefined> {
    console.warn(`${this._logPrefix} Not implemented`);
    return undefined;
  }

  // ---- What a landing is made of

  override fillDefaultProperties(landing: Landing, options?: LandingSaveOptions): void {
    super.fillDefaultProperties(landing);
    this.nameParent(landing, options);
    landing.samples?.forEach((sample) => (sample.label ||= `#${sample.rankOrder}`));
  }

  async fillOfflineDefaultProperties(landing: Landing): Promise<void> {
    landing.id ??= await this.entities.nextValue(Landing.TYPENAME);
    landing.synchronizationStatus ??= SynchronizationStatusEnum.DIRTY;
    const samples = EntityUtils.listOfTreeToArray<Sample>(landing.samples);
    await EntityUtils.fillLocalIds(samples ?? [], (_sample, count) =>
      this.entities.nextValues(Sample.TYPENAME, count),
    );
  }

  override copyIdAndUpdateDate(source: LandingSource | null | undefined, landing: Landing): void {
    if (!source) return;
    super.copyIdAndUpdateDate(source, landing);
    landing.rankOrderOnVessel = source.rankOrderOnVessel ?? landing.rankOrderOnVessel;
    takeIds(landing.samples, new Landing().fromObject(source).samples, Sample.equals);
  }

  private isListOnDevice(filter: LandingFilter | null | undefined): boolean {
    const parentId = parentOf(filter);
    const status = filter?.synchronizationStatus;
    return isNil(parentId)
      ? this.network.offline || (!!status && status !== SynchronizationStatusEnum.SYNC)
      : parentId < 0;
  }

  private nameParent(landing: Landing, options?: LandingSaveOptions): void {
    if (isNotNil(landing.observedLocationId) || isNotNil(landing.tripId)) return;
    landing.observedLocationId = options?.observedLocationId;
    landing.tripId = options?.tripId;
  }

  /** The state of the server that was changed here, if it is still known. */
  private async readBefore(landing: Landing): Promise<PlainObject | undefined> {
    const before = await super.load(landing.id!).catch(() => undefined);
    return equalDates(before?.updateDate, landing.updateDate)
      ? before?.asObject(SAVE_LOCALLY_AS_OBJECT_OPTIONS)
      : undefined;
  }

  private async requireParent(type: string, id: number | null | undefined): Promise<void> {
    if (isNil(id) || id >= 0) return;
    if (!(await this.entities.load(id, type))) throw NO_LONGER_ON_DEVICE;
  }

  private async sendTogether(landings: Landing[], options?: LandingSaveOptions): Promise<void> {
    for (const landing of landings) {
      this.fillDefaultProperties(landing, options);
      this.resetQualityProperties(landing);
      await this.vessels.sendVesselOf(landing);
    }
    const saved = await this.outbox.saveAll(
      Landing.TYPENAME,
      landings.map((landing) => this.toRecord(landing)),
    );
    landings.forEach((landing, i) => this.copyIdAndUpdateDate(saved[i] as LandingSource, landing));
  }

  private toRecord(landing: Landing): LandingRecord {
    const record = this.asObject(landing, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
    delete record['synchronizationStatus'];
    return record;
  }

  private async readWhole(filter: LandingFilter): Promise<LandingSource[]> {
    const options = { toEntity: false, fetchPolicy: 'no-cache' } as const;
    return (await this.loadAllByObservedLocation(filter, options)).data as LandingSource[];
  }

  /** Beneath the parent that the filter names. A trip and an observed location can have the same number. */
  private watchWaiting({ observedLocationId, tripId }: LandingFilter) {
    const accepts = LandingFilter.searchFilter({ observedLocationId, tripId })!;
    return this.outbox.watch<LandingRecord>(Landing.TYPENAME, (record) =>
      accepts(record as unknown as Landing),
    );
  }

  /** Emits nothing itself: the watched lists do. */
  private readAgainWhenSent(waiting$: Observable<Waiting<LandingRecord>[]>): Observable<never> {
    return waiting$.pipe(
      map((waiting) => waiting.filter(isSent).length),
      distinctUntilChanged(),
      skip(1),
      debounceTime(SENDING_PAUSE_MS),
      switchMap(() => this.refetchMutableQuery({ queryNames: ['LoadAll', 'LoadAllWithTotal'] })),
      ignoreElements(),
    );
  }

  private toResult(
    sources: LandingSource[],
    page: PageOfLandings,
    filter: LandingFilter | null | undefined,
    options?: LandingListOptions,
  ): LoadResult<Landing> {
    if (options?.toEntity === false) return { data: sources as Landing[], total: page.total };
    const all = sources.map((source) => new Landing().fromObject(source));
    const data = filter?.groupByVessel ? lastOfEachVessel(all) : all;
    const total = filter?.groupByVessel ? data.length : page.total;
    const hasParent = isNotNil(filter?.tripId) || isNotNil(filter?.observedLocationId);
    if (hasParent && options?.computeRankOrder !== false) rankLandings(data, { ...page, total });
    return { data, total };
  }
}

/** Where its observed location is, else its trip. */
function isOnDevice(landing: Landing): boolean {
  const parentId = landing.observedLocationId ?? landing.tripId;
  return isNil(parentId) ? DataRootEntityUtils.isLocal(landing) : parentId < 0;
}

function parentOf(filter: LandingFilter | null | undefined): number | null | undefined {
  return filter?.observedLocationId ?? filter?.tripId;
}

function isSent({ sent }: Waiting): boolean {
  return !!sent;
}

function numberOf({ record }: Waiting): number {
  return record.id;
}

function storeOf(filter: LandingFilter | null | undefined): string {
  return filter?.synchronizationStatus === 'SYNC' ? IMPORTED : Landing.TYPENAME;
}

function searchOf(filter: LandingFilter | null | undefined) {
  return LandingFilter.searchFilter(filter);
}

function sizeOf(size: number, filter: LandingFilter | null | undefined): number {
  return filter?.groupByVessel ? VESSELS_PAGE_SIZE : size || 20;
}

function columnOf(sortBy: string | null | undefined, byDefault = 'dateTime'): string {
  return sortBy && sortBy !== 'id' ? sortBy : byDefault;
}

function readingOf(options?: LandingListOptions): EntityListOptions {
  const query = options?.fullLoad ? LandingQueries.loadAllFullWithTotal : undefined;
  return { ...options, toEntity: false, query };
}
