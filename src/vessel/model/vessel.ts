/*
 * Joins a vessel's own data with the features and the registration that hold for it at present.
 * Reading plain data builds these nested records, writing drops the periods that are empty, and
 * cloning copies them, so that a clone can stand for the former state while the vessel is edited.
 * Two vessels are equal only if their periods are the same as well.
 */
import { isNil, isNotNil } from '@core/functions';
import {
  AsObjectOptions,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  Reader,
  readerOf,
  ReferentialRef,
} from '@core/model';
import { RootDataEntity } from '@data/model/root-data-entity';
import { VesselFeatures } from './vessel-features';
import { VesselRegistration } from './vessel-registration';

/** Name under which the device remembers that vessels were imported for work without network. */
export const VESSEL_FEATURE_NAME = 'vessel';

/** A vessel of the register, as it is now. */
export class Vessel extends RootDataEntity {
  static readonly TYPENAME = 'VesselVO';

  static readonly fromObject: Reader<Vessel> = readerOf(Vessel);

  override __typename?: string = Vessel.TYPENAME;
  statusId?: number;
  vesselType?: ReferentialRef | null = null;
  features?: VesselFeatures | null = null;
  registration?: VesselRegistration | null = null;

  copy(target: Vessel): Vessel {
    return target.fromObject(this);
  }

  /** Shares no nested record with its original. */
  override clone(): this {
    // The nested records are replaced after the base class has made its copy. Where one is null
    // here, the clone has undefined.
    const target = super.clone();
    target.features = this.features?.clone();
    target.registration = this.registration?.clone();
    target.recorderDepartment = this.recorderDepartment?.clone();
    target.recorderPerson = this.recorderPerson?.clone();
    return target;
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    // A missing period and an empty one both become undefined, and JSON leaves such a key out
    // altogether.
    const period = (value: Period) => (value && !value.empty ? value.asObject(options) : undefined);
    return {
      ...super.asObject(options),
      vesselType: this.vesselType?.asObject({ ...options, ...NOT_MINIFY_OPTIONS }),
      features: period(this.features),
      registration: period(this.registration),
    };
  }

  override fromObject(source: EntitySource<Vessel>, options?: unknown): this {
    super.fromObject(source, options);
    this.statusId = source.statusId;
    this.vesselType = ReferentialRef.fromObject(source.vesselType);
    this.features = VesselFeatures.fromObject(source.features);
    this.registration = VesselRegistration.fromObject(source.registration);
    return this;
  }

  /** The same vessel, in the same periods. */
  override equals(other: Vessel | null | undefined): boolean {
    return (
      super.equals(other) &&
      isSamePeriod(this.features, other?.features) &&
      isSamePeriod(this.registration, other?.registration)
    );
  }
}

type Period = VesselFeatures | VesselRegistration | null | undefined;

/**
 * Two missing periods are the same, one missing and one present are not. An equal id is enough,
 * even if the start dates differ. Otherwise the start date decides: a period without id that
 * begins on 2026-01-01 is the same as a saved one that begins at that moment, and two without id
 * or date are the same too.
 */
function isSamePeriod(a: Period, b: Period): boolean {
  if (isNil(a) || isNil(b)) return isNil(a) && isNil(b);
  const isSameRecord = isNotNil(a.id) && a.id === b.id;
  return isSameRecord || a.startDate?.valueOf() === b.startDate?.valueOf();
}
