/*
 * Keeps the codes and the place of one registration together with the days on which it began and
 * ended. Plain data comes in through fromObject, which parses the two dates and builds the
 * location, and goes out through asObject. A vessel asks empty before it writes its registration,
 * and leaves out one that says nothing.
 */
import { Dayjs } from 'dayjs';
import { fromDateISOString, isNil, isNilOrBlank } from '@core/functions';
import {
  AsObjectOptions,
  Entity,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  Reader,
  readerOf,
  ReferentialRef,
} from '@core/model';

/** Under which codes, and where, a vessel was registered from one day to another. */
export class VesselRegistration extends Entity {
  static readonly TYPENAME = 'VesselRegistrationVO';

  static readonly fromObject: Reader<VesselRegistration> = readerOf(VesselRegistration);

  override __typename?: string = VesselRegistration.TYPENAME;
  vesselId?: number;
  registrationCode?: string;
  /** International. */
  intRegistrationCode?: string;
  startDate?: Dayjs;
  /** Empty for the present registration. */
  endDate?: Dayjs;
  registrationLocation?: ReferentialRef | null = null;

  /**
   * Neither the vessel nor the end date counts: a record that holds only vesselId 7 and an end
   * date is still empty.
   */
  get empty(): boolean {
    return (
      isNil(this.id) &&
      isNilOrBlank(this.registrationCode) &&
      isNilOrBlank(this.intRegistrationCode) &&
      isNil(this.registrationLocation?.id) &&
      isNil(this.startDate)
    );
  }

  copy(target: VesselRegistration): VesselRegistration {
    return target.fromObject(this);
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    // NOT_MINIFY_OPTIONS is spread last, so it wins over what the caller asks for the location.
    const whole = { ...options, ...NOT_MINIFY_OPTIONS };
    return {
      ...super.asObject(options),
      registrationLocation: this.registrationLocation?.asObject(whole),
    };
  }

  /**
   * Overwrites what was there: a code that the source lacks becomes undefined and does not keep
   * its former value.
   */
  override fromObject(source: EntitySource<VesselRegistration>): this {
    super.fromObject(source);
    this.vesselId = source.vesselId;
    this.registrationCode = source.registrationCode;
    this.intRegistrationCode = source.intRegistrationCode;
    this.startDate = fromDateISOString(source.startDate);
    this.endDate = fromDateISOString(source.endDate);
    this.registrationLocation = ReferentialRef.fromObject(source.registrationLocation);
    return this;
  }
}
