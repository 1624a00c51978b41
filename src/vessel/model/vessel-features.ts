/*
 * Models one dated period of a vessel's features and converts it to and from plain objects.
 * `fromObject` turns dates and references into typed values, and `asObject` prepares them for
 * sending. The two treat empty values differently: reading turns many of them into undefined,
 * while writing turns them into null so that the server clears them.
 */
import { Dayjs } from 'dayjs';
import { fromDateISOString, isNil, isNilOrBlank } from '@core/functions';
import {
  AsObjectOptions,
  Department,
  Entity,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  Person,
  PlainObject,
  Reader,
  readerOf,
  ReferentialRef,
} from '@core/model';

/** What a vessel was like from one day to another: its name, marking, size and base port. */
export class VesselFeatures extends Entity {
  static readonly TYPENAME = 'VesselFeaturesVO';

  static readonly fromObject: Reader<VesselFeatures> = readerOf(VesselFeatures);

  override __typename?: string = VesselFeatures.TYPENAME;
  vesselId?: number;
  name?: string;
  /** Painted on the hull. */
  exteriorMarking?: string;
  startDate?: Dayjs;
  /** Empty for the present period. */
  endDate?: Dayjs;
  /** In kW. */
  administrativePower?: number;
  /** In metres. */
  lengthOverAll?: number;
  grossTonnageGt?: number;
  grossTonnageGrt?: number;
  /**
   * The references start as null, so code that reads them has to allow for null as well as
   * undefined.
   */
  basePortLocation?: ReferentialRef | null = null;
  comments?: string;
  creationDate?: Dayjs;
  qualityFlagId?: number;
  recorderDepartment?: Department | null = null;
  recorderPerson?: Person | null = null;

  /**
   * All four have to be missing. A period with only a port or comments still counts as empty; one
   * with a start date does not.
   */
  get empty(): boolean {
    return (
      isNil(this.id) &&
      isNilOrBlank(this.exteriorMarking) &&
      isNilOrBlank(this.name) &&
      isNil(this.startDate)
    );
  }

  /**
   * Overwrites the target with the values of this period and returns the target, not a new object.
   */
  copy(target: VesselFeatures): VesselFeatures {
    return target.fromObject(this);
  }

  /**
   * The department and person are cloned too, so changes to them in the copy do not reach the
   * original. A null one becomes undefined.
   */
  override clone(): this {
    const target = super.clone();
    target.recorderDepartment = this.recorderDepartment?.clone();
    target.recorderPerson = this.recorderPerson?.clone();
    return target;
  }

  /**
   * The entries after the spread replace those of the base class. `NOT_MINIFY_OPTIONS` comes last
   * so that it wins over the caller's options for the port. With `||`, a size or power of 0 is
   * sent as null, just like an empty one, while a `qualityFlagId` of 0 is kept by `??`.
   */
  override asObject(options?: AsObjectOptions): PlainObject {
    return {
      ...super.asObject(options),
      basePortLocation: this.basePortLocation?.asObject({ ...options, ...NOT_MINIFY_OPTIONS }),
      recorderDepartment: this.recorderDepartment?.asObject(options),
      recorderPerson: this.recorderPerson?.asObject(options),
      qualityFlagId: this.qualityFlagId ?? undefined,
      // What the user has emptied is cleared; what is absent would be kept by the server.
      comments: this.comments || null,
      administrativePower: this.administrativePower || null,
      lengthOverAll: this.lengthOverAll || null,
      grossTonnageGt: this.grossTonnageGt || null,
      grossTonnageGrt: this.grossTonnageGrt || null,
    };
  }

  /**
   * Accepts plain objects as well as entities. A power, length or tonnage of 0, null or '' becomes
   * undefined, so 0 cannot be told from unknown afterwards. Name, marking and quality flag are
   * taken as they are.
   */
  override fromObject(source: EntitySource<VesselFeatures>): this {
    super.fromObject(source);
    this.vesselId = source.vesselId || undefined;
    this.name = source.name;
    this.exteriorMarking = source.exteriorMarking;
    this.startDate = fromDateISOString(source.startDate);
    this.endDate = fromDateISOString(source.endDate);
    this.administrativePower = source.administrativePower || undefined;
    this.lengthOverAll = source.lengthOverAll || undefined;
    this.grossTonnageGt = source.grossTonnageGt || undefined;
    this.grossTonnageGrt = source.grossTonnageGrt || undefined;
    this.basePortLocation = ReferentialRef.fromObject(source.basePortLocation);
    this.comments = source.comments || undefined;
    this.creationDate = fromDateISOString(source.creationDate);
    this.qualityFlagId = source.qualityFlagId;
    this.recorderDepartment = Department.fromObject(source.recorderDepartment);
    this.recorderPerson = Person.fromObject(source.recorderPerson);
    return this;
  }
}
