import { isNotNil } from '@core/functions';
import { DataEntity, EntitySource } from '@core/model';
import type { PmfmType } from './pmfm';
import { PmfmUtils } from './pmfm-utils';

/** What a strategy says of a quantity that it measures, as its editors and as data forms know it. */
export abstract class StrategyQuantity extends DataEntity {
  abstract readonly type?: PmfmType;
  minValue?: number;
  maxValue?: number;
  defaultValue?: unknown;
  /** How many values to acquire. */
  acquisitionNumber?: number;
  isMandatory?: boolean;
  rankOrder?: number;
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

  override fromObject(source: EntitySource<StrategyQuantity>, options?: unknown): void {
    super.fromObject(source, options);
    this.minValue = source.minValue;
    this.maxValue = source.maxValue;
    this.defaultValue = source.defaultValue;
    this.acquisitionNumber = source.acquisitionNumber;
    this.isMandatory = source.isMandatory;
    this.rankOrder = source.rankOrder;
    this.gearIds = copyIds(source.gearIds);
    this.taxonGroupIds = copyIds(source.taxonGroupIds);
    this.referenceTaxonIds = copyIds(source.referenceTaxonIds);
    this.strategyId = source.strategyId;
  }
}

function copyIds(ids: readonly (number | null)[] | null | undefined): number[] | undefined {
  return ids?.filter(isNotNil);
}
