import { Directive, inject } from '@angular/core';
import dayjs, { Dayjs } from 'dayjs';
import { concat, defer, finalize, map, Observable, shareReplay, tap } from 'rxjs';
import { AppError, ErrorCodes, Job, JobOptions, JobUtils, isNil, isNotNil } from '@core/functions';
import { ShowToastOptions } from '@core/messages/toasts';
import { EntitySource, EntityUtils, PlainObject } from '@core/model';
import { EntityLoadOptions, EntitySaveOptions } from '@core/services/base-entity.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { EntitiesStorage, StoreChange } from '@core/storage/entities-storage';
import { askToKeepStorage } from '@core/storage/keep-storage';
import { StorageService } from '@core/storage/storage.service';
import { dataError, NO_LONGER_ON_DEVICE } from '@data/model/data-error-codes';
import { DataRootEntityUtils } from '@data/model/data-root-entity-utils';
import { RootDataEntity } from '@data/model/root-data-entity';
import { SynchronizationStatusEnum } from '@data/model/synchronization-status';
import { PersonService } from '@referential/services/person.service';
import { PmfmService } from '@referential/services/pmfm.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';
import { BaseRootDataService } from './base-root-data.service';
import { SentNumbers } from './sent-numbers';

export interface DeleteOptions extends EntitySaveOptions {
  /** True by default: what is deleted on the device can be restored there. */
  trash?: boolean;
}

/** A service whose records can be made on the device and sent later. */
export interface DataSynchroService<T extends RootDataEntity> {
  load(id: number, options?: EntityLoadOptions): Promise<T | undefined>;
  executeImport(options?: JobOptions): Observable<number>;
  synchronizeById(id: number): Promise<T | undefined>;
  synchronize(entity: T, options?: EntitySaveOptions): Promise<T>;
  lastUpdateDate(): Promise<Dayjs | undefined>;
  /** What the user is told of records that were sent, if it is more than that the server has them. */
  findNoticeOfSent?(sent: T[]): Promise<SentNotice | undefined>;
}

export type SentNotice = Pick<ShowToastOptions, 'message' | 'messageParams'>;

export function isRootDataSynchroService(
  object: unknown,
): object is DataSynchroService<RootDataEntity> {
  const names = ['load', 'executeImport', 'synchronizeById', 'synchronize', 'lastUpdateDate'];
  const members = object as Record<string, unknown> | null | undefined;
  return !!members && names.every((name) => typeof members[name] === 'function');
}

/**
 * Base of the services of root records that are worked on without network: it imports what that takes, and keeps, completes
 * and deletes records on the device. How they reach the server is each service's own.
 */
