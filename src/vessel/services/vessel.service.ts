import { inject, Injectable } from '@angular/core';
import type { ApolloCache } from '@apollo/client/core';
import { map, Observable } from 'rxjs';
import { AppError, isNil, isNotNil, LoadResult, SortDirection } from '@core/functions';
import {
  EntitySource,
  EntityUtils,
  MINIFY_LOCAL_OPTIONS,
  PlainObject,
  SAVE_LOCALLY_AS_OBJECT_OPTIONS,
  StatusIds,
} from '@core/model';
import { QualityFlagIds } from '@core/model/model-constants';
import { requireOnline } from '@core/network/require-online';
import { EntityListOptions, EntitySaveOptions } from '@core/services/base-entity.service';
import { DeleteOptions, RootDataSynchroService } from '@data/services/root-data-synchro.service';
import { numberKey, SentNumbers } from '@data/services/sent-numbers';
import { SynchronizationStatusEnum } from '@data/model/synchronization-status';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { Vessel, VESSEL_FEATURE_NAME } from '@vessel/model/vessel';
import { VesselFilter } from '@vessel/model/vessel-filter';
import { VesselMutations, VesselQueries } from './vessel.queries';

export interface VesselSaveOptions extends EntitySaveOptions {
  /** The vessel before a change was declared: its last period ends where the new one begins. */
  previousVessel?: Vessel;
  isNewFeatures?: boolean;
  isNewRegistration?: boolean;
}

/** What identifies a vessel on the server. */
interface VesselContent {
  registrationCode?: string;
  exteriorMarking?: string;
}

interface NamesVessel {
  id: number;
  vesselSnapshot?: { id?: number } | null;
  sale?: { vesselSnapshot?: { id?: number } | null } | null;
}

/** Stores of the device whose records name a vessel. */
const NAMING_STORES = ['TripVO', 'LandingVO'];
const LISTS = ['vesselSnapshots', 'vessels', 'vesselsCount'];
/** The server sorts references by what is read; the device needs the path. */
const LOCAL_SORTS: Record<string, string> = {
  id: 'id',
  status: 'statusId',
  vesselType: 'vesselType.name',
  'features.basePortLocation': 'features.basePortLocation.label',
};

/** The register of vessels, and those that were met at sea and wait on the device. */
@Injectable({ providedIn: 'root' })
export class VesselService extends RootDataSynchroService<Vessel, VesselFilter> {
  protected readonly featureName = VESSEL_FEATURE_NAME;
  private readonly numbers = inject(SentNumbers);

  constructor() {
    super(Vessel, {
      queries: VesselQueries,
      mutations: VesselMutations,
      filterAsObjectFn: VesselFilter.asPodObject,
      filterFnFactory: VesselFilter.searchFilter,
    });
  }

  override watchAll(
    offset: number,
    size: number,
    sortBy?: string | null,
    sortDirection?: SortDirection | null,
    filter?: VesselFilter | null,
    _options?: EntityListOptions,
  ): Observable<LoadResult<Vessel>> {
    const status = filter?.synchronizationStatus;
    const isLocal = this.network.offline || (!!status && status !== 'SYNC');
    const sort = sortBy || 'features.exteriorMarking';
    return isLocal
      ? this.watchAllLocally(offset, size, sort, sortDirection, filter)
      : super.watchAll(offset, size, sort, sortDirection, filter);
  }

  watchAllLocally(
    offset: number,
    size: number,
    sortBy?: string | null,
    sortDirection?: SortDirection | null,
    filter?: VesselFilter | null,
  ): Observable<LoadResult<Vessel>> {
    const sort = sortBy || 'features.exteriorMarking';
    return this.entities
      .watchAll<Vessel>(this.typeName, {
        offset: offset || 0,
        size: size || 100,
        sortBy: LOCAL_SORTS[sort] ?? sort,
        sortDirection: sortDirection || 'asc',
        filter: VesselFilter.searchFilter(filter),
      })
      .pipe(
        map(({ data, total }) => ({
          data: data.map((source) => Vessel.fromObject({ ...source })),
          total,
        })),
      );
  }

  /** A new vessel goes to the device when there is no network. One of the server is never kept there. */
  override async save(vessel: Vessel, options?: VesselSaveOptions): Promise<Vessel> {
    const { previousVessel, isNewFeatures, isNewRegistration, ...others } = options ?? {};
    if (EntityUtils.isLocal(vessel) || (isNil(vessel.id) && this.network.offline)) {
      return this.saveOnDevice(vessel);
    }
    await requireOnline(this.network);
    if (!previousVessel) return isNil(vessel.id) ? this.create(vessel) : super.save(vessel, others);
    const closed = previousVessel.clone();
    if (isNewFeatures) closePeriod(closed.features, vessel.features);
    else if (isNewRegistration) closePeriod(closed.registration, vessel.registration);
    // Both are the same vessel: the client's cache would answer with one of them twice.
    await this.saveAll([closed, vessel], { ...others, fetchPolicy: 'no-cache' });
    return vessel;
  }

  saveLocally(vessel: Vessel, options?: VesselSaveOptions): Promise<Vessel> {
    return this.save(vessel, options);
  }

