import { isNil, isNotNil, toNumber } from '@core/functions';
import {
  AsObjectOptions,
  DataEntity,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  Reader,
  readerOf,
  ReferentialRef,
  ReferentialUtils,
} from '@core/model';
import { MethodIds } from '@core/model/model-constants';
import { Pmfm, PmfmType } from './pmfm';
import { toStoredDefaultValue } from './pmfm-default-value';
import { PmfmUtils } from './pmfm-utils';

/** A quantity that a strategy measures at one acquisition level, as the strategy editors change it. */
export class PmfmStrategy extends DataEntity {
  static readonly TYPENAME = 'PmfmStrategyVO';

  static readonly fromObject: Reader<PmfmStrategy> = readerOf(PmfmStrategy);

  override __typename?: string = PmfmStrategy.TYPENAME;
  pmfm?: Pmfm;
  pmfmId?: number;
  /** With matrix, fraction and method: what to measure when no whole PMFM is named. */
  parameter?: ReferentialRef;
  matrix?: ReferentialRef;
  fraction?: ReferentialRef;
  method?: ReferentialRef;
  minValue?: number;
  maxValue?: number;
  defaultValue?: unknown;
  /** How many values to acquire. */
  acquisitionNumber?: number;
  isMandatory?: boolean;
  rankOrder?: number;
  /** A code of `AcquisitionLevelCodes`; forms put the whole record here. */
  acquisitionLevel?: string | ReferentialRef;
  /** Restrictions; without any, the quantity is for all gears and taxa. */
  gearIds?: number[];
  taxonGroupIds?: number[];
  referenceTaxonIds?: number[];
  strategyId?: number;

  get required(): boolean | undefined {
    return this.isMandatory;
  }

  set required(value: boolean | undefined) {
    this.isMandatory = value;
  }

  get type(): PmfmType | undefined {
    return this.pmfm?.type;
  }

  get isNumeric(): boolean {
    return PmfmUtils.isNumeric(this);
  }

  get isAlphanumeric(): boolean {
    return PmfmUtils.isAlphanumeric(this);
  }

  get isDate(): boolean {
    return PmfmUtils.isDate(this);
  }

  get isQualitative(): boolean {
    return this.type === 'qualitative_value';
  }

  get isComputed(): boolean {
    return this.method?.id === MethodIds.CALCULATED;
  }

  get acquisitionLevelLabel(): string | undefined {
    const level = this.acquisitionLevel;
    return typeof level === 'object' ? level?.label : level;
  }

  override clone(): this {
    const target = new (this.constructor as new () => this)();
    target.fromObject({ ...this.asObject(), defaultValue: this.defaultValue });
    return target;
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    const whole = { ...NOT_MINIFY_OPTIONS, ...options };
    return {
      ...super.asObject(options),
      acquisitionLevel: this.acquisitionLevelLabel,
      pmfmId: toNumber(this.pmfmId) ?? this.pmfm?.id,
      pmfm: this.pmfm?.asObject(whole),
      parameter: this.parameter?.asObject(whole),
      matrix: this.matrix?.asObject(whole),
      fraction: this.fraction?.asObject(whole),
      method: this.method?.asObject(whole),
      defaultValue: toStoredDefaultValue(this.defaultValue, this),
    };
  }

  override fromObject(source: EntitySource<PmfmStrategy>, options?: unknown): this {
    super.fromObject(source, options);
    this.pmfm = Pmfm.fromObject(source.pmfm);
    this.pmfmId = toNumber(source.pmfmId) ?? source.pmfm?.id;
    this.parameter = ReferentialRef.fromObject(source.parameter);
    this.matrix = ReferentialRef.fromObject(source.matrix);
    this.fraction = ReferentialRef.fromObject(source.fraction);
    this.method = ReferentialRef.fromObject(source.method);
    this.minValue = source.minValue;
    this.maxValue = source.maxValue;
    this.defaultValue = source.defaultValue;
    this.acquisitionNumber = source.acquisitionNumber;
    this.isMandatory = source.isMandatory;
    this.rankOrder = source.rankOrder;
    this.acquisitionLevel = source.acquisitionLevel as PmfmStrategy['acquisitionLevel'];
    this.gearIds = copyIds(source.gearIds);
    this.taxonGroupIds = copyIds(source.taxonGroupIds);
    this.referenceTaxonIds = copyIds(source.referenceTaxonIds);
    this.strategyId = source.strategyId;
    return this;
  }

  override equals(other: PmfmStrategy | null | undefined): boolean {
    if (isNil(other)) return false;
    if (isNotNil(this.id) && this.id === other.id) return true;
    return (
      this.strategyId === other.strategyId &&
      this.acquisitionLevelLabel === other.acquisitionLevelLabel &&
      ReferentialUtils.equals(this.pmfm, other.pmfm) &&
      ReferentialUtils.equals(this.parameter, other.parameter)
    );
  }
}

export function copyIds(ids: readonly (number | null)[] | null | undefined): number[] | undefined {
  return ids?.filter(isNotNil);
}
