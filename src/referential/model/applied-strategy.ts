/*
 * Models where a strategy applies, in which periods, and which departments take part with what
 * privilege. Each class is filled from a plain source by fromObject and written out again by
 * asObject, and both go down into the nested references and periods. Dates are Dayjs values in the
 * instances and ISO strings in the plain form.
 */
import { Dayjs } from 'dayjs';
import { fromDateISOString, isNil, isNotNil, toDateISOString } from '@core/functions';
import {
  AsObjectOptions,
  Entity,
  EntitySource,
  PlainObject,
  Reader,
  readerOf,
  ReferentialRef,
  ReferentialUtils,
} from '@core/model';
import { toModels } from './to-models';

/** A place where a strategy applies, with the periods and the work expected in each. */
export class AppliedStrategy extends Entity {
  static readonly TYPENAME = 'AppliedStrategyVO';

  static readonly fromObject: Reader<AppliedStrategy> = readerOf(AppliedStrategy);

  override __typename?: string = AppliedStrategy.TYPENAME;
  strategyId?: number;
  location?: ReferentialRef;
  appliedPeriods?: AppliedPeriod[];

  override asObject(options?: AsObjectOptions): PlainObject {
    // The converted location and periods come after the spread, so that they replace entries of
    // the same name. A missing location or list of periods gives undefined.
    return {
      ...super.asObject(options),
      location: this.location?.asObject(options),
      appliedPeriods: this.appliedPeriods?.map((period) => period.asObject(options)),
    };
  }

  override fromObject(source: EntitySource<AppliedStrategy>): this {
    super.fromObject(source);
    this.strategyId = source.strategyId;
    this.location = ReferentialRef.fromObject(source.location);
    this.appliedPeriods = toModels(AppliedPeriod, source.appliedPeriods);
    return this;
  }

  /**
   * The same identifier is enough to be equal. Otherwise strategy and location decide, so a new
   * record without identifier equals a saved one for the same strategy and place. The periods are
   * not compared.
   */
  override equals(other: AppliedStrategy | null | undefined): boolean {
    if (isNil(other)) return false;
    if (isNotNil(this.id) && this.id === other.id) return true;
    return (
      this.strategyId === other.strategyId && ReferentialUtils.equals(this.location, other.location)
    );
  }
}

export class AppliedPeriod {
  static readonly TYPENAME = 'AppliedPeriodVO';

  static readonly fromObject: Reader<AppliedPeriod> = readerOf(AppliedPeriod);

  __typename?: string = AppliedPeriod.TYPENAME;
  appliedStrategyId?: number;
  startDate?: Dayjs;
  endDate?: Dayjs;
  /** How many acquisitions are expected. */
  acquisitionNumber?: number;

  /**
   * Copies by writing the period out and reading it back, so the dates pass through ISO text and
   * are parsed anew.
   */
  clone(): AppliedPeriod {
    return AppliedPeriod.fromObject(this.asObject());
  }

  asObject(options?: AsObjectOptions): PlainObject {
    const { __typename, ...fields } = this;
    // The order matters: were the dates put before the spread, the Dayjs values would overwrite
    // their ISO texts. The type name was taken out above and returns only when keepTypename is
    // exactly true.
    return {
      ...fields,
      ...(options?.keepTypename === true ? { __typename } : {}),
      startDate: toDateISOString(this.startDate),
      endDate: toDateISOString(this.endDate),
    };
  }

  fromObject(source: EntitySource<AppliedPeriod>): this {
    this.appliedStrategyId = source.appliedStrategyId;
    this.startDate = fromDateISOString(source.startDate);
    this.endDate = fromDateISOString(source.endDate);
    this.acquisitionNumber = source.acquisitionNumber;
    return this;
  }
}

/** A department that takes part in a strategy, with what it may do and where. */
export class StrategyDepartment extends Entity {
  static readonly fromObject: Reader<StrategyDepartment> = readerOf(StrategyDepartment);

  strategyId?: number;
  location?: ReferentialRef;
  privilege?: ReferentialRef;
  department?: ReferentialRef;

  override asObject(options?: AsObjectOptions): PlainObject {
    return {
      ...super.asObject(options),
      location: this.location?.asObject(options),
      privilege: this.privilege?.asObject(options),
      department: this.department?.asObject(options),
    };
  }

  override fromObject(source: EntitySource<StrategyDepartment>): this {
    super.fromObject(source);
    this.strategyId = source.strategyId;
    this.location = ReferentialRef.fromObject(source.location);
    this.privilege = ReferentialRef.fromObject(source.privilege);
    this.department = ReferentialRef.fromObject(source.department);
    return this;
  }
}
