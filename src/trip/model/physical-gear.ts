import { isNil, isNotEmptyArray } from '@core/functions';
import {
  AsObjectOptions,
  copierOf,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  Reader,
  ReferentialRef,
} from '@core/model';
import { Measurement } from '@data/model/measurement';
import { MeasurementUtils } from '@data/model/measurement-utils';
import { MeasurementValues, MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { RootDataEntity } from '@data/model/root-data-entity';
import { equalIdentifiers, sameReference } from './record-equality';
import { Trip } from './trip';

/** A gear as it is rigged on one trip. */
export class PhysicalGear extends RootDataEntity {
  static readonly TYPENAME = 'PhysicalGearVO';

  static readonly fromObject: Reader<PhysicalGear> = copierOf(PhysicalGear);

  override __typename?: string = PhysicalGear.TYPENAME;
  gear?: ReferentialRef | null = null;
  /** Its number on the trip, from 1. */
  rankOrder?: number | null = null;
  measurementValues: MeasurementValues = {};
  measurements?: Measurement[] | null = null;
  /** The trip that it was used on, with its dates alone. */
  trip?: Trip | null = null;
  tripId?: number | null = null;

  copy(target: PhysicalGear): PhysicalGear {
    return target.fromObject(this);
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    const gear = this.gear?.asObject({ ...options, ...NOT_MINIFY_OPTIONS });
    if (gear) gear['entityName'] = 'GearVO';
    const target: PlainObject = {
      ...super.asObject(options),
      gear,
      measurementValues: MeasurementValuesUtils.asObject(this.measurementValues, options),
    };
    if (!isNotEmptyArray(this.measurements)) delete target['measurements'];
    return target;
  }

  override fromObject(source: EntitySource<PhysicalGear>, options?: unknown): this {
    super.fromObject(source, options);
    this.rankOrder = source.rankOrder;
    this.gear = ReferentialRef.fromObject(source.gear);
    const measurements = source.measurements?.map((item) => Measurement.fromObject(item!));
    this.measurementValues = {
      ...(source.measurementValues ?? MeasurementUtils.toMeasurementValues(measurements)),
    };
    this.trip = source.trip ? Trip.fromObject(source.trip as EntitySource<Trip>) : null;
    this.tripId = this.trip?.id ?? source.tripId ?? null;
    return this;
  }

  override equals(other: PhysicalGear | null | undefined): boolean {
    if (isNil(other)) return false;
    return (
      equalIdentifiers(this.id, other.id) ??
      (sameReference(this.gear, other.gear) && this.rankOrder === other.rankOrder)
    );
  }
}
