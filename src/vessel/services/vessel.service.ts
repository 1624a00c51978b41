import { inject, Injectable } from '@angular/core';
import type { ApolloCache } from '@apollo/client/core';
import { map, Observable } from 'rxjs';
import { AppError, isNil, isNotNil, ListArguments, LoadResult } from '@core/functions';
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
import { EntitiesStorage, StoreChange } from '@core/storage/entities-storage';
import { contentHash } from '@data/services/content-hash';
import { OutboxMessages } from '@data/services/outbox-messages';
import { RootDataSynchroService } from '@data/services/root-data-synchro.service';
import { SendingJournal } from '@data/services/sending-journal';
import { numberKey } from '@data/services/named-records';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { Vessel, VESSEL_FEATURE_NAME } from '@vessel/model/vessel';
import { VesselFilter } from '@vessel/model/vessel-filter';
import { takeCorrections } from './vessel-corrections';
import { VesselMutations, VesselQueries } from './vessel.queries';

export interface VesselSaveOptions extends EntitySaveOptions {
  /** The vessel before a change was declared: its last period ends where the new one begins. */
  previousVessel?: Vessel;
  isNewFeatures?: boolean;
  isNewRegistration?: boolean;
}

/** What identifies a vessel on the server. */
interface VesselIdentity {
  registrationCode?: string;
  exteriorMarking?: string;
}

interface SentVessel extends VesselIdentity {
  /** All that was sent. */
  record?: PlainObject;
}

interface NamesVessel {
  vesselSnapshot?: { id?: number } | null;
  sale?: NamesVessel | null;
  landing?: NamesVessel | null;
  /** Of an observed location in the trash. */
  landings?: NamesVessel[] | null;
  /** Of what is on its way. */
  record?: NamesVessel | null;
}

