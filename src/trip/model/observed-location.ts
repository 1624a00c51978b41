import { Dayjs } from 'dayjs';
import { fromDateISOString, isNil } from '@core/functions';
import {
  AsObjectOptions,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  Person,
  PlainObject,
  ReferentialRef,
} from '@core/model';
import { Measurement } from '@data/model/measurement';
import { MeasurementUtils } from '@data/model/measurement-utils';
import { MeasurementValues, MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { RootDataEntity } from '@data/model/root-data-entity';
import { equalDates, equalIdentifiers, sameReference } from './record-equality';
import { Landing } from './landing';

export type ObservedLocationSource = EntitySource<ObservedLocation> & {
  measurements?: EntitySource<Measurement>[] | null;
};

/** Some hours or days that an observer spent in a port or at an auction, with the vessels seen there. */
export class ObservedLocation extends RootDataEntity {
  static readonly TYPENAME = 'ObservedLocationVO';

  static fromObject(source: ObservedLocationSource): ObservedLocation {
    return new ObservedLocation().fromObject(source);
  }

  override __typename?: string = ObservedLocation.TYPENAME;
  startDateTime?: Dayjs;
  endDateTime?: Dayjs;
  location?: ReferentialRef | null = null;
  measurementValues?: MeasurementValues = {};
  observers: Person[] = [];
  /** Only when they were read with it, or are to be saved with it. */
  landings: Landing[] = [];

  copy(target: ObservedLocation): ObservedLocation {
    return target.fromObject(this);
  }

  /** Shares neither persons nor landings with its original. */
  override clone(): this {
    const target = super.clone();
    target.observers = this.observers.map((observer) => observer.clone());
    target.landings = this.landings.map((landing) => landing.clone());
    return target;
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    const whole = { ...options, ...NOT_MINIFY_OPTIONS };
    return {
      ...super.asObject(options),
      location: this.location?.asObject(whole),
      measurementValues: MeasurementValuesUtils.asObject(this.measurementValues, options),
      landings: this.landings?.map((landing) => landing.asObject(options)),
      observers: this.observers?.map((observer) => observer.asObject(whole)),
    };
  }

  override fromObject(source: ObservedLocationSource, options?: unknown): this {
    super.fromObject(source, options);
    this.startDateTime = fromDateISOString(source.startDateTime);
    this.endDateTime = fromDateISOString(source.endDateTime);
    this.location = ReferentialRef.fromObject(source.location);
    this.measurementValues = source.measurementValues
      ? { ...source.measurementValues }
      : MeasurementUtils.toMeasurementValues(
          source.measurements?.map((item) => Measurement.fromObject(item)),
        );
    this.observers = (source.observers ?? []).map((observer) => Person.fromObject(observer!));
    this.landings = (source.landings ?? []).map((landing) => Landing.fromObject(landing!));
    return this;
  }

  override equals(other: ObservedLocation | null | undefined): boolean {
    if (isNil(other)) return false;
    return (
      equalIdentifiers(this.id, other.id) ??
      (sameReference(this.location, other.location) &&
        equalDates(this.startDateTime, other.startDateTime) &&
        sameReference(this.recorderPerson, other.recorderPerson))
    );
  }
}
