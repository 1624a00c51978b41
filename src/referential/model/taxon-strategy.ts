import {
  AsObjectOptions,
  EntitySource,
  MINIFY_OPTIONS,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  Reader,
  readerOf,
} from '@core/model';
import { TaxonGroup, TaxonName } from './taxon';

/** A taxon group that a strategy is about. */
export class TaxonGroupStrategy {
  static readonly fromObject: Reader<TaxonGroupStrategy> = readerOf(TaxonGroupStrategy);

  strategyId?: number;
  /** The lowest comes first. */
  priorityLevel?: number;
  taxonGroup?: TaxonGroup;

  asObject(options?: AsObjectOptions): PlainObject {
    const { strategyId, priorityLevel, taxonGroup } = this;
    return {
      strategyId,
      priorityLevel,
      taxonGroup: taxonGroup?.asObject({ ...options, ...MINIFY_OPTIONS }),
    };
  }

  fromObject(source: EntitySource<TaxonGroupStrategy>): this {
    this.strategyId = source.strategyId;
    this.priorityLevel = source.priorityLevel;
    this.taxonGroup = TaxonGroup.fromObject(source.taxonGroup);
    return this;
  }
}

/** A scientific name that a strategy is about. */
export class TaxonNameStrategy {
  static readonly fromObject: Reader<TaxonNameStrategy> = readerOf(TaxonNameStrategy);

  strategyId?: number;
  /** The lowest comes first. */
  priorityLevel?: number;
  taxonName?: TaxonName;

  /** The name stays whole. */
  asObject(options?: AsObjectOptions): PlainObject {
    const { strategyId, priorityLevel, taxonName } = this;
    return {
      strategyId,
      priorityLevel,
      taxonName: taxonName?.asObject({ ...options, ...NOT_MINIFY_OPTIONS }),
    };
  }

  fromObject(source: EntitySource<TaxonNameStrategy>): this {
    this.strategyId = source.strategyId;
    this.priorityLevel = source.priorityLevel;
    this.taxonName = TaxonName.fromObject(source.taxonName);
    return this;
  }
}