  /** The vessel that one of the device is on the server, where it goes first when it is not there yet. */
  override async synchronizeById(id: number): Promise<Vessel | undefined> {
    const sentId = await this.numbers.find(this.typeName, id);
    const stored = await this.entities.load<PlainObject>(id, this.typeName);
    if (isNil(sentId) || stored?.['synchronizationStatus']) return super.synchronizeById(id);
    const sent = await this.load(sentId, { fetchPolicy: 'no-cache' });
    // Cut off after the vessel was sent.
    if (sent && stored) await this.replaceLocally(id, sent);
    return sent;
  }

  /** Sends a vessel of the device, and names it by its new number in all that the device holds. */
  override async synchronize(vessel: Vessel): Promise<Vessel> {
    const { id } = vessel;
    if (isNil(id) || id >= 0) throw new Error('Entity must be a local entity');
    await requireOnline(this.network);
    return this.journal.transfer(`${this.typeName}:${id}`, () => this.sendStored(id));
  }

  /** Vessels of the device have no state that a user completes. */
  override async terminate(vessel: Vessel): Promise<Vessel> {
    return vessel;
  }

  async control(_vessel: Vessel): Promise<undefined> {
    return undefined;
  }

  override listenChanges(_id: number): Observable<Vessel | undefined> {
    throw new Error('Method not implemented.');
  }

  /** Refuses a vessel that recorded data names: it could never be sent. */
  override async deleteAllLocally(vessels: Vessel[], options?: DeleteOptions): Promise<unknown> {
    const local = vessels.filter(EntityUtils.isLocal);
    const named = await this.namedVessels();
    const used = local.find(({ id }) => named.has(id!));
    if (used) {
      const { exteriorMarking, name } = used.features ?? {};
      const label = [exteriorMarking, name].filter(Boolean).join(' - ');
      throw {
        code: 0,
        message: 'VESSEL.ERROR.DELETE_USED_VESSEL_ERROR',
        messageParams: { label },
      } satisfies AppError;
    }
    const deleted = await super.deleteAllLocally(local, options);
    const ids = local.map(({ id }) => id!);
    await this.entities.deleteMany(ids, { entityName: VesselSnapshot.TYPENAME });
    return deleted;
  }

  /** Who saves a vessel vouches for it. */
  override fillDefaultProperties(vessel: Vessel): void {
    const { account } = this.accountService;
    const department = account?.department;
    const { features } = vessel;
    if (isNotNil(department?.id) && vessel.recorderDepartment?.id !== department.id) {
      vessel.recorderDepartment = department.clone();
      if (features) features.recorderDepartment = department.clone();
    }
    if (account && vessel.recorderPerson?.id !== account.id) {
      vessel.recorderPerson = account.asPerson().clone();
      if (features) features.recorderPerson = vessel.recorderPerson.clone();
    }
    if (!features) return;
    // A declared period is new, also where its vessel stays with the same people.
    features.recorderDepartment ??= vessel.recorderDepartment?.clone();
    features.recorderPerson ??= vessel.recorderPerson?.clone();
    features.qualityFlagId ??= QualityFlagIds.NOT_QUALIFIED;
  }

  override async fillOfflineDefaultProperties(vessel: Vessel): Promise<void> {
    vessel.id ??= await this.entities.nextValue(this.typeName);
    vessel.statusId = StatusIds.TEMPORARY;
  }

  override copyIdAndUpdateDate(
    source: EntitySource<Vessel> | null | undefined,
    target: Vessel,
  ): void {
    EntityUtils.copyIdAndUpdateDate(source, target);
    if (source?.features && target.features) {
      EntityUtils.copyIdAndUpdateDate(source.features, target.features);
    }
    if (source?.registration && target.registration) {
      EntityUtils.copyIdAndUpdateDate(source.registration, target.registration);
    }
  }

  /** Fields that searched for vessels must find the new name at once. */
  protected override onWritten(cache: ApolloCache): void {
    LISTS.forEach((fieldName) => cache.evict({ id: 'ROOT_QUERY', fieldName }));
  }

