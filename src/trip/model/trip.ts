import { Dayjs } from 'dayjs';
import { fromDateISOString, isNil, isNotNil } from '@core/functions';
import {
  AsObjectOptions,
  copierOf,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  Person,
  PlainObject,
  Reader,
  ReferentialRef,
} from '@core/model';
import { DataRootVesselEntity } from '@data/model/data-root-vessel-entity';
import { Measurement } from '@data/model/measurement';
import { MeasurementUtils } from '@data/model/measurement-utils';
import { equalDates, equalIdentifiers, sameReference } from './record-equality';
import { FishingArea } from './fishing-area';
import { Landing } from './landing';
import { afterOrNone, Operation, OperationAsObjectOptions, OperationSource } from './operation';
import { OperationGroup, OperationGroupSource } from './operation-group';
import { PhysicalGear } from './physical-gear';
import { Sale } from './sale';

/** A vessel's way from port to port, with its gears, what they caught, and how the catch was sold. */
export class Trip extends DataRootVesselEntity {
  static readonly TYPENAME = 'TripVO';

  static readonly fromObject: Reader<Trip> = copierOf(Trip);

  override __typename?: string = Trip.TYPENAME;
  departureDateTime?: Dayjs;
  returnDateTime?: Dayjs;
  departureLocation?: ReferentialRef | null = null;
  returnLocation?: ReferentialRef | null = null;
  sale?: Sale;
  /** In the order of their numbers. */
  gears?: PhysicalGear[];
  measurements: Measurement[] = [];
  observers: Person[] = [];
  metiers: ReferentialRef[] = [];
  /** Only when they were read with it. */
  operations?: Operation[];
  /** The catch of a landed trip. */
  operationGroups: OperationGroup[] = [];
  fishingArea?: FishingArea | null = null;
  /** Of a landed trip: what was observed in the port. */
  landing?: Landing;
  observedLocationId?: number;

  copy(target: Trip): Trip {
    return target.fromObject(this);
  }

  /** Shares no operation, person or landing with its original. */
  override clone(): this {
    const target = new Trip() as this;
    return target.fromObject({
      ...(this as EntitySource<Trip>),
      observers: this.observers.map((observer) => observer.clone()),
      landing: this.landing?.clone(),
      operations: this.operations?.map((operation) => operation.clone()),
    });
  }

  override asObject(options?: OperationAsObjectOptions & AsObjectOptions): PlainObject {
    const whole = { ...options, ...NOT_MINIFY_OPTIONS };
    const target: PlainObject = {
      ...super.asObject(options),
      departureLocation: this.departureLocation?.asObject(whole),
      returnLocation: this.returnLocation?.asObject(whole),
      sale: this.sale?.asObject(options),
      gears: this.gears?.map((gear) => gear.asObject(options)),
      measurements: this.measurements
        .filter(MeasurementUtils.isNotEmpty)
        .map((measurement) => measurement.asObject(options)),
      observers: this.observers.map((observer) => observer.asObject(whole)),
      metiers: this.metiers.filter(isNotNil).map((metier) => metier.asObject(whole)),
      operations: this.operations?.map((operation) => operation.asObject(options)),
      operationGroups: this.operationGroups
        .filter(isNotNil)
        .map((group) => group.asObject(options)),
      fishingArea: this.fishingArea?.asObject(options),
      landing: this.landing?.asObject(options),
    };
    for (const name of ['metiers', 'operationGroups']) {
      if (!(target[name] as unknown[]).length) delete target[name];
    }
    return target;
  }

  override fromObject(source: EntitySource<Trip>, options?: unknown): this {
    super.fromObject(source, options);
    this.departureDateTime = fromDateISOString(source.departureDateTime);
    this.returnDateTime = afterOrNone(
      fromDateISOString(source.returnDateTime),
      this.departureDateTime,
    );
    this.departureLocation = ReferentialRef.fromObject(source.departureLocation);
    this.returnLocation = ReferentialRef.fromObject(source.returnLocation);
    this.sale = Sale.fromObject(source.sale);
    this.gears = source.gears
      ?.filter(isNotNil)
      .map((gear) => PhysicalGear.fromObject(gear))
      .sort((a, b) => (a.rankOrder ?? 0) - (b.rankOrder ?? 0));
    this.measurements = (source.measurements ?? []).map((item) => Measurement.fromObject(item!));
    this.observers = (source.observers ?? []).map((observer) => Person.fromObject(observer!));
    this.metiers = (source.metiers ?? [])
      .filter(isNotNil)
      .map((metier) => ReferentialRef.fromObject(metier));
    if (source.operations) {
      this.operations = source.operations.map((operation) =>
        Operation.fromObject(operation as OperationSource),
      );
      this.linkOperations();
    }
    this.operationGroups = (source.operationGroups ?? [])
      .filter(isNotNil)
      .map((group) => OperationGroup.fromObject(group as OperationGroupSource));
    this.linkOperationGroups();
    this.fishingArea = FishingArea.fromObject(source.fishingArea);
    this.landing = Landing.fromObject(source.landing);
    this.observedLocationId = source.observedLocationId;
    return this;
  }

  override equals(other: Trip | null | undefined): boolean {
    if (isNil(other)) return false;
    const sameStart =
      this.departureDateTime || other.departureDateTime
        ? equalDates(this.departureDateTime, other.departureDateTime)
        : equalDates(this.returnDateTime, other.returnDateTime);
    return (
      equalIdentifiers(this.id, other.id) ??
      (sameReference(this.vesselSnapshot, other.vesselSnapshot) && sameStart)
    );
  }

  /** Operations hold the very gears of their trip. */
  private linkOperations(): void {
    this.operations?.forEach((operation) => {
      operation.tripId = this.id;
      operation.physicalGear = this.findGear(operation);
    });
  }

  /** Some sources name the gear of a group by its number alone. */
  private linkOperationGroups(): void {
    this.operationGroups.forEach((group) => {
      group.physicalGear = this.findGear(group) ?? group.physicalGear;
    });
  }

  private findGear({ physicalGear }: Operation | OperationGroup): PhysicalGear | undefined {
    return this.gears?.find((gear) => gear.equals(physicalGear));
  }
}
