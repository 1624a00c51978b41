import { inject, Injectable } from '@angular/core';
import { ValidationErrors } from '@angular/forms';
import { Dayjs } from 'dayjs';
import { Observable } from 'rxjs';
import { OBSERVED_LOCATION_FEATURE_NAME } from '@core/config/trip-config';
import { AppFormUtils } from '@core/form/app-form-utils';
import { AppError, isNil, isNotNil, JobOptions, JobUtils } from '@core/functions';
import {
  COPY_LOCALLY_AS_OBJECT_OPTIONS,
  PlainObject,
  SAVE_LOCALLY_AS_OBJECT_OPTIONS,
} from '@core/model';
import { requireOnline } from '@core/network/require-online';
import { StoreChange } from '@core/storage/entities-storage';
import { DataRootEntityUtils } from '@data/model/data-root-entity-utils';
import { DataQualityService } from '@data/quality/data-quality-service';
import { contentHash } from '@data/services/content-hash';
import { numberKey, Numbers, rename } from '@data/services/named-records';
import { Courier } from '@data/services/outbox-couriers';
import { identityOf, Saved } from '@data/services/outbox-waiting';
import {
  ParentDataService,
  ParentSaveOptions,
  WaitingRecord,
} from '@data/services/parent-data.service';
import { SentNotice } from '@data/services/root-data-synchro.service';
import { equalDates, sameReference } from '@trip/model/record-equality';
import { Landing } from '@trip/model/landing';
import { ObservedLocation, ObservedLocationSource } from '@trip/model/observed-location';
import {
  ObservedLocationFilter,
  ObservedLocationOfflineFilter,
} from '@trip/model/observed-location-filter';
import { Trip } from '@trip/model/trip';
import { tripError } from '@trip/model/trip-error-codes';
import { ObservedLocationValidatorService } from '@trip/validators/observed-location-validator.service';
import { VESSEL_FEATURE_NAME } from '@vessel/model/vessel';
import { VesselService } from '@vessel/services/vessel.service';
import { followParent, LandingCourier, toLanding } from './landing-courier.service';
import { LandingService } from './landing.service';
import { MovedVisits } from './moved-visits';
import {
  ObservedLocationMutations,
  ObservedLocationQueries,
  ObservedLocationSubscriptions,
} from './observed-location.queries';
import { TripSender } from './trip-sender.service';

export interface ObservedLocationSaveOptions extends ParentSaveOptions {
  withLanding?: boolean;
}

export interface ObservedLocationImportOptions extends JobOptions {
  /** Which landings the device gets; kept for the next import. */
  filter?: ObservedLocationOfflineFilter;
}

const NO_CHILDREN = new Set<string>();

const TRIP_LOCKED = tripError(
  'SAVE_OBSERVED_LOCATION_ERROR',
  'OBSERVED_LOCATION.ERROR.TRIP_LOCKED',
);
const LEFT_BEHIND = tripError(
  'UPDATE_OBSERVED_LOCATION_CHILDREN_DATE_ERROR',
  'OBSERVED_LOCATION.ERROR.LANDINGS_LEFT_BEHIND',
);

