import { Dayjs } from 'dayjs';
import { fromDateISOString, isNil, isNotNil, toDateISOString } from '@core/functions';
import {
  AsObjectOptions,
  Entity,
  EntitySource,
  PlainObject,
  ReferentialRef,
  ReferentialUtils,
} from '@core/model';
import { toModels } from './to-models';

/** A place where a strategy applies, with the periods and the work expected in each. */
export class AppliedStrategy extends Entity {
  static readonly TYPENAME = 'AppliedStrategyVO';

  static fromObject(source: EntitySource<AppliedStrategy>): AppliedStrategy;
  static fromObject(
    source: EntitySource<AppliedStrategy> | null | undefined,
  ): AppliedStrategy | undefined;
  static fromObject(
    source: EntitySource<AppliedStrategy> | null | undefined,
  ): AppliedStrategy | undefined {
    if (isNil(source)) return undefined;
    return source instanceof AppliedStrategy ? source : new AppliedStrategy().fromObject(source);
  }

  override __typename?: string = AppliedStrategy.TYPENAME;
  strategyId?: number;
  location?: ReferentialRef;
  appliedPeriods?: AppliedPeriod[];

  override asObject(options?: AsObjectOptions): PlainObject {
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

  static fromObject(source: EntitySource<AppliedPeriod>): AppliedPeriod;
  static fromObject(
    source: EntitySource<AppliedPeriod> | null | undefined,
  ): AppliedPeriod | undefined;
  static fromObject(
    source: EntitySource<AppliedPeriod> | null | undefined,
  ): AppliedPeriod | undefined {
    if (isNil(source)) return undefined;
    return source instanceof AppliedPeriod ? source : new AppliedPeriod().fromObject(source);
  }

  __typename?: string = AppliedPeriod.TYPENAME;
  appliedStrategyId?: number;
  startDate?: Dayjs;
  endDate?: Dayjs;
  /** How many acquisitions are expected. */
  acquisitionNumber?: number;

  clone(): AppliedPeriod {
    return AppliedPeriod.fromObject(this.asObject());
  }

  asObject(options?: AsObjectOptions): PlainObject {
    const { __typename, ...fields } = this;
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
  static fromObject(source: EntitySource<StrategyDepartment>): StrategyDepartment;
  static fromObject(
    source: EntitySource<StrategyDepartment> | null | undefined,
  ): StrategyDepartment | undefined;
  static fromObject(
    source: EntitySource<StrategyDepartment> | null | undefined,
  ): StrategyDepartment | undefined {
    if (isNil(source)) return undefined;
    return source instanceof StrategyDepartment
      ? source
      : new StrategyDepartment().fromObject(source);
  }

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
