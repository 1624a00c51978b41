import { inject, Injectable } from '@angular/core';
import { ValidationErrors } from '@angular/forms';
import { Dayjs } from 'dayjs';
import { firstValueFrom } from 'rxjs';
import { TRIP_FEATURE_NAME } from '@core/config/trip-config';
import { AppFormUtils } from '@core/form/app-form-utils';
import { AppError, DateValue, isNil, isNotNil } from '@core/functions';
import {
  AsObjectOptions,
  COPY_LOCALLY_AS_OBJECT_OPTIONS,
  EntitySource,
  EntityUtils,
  isForServer,
  PlainObject,
  SAVE_LOCALLY_AS_OBJECT_OPTIONS,
} from '@core/model';
import { requireOnline } from '@core/network/require-online';
import { StoreChange } from '@core/storage/entities-storage';
import { Measurement } from '@data/model/measurement';
import { DataErrorCodes, dataError, NO_LONGER_ON_DEVICE } from '@data/model/data-error-codes';
import { DataRootEntityUtils } from '@data/model/data-root-entity-utils';
import { fillRankOrder } from '@data/model/rank-order';
import { DataQualityService } from '@data/quality/data-quality-service';
import { Courier } from '@data/services/outbox-couriers';
import { UnkeptForms } from '@data/services/unkept-forms';
import {
  ParentDataService,
  ParentLoadOptions,
  ParentSaveOptions,
  WaitingRecord,
} from '@data/services/parent-data.service';
import { Program } from '@referential/model/program';
import {
  collectCatch,
  hasUnsentSales,
  labelSamples,
  spreadCatch,
  startSale,
  takeSaleIds,
} from '@trip/model/landed-trip';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { Operation, OperationSource } from '@trip/model/operation';
import { OperationGroup } from '@trip/model/operation-group';
import { Packet } from '@trip/model/packet';
import { PacketComposition } from '@trip/model/packet-composition';
import { PhysicalGear } from '@trip/model/physical-gear';
import { Product } from '@trip/model/product';
import { equalDates } from '@trip/model/record-equality';
import { Sample } from '@trip/model/sample';
import { takeIds } from '@trip/model/take-ids';
import { operationAsObject } from '@trip/model/operation-record';
import { Trip } from '@trip/model/trip';
import { TripFilter } from '@trip/model/trip-filter';
import { CompleteOperations } from '@trip/validators/complete-operations';
import { CompleteSales } from '@trip/validators/complete-sales';
import { TripValidatorService } from '@trip/validators/trip-validator.service';
import { VESSEL_FEATURE_NAME } from '@vessel/model/vessel';
import { VesselService } from '@vessel/services/vessel.service';
import { LandingOfTrip } from './landing-of-trip.service';
import { OperationService } from './operation.service';
import { isSameTrip } from './trip-hash';
import { TripParts, withKeptParts, withoutUnnamedParts } from './trip-parts';
import { TripSender } from './trip-sender.service';
import { TripMutations, TripQueries, TripSubscriptions } from './trip.queries';

export interface TripLoadOptions extends ParentLoadOptions, TripParts {
  /** With all that was landed and sold. */
  isLandedTrip?: boolean;
}

export interface TripSaveOptions extends ParentSaveOptions, TripParts {}

type TripSource = EntitySource<Trip>;
/** A changed trip of the server as it waits, with what its saves have named. */
type WaitingTrip = WaitingRecord & { parts?: TripParts };