@Directive()
export abstract class RootDataSynchroService<T extends RootDataEntity, F = unknown>
  extends BaseRootDataService<T, F>
  implements DataSynchroService<T>
{
  /** Under this name the device remembers when it was made ready for work without network. */
  protected abstract readonly featureName: string;
  /** While a record is being loaded. It only informs. */
  loading = false;

  protected readonly entities = inject(EntitiesStorage);
  protected readonly storage = inject(StorageService);
  protected readonly numbers = inject(SentNumbers);
  protected readonly settings = inject(LocalSettingsService);
  protected readonly referentialRefs = inject(ReferentialRefService);
  private readonly persons = inject(PersonService);
  private readonly vesselSnapshots = inject(VesselSnapshotService);
  private readonly pmfms = inject(PmfmService);

  private importing?: Observable<number>;

  /** Sends a record of the device, with all that belongs to it, and removes it there. */
  abstract synchronize(entity: T, options?: EntitySaveOptions): Promise<T>;

  protected get typeName(): string {
    return new this.dataType().__typename!;
  }

  /** Imports what work without network needs. While it runs, all who ask share it, and it ends also when they leave. */
  executeImport(options?: JobOptions): Observable<number> {
    this.importing ??= this.createImport(options?.maxProgression || 100);
    return this.importing;
  }

  async hasOfflineData(): Promise<boolean> {
    if (this.settings.hasOfflineFeature(this.featureName)) return true;
    try {
      const { total } = await this.entities.loadAll(this.typeName, { offset: 0, size: 0 });
      return !!total;
    } catch (error) {
      // Another tab has the offline data.
      if ((error as AppError).code === ErrorCodes.ENTITY_STORAGE_UNAVAILABLE) return false;
      throw error;
    }
  }

  lastUpdateDate(): Promise<Dayjs | undefined> {
    return this.referentialRefs.lastUpdateDate();
  }

  override async load(id: number, options?: EntityLoadOptions): Promise<T | undefined> {
    if (isNil(id)) throw new Error("Missing argument 'id'");
    this.loading = true;
    try {
      return id < 0 ? await this.loadLocally(id, options) : await super.load(id, options);
    } finally {
      this.loading = false;
    }
  }

  async terminateById(id: number): Promise<T> {
    return this.terminate((await this.load(id))!);
  }

  /** A record of the device is then ready to be sent; nothing leaves. */
  override async terminate(entity: T): Promise<T> {
    if (!DataRootEntityUtils.isLocal(entity)) return super.terminate(entity);
    if (isNil(entity.id)) return this.terminate(await this.save(entity));
    const synchronizationStatus = SynchronizationStatusEnum.READY_TO_SYNC;
    // Rows of lists lack what their table does not show.
    const complete = (whole: PlainObject) => ({ ...whole, synchronizationStatus });
    if (!(await this.entities.update(entity.id, this.typeName, complete)))
      throw NO_LONGER_ON_DEVICE;
    return Object.assign(entity, { synchronizationStatus });
  }

  /** Nothing for a record of the server. */
  async synchronizeById(id: number): Promise<T | undefined> {
    const entity = await this.load(id);
    return entity && EntityUtils.isLocal(entity) ? this.synchronize(entity) : undefined;
  }

  /** Of a mixed list, only the records of the device. */
  override async deleteAll(entities: T[], options?: DeleteOptions): Promise<unknown> {
    const local = entities.filter(DataRootEntityUtils.isLocal);
    return local.length
      ? this.deleteAllLocally(local, options)
      : super.deleteAll(entities, options);
  }

  async deleteAllLocally(entities: T[], options?: DeleteOptions): Promise<unknown> {
    const ids = entities
      .filter(DataRootEntityUtils.isLocal)
      .map(({ id }) => id)
      .filter(isNotNil);
    if (!ids.length) return undefined;
    const entityName = this.typeName;
    if (options?.trash === false) return this.entities.deleteMany(ids, { entityName });
    const updateDate = dayjs().toISOString();
    return this.entities.moveManyToTrash<PlainObject>(ids, {
      entityName,
      change: (record) => ({ ...record, updateDate }),
    });
  }

  /** Any change has to be completed again. */
  async fillOfflineDefaultProperties(entity: T): Promise<void> {
    if (isNil(entity.id)) entity.id = await this.entities.nextValue(this.typeName);
    entity.synchronizationStatus = SynchronizationStatusEnum.DIRTY;
  }

  /** A page may still show a record that has been sent or deleted since: saved again, it would come back to life. */
  protected async requireStored(id: number): Promise<PlainObject> {
    const stored = await this.entities.load<PlainObject>(id, this.typeName);
    if (!stored) throw NO_LONGER_ON_DEVICE;
    return stored;
  }

  /**
   * @param toRecord what is saved over the record as it is at that moment; that is none of a new one
   * @param children what comes with a new one, in the same write: cut off in between, it would be there in part
   */
  protected async saveStored(
    isNew: boolean,
    id: number,
    toRecord: (stored?: PlainObject) => PlainObject,
    ...children: StoreChange[]
  ): Promise<void> {
    await this.entities.saveTogether(async () => {
      const stored = isNew ? undefined : await this.requireStored(id);
      // What it names may have arrived at this very moment, and is called by another number now.
      const record = await this.numbers.nameAnew(this.typeName, toRecord(stored));
      const own = isNew ? { add: [record] } : { save: [record] };
      return [{ entityName: this.typeName, ...own }, ...children];
    });
  }

  protected async loadLocally(id: number, options?: EntityLoadOptions): Promise<T | undefined> {
    const source = await this.entities.load<EntitySource<T> & object>(id, this.typeName);
    if (!source) throw dataError('LOAD_ENTITY_ERROR');
    return this.convert(source, options);
  }

  protected getImportJobs(options: JobOptions): Observable<number>[] {
    const jobs: Job[] = [
      (progression, given) => this.referentialRefs.executeImport(progression, given),
      (progression, given) => this.persons.executeImport(progression, given),
      (progression, given) => this.vesselSnapshots.executeImport(progression, given),
      (progression, given) => this.programs.executeImport(progression, given),
      () => this.pmfms.executeImport(),
    ];
    return JobUtils.defers(jobs, options);
  }

  /** What changes on the server during an import is offered by the next one. */
  protected async finishImport(startDate: Dayjs): Promise<void> {
    this.settings.markOfflineFeatureAsSync(this.featureName, startDate);
  }

  private createImport(maximum: number): Observable<number> {
    askToKeepStorage().catch((error) => console.warn('[root-data-service]', error));
    const options: JobOptions = {};
    const jobs = [
      ...this.getImportJobs(options),
      JobUtils.defer(() => this.entities.persist(), options),
      // What was kept of answers is older. What was read of the server's records stays: at sea, it can't be read again.
      JobUtils.defer(() => this.network.clearCache({ emitEvent: false }), options),
    ];
    // The jobs read their share when they run.
    const share = Math.trunc(maximum / jobs.length);
    options.maxProgression = share;
    // The clock of the device may be wrong, and later dates of the server are compared with this one.
    const startDate = this.lastUpdateDate();
    let current = 0;
    const steps = jobs.map((job, index) =>
      defer(() => {
        current = index + 1;
        return job.pipe(map((progress) => index * share + Math.min(progress ?? 0, share)));
      }),
    );
    const end = defer(async () => {
      await this.finishImport((await startDate) ?? dayjs());
      return maximum;
    });
    return concat(...steps, end).pipe(
      map((progress) => Math.min(progress, maximum)),
      tap({
        error: (error: AppError) =>
          console.error(
            `[root-data-service] Import failed at job #${current}: ${error?.message}`,
            error,
          ),
      }),
      finalize(() => (this.importing = undefined)),
      shareReplay({ bufferSize: 1, refCount: false }),
    );
  }
}
