import { inject, Injectable } from '@angular/core';
import { ValidationErrors } from '@angular/forms';
import { Dayjs } from 'dayjs';
import { combineLatest, firstValueFrom, map, Observable, of, switchMap } from 'rxjs';
import { OBSERVED_LOCATION_FEATURE_NAME } from '@core/config/trip-config';
import { AppFormUtils } from '@core/form/app-form-utils';
import {
  AppError,
  isNil,
  isNotNil,
  JobOptions,
  JobUtils,
  LoadResult,
  SortDirection,
} from '@core/functions';
import { EntitySource, PlainObject, SAVE_LOCALLY_AS_OBJECT_OPTIONS } from '@core/model';
import { ParameterLabelGroups } from '@core/model/model-constants';
import { requireOnline } from '@core/network/require-online';
import {
  EntityListOptions,
  EntityLoadOptions,
  EntitySaveOptions,
} from '@core/services/base-entity.service';
import { DataRootEntityUtils } from '@data/model/data-root-entity-utils';
import { SynchronizationStatusEnum } from '@data/model/synchronization-status';
import { DataQualityService } from '@data/quality/data-quality-service';
import { contentHash } from '@data/services/content-hash';
import { Courier, Outbox, Waiting } from '@data/services/outbox';
import { DeleteOptions, RootDataSynchroService } from '@data/services/root-data-synchro.service';
import { PmfmService } from '@referential/services/pmfm.service';
import { equalDates, sameReference } from '@trip/model/equality';
import { Landing } from '@trip/model/landing';
import { ObservedLocation, ObservedLocationSource } from '@trip/model/observed-location';
import {
  ObservedLocationFilter,
  ObservedLocationOfflineFilter,
} from '@trip/model/observed-location-filter';
import { takeIds } from '@trip/model/take-ids';
import { Trip } from '@trip/model/trip';
import { TripErrorCodes } from '@trip/model/trip-error-codes';
import { ObservedLocationValidatorService } from '@trip/validators/observed-location-validator.service';
import { VESSEL_FEATURE_NAME } from '@vessel/model/vessel';
import { followParent, LandingCourier } from './landing-courier.service';
import { LandingService } from './landing.service';
import {
  ObservedLocationMutations,
  ObservedLocationQueries,
  ObservedLocationSubscriptions,
} from './observed-location.queries';

export interface ObservedLocationListOptions extends EntityListOptions {
  trash?: boolean;
}

export interface ObservedLocationLoadOptions extends EntityLoadOptions {
  withLanding?: boolean;
  /** False: as the server has it, whatever waits on the device. */
  withWaiting?: boolean;
}

export interface ObservedLocationSaveOptions extends EntitySaveOptions {
  withLanding?: boolean;
}

export interface ObservedLocationImportOptions extends JobOptions {
  /** Which landings the device gets; kept for the next import. */
  filter?: ObservedLocationOfflineFilter;
}

type WaitingRecord = PlainObject & { id?: number };

interface Identity {
  locationId?: number;
  startDateTime?: string;
  recorderPersonId?: number;
}

const errorOf = (name: keyof typeof TripErrorCodes, message: string): AppError => ({
  code: TripErrorCodes[name],
  message,
});
const NO_CHILDREN = new Set<string>();