/** Trips: of the server, of the device, and on their way from here to there. */
@Injectable({ providedIn: 'root' })
export class TripService
  extends ParentDataService<Trip, TripFilter>
  implements DataQualityService<Trip>
{
  protected readonly featureName = TRIP_FEATURE_NAME;
  protected readonly dateColumn = 'departureDateTime';
  protected readonly sendingFailure = dataError('SYNCHRONIZE_ENTITY_ERROR');
  readonly children = {
    type: Operation.TYPENAME,
    parentKey: 'tripId',
    listKey: 'operations',
  };

  private readonly operations = inject(OperationService);
  private readonly vessels = inject(VesselService);
  private readonly landingOfTrip = inject(LandingOfTrip);
  private readonly validator = inject(TripValidatorService);
  private readonly sender = inject(TripSender);
  private readonly unkept = inject(UnkeptForms);
  private readonly completeOperations = inject(CompleteOperations);
  private readonly completeSales = inject(CompleteSales);

  constructor() {
    super(Trip, {
      queries: TripQueries,
      mutations: TripMutations,
      subscriptions: TripSubscriptions,
      filterAsObjectFn: TripFilter.asPodObject,
      filterFnFactory: TripFilter.searchFilter,
      errors: {
        load: dataError('LOAD_ENTITY_ERROR'),
        loadAll: dataError('LOAD_ENTITIES_ERROR'),
        save: dataError('SAVE_ENTITY_ERROR'),
        subscribe: dataError('SUBSCRIBE_ENTITY_ERROR'),
      },
    });
    this.outbox.join(this.createCourier());
  }

  // ---- Reading

  override async load(id: number, options?: TripLoadOptions): Promise<Trip | undefined> {
    const isLanded = options?.isLandedTrip || options?.withOperationGroup;
    const query = isLanded ? TripQueries.loadLandedTrip : TripQueries.load;
    const trip = await super.load(id, { ...options, query });
    // A plain record of the device may lack what a trip at sea never has.
    if (trip && options?.toEntity !== false) spreadCatch(trip);
    return trip;
  }

  // ---- Saving

  /**
   * A trip of the device stays there, and a new one goes there without network. A change of a trip of the server waits
   * on the device until the server has it.
   */
  protected async saveWhereItIs(trip: Trip, options?: TripSaveOptions): Promise<Trip> {
    const { observedLocationId: visitId } = trip;
    // The page may be open since before its observed location was sent.
    if (isNotNil(visitId)) {
      trip.observedLocationId = await this.outbox.findNumber(ObservedLocation.TYPENAME, visitId);
    }
    this.copyIdAndUpdateDate(await this.findArrived(trip, options), trip, ALL_PARTS);
    const isNew = isNil(trip.id);
    if (DataRootEntityUtils.isLocal(trip) || (isNew && this.network.offline)) {
      await this.saveLocally(trip, options);
      const isSent = trip.synchronizationStatus === 'SYNC' && this.network.online;
      if (isSent) this.copyIdAndUpdateDate(await this.sendAtOnce(trip), trip, ALL_PARTS);
      return trip;
    }
    this.fillDefaultProperties(trip);
    return this.saveUnchecked(trip, async () => {
      const isKept = isNew && (await this.outbox.canKeep(options?.form));
      // Left there by an earlier try of the form, the trip of the landing is this one.
      const isFirstTry = isNew && !isKept && !this.unkept.isOpen(options?.form);
      if (isFirstTry) await this.requireFreeLanding(trip);
      const saved = await (isKept ? this.create(trip, options) : this.change(trip, options));
      this.copyIdAndUpdateDate(saved, trip, options);
      return trip;
    });
  }

  override async saveAll(trips: Trip[], options?: TripSaveOptions): Promise<Trip[]> {
    for (const trip of trips ?? []) await this.save(trip, { ...options });
    return trips;
  }

  async saveLocally(trip: Trip, options?: TripSaveOptions): Promise<Trip> {
    if (isNotNil(trip.id) && trip.id >= 0) throw new Error('Must be a local entity');
    const isNew = isNil(trip.id);
    const stored = isNew ? undefined : await this.requireStored(trip.id!);
    if (!(await this.landingOfTrip.hasParent(trip))) takeStoredParent(trip, stored);
    this.fillDefaultProperties(trip);
    this.resetQualityProperties(trip);
    await this.fillStatus(trip, stored, options);
    const operations = (options?.withOperation && trip.operations) || undefined;
    trip.operations = undefined;
    const record = this.asObject(trip, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
    await this.saveStored(isNew, trip.id!, (kept) => withKeptParts(record, kept, options ?? {}), {
      entityName: Operation.TYPENAME,
      add: await this.toRecords(operations ?? [], trip),
    });
    trip.operations = operations;
    // The server makes the landing of a trip that leaves by itself.
    if (options?.withLanding && trip.synchronizationStatus !== 'SYNC')
      await this.connectLanding(trip);
    return trip;
  }

  private toRecords(operations: Operation[], { id, gears }: Trip): Promise<PlainObject[]> {
    for (const operation of operations) {
      const { physicalGear } = operation;
      operation.tripId = id;
      operation.physicalGear = physicalGear && gears?.find((gear) => gear.equals(physicalGear));
    }
    return this.operations.toRecords(operations);
  }

  private async connectLanding(trip: Trip): Promise<void> {
    const landing = await this.landingOfTrip.connect(trip);
    if (!landing || landing.id === trip.landing?.id) return;
    trip.landing = landing;
    await this.entities.update<PlainObject>(trip.id!, this.typeName, (latest) => ({
      ...latest,
      landing: landing.asObject(SAVE_LOCALLY_AS_OBJECT_OPTIONS),
    }));
  }

  // ---- The way to the server

  /** Below an observed location of the device, a landed trip has to wait for that, and always for its landing. */
  override async synchronize(trip: Trip): Promise<Trip> {
    await requireOnline(this.network);
    const stored = await this.entities.load<TripSource & object>(trip.id!, this.typeName);
    if (stored) await this.requireSentParents(Trip.fromObject(stored)!);
    const sent = await super.synchronize(trip);
    spreadCatch(sent);
    return sent;
  }

  private async requireSentParents(trip: Trip): Promise<void> {
    if (isNotNil(trip.landing?.id)) await this.outbox.sendAll();
    // After a lost answer, the trip itself may have arrived with it.
    const isHere = (await this.outbox.findNumber(this.typeName, trip.id!)) === trip.id;
    if (isHere && !(await this.namesSentParents(trip.id!))) throw PARENT_NOT_SENT;
  }

  /** False as long as its observed location or landing has no number of the server. */
  private async namesSentParents(id: number): Promise<boolean> {
    const trip = (await this.loadLocally(id))!;
    const { observedLocationId } = trip;
    if (isNil(observedLocationId)) return true;
    if (observedLocationId < 0 && (await this.landingOfTrip.hasParent(trip))) return false;
    const parent = await this.landingOfTrip.readParent(trip);
    if (parent?.validationDate) throw PARENT_VALIDATED;
    const landingId = parent && trip.landing?.id;
    const sentId = isNil(landingId) ? undefined : await this.landingOfTrip.findSentId(trip);
    const isUnsent = isNotNil(landingId) && isNil(sentId);
    if (isUnsent && (await this.outbox.load(Landing.TYPENAME, landingId))) return false;
    // Deleted here, too: the application may have ended before its trip let go of it.
    const hasLostLanding =
      isUnsent || (isNotNil(sentId) && (await this.outbox.isDeleted(Landing.TYPENAME, sentId)));
    await this.entities.update<PlainObject>(id, this.typeName, (latest) => {
      // What was caught and sold counts all the same.
      if (!parent) return { ...latest, observedLocationId: undefined, landing: undefined };
      if (hasLostLanding) return { ...latest, landing: undefined };
      const landing = latest['landing'] as PlainObject | undefined;
      return sentId === landingId ? undefined : { ...latest, landing: { ...landing, id: sentId } };
    });
    return true;
  }

  /** Copies a trip of the server, whole, to the device, and gives the one of the server. */
  async copyLocallyById(id: number, options?: TripLoadOptions): Promise<Trip> {
    const reading = { ...options, fetchPolicy: 'network-only', withWaiting: false } as const;
    const trip = (await this.load(id, reading))!;
    if (options?.withOperation !== false) {
      const filter = { tripId: id };
      trip.operations = (
        await this.operations.loadAllByTrip(filter, { fullLoad: true, fetchPolicy: 'network-only' })
      ).data;
    }
    await this.copyLocally(trip, options);
    return trip;
  }

  /** The copy is a new trip of the device. */
  async copyLocally(trip: Trip, options?: TripLoadOptions): Promise<Trip> {
    const copy = await this.toCopy(trip);
    const withOperation = options?.withOperation !== false;
    await this.saveLocally(copy, { withOperation, withLanding: true, withOperationGroup: true });
    return copy;
  }

  /** Without numbers, as a new trip. */
  async toCopy(trip: Trip, isOfThisDevice = false): Promise<Trip> {
    const whole = trip.clone();
    // Without its number, a packet would not find its sales again.
    spreadCatch(whole);
    const source = this.asObject(whole, COPY_LOCALLY_AS_OBJECT_OPTIONS) as TripSource;
    const copy = Trip.fromObject({ ...source, synchronizationStatus: 'DIRTY' });
    if (isOfThisDevice) takeVessels(trip, copy);
    await this.placeCopy(copy, trip, isOfThisDevice);
    return copy;
  }

  /** A copy takes the place of its original, if that is there. A trip sent for help has numbers of another device. */
  private async placeCopy(copy: Trip, { landing }: Trip, isOfThisDevice: boolean): Promise<void> {
    const isKnown = (id: number) => id >= 0 || isOfThisDevice;
    const { observedLocationId } = copy;
    if (isNil(observedLocationId)) return;
    if (!isKnown(observedLocationId) || !(await this.landingOfTrip.hasParent(copy))) {
      standAlone(copy);
    } else if (isNotNil(landing?.id) && isKnown(landing.id)) {
      copy.landing = (await this.landingOfTrip.findFree(landing.id)) ?? copy.landing;
    }
  }

  async copyAllLocally(trips: Trip[], options?: TripLoadOptions): Promise<Trip[]> {
    const copies: Trip[] = [];
    for (const trip of trips) copies.push(await this.copyLocally(trip, options));
    return copies;
  }

  // ---- Deletion

  /**
   * Makes way for the trip that others have recorded for the same landing, and gives its number: what was typed here goes
   * into the trash. Gives nothing when it is gone.
   */
  async giveWay(trip: Trip): Promise<number | undefined> {
    const otherId = await this.landingOfTrip.findOther(trip);
    if (isNil(otherId)) return undefined;
    await this.saveLocally(trip, { ...ALL_PARTS, leavesByItself: true });
    await this.deleteAllLocally([trip]);
    return otherId;
  }

  /** Its landing would else name a trip that is gone, and refuse every change. */
  protected override async findDeletionOf(id: number, withTrash: boolean): Promise<StoreChange[]> {
    const deletion = await super.findDeletionOf(id, withTrash);
    return [...deletion, await this.landingOfTrip.disconnect(id)];
  }

  // ---- Quality

  /** Nothing when the trip has all that a completed one needs. */
  async control(trip: Trip): Promise<Record<string, ValidationErrors> | undefined> {
    const label = trip.program?.label;
    if (!label) throw new Error("Missing trip's program. Unable to control the trip");
    const program = await this.programs.loadByLabel(label);
    const form = this.validator.getFormGroup(trip, {
      isOnFieldMode: false,
      program,
      withMeasurements: true,
      // What was sold after a landing is recorded line by line.
      ...(isNotNil(trip.observedLocationId) && { withSale: false }),
    });
    if (!form.valid) await AppFormUtils.waitWhilePending(form);
    const errors = {
      ...AppFormUtils.getFormErrors(form, 'trip')['trip'],
      ...(!trip.controlDate && program && (await this.findErrorsOfOperations(trip, program))),
      ...(!trip.controlDate && this.completeSales.findErrors(trip)),
    };
    return Object.keys(errors).length ? errors : undefined;
  }

  private async findErrorsOfOperations(
    { id: tripId, observedLocationId }: Trip,
    program: Program,
  ): Promise<Record<string, ValidationErrors>> {
    if (isNil(tripId) || isNotNil(observedLocationId)) return {};
    const options = { fetchPolicy: 'network-only', fullLoad: true, mustBeKnown: true } as const;
    const { data } = await firstValueFrom(this.operations.watchAllByTrip({ tripId }, options));
    return this.completeOperations.findErrors(data, program);
  }

  // ---- What a trip is made of

  override asObject(trip: Trip, options?: AsObjectOptions): PlainObject {
    if (!isForServer({ minify: true, ...options })) return super.asObject(trip, options);
    const target = super.asObject(collectCatch(trip), options);
    const { vesselSnapshot, departureDateTime, departureLocation } = target;
    return {
      ...target,
      operations: trip.operations?.map((operation) => operationAsObject(operation, options)),
      vesselSnapshot: vesselSnapshot && { id: (vesselSnapshot as PlainObject)['id'] },
      returnDateTime: target['returnDateTime'] ?? departureDateTime,
      returnLocation: trip.returnLocation?.id ? target['returnLocation'] : departureLocation,
    };
  }

  override fillDefaultProperties(trip: Trip): void {
    super.fillDefaultProperties(trip);
    const department = trip.recorderDepartment;
    for (const group of trip.operationGroups) {
      const holders = [...group.products, ...group.packets];
      const lines = holders.flatMap(({ saleProducts }) => saleProducts);
      this.fillRecorderDepartment([group, ...holders, ...lines], department);
    }
    startSale(trip);
    labelSamples(trip);
    fillRankOrder(trip.gears);
    fillRankOrder(trip.measurements);
  }

  override async fillOfflineDefaultProperties(trip: Trip): Promise<void> {
    await super.fillOfflineDefaultProperties(trip);
    await this.fillGearIds(trip);
  }

  override copyIdAndUpdateDate(
    source: TripSource | null | undefined,
    trip: Trip,
    parts?: TripParts,
  ): void {
    if (!source) return;
    super.copyIdAndUpdateDate(source, trip);
    // Read anew, it has its lines where they are shown.
    const saved = collectCatch(Trip.fromObject(source));
    if (parts?.withLanding) {
      trip.observedLocationId = saved.observedLocationId;
      if (trip.landing) EntityUtils.copyIdAndUpdateDate(saved.landing, trip.landing);
    }
    if (trip.sale) EntityUtils.copyIdAndUpdateDate(saved.sale, trip.sale);
    takeIds(trip.gears, saved.gears, (copy, gear) => gear.equals(copy as PhysicalGear));
    takeIds(trip.measurements, saved.measurements, (copy, item) =>
      item.equals(copy as Measurement),
    );
    if (parts?.withOperationGroup) this.copyGroupIds(saved, trip);
    // Lines of packets are found by the numbers of these.
    if (parts?.withLanding) takeSaleIds(trip, saved.sale?.products ?? []);
  }

  protected override async takeAnswer(saved: TripSource, trip: Trip): Promise<void> {
    await super.takeAnswer(saved, trip);
    spreadCatch(trip);
  }

  protected override async finishImport(startDate: Dayjs): Promise<void> {
    await super.finishImport(startDate);
    this.settings.markOfflineFeatureAsSync(VESSEL_FEATURE_NAME, startDate);
  }

  private copyGroupIds(saved: Trip, trip: Trip): void {
    takeIds(trip.operationGroups, saved.operationGroups, (copy, group) =>
      group.equals(copy as OperationGroup),
    );
    for (const group of trip.operationGroups) {
      const copy = saved.operationGroups.find(({ id }) => id === group.id);
      takeIds(group.products, copy?.products, Product.equals);
      const samples = [...group.products.flatMap((product) => product.samples), ...group.samples];
      takeIds(samples, copy?.samples, Sample.equals);
      takeIds(group.packets, copy?.packets, (other, packet) => packet.equals(other as Packet));
      takeIds(group.measurements, copy?.measurements, (other, item) =>
        item.equals(other as Measurement),
      );
      for (const packet of group.packets) {
        const savedPacket = copy?.packets.find(({ id }) => id === packet.id);
        takeIds(packet.composition, savedPacket?.composition, (other, line) =>
          line.equals(other as PacketComposition),
        );
      }
    }
  }

  /** Gives the trip as the server has it, or as it waits. */
  private async change(trip: Trip, options: TripSaveOptions = {}): Promise<TripSource> {
    const waiting = await this.outbox.load<WaitingTrip>(this.typeName, trip.id!);
    const kept = waiting && !waiting.sent ? waiting.record : undefined;
    if (await this.outbox.canKeep()) await this.fillGearIds(trip);
    const record = withKeptParts(
      this.asObject(trip, SAVE_LOCALLY_AS_OBJECT_OPTIONS),
      kept,
      options,
    );
    delete record['operations'];
    delete record['synchronizationStatus'];
    const parts = {
      withLanding: options.withLanding || kept?.parts?.withLanding,
      withOperationGroup: options.withOperationGroup || kept?.parts?.withOperationGroup,
    };
    const change: WaitingTrip = { ...record, parts };
    const saved = await this.outbox.save(this.typeName, change, options.form);
    return saved as TripSource;
  }

  /** How a changed trip that waits reaches the server. */
  private createCourier(): Courier<WaitingTrip> {
    const toTrip = (record: WaitingTrip) => Trip.fromObject(record as TripSource);
    return {
      type: Trip.TYPENAME,
      isSame: (sent, stored) => {
        // The server makes the landing of a new one.
        const isNew = (sent.id ?? -1) < 0;
        const parts = sent.parts ?? (isNew ? { withOperationGroup: true } : partsOf(toTrip(sent)));
        const toMessage = (record: WaitingTrip) =>
          withoutUnnamedParts(this.asObject(toTrip(record)), parts);
        return isSameTrip(toMessage(sent), toMessage(stored));
      },
      readStored: async (id) => {
        const stored = await this.sender.read(id);
        const trip = Trip.fromObject(stored);
        if (trip) spreadCatch(trip);
        return trip && this.asObject(trip, SAVE_LOCALLY_AS_OBJECT_OPTIONS);
      },
      readBase: async (record) => {
        const isLandedTrip = isNotNil(record['observedLocationId']);
        const parts = isLandedTrip ? ALL_PARTS : {};
        return { ...(await this.readBase(record, { isLandedTrip } as TripLoadOptions)), parts };
      },
      takeNumbers: (record, saved) => {
        const trip = toTrip(record);
        const { parts = partsOf(trip) } = record;
        this.copyIdAndUpdateDate(saved as TripSource, trip, parts);
        return { ...this.asObject(trip, SAVE_LOCALLY_AS_OBJECT_OPTIONS), parts };
      },
      prepare: async (record) => {
        const trip = toTrip(record);
        await this.sendVessels(trip);
        return { ...this.asObject(trip, SAVE_LOCALLY_AS_OBJECT_OPTIONS), parts: record.parts };
      },
      send: async (record, owner) => {
        const trip = toTrip(record);
        // Others may have added operations to one that the server has.
        const withOperation = (trip.id ?? -1) < 0;
        if (withOperation) Object.assign(trip, { id: undefined, updateDate: undefined });
        const parts = { ...(record.parts ?? partsOf(trip)), withOperation };
        return (await this.sender.send(this.asObject(trip), parts, owner)) as WaitingTrip;
      },
      waitsForNumbers: (record) => hasUnsentSales(toTrip(record)),
      findAlike: (record) => this.sender.findAlike(toTrip(record)),
      delete: async (id, owner) => {
        await this.sender.delete(id, owner);
        void this.refetchLists();
      },
      complete: async (sent) => {
        const trip = toTrip(sent);
        spreadCatch(trip);
        await this.terminate(trip);
      },
      ofDevice: {
        children: this.children,
        childCourier: this.operations.courier as unknown as Courier,
        canUserWrite: (record) => this.canUserWrite(toTrip(record as WaitingTrip)),
        prepare: (id) => this.prepare(id),
        readChildren: (id) => this.operations.courier.readAllStored(id),
        isLike: (sent, stored) => equalDates(startOf(sent), startOf(stored)),
      },
      nameOf: (record) => {
        const { vesselSnapshot } = toTrip(record);
        return [vesselSnapshot?.exteriorMarking, vesselSnapshot?.name].filter(Boolean).join(' - ');
      },
    };
  }

  /** The server has to know all that a trip of the device names. */
  private async prepare(id: number): Promise<boolean> {
    const trip = await this.loadLocally(id);
    if (trip) await this.sendVessels(trip);
    if (!(await this.namesSentParents(id))) return false;
    if (trip) await this.requireFreeLanding(trip);
    return true;
  }

  /** A second trip of one landing would double its catch. */
  private async requireFreeLanding(trip: Trip): Promise<void> {
    if (isNotNil(await this.landingOfTrip.findOther(trip))) throw LANDING_HAS_TRIP;
  }

  private async sendVessels(trip: Trip): Promise<void> {
    await this.vessels.sendVesselOf(trip);
    if (trip.sale) await this.vessels.sendVesselOf(trip.sale);
  }

  private async fillGearIds(trip: Trip): Promise<void> {
    await EntityUtils.fillLocalIds(trip.gears ?? [], (_gear, count) =>
      this.entities.nextValues(PhysicalGear.TYPENAME, count),
    );
  }
}

const ALL_PARTS: TripParts = { withLanding: true, withOperationGroup: true };
const PARENT_NOT_SENT: AppError = {
  code: DataErrorCodes.UP_TO_USER,
  message: 'TRIP.ERROR.PARENT_NOT_SENT',
};
const PARENT_VALIDATED: AppError = {
  code: DataErrorCodes.UP_TO_USER,
  message: 'TRIP.ERROR.PARENT_VALIDATED',
};
/** Its page lets the user choose: see `giveWay`. */
export const LANDING_HAS_TRIP: AppError = {
  code: DataErrorCodes.UP_TO_USER,
  message: 'TRIP.ERROR.LANDING_HAS_TRIP',
};

function startOf(operation: object): DateValue | null | undefined {
  return (operation as OperationSource).startDateTime;
}

/** A landed trip has parts that others lack. */
function partsOf({ landing, observedLocationId, fishingArea, operationGroups }: Trip): TripParts {
  const withOperationGroup = operationGroups.length > 0;
  return {
    withLanding: withOperationGroup || !!landing || isNotNil(observedLocationId) || !!fishingArea,
    withOperationGroup,
  };
}

/** A copy without numbers has lost those that were made on the device. */
function takeVessels(trip: Trip, copy: Trip): void {
  copy.vesselSnapshot = trip.vesselSnapshot;
  if (copy.sale) copy.sale.vesselSnapshot = trip.sale?.vesselSnapshot;
}

/** Its observed location was deleted. What was caught and sold counts all the same. */
function standAlone(trip: Trip): void {
  Object.assign(trip, { observedLocationId: undefined, landing: undefined });
}

/** Its observed location may have been sent while the page of the trip was open. */
function takeStoredParent(trip: Trip, stored: PlainObject | undefined): void {
  if (!stored) throw NO_LONGER_ON_DEVICE;
  const { observedLocationId, landing } = stored as TripSource;
  Object.assign(trip, { observedLocationId, landing: Landing.fromObject(landing) });
}