const PERIODS = new Set(['features', 'registration']);
/** Stores of the device whose records name a vessel. */
const NAMING_STORES = ['TripVO', 'LandingVO'];
/** What is on its way to the server. */
const WAITING = 'Waiting';
/** What lies there can be restored. */
const TRASHES = [...NAMING_STORES, 'ObservedLocationVO'].map(
  (name) => EntitiesStorage.TRASH_PREFIX + name,
);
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
  private readonly journal = inject(SendingJournal);
  private readonly messages = inject(OutboxMessages);

  constructor() {
    super(Vessel, {
      queries: VesselQueries,
      mutations: VesselMutations,
      filterAsObjectFn: VesselFilter.asPodObject,
      filterFnFactory: VesselFilter.searchFilter,
    });
  }

  override watchAll(
    ...[offset, size, sortBy, sortDirection, filter]: ListArguments<VesselFilter, EntityListOptions>
  ): Observable<LoadResult<Vessel>> {
    const status = filter?.synchronizationStatus;
    const isLocal = this.network.offline || (!!status && status !== 'SYNC');
    const sort = sortBy || 'features.exteriorMarking';
    return isLocal
      ? this.watchAllLocally(offset, size, sort, sortDirection, filter)
      : super.watchAll(offset, size, sort, sortDirection, filter);
  }

  watchAllLocally(
    ...[offset, size, sortBy, sortDirection, filter]: ListArguments<VesselFilter>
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
    if (isNil(sentId)) return super.synchronizeById(id);
    const sent = await this.load(sentId, { fetchPolicy: 'no-cache' });
    // An earlier version was cut off after the vessel had been sent.
    if (sent && (await this.entities.load(id, this.typeName))) await this.replaceLocally(id, sent);
    return sent;
  }

  /** The server has to know a vessel before anything that names it. */
  async sendVesselOf(record: { vesselSnapshot?: VesselSnapshot | null }): Promise<void> {
    const id = record.vesselSnapshot?.id;
    if (isNil(id) || id >= 0) return;
    record.vesselSnapshot = VesselSnapshot.fromVessel(await this.synchronizeById(id));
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
  override async deleteAllLocally(vessels: Vessel[]): Promise<unknown> {
    const local = vessels.filter(EntityUtils.isLocal);
    const named = await this.namedVessels();
    const used = local.find(({ id }) => named.has(id!));
    if (used) {
      throw {
        code: 0,
        message: 'VESSEL.ERROR.DELETE_USED_VESSEL_ERROR',
        messageParams: { label: labelOf(used) },
      } satisfies AppError;
    }
    const ids = local.map(({ id }) => id!);
    for (const id of ids) await this.settled(id);
    return this.entities.saveTogether(async () => {
      const load = (id: number) => this.entities.load<PlainObject>(id, this.typeName);
      const stored = (await Promise.all(ids.map(load))).filter(isNotNil);
      const trashed = { id: undefined, updateDate: new Date().toISOString() };
      return [
        {
          entityName: EntitiesStorage.TRASH_PREFIX + this.typeName,
          save: stored.map((record) => ({ ...record, ...trashed })),
        },
        { entityName: this.typeName, delete: ids },
        // Left alone, trips could choose it still.
        { entityName: VesselSnapshot.TYPENAME, delete: ids },
      ];
    });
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

  /** Beside it a snapshot, which trips and landings can choose. Those that have chosen it show what was corrected. */
  private async saveOnDevice(vessel: Vessel): Promise<Vessel> {
    const isKnown = isNotNil(vessel.id);
    if (isNotNil(vessel.id)) {
      await this.settled(vessel.id);
      await this.requireStored(vessel.id);
    }
    this.fillDefaultProperties(vessel);
    await this.fillOfflineDefaultProperties(vessel);
    const snapshot = VesselSnapshot.fromVessel(vessel)!.asObject(MINIFY_LOCAL_OPTIONS);
    await this.entities.saveTogether(async () => [
      {
        entityName: this.typeName,
        save: [this.asObject(vessel, SAVE_LOCALLY_AS_OBJECT_OPTIONS)],
      },
      { entityName: VesselSnapshot.TYPENAME, save: [{ ...snapshot }] },
      ...(isKnown
        ? await this.findAllRenamed([...NAMING_STORES, WAITING], vessel.id!, snapshot)
        : []),
    ]);
    return vessel;
  }

  /** Nothing of a vessel may change while it is on its way. */
  private settled(id: number): Promise<void> {
    return this.journal.settled(`${this.typeName}:${id}`);
  }

  private async sendStored(id: number): Promise<Vessel> {
    // As it is now: it may have been edited since it was listed.
    const vessel = (await this.load(id))!;
    const form = formKeyOf(vessel);
    // Its form may have sent it without an answer, before it kept it here.
    const isOfForm = !!(await this.journal.findNote(`${this.typeName}:${form}`));
    return this.sendOnce(isOfForm ? form : `${id}`, vessel, async (sent) => {
      await this.replaceLocally(id, sent);
      return sent;
    });
  }

  /** Saved again after a lost answer, the form finds its vessel. */
  private create(vessel: Vessel): Promise<Vessel> {
    // With its text: somebody else may have corrected that meanwhile.
    const take = async (sent: Vessel) => Object.assign(vessel, sent);
    return this.sendOnce(formKeyOf(vessel), vessel, take);
  }

  /** @param settle what else belongs to its arrival */
  private sendOnce(
    key: string,
    vessel: Vessel,
    settle: (sent: Vessel) => Promise<Vessel>,
  ): Promise<Vessel> {
    return this.journal.send<Vessel, SentVessel>(
      `${this.typeName}:${key}`,
      { ...identityOf(vessel), record: this.contentOf(vessel) },
      (sought) => this.findAlike(sought),
      async (twin, earlier) =>
        settle(await (isNil(twin) ? this.sendCopy(vessel) : this.follow(vessel, twin, earlier))),
    );
  }

  private sendCopy(vessel: Vessel, known?: Vessel): Promise<Vessel> {
    const copy = withoutNumbers(vessel);
    if (known) this.copyIdAndUpdateDate(known, copy);
    return super.save(copy);
  }

  /** What an earlier try has left on the server is the vessel. It takes what was typed since, but for what others have changed. */
  private async follow(vessel: Vessel, twin: number, earlier: SentVessel[]): Promise<Vessel> {
    const stored = (await this.load(twin, { fetchPolicy: 'no-cache' }))!;
    const theirs = this.contentOf(stored);
    const mine = this.contentOf(vessel);
    const merged = vessel.clone();
    // An earlier version has noted only what identifies the vessel: what stands there may be a correction.
    const sent = earlier.map(({ record }) => record ?? {});
    const lost = takeCorrections(merged, stored, { sent, mine, theirs });
    if (lost.length) this.messages.gaveWay(labelOf(vessel), lost);
    const isSame = hashOf(this.contentOf(merged)) === hashOf(theirs);
    return isSame ? stored : this.sendCopy(merged, stored);
  }

  private contentOf(vessel: Vessel): PlainObject {
    return JSON.parse(JSON.stringify(this.asObject(withoutNumbers(vessel))));
  }

  private async findAlike({ registrationCode, exteriorMarking }: SentVessel): Promise<number[]> {
    const sought = JSON.stringify({ registrationCode, exteriorMarking });
    const filter: VesselFilter = { searchText: registrationCode || exteriorMarking };
    // The newest first: a short code is found in many others.
    const { data } = await this.loadAll(0, 100, 'id', 'desc', filter, {
      fetchPolicy: 'no-cache',
      withTotal: false,
    });
    return data
      .filter((vessel) => JSON.stringify(identityOf(vessel)) === sought)
      .map(({ id }) => id!);
  }

  /** The vessel leaves the device. All that names it there names the one of the server by then. */
  private async replaceLocally(id: number, sent: Vessel): Promise<void> {
    const vesselSnapshot = VesselSnapshot.fromVessel(sent)!.asObject(MINIFY_LOCAL_OPTIONS);
    const numbers = { [numberKey(this.typeName, id)]: sent.id! };
    await this.entities.saveTogether(async () => [
      ...(await this.numbers.add(numbers)),
      { entityName: this.typeName, delete: [id] },
      { entityName: VesselSnapshot.TYPENAME, save: [{ ...vesselSnapshot }], delete: [id] },
      ...(await this.findAllRenamed(NAMING_STORES, id, vesselSnapshot)),
    ]);
  }

  private findAllRenamed(
    stores: string[],
    id: number,
    vesselSnapshot: PlainObject,
  ): Promise<StoreChange[]> {
    return Promise.all(stores.map((store) => this.findRenamed(store, id, vesselSnapshot)));
  }

  /** Records are read whole: they are written back. */
  private async findRenamed(
    entityName: string,
    id: number,
    vesselSnapshot: PlainObject,
  ): Promise<StoreChange> {
    const { data } = await this.entities.loadAll<NamesVessel>(entityName, {}, { fullLoad: true });
    const save = data
      .filter((record) => vesselIdsOf(recordOf(record)).includes(id))
      .map((record) => withVessel(record, id, vesselSnapshot));
    return { entityName, save };
  }

  private async namedVessels(): Promise<Set<number>> {
    const named = new Set<number>();
    for (const entityName of [...NAMING_STORES, ...TRASHES, WAITING]) {
      const { data } = await this.entities.loadAll<NamesVessel>(entityName, {}, { fullLoad: true });
      data.flatMap((record) => vesselIdsOf(recordOf(record))).forEach((id) => named.add(id));
    }
    return named;
  }
}

function hashOf(content: PlainObject): string {
  return contentHash(content, PERIODS);
}

function identityOf({ registration, features }: Vessel): VesselIdentity {
  return {
    registrationCode: registration?.registrationCode || undefined,
    exteriorMarking: features?.exteriorMarking || undefined,
  };
}

function labelOf({ features }: Vessel): string {
  return [features?.exteriorMarking, features?.name].filter(Boolean).join(' - ');
}

/** A vessel in a form has no number yet. */
function formKeyOf(vessel: Vessel): string {
  return JSON.stringify(identityOf(vessel));
}

function vesselIdsOf({ vesselSnapshot, sale, landings }: NamesVessel): number[] {
  const own = [vesselSnapshot?.id, sale?.vesselSnapshot?.id].filter(isNotNil);
  return [...own, ...(landings ?? []).flatMap(vesselIdsOf)];
}

function recordOf(stored: NamesVessel): NamesVessel {
  return stored.record ?? stored;
}

/** With the vessel as it is now, also in the parts of the record. */
function withVessel(record: NamesVessel, id: number, vesselSnapshot: PlainObject): NamesVessel {
  const changed = { ...record };
  if (record.vesselSnapshot?.id === id) changed.vesselSnapshot = vesselSnapshot;
  for (const part of ['sale', 'landing', 'record'] as const) {
    if (record[part]) changed[part] = withVessel(record[part], id, vesselSnapshot);
  }
  return changed;
}

/** As a new one. */
function withoutNumbers(vessel: Vessel): Vessel {
  const copy = vessel.clone();
  for (const part of [copy, copy.features, copy.registration]) {
    if (part) Object.assign(part, { id: undefined, updateDate: undefined });
  }
  if (copy.features) copy.features.vesselId = undefined;
  if (copy.registration) copy.registration.vesselId = undefined;
  return copy;
}

type Period = Vessel['features'] | Vessel['registration'];

/** One second before the next one begins, unless it was over before: a vessel may come back after years. */
function closePeriod(last: Period, next: Period): void {
  if (!last || !next?.startDate || last.endDate?.isBefore(next.startDate)) return;
  // A change that was declared in advance still follows.
  next.endDate = last.endDate;
  last.endDate = next.startDate.subtract(1, 'second');
}