/** Observed locations: of the server, of the device, and on their way from here to there with their landings. */
@Injectable({ providedIn: 'root' })
export class ObservedLocationService
  extends RootDataSynchroService<
    ObservedLocation,
    ObservedLocationFilter,
    typeof ObservedLocationQueries,
    typeof ObservedLocationMutations,
    typeof ObservedLocationSubscriptions
  >
  implements DataQualityService<ObservedLocation>
{
  protected readonly featureName = OBSERVED_LOCATION_FEATURE_NAME;

  private readonly landings = inject(LandingService);
  private readonly pmfms = inject(PmfmService);
  private readonly landingCourier = inject(LandingCourier);
  private readonly validator = inject(ObservedLocationValidatorService);
  private readonly outbox = inject(Outbox);
  private importFilter?: ObservedLocationOfflineFilter;

  constructor() {
    super(ObservedLocation, {
      queries: ObservedLocationQueries,
      mutations: ObservedLocationMutations,
      subscriptions: ObservedLocationSubscriptions,
      filterAsObjectFn: ObservedLocationFilter.asPodObject,
      filterFnFactory: ObservedLocationFilter.searchFilter,
      errors: {
        load: errorOf('LOAD_OBSERVED_LOCATION_ERROR', 'OBSERVED_LOCATION.ERROR.LOAD_ERROR'),
        loadAll: errorOf('LOAD_OBSERVED_LOCATIONS_ERROR', 'ERROR.LOAD_ERROR'),
        save: errorOf('SAVE_OBSERVED_LOCATION_ERROR', 'OBSERVED_LOCATION.ERROR.SAVE_ERROR'),
        subscribe: errorOf('SUBSCRIBE_OBSERVED_LOCATION_ERROR', 'ERROR.SUBSCRIBE_ERROR'),
      },
    });
    this.outbox.join(this.createCourier());
  }

  // ---- Reading

  override watchAll(
    offset: number,
    size: number,
    sortBy?: string | null,
    sortDirection?: SortDirection | null,
    filter?: ObservedLocationFilter | null,
    options?: ObservedLocationListOptions,
  ): Observable<LoadResult<ObservedLocation>> {
    const status = filter?.synchronizationStatus;
    if (this.network.offline || (status && status !== SynchronizationStatusEnum.SYNC)) {
      return this.watchAllLocally(offset, size, sortBy, sortDirection, filter, options);
    }
    const isTrash = !!options?.trash;
    return this.mutableWatchQuery<{ data?: ObservedLocationSource[]; total?: number }>({
      queryName: 'LoadAll',
      query: ObservedLocationQueries.loadAllWithTotal,
      arrayFieldName: 'data',
      totalFieldName: 'total',
      insertFilterFn: ObservedLocationFilter.searchFilter(filter) as never,
      variables: {
        offset: offset || 0,
        size: size || 20,
        sortBy: sortBy || (isTrash ? 'updateDate' : 'startDateTime'),
        sortDirection: sortDirection || (isTrash ? 'desc' : 'asc'),
        trash: isTrash,
        filter: ObservedLocationFilter.asPodObject(filter),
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
    filter?: ObservedLocationFilter | null,
    options?: ObservedLocationListOptions,
  ): Observable<LoadResult<ObservedLocation>> {
    const local$ = this.entities.watchAll<ObservedLocation>(this.typeName, {
      offset: offset || 0,
      size: size || 20,
      sortBy: sortBy || 'startDateTime',
      sortDirection: sortDirection || 'asc',
      trash: !!options?.trash,
      filter: ObservedLocationFilter.searchFilter(filter),
    });
    const withWaiting = this.network.offline && !options?.trash;
    return combineLatest([local$, withWaiting ? this.watchWaiting(filter) : of([])]).pipe(
      map(([{ data, total }, waiting]) => ({
        data: [
          ...(offset ? [] : waiting),
          ...data.map((source) => this.convert(source as ObservedLocationSource, options)!),
        ],
        total: (total ?? data.length) + waiting.length,
      })),
    );
  }

  override async load(
    id: number,
    options?: ObservedLocationLoadOptions,
  ): Promise<ObservedLocation | undefined> {
    if (isNil(id)) return super.load(id, options);
    if (id < 0) {
      const record = await super.load(id, options);
      if (record && options?.withLanding) {
        record.landings = (
          await this.landings.loadAllByObservedLocation({ observedLocationId: id })
        ).data;
      }
      return record;
    }
    const waiting =
      options?.withWaiting === false
        ? undefined
        : await this.outbox.load<WaitingRecord>(this.typeName, id);
    if (waiting && !waiting.sent) return this.convert(waiting.record as never, options);
    return super.load(id, options).catch((error) => {
      if (!waiting?.sent || this.network.online) throw error;
      return this.convert(waiting.sent as never, options);
    });
  }

  // ---- Saving

  /** Another date or place moves the landings on the server, too: that can't wait on the device. */
  override async save(
    record: ObservedLocation,
    options?: ObservedLocationSaveOptions,
  ): Promise<ObservedLocation> {
    const isNew = isNil(record.id);
    if (DataRootEntityUtils.isLocal(record) || (isNew && this.network.offline)) {
      return this.saveLocally(record, options);
    }
    if (this.network.offline && (await this.isMoved(record))) await requireOnline(this.network);
    const { controlDate, validationDate, qualificationDate, qualityFlagId } = record;
    this.fillDefaultProperties(record);
    this.resetQualityProperties(record);
    try {
      const saved = isNew ? await this.create(record, options) : await this.change(record);
      this.copyIdAndUpdateDate(saved, record);
    } catch (error) {
      // Refused, the record is as the server has it.
      Object.assign(record, { controlDate, validationDate, qualificationDate, qualityFlagId });
      throw error;
    }
    if (!isNew && this.network.online) await this.updateChildrenDate(record);
    return record;
  }

  async saveLocally(
    record: ObservedLocation,
    options?: ObservedLocationSaveOptions,
  ): Promise<ObservedLocation> {
    if (isNotNil(record.id) && record.id >= 0) throw new Error('Must be a local entity');
    const isNew = isNil(record.id);
    if (!isNew) await this.requireStored(record.id!);
    this.fillDefaultProperties(record);
    this.resetQualityProperties(record);
    await this.fillOfflineDefaultProperties(record);
    const { landings } = record;
    record.landings = [];
    const { landings: _none, ...source } = this.asObject(record, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
    const saved = await this.entities.save<PlainObject>(source, { entityName: this.typeName });
    record.id = saved['id'] as number;
    if (options?.withLanding && landings?.length) {
      const program = await this.loadProgram(record);
      for (const landing of landings) {
        landing.observedLocationId = record.id;
        followParent(landing, record, program);
      }
      record.landings = await this.landings.saveAllLocally(landings);
    } else if (!isNew) {
      await this.updateChildrenDate(record);
    }
    return record;
  }

  /** Gives the landings the date and place of their observed location, where they have none of their own. */
  async updateChildrenDate(record: ObservedLocation): Promise<void> {
    if (!record.program?.label || !record.startDateTime) return;
    try {
      const program = await this.loadProgram(record);
      const filter = { observedLocationId: record.id };
      // All of them first: what is dated anew moves within the list.
      const { data } = await this.landings.loadAllByObservedLocation(filter, {
        fullLoad: true,
        computeRankOrder: false,
        fetchPolicy: 'no-cache',
      });
      const moved = data.filter((landing) => followParent(landing, record, program));
      if (moved.length) await this.landings.saveAll(moved, { observedLocationId: record.id });
    } catch (error) {
      throw {
        ...(error as AppError),
        ...errorOf(
          'UPDATE_OBSERVED_LOCATION_CHILDREN_DATE_ERROR',
          'OBSERVED_LOCATION.ERROR.UPDATE_CHILDREN_DATE_ERROR',
        ),
      };
    }
  }

  // ---- The way to the server

  /** Sends an observed location of the device with its landings, once, and removes them there. */
  async synchronize(
    record: ObservedLocation,
    options?: ObservedLocationSaveOptions,
  ): Promise<ObservedLocation> {
    const { id } = record;
    if (isNil(id) || id >= 0) throw new Error('Entity must be a local entity');
    await requireOnline(this.network);
    return this.journal.transfer(`${this.typeName}:${id}`, () => this.sendStored(id, options));
  }

  private async sendStored(
    id: number,
    options?: ObservedLocationSaveOptions,
  ): Promise<ObservedLocation> {
    const clone = (await super.load(id))!;
    const { data: landings } = await this.landings.loadAllByObservedLocation(
      { observedLocationId: id },
      { fullLoad: true, computeRankOrder: false },
    );
    const withLanding = options?.withLanding !== false;
    Object.assign(clone, { id: undefined, updateDate: undefined, synchronizationStatus: 'SYNC' });
    clone.landings = landings.map((landing) => landing.clone());
    // The application may have been closed while they followed it.
    const program = clone.program?.label ? await this.loadProgram(clone) : undefined;
    for (const landing of clone.landings) followParent(landing, clone, program);
    try {
      for (const landing of clone.landings) await this.landingCourier.sendVessel(landing);
      const saved = await this.journal.send(
        `${this.typeName}:${id}`,
        identityOf(clone),
        (identity) => this.findAlike(identity),
        (twin) => this.send(clone, { withLanding, twin }),
      );
      this.copyIdAndUpdateDate(saved, clone);
      takeIds(clone.landings, saved.landings as EntitySource<Landing>[], isSameLanding);
    } catch (error) {
      throw {
        ...(error as AppError),
        ...errorOf('SYNCHRONIZE_OBSERVED_LOCATION_ERROR', 'ERROR.SYNCHRONIZE_ERROR'),
        details: (error as AppError).details ?? (error as AppError).message,
        context: clone.asObject(SAVE_LOCALLY_AS_OBJECT_OPTIONS),
      };
    }
    await this.moveTrips(id, clone, landings);
    await this.removeSent(id);
    clone.landings = [];
    return clone;
  }

  // ---- Deletion

  override async deleteAll(records: ObservedLocation[], options?: DeleteOptions): Promise<unknown> {
    const result = await super.deleteAll(records, options);
    if (records.some(DataRootEntityUtils.isLocal)) return result;
    // What waited for an observed location that is gone could never be sent.
    for (const id of records.map((record) => record.id).filter(isNotNil)) {
      for (const entry of await this.waitingBeneath(id)) {
        await this.outbox.delete(entry.type, entry.record.id);
      }
    }
    return result;
  }

  /** The trash keeps an observed location with its landings. */
  override async deleteAllLocally(
    records: ObservedLocation[],
    options?: DeleteOptions,
  ): Promise<unknown> {
    const ids = records.filter(DataRootEntityUtils.isLocal).map(({ id }) => id);
    for (const id of ids.filter(isNotNil)) {
      await this.settled(id);
      if (options?.trash === false) {
        await this.entities.deleteMany([id], { entityName: this.typeName });
      } else {
        const updateDate = new Date().toISOString();
        const { data: landings } = await this.entities.loadAll<PlainObject>(
          Landing.TYPENAME,
          { filter: (landing) => landing['observedLocationId'] === id },
          { fullLoad: true },
        );
        await this.entities.moveManyToTrash<PlainObject>([id], {
          entityName: this.typeName,
          change: (record) => ({ ...record, updateDate, landings }),
        });
      }
      await this.landings.deleteLocally({ observedLocationId: id });
    }
    return undefined;
  }

  // ---- Quality

  /** Nothing when it has all that a completed one needs. Its landings are not looked at. */
  async control(record: ObservedLocation): Promise<Record<string, ValidationErrors> | undefined> {
    if (!record.program?.label) {
      throw new Error("Missing entity's program. Unable to control the entity");
    }
    const program = await this.loadProgram(record);
    const form = this.validator.getFormGroup(record, { program, withMeasurements: true });
    if (form.valid) return undefined;
    await AppFormUtils.waitWhilePending(form);
    return form.invalid
      ? AppFormUtils.getFormErrors(form, 'observedLocation')['observedLocation']
      : undefined;
  }

  protected override async beforeQualityChange(record: ObservedLocation): Promise<void> {
    await this.outbox.sendAll();
    const [waiting] = await this.waitingBeneath(record.id!);
    if (waiting) throw waiting.error ?? { code: 0, message: 'QUALITY.ERROR.RECORDS_WAITING' };
  }

  // ---- Import

  override executeImport(options?: ObservedLocationImportOptions): Observable<number> {
    if (options?.filter) this.importFilter = options.filter;
    return super.executeImport(options);
  }

  /** Landings come only with a history to import. */
  protected override getImportJobs(options: JobOptions): Observable<number>[] {
    this.importFilter ??= this.settings.getOfflineFeature<ObservedLocationOfflineFilter>(
      this.featureName,
    )?.filter;
    const filter = ObservedLocationOfflineFilter.asLandingFilter(this.importFilter);
    const jobs = super.getImportJobs(options);
    if (!filter?.startDate) return jobs;
    const importLandings = JobUtils.defer<JobOptions>(
      (progression, given) => this.landings.executeImport(progression, { ...given, filter }),
      options,
    );
    return [...jobs, importLandings];
  }

  protected override async finishImport(startDate: Dayjs): Promise<void> {
    const { importFilter: filter, featureName: name } = this;
    if (filter) this.settings.saveOfflineFeature({ name, filter });
    this.importFilter = undefined;
    // Kept for the landings from which individuals are sampled: they are labelled and listed by them.
    await this.pmfms.loadIdsGroupByParameterLabels(ParameterLabelGroups);
    await super.finishImport(startDate);
    this.settings.markOfflineFeatureAsSync(VESSEL_FEATURE_NAME, startDate);
  }

  // ---- Details

  private loadProgram(record: ObservedLocation) {
    return this.programs.loadByLabel(record.program!.label!);
  }

  /** Landings follow the start alone: the end, which forms fill in where a program asks for none, moves nothing. */
  private async isMoved(record: ObservedLocation): Promise<boolean> {
    const known = await this.load(record.id!, { withWaiting: false }).catch(() => undefined);
    return (
      !known ||
      !sameReference(known.location, record.location) ||
      !equalDates(known.startDateTime, record.startDateTime)
    );
  }

  /** Saved again after a lost answer, the form finds its record. */
  private async create(
    record: ObservedLocation,
    options: ObservedLocationSaveOptions = {},
  ): Promise<ObservedLocationSource> {
    const identity = identityOf(record);
    const saved = await this.journal.send(
      `${this.typeName}:${JSON.stringify(identity)}`,
      identity,
      (sought) => this.findAlike(sought),
      (twin) => this.send(record, { withLanding: options.withLanding, twin }),
    );
    for (const query of [
      ObservedLocationQueries.loadAll,
      ObservedLocationQueries.loadAllWithTotal,
    ]) {
      await this.refetchMutableQuery({ query });
    }
    return saved;
  }

  private async change(record: ObservedLocation): Promise<ObservedLocationSource> {
    const { landings: _own, ...source } = this.asObject(record, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
    delete source['synchronizationStatus'];
    return (await this.outbox.save<WaitingRecord>(this.typeName, source)) as ObservedLocationSource;
  }

  private async send(
    record: ObservedLocation,
    options: { withLanding?: boolean; twin?: number; owner?: string },
  ): Promise<ObservedLocationSource> {
    const { withLanding = false, twin, owner } = options;
    const { landings, ...data } = this.asObject(record);
    if (withLanding) data['landings'] = landings;
    if (isNotNil(twin)) {
      Object.assign(data, { id: twin, updateDate: (await this.read(twin))?.updateDate });
    }
    const { data: saved } = await this.graphql.mutate<{ data?: ObservedLocationSource | null }>({
      mutation: withLanding
        ? ObservedLocationMutations.saveWithLandings
        : ObservedLocationMutations.save,
      variables: { data, options: { withLanding } },
      context: owner ? { owner } : undefined,
      error: this.errors.save,
    });
    if (isNil(saved?.id)) throw this.errors.save;
    return saved;
  }

  /** How a changed record that waits reaches the server. */
  private createCourier(): Courier<WaitingRecord> {
    const toRecord = (source: WaitingRecord) =>
      ObservedLocation.fromObject(source as ObservedLocationSource);
    return {
      type: ObservedLocation.TYPENAME,
      parentOf: () => undefined,
      contentOf: (source) => ({ id: source.id, hash: this.hashOf(toRecord(source)) }),
      find: async (content) => {
        const { id, hash } = content as { id: number; hash: string };
        const stored = await this.read(id);
        return stored && this.hashOf(stored) === hash ? [id] : [];
      },
      send: async (source, owner, twin) => {
        const saved = await this.send(toRecord(source), { owner, twin });
        return { ...saved } as WaitingRecord;
      },
      nameOf: (source) => toRecord(source).location?.name ?? String(source.id),
    };
  }

  private hashOf(record: ObservedLocation): string {
    const { landings: _landings, ...data } = this.asObject(record);
    return contentHash(data, NO_CHILDREN);
  }

  private async read(id: number): Promise<ObservedLocation | undefined> {
    return super.load(id, { fetchPolicy: 'no-cache' });
  }

  private async findAlike(identity: Identity): Promise<number[]> {
    const { locationId, startDateTime, recorderPersonId } = identity;
    const filter = {
      locationId,
      recorderPersonId,
      startDate: startDateTime,
      endDate: startDateTime,
    };
    const options = { fetchPolicy: 'no-cache', withTotal: false } as const;
    const { data } = await this.loadAll(0, 100, 'id', 'asc', filter, options);
    return data
      .filter((record) => JSON.stringify(identityOf(record)) === JSON.stringify(identity))
      .map(({ id }) => id!);
  }

  /** Landed trips of the device belong to the record of the server now, and to its landings. */
  private async moveTrips(id: number, saved: ObservedLocation, landings: Landing[]): Promise<void> {
    const filter = ({ observedLocationId }: Trip) => observedLocationId === id;
    const { data } = await this.entities.loadAll<Trip>(Trip.TYPENAME, { filter });
    for (const row of data) {
      const trip = await this.entities.load<PlainObject>(row.id!, Trip.TYPENAME);
      if (!trip) continue;
      const index = landings.findIndex(
        (landing) => landing.tripId === row.id || landing.id === (trip['landing'] as Landing)?.id,
      );
      const landingId = saved.landings[index]?.id;
      await this.entities.save<PlainObject>(
        {
          ...trip,
          observedLocationId: saved.id,
          landing: landingId ? { id: landingId } : trip['landing'],
        },
        { entityName: Trip.TYPENAME },
      );
    }
  }

  /** The observed location first: without it, its landings are never sent again. */
  private async removeSent(id: number): Promise<void> {
    try {
      await this.entities.deleteMany([id], { entityName: this.typeName });
      await this.landings.deleteLocally({ observedLocationId: id });
    } catch (error) {
      console.error(
        `${this._logPrefix} Failed to locally delete observedLocation {${id}} and its landings`,
        error,
      );
    }
  }

  /** Those of the server that wait, or beneath which a landing waits. */
  private watchWaiting(filter?: ObservedLocationFilter | null): Observable<ObservedLocation[]> {
    const { synchronizationStatus: _status, ...others } = filter ?? {};
    const isFound = ObservedLocationFilter.searchFilter(others) ?? (() => true);
    return combineLatest([
      this.outbox.watch(this.typeName),
      this.outbox.watch<WaitingRecord>(Landing.TYPENAME),
    ]).pipe(
      switchMap(async ([records, landings]) => {
        const ids = new Set([
          ...records.filter(({ sent }) => !sent).map(({ record }) => record.id),
          ...landings
            .filter(({ sent }) => !sent)
            .map(({ record }) => record['observedLocationId'] as number | undefined),
        ]);
        const found = await Promise.all(
          [...ids].filter(isNotNil).map((id) => this.load(id).catch(() => undefined)),
        );
        return found.filter(isNotNil).filter(isFound);
      }),
    );
  }

  private async waitingBeneath(id: number): Promise<Waiting[]> {
    const [records, landings] = await Promise.all([
      firstValueFrom(this.outbox.watch(this.typeName)),
      firstValueFrom(this.outbox.watch(Landing.TYPENAME, id)),
    ]);
    return [...records.filter(({ record }) => record.id === id), ...landings].filter(
      ({ sent }) => !sent,
    );
  }
}

function identityOf(record: ObservedLocation): Identity {
  return {
    locationId: record.location?.id,
    startDateTime: record.startDateTime?.toISOString(),
    recorderPersonId: record.recorderPerson?.id,
  };
}

/** New landings have no number on their vessel yet. */
function isSameLanding(saved: EntitySource<Landing>, landing: Landing): boolean {
  return (
    sameReference(saved.vesselSnapshot, landing.vesselSnapshot) &&
    equalDates(saved.dateTime, landing.dateTime) &&
    // Without a number, the server has given it one.
    (isNil(landing.rankOrder) || saved.rankOrder === landing.rankOrder)
  );
}
