import { Dayjs } from 'dayjs';
import { DateValue, fromDateISOString, isNil, isString, toNumber } from '@core/functions';
import { EntitySource, Reader, readerOf } from '@core/model';
import { Strategy } from './strategy';

/** A strategy with the samples that it expects and those already taken, which are read apart from it. */
export class SamplingStrategy extends Strategy {
  static override readonly fromObject: Reader<SamplingStrategy> = readerOf(SamplingStrategy);

  efforts: StrategyEffort[] = [];
  /** The sum of each quarter, 1 to 4. */
  effortByQuarter: Record<number, StrategyEffort> = {};
  /** Names of `ParameterLabelGroups`. */
  parameterGroups?: string[];

  get hasRealizedEffort(): boolean {
    return this.efforts.some((effort) => effort.hasRealizedEffort);
  }

  get hasExpectedEffort(): boolean {
    return this.efforts.some((effort) => effort.hasExpectedEffort);
  }
}

/** What a strategy expects in one period, and what has been done. */
export class StrategyEffort {
  static readonly fromObject: Reader<StrategyEffort, StrategyEffortSource> =
    readerOf(StrategyEffort);

  strategyLabel?: string;
  startDate?: Dayjs;
  endDate?: Dayjs;
  expectedEffort?: number;
  realizedEffort?: number;
  /** 1 to 4, when the period lies in one. */
  quarter?: number;

  get realized(): boolean {
    return !this.expectedEffort || (this.realizedEffort ?? 0) >= this.expectedEffort;
  }

  get missingEffort(): number | undefined {
    if (isNil(this.expectedEffort)) return undefined;
    return Math.max(0, this.expectedEffort - (this.realizedEffort ?? 0));
  }

  get hasRealizedEffort(): boolean {
    return (this.realizedEffort ?? 0) > 0;
  }

  get hasExpectedEffort(): boolean {
    return (this.expectedEffort ?? 0) > 0;
  }

  clone(): StrategyEffort {
    return new StrategyEffort().fromObject(this);
  }

  fromObject(source: StrategyEffortSource | null | undefined): this {
    if (!source) return this;
    this.strategyLabel = source.strategy ?? source.strategyLabel;
    this.startDate = readDay(source.startDate);
    this.endDate = readDay(source.endDate);
    this.expectedEffort = toNumber(source.expectedEffort);
    this.realizedEffort = toNumber(source.realizedEffort);
    const quarter = quarterOf(this.startDate);
    this.quarter = quarter === quarterOf(this.endDate) ? quarter : undefined;
    return this;
  }
}

/** A row of the effort extraction names its strategy in `strategy`. */
export type StrategyEffortSource = EntitySource<StrategyEffort> & { strategy?: string };

/** The calendar day as it is written, whatever the offset behind it, at 00:00 in UTC. */
function readDay(value: DateValue | null | undefined): Dayjs | undefined {
  return fromDateISOString(isString(value) ? value.substring(0, 10) : value);
}

function quarterOf(date: Dayjs | undefined): number | undefined {
  return date && Math.floor(date.utc().month() / 3) + 1;
}