/** Observed locations: of the server, of the device, and on their way from here to there with their landings. */
@Injectable({ providedIn: 'root' })
export class ObservedLocationService
  extends ParentDataService<ObservedLocation, ObservedLocationFilter>
  implements DataQualityService<ObservedLocation>
{
  protected readonly featureName = OBSERVED_LOCATION_FEATURE_NAME;
  protected readonly dateColumn = 'startDateTime';
  protected readonly sendingFailure = tripError(
    'SYNCHRONIZE_OBSERVED_LOCATION_ERROR',
    'ERROR.SYNCHRONIZE_ERROR',
  );
  readonly children = {
    type: Landing.TYPENAME,
    parentKey: 'observedLocationId',
    listKey: 'landings',
  };

  private readonly landings = inject(LandingService);
  private readonly landingCourier = inject(LandingCourier);
  private readonly tripSender = inject(TripSender);
  private readonly vessels = inject(VesselService);
  private readonly validator = inject(ObservedLocationValidatorService);
  private importFilter?: ObservedLocationOfflineFilter;
  private readonly moved = inject(MovedVisits);
  /** Those whose landings had not followed yet when the application ended. */
  private leftBehind = this.moved.listIds();

  constructor() {
    super(ObservedLocation, {
      queries: ObservedLocationQueries,
      mutations: ObservedLocationMutations,
      subscriptions: ObservedLocationSubscriptions,
      filterAsObjectFn: ObservedLocationFilter.asPodObject,
      filterFnFactory: ObservedLocationFilter.searchFilter,
      errors: {
        load: tripError('LOAD_OBSERVED_LOCATION_ERROR', 'OBSERVED_LOCATION.ERROR.LOAD_ERROR'),
        loadAll: tripError('LOAD_OBSERVED_LOCATIONS_ERROR', 'ERROR.LOAD_ERROR'),
        save: tripError('SAVE_OBSERVED_LOCATION_ERROR', 'OBSERVED_LOCATION.ERROR.SAVE_ERROR'),
        subscribe: tripError('SUBSCRIBE_OBSERVED_LOCATION_ERROR', 'ERROR.SUBSCRIBE_ERROR'),
      },
    });
    this.outbox.join(this.createCourier());
  }

  // ---- Saving

  /** Another date or place moves the landings on the server, too: that can't wait on the device. */
  protected async saveWhereItIs(
    record: ObservedLocation,
    options?: ObservedLocationSaveOptions,
  ): Promise<ObservedLocation> {
    this.copyIdAndUpdateDate(await this.findArrived(record, options), record);
    const isNew = isNil(record.id);
    if (DataRootEntityUtils.isLocal(record) || (isNew && this.network.offline)) {
      await this.saveLocally(record, options);
      const isSent = record.synchronizationStatus === 'SYNC' && this.network.online;
      if (isSent) this.copyIdAndUpdateDate(await this.sendAtOnce(record), record);
      return record;
    }
    if (!isNew && (await this.isMoved(record))) {
      if (this.network.offline) await requireOnline(this.network);
      await this.requireFreeLandings(record);
      await this.moved.note(record.id!, true);
    }
    this.fillDefaultProperties(record);
    await this.saveUnchecked(record, async () => {
      const isKept = isNew && (await this.outbox.canKeep(options?.form));
      const saved = await (isKept ? this.create(record, options) : this.change(record, options));
      this.copyIdAndUpdateDate(saved, record);
    });
    const hasMoved = !isNew && (await this.moved.listIds()).includes(record.id!);
    // Else they follow when it has arrived.
    if (hasMoved && !(await this.isWaiting(record.id!)) && this.network.online) {
      await this.updateChildrenDate(record).catch((error) => {
        throw { ...error, saved: record };
      });
    }
    return record;
  }

  async saveLocally(
    record: ObservedLocation,
    options?: ObservedLocationSaveOptions,
  ): Promise<ObservedLocation> {
    if (isNotNil(record.id) && record.id >= 0) throw new Error('Must be a local entity');
    const isNew = isNil(record.id);
    const stored = isNew ? undefined : await this.requireStored(record.id!);
    this.fillDefaultProperties(record);
    this.resetQualityProperties(record);
    await this.fillStatus(record, stored, options);
    const landings = (options?.withLanding && record.landings) || [];
    record.landings = [];
    const { landings: _none, ...source } = this.asObject(record, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
    await this.saveStored(isNew, record.id!, () => source, {
      entityName: Landing.TYPENAME,
      add: landings.length ? await this.toRecords(landings, record) : [],
    });
    record.landings = landings;
    if (!isNew) await this.updateChildrenDate(record);
    return record;
  }

  private async toRecords(landings: Landing[], record: ObservedLocation): Promise<PlainObject[]> {
    const program = await this.loadProgram(record);
    for (const landing of landings) {
      landing.observedLocationId = record.id;
      followParent(landing, record, program);
    }
    return this.landings.toRecords(landings);
  }

  /** As a new one of this device, with its landings. The trips that they name stay where it comes from. */
  async copyLocally(record: ObservedLocation): Promise<ObservedLocation> {
    const source = record.asObject(COPY_LOCALLY_AS_OBJECT_OPTIONS) as ObservedLocationSource;
    const copy = ObservedLocation.fromObject(source);
    copy.landings.forEach((landing) => (landing.tripId = undefined));
    return this.saveLocally(copy, { withLanding: true });
  }

  /** Gives the landings the date and place of their observed location, where they have none of their own. */
  async updateChildrenDate(record: ObservedLocation): Promise<void> {
    if (!record.program?.label || !record.startDateTime) return;
    let locked: Landing[];
    try {
      const following = await this.findFollowing(record);
      locked = await this.findLocked(following);
      const moved = following.filter((landing) => !locked.includes(landing));
      if (moved.length) await this.landings.saveAll(moved, { observedLocationId: record.id });
      await this.moved.note(record.id!, (await this.waitingLandings(record.id!)).length > 0);
    } catch (error) {
      throw {
        ...(error as AppError),
        ...tripError(
          'UPDATE_OBSERVED_LOCATION_CHILDREN_DATE_ERROR',
          'OBSERVED_LOCATION.ERROR.UPDATE_CHILDREN_DATE_ERROR',
        ),
      };
    }
    this.refuseLocked(locked, LEFT_BEHIND);
  }

  protected override onListed(): void {
    super.onListed();
    this.letLeftBehindFollow().catch((error) =>
      console.warn('[observed-location] Landings follow at the next start', error),
    );
  }

  private async letLeftBehindFollow(): Promise<void> {
    // Another tab may be about to move them.
    if (!(await this.outbox.canKeep())) return;
    const ids = await this.leftBehind;
    this.leftBehind = Promise.resolve([]);
    for (const id of ids) {
      if (await this.isWaiting(id)) continue;
      const stored = await this.outbox.readStored({ type: this.typeName, record: { id } });
      if (stored) await this.outbox.letFollow(this.typeName, stored as Saved);
    }
  }

  /** The landings that have to follow the record to its date and place, as they become there. */
  private async findFollowing(record: ObservedLocation): Promise<Landing[]> {
    const program = await this.loadProgram(record);
    const filter = { observedLocationId: record.id };
    // All of them first: what is dated anew moves within the list.
    const { data } = await this.landings.loadAllByObservedLocation(filter, {
      fullLoad: true,
      computeRankOrder: false,
      fetchPolicy: 'no-cache',
    });
    // One that waits would be refused as out of date. It follows when it is sent.
    const entries = await this.waitingLandings(record.id!);
    const isWaiting = ({ id }: Landing) => entries.some((entry) => entry.record.id === id);
    return data.filter((landing) => !isWaiting(landing) && followParent(landing, record, program));
  }

  private async waitingLandings(id: number) {
    return (await this.waitingFor(id)).filter(({ type }) => type === Landing.TYPENAME);
  }

  /** Those whose trip was validated, or is another department's: the server leaves them as they are. */
  private async findLocked(landings: Landing[]): Promise<Landing[]> {
    const isLocked = async ({ tripId }: Landing) => {
      const isSent = isNotNil(tripId) && tripId >= 0;
      const trip = isSent && Trip.fromObject(await this.tripSender.read(tripId));
      return !!trip && (!!trip.validationDate || !this.programs.canUserWrite(trip));
    };
    const locked = await Promise.all(landings.map(isLocked));
    return landings.filter((_landing, index) => locked[index]);
  }

  /** Before anything moves. What can't be found out now is told once the record has arrived. */
  private async requireFreeLandings(record: ObservedLocation): Promise<void> {
    const locked = this.findFollowing(record).then((landings) => this.findLocked(landings));
    this.refuseLocked(await locked.catch(() => []), TRIP_LOCKED);
  }

  private refuseLocked(landings: Landing[], error: AppError): void {
    if (!landings.length) return;
    const names = landings.map((landing) => this.landingCourier.nameOf(landing.asObject()));
    throw { ...error, messageParams: { vessels: names.join(', ') } };
  }

  // ---- The way to the server

  /** Their landed trips don't go along: each is completed and sent by itself. */
  async findNoticeOfSent(sent: ObservedLocation[]): Promise<SentNotice | undefined> {
    const trips = await Promise.all(sent.map(({ id }) => this.tripsOnDevice(id!)));
    const count = trips.flat().length;
    const message = 'OBSERVED_LOCATION.INFO.SENT_WITHOUT_TRIPS';
    return count ? { message, messageParams: { count } } : undefined;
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

  private async isWaiting(id: number): Promise<boolean> {
    const entry = await this.outbox.load(this.typeName, id);
    return !!entry && !entry.sent;
  }

  private async change(
    record: ObservedLocation,
    options?: ObservedLocationSaveOptions,
  ): Promise<ObservedLocationSource> {
    const { landings: _own, ...source } = this.asObject(record, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
    delete source['synchronizationStatus'];
    const saved = await this.outbox.save<WaitingRecord>(this.typeName, source, options?.form);
    return saved as ObservedLocationSource;
  }

  private async send(record: ObservedLocation, owner: string): Promise<ObservedLocationSource> {
    const { landings, ...data } = this.asObject(record);
    const withLanding = (record.id ?? -1) < 0;
    if (withLanding) Object.assign(data, { landings, updateDate: undefined });
    const { data: saved } = await this.graphql.mutate<{ data?: ObservedLocationSource | null }>({
      mutation: withLanding
        ? ObservedLocationMutations.saveWithLandings
        : ObservedLocationMutations.save,
      variables: { data, options: { withLanding } },
      context: { owner },
      error: this.errors.save,
    });
    return { ...saved };
  }

  /** How a changed record that waits reaches the server. */
  private createCourier(): Courier<WaitingRecord> {
    const toRecord = (source: WaitingRecord) =>
      ObservedLocation.fromObject(source as ObservedLocationSource);
    return {
      type: ObservedLocation.TYPENAME,
      isSame: (sent, stored) => this.hashOf(toRecord(sent)) === this.hashOf(toRecord(stored)),
      readStored: async (id) => {
        const stored = await this.read(id);
        return stored && this.asObject(stored, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
      },
      readBase: (source) => this.readBase(source),
      takeNumbers: (source, saved) => ({ ...source, ...identityOf(saved as Saved) }),
      send: (source, owner) => this.send(toRecord(source), owner),
      findAlike: (source) => this.findAlike(toRecord(source)),
      delete: async (id, owner) => {
        await this.graphql.mutate({
          mutation: ObservedLocationMutations.deleteAll,
          variables: { ids: [id] },
          context: { owner },
        });
        void this.refetchLists();
      },
      complete: (sent) => this.terminate(toRecord(sent)),
      ofDevice: {
        children: this.children,
        childCourier: this.landingCourier as unknown as Courier,
        canUserWrite: (record) => this.canUserWrite(toRecord(record as WaitingRecord)),
        prepare: (id) => this.prepare(id),
        readChildren: (id) => this.readStoredLandings(id),
        isLike: (sent, stored) =>
          isSameLanding(toLanding(sent as PlainObject), toLanding(stored as PlainObject)),
        findNaming: (id, numbers) => this.findTripsOfLandings(id, numbers),
      },
      afterReplacing: (source) => this.updateChildrenDate(toRecord(source)),
      afterArrival: async (source) => {
        const hasMoved = (await this.moved.listIds()).includes(source.id!);
        if (hasMoved) await this.updateChildrenDate(toRecord(source));
      },
      nameOf: (source) => toRecord(source).location?.name ?? String(source.id),
    };
  }

  private hashOf(record: ObservedLocation): string {
    const { landings: _landings, ...data } = this.asObject(record);
    return contentHash(data, NO_CHILDREN);
  }

  private async read(id: number): Promise<ObservedLocation | undefined> {
    return super.load(id, { fetchPolicy: 'network-only', withWaiting: false });
  }

  /** At the same place within a day. */
  private async findAlike({ location, startDateTime }: ObservedLocation): Promise<number[]> {
    const filter = {
      locationId: location?.id,
      startDate: startDateTime?.subtract(1, 'day').toISOString(),
      endDate: startDateTime?.add(1, 'day').toISOString(),
    };
    const options = { fetchPolicy: 'no-cache', withTotal: false } as const;
    const { data } = await this.loadAll(0, 100, 'id', 'asc', filter, options);
    return data.map(({ id }) => id!);
  }

  /** The server has to know all that a record of the device names, and its landings where they are now. */
  private async prepare(id: number): Promise<boolean> {
    const record = await this.loadLocally(id);
    if (!record) return false;
    // The application may have been closed while they followed it.
    await this.updateChildrenDate(record);
    const { data } = await this.landings.loadAllByObservedLocation({ observedLocationId: id });
    for (const landing of data) await this.vessels.sendVesselOf(landing);
    return true;
  }

  private async readStoredLandings(observedLocationId: number): Promise<Saved[]> {
    const options = { fullLoad: true, computeRankOrder: false, fetchPolicy: 'no-cache' } as const;
    const found = await this.landings.loadAllByObservedLocation({ observedLocationId }, options);
    return found.data.map(
      (landing) => landing.asObject(SAVE_LOCALLY_AS_OBJECT_OPTIONS) as PlainObject & Saved,
    );
  }

  /** Cut off when it had just made its landing, a trip of the device doesn't name that yet. */
  private async findTripsOfLandings(id: number, numbers: Numbers): Promise<StoreChange> {
    const { data: landings } = await this.landings.loadAllByObservedLocation({
      observedLocationId: id,
    });
    const save = (await this.tripsOnDevice(id)).flatMap((trip) => {
      const landing = landings.find(({ tripId }) => tripId === trip.id);
      const landingId = landing && numbers[numberKey(Landing.TYPENAME, landing.id!)];
      const isNamed = isNotNil(trip.landing?.id);
      return isNamed || !landingId
        ? []
        : [{ ...rename(Trip.TYPENAME, trip, numbers), landing: { id: landingId } }];
    });
    return { entityName: Trip.TYPENAME, save };
  }

  private async tripsOnDevice(observedLocationId: number): Promise<Trip[]> {
    const filter = (trip: Trip) => trip.observedLocationId === observedLocationId;
    return (await this.entities.loadAll<Trip>(Trip.TYPENAME, { filter }, { fullLoad: true })).data;
  }
}

/** New landings have no number on their vessel yet. */
function isSameLanding(landing: Landing, saved: Landing): boolean {
  return (
    sameReference(saved.vesselSnapshot, landing.vesselSnapshot) &&
    equalDates(saved.dateTime, landing.dateTime) &&
    // Without a number, the server has given it one.
    (isNil(landing.rankOrder) || saved.rankOrder === landing.rankOrder)
  );
}