  /** Beside it a snapshot, which trips and landings can choose. */
  private async saveOnDevice(vessel: Vessel): Promise<Vessel> {
    if (isNotNil(vessel.id)) await this.requireStored(vessel.id);
    this.fillDefaultProperties(vessel);
    await this.fillOfflineDefaultProperties(vessel);
    const record = this.asObject(vessel, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
    // Cut off before it left the device, a vessel that the server has is changed here: it must go there once more.
    const isSent = isNotNil(await this.numbers.find(this.typeName, vessel.id!));
    record['synchronizationStatus'] = isSent ? SynchronizationStatusEnum.DIRTY : undefined;
    const saved = await this.entities.save(record, { entityName: this.typeName });
    vessel.id = saved['id'] as number;
    const snapshot = VesselSnapshot.fromVessel(vessel)!.asObject(MINIFY_LOCAL_OPTIONS);
    await this.entities.save(snapshot, { entityName: VesselSnapshot.TYPENAME });
    return vessel;
  }

  private async sendStored(id: number): Promise<Vessel> {
    // As it is now: it may have been edited since it was listed.
    const vessel = (await this.load(id))!;
    const sent = await this.journal.send(
      `${this.typeName}:${id}`,
      contentOf(vessel),
      (content) => this.findAlike(content),
      async (twin) => {
        const sentId = await this.numbers.find(this.typeName, id);
        const copy = await this.sendCopy(vessel, sentId ?? twin);
        const numbers = { [numberKey(this.typeName, id)]: copy.id! };
        await this.entities.saveTogether(() => this.numbers.add(numbers));
        return copy;
      },
    );
    await this.replaceLocally(id, sent);
    return sent;
  }

  /** Saved again after a lost answer, the form finds its vessel. */
  private create(vessel: Vessel): Promise<Vessel> {
    const content = contentOf(vessel);
    return this.journal.send(
      `${this.typeName}:${JSON.stringify(content)}`,
      content,
      (sought) => this.findAlike(sought),
      async (twin) => {
        await this.takeOver(twin, vessel);
        return super.save(vessel);
      },
    );
  }

  private async sendCopy(vessel: Vessel, twin?: number): Promise<Vessel> {
    const copy = vessel.clone();
    for (const part of [copy, copy.features, copy.registration]) {
      if (part) Object.assign(part, { id: undefined, updateDate: undefined });
    }
    if (copy.features) copy.features.vesselId = undefined;
    if (copy.registration) copy.registration.vesselId = undefined;
    await this.takeOver(twin, copy);
    return super.save(copy);
  }

  /** What an earlier try has left on the server is changed, not made again. */
  private async takeOver(twin: number | undefined, vessel: Vessel): Promise<void> {
    if (isNil(twin)) return;
    this.copyIdAndUpdateDate(await this.load(twin, { fetchPolicy: 'no-cache' }), vessel);
  }

  private async findAlike(content: VesselContent): Promise<number[]> {
    const { registrationCode, exteriorMarking } = content;
    const filter: VesselFilter = { searchText: registrationCode || exteriorMarking };
    // The newest first: a short code is found in many others.
    const { data } = await this.loadAll(0, 100, 'id', 'desc', filter, {
      fetchPolicy: 'no-cache',
      withTotal: false,
    });
    return data
      .filter((vessel) => JSON.stringify(contentOf(vessel)) === JSON.stringify(content))
      .map(({ id }) => id!);
  }

  private async replaceLocally(id: number, sent: Vessel): Promise<void> {
    await this.replaceSnapshots(VesselSnapshot.fromVessel(sent)!);
    await this.entities.deleteMany([id], { entityName: this.typeName });
    await this.entities.deleteMany([id], { entityName: VesselSnapshot.TYPENAME });
  }

  /**
   * What named the vessel has its new number since the server has it. Lists give records without their details, so each
   * one is read whole before it is written back.
   */
  private async replaceSnapshots(snapshot: VesselSnapshot): Promise<void> {
    const { id: sentId } = snapshot;
    const vesselSnapshot = snapshot.asObject(MINIFY_LOCAL_OPTIONS);
    await this.entities.save({ ...vesselSnapshot }, { entityName: VesselSnapshot.TYPENAME });
    for (const entityName of NAMING_STORES) {
      const { data } = await this.entities.loadAll<NamesVessel>(entityName, {}, { fullLoad: true });
      for (const { id } of data.filter((record) => vesselIdsOf(record).includes(sentId!))) {
        const whole = await this.entities.load<NamesVessel & PlainObject>(id, entityName);
        if (!whole) continue;
        const { sale } = whole;
        const record = { ...whole, ...(whole.vesselSnapshot?.id === sentId && { vesselSnapshot }) };
        if (sale?.vesselSnapshot?.id === sentId) record.sale = { ...sale, vesselSnapshot };
        await this.entities.save(record, { entityName });
      }
    }
  }

  private async namedVessels(): Promise<Set<number>> {
    const named = new Set<number>();
    for (const entityName of [...NAMING_STORES, 'Waiting']) {
      const { data } = await this.entities.loadAll<object>(entityName, {}, { fullLoad: true });
      for (const record of data) {
        const held = entityName === 'Waiting' ? (record as { record: object }).record : record;
        vesselIdsOf(held as NamesVessel).forEach((id) => named.add(id));
      }
    }
    return named;
  }
}

function contentOf({ registration, features }: Vessel): VesselContent {
  return {
    registrationCode: registration?.registrationCode || undefined,
    exteriorMarking: features?.exteriorMarking || undefined,
  };
}

function vesselIdsOf({ vesselSnapshot, sale }: NamesVessel): number[] {
  return [vesselSnapshot?.id, sale?.vesselSnapshot?.id].filter(isNotNil);
}

type Period = Vessel['features'] | Vessel['registration'];

/** One second before the next one begins, unless it was over before: a vessel may come back after years. */
function closePeriod(last: Period, next: Period): void {
  if (!last || !next?.startDate || last.endDate?.isBefore(next.startDate)) return;
  last.endDate = next.startDate.subtract(1, 'second');
}
