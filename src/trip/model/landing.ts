import { Dayjs } from 'dayjs';
import { fromDateISOString, isNil } from '@core/functions';
import {
  AsObjectOptions,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  Person,
  PlainObject,
  Reader,
  readerOf,
  ReferentialRef,
  ReferentialUtils,
} from '@core/model';
import { DataRootVesselEntity } from '@data/model/data-root-vessel-entity';
import { MeasurementValues, MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { equalDates, equalIdentifiers, sameReference } from './record-equality';
import { Sample } from './sample';

/** One vessel that landed its catch, as observed in a port or at an auction. */
export class Landing extends DataRootVesselEntity {
  static readonly TYPENAME = 'LandingVO';

  /** Gives back a landing that is one already. */
  static readonly fromObject: Reader<Landing> = readerOf(Landing);

  override __typename?: string = Landing.TYPENAME;
  override program?: ReferentialRef | null = new ReferentialRef();
  location?: ReferentialRef | null = new ReferentialRef();
  dateTime?: Dayjs;
  /** Its number in the observed location or trip. */
  rankOrder?: number;
  /** Its number among the landings of its vessel, given by the server. */
  rankOrderOnVessel?: number;
  /** Absent when they were not read: a save leaves them as they are. */
  observers?: Person[] = [];
  measurementValues?: MeasurementValues = {};
  observedLocationId?: number;
  /** Absent when there was none: its trip may have come since, and a save leaves it. */
  tripId?: number;
  /** Absent when they were not read: a save leaves them as they are. */
  samples?: Sample[] = [];

  copy(target: Landing): Landing {
    return target.fromObject(this);
  }

  override clone(): this {
    const target = super.clone();
    target.observers = this.observers?.map((observer) => observer.clone());
    return target;
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    return {
      ...super.asObject(options),
      location: this.location?.asObject({ ...options, ...NOT_MINIFY_OPTIONS }),
      observers: this.observers?.map((observer) => observer?.asObject(options)),
      measurementValues: MeasurementValuesUtils.asObject(this.measurementValues, options),
      samples: this.samples?.map((sample) => sample.asObject(options)),
    };
  }

  override fromObject(source: EntitySource<Landing>, options?: unknown): this {
    super.fromObject(source, options);
    this.dateTime = fromDateISOString(source.dateTime);
    this.location = ReferentialRef.fromObject(source.location);
    this.rankOrder = source.rankOrder;
    this.rankOrderOnVessel = source.rankOrderOnVessel;
    this.observers = source.observers?.map((observer) => Person.fromObject(observer!));
    this.measurementValues = source.measurementValues ? { ...source.measurementValues } : undefined;
    this.observedLocationId = source.observedLocationId;
    this.tripId = source.tripId ?? undefined;
    this.samples = source.samples
      ? Sample.fromObjectArrayAsTree(source.samples as EntitySource<Sample>[])
      : undefined;
    return this;
  }

  override equals(other: Landing | null | undefined): boolean {
    if (isNil(other)) return false;
    return (
      equalIdentifiers(this.id, other.id) ??
      (sameReference(this.vesselSnapshot, other.vesselSnapshot) &&
        !!this.rankOrderOnVessel &&
        this.rankOrderOnVessel === other.rankOrderOnVessel &&
        equalDates(this.dateTime, other.dateTime) &&
        ReferentialUtils.equals(this.location, other.location))
    );
  }
}
