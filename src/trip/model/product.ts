import { equalsOrNil, isNil, isNilOrBlank, toFloat, toInt, toNumber } from '@core/functions';
import {
  AsObjectOptions,
  DataEntity,
  Entity,
  EntitySource,
  isForServer,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  ReferentialRef,
  ReferentialUtils,
} from '@core/model';
import { MeasurementValues, MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { equalIdentifiers, equalOrMissing, sameReference } from './record-equality';
import { Sample } from './sample';

/** One line of a landed catch, or of its sale: a species group with its weight, count and prices. */
export class Product extends DataEntity {
  static readonly TYPENAME = 'ProductVO';

  static fromObject(source: EntitySource<Product>): Product {
    return new Product().fromObject(source);
  }

  static equals(
    a: EntitySource<Product> | null | undefined,
    b: EntitySource<Product> | null | undefined,
  ): boolean {
    if (isNil(a) || isNil(b)) return false;
    return (
      equalIdentifiers(a.id, b.id) ??
      (equalsOrNil(a.rankOrder, b.rankOrder) &&
        equalOrMissing(a.operationId, b.operationId) &&
        ReferentialUtils.equals(a.taxonGroup, b.taxonGroup))
    );
  }

  override __typename?: string = Product.TYPENAME;
  label?: string | null = null;
  comments?: string | null = null;
  rankOrder?: number | null = null;
  individualCount?: number | null = null;
  /** Of a line sold from packets, the number of packets. */
  subgroupCount?: number | null = null;
  taxonGroup?: ReferentialRef | null = null;
  weight?: number | null = null;
  /** The weight was computed, not typed. */
  weightCalculated?: boolean;
  saleType?: ReferentialRef | null = null;
  measurementValues: MeasurementValues = {};
  saleProducts: Product[] = [];
  samples: Sample[] = [];
  /** The operation group or sale that holds it. */
  parent?: Entity | null;
  operationId?: number | null = null;
  saleId?: number | null = null;
  landingId?: number | null = null;
  batchId?: number | null = null;

  override asObject(options?: AsObjectOptions): PlainObject {
    const whole = { ...options, ...NOT_MINIFY_OPTIONS };
    const target: PlainObject = {
      ...super.asObject(options),
      taxonGroup: this.taxonGroup?.asObject({ ...whole, keepEntityName: true }),
      saleType: this.saleType?.asObject(whole),
      measurementValues: MeasurementValuesUtils.asObject(this.measurementValues, options),
      saleProducts: this.saleProducts.map((line) => line.asObject(options)),
      samples: this.samples.map((sample) => sample.asObject(options)),
    };
    // The server has them in the sale and in the operation group.
    if (isForServer(options)) {
      delete target['saleProducts'];
      delete target['samples'];
    }
    delete target['parent'];
    return target;
  }

  override fromObject(source: EntitySource<Product>, options?: unknown): this {
    super.fromObject(source, options);
    this.label = source.label;
    this.comments = source.comments;
    this.rankOrder = toNumber(source.rankOrder);
    this.individualCount = isNilOrBlank(source.individualCount)
      ? null
      : toInt(source.individualCount);
    this.subgroupCount = isNilOrBlank(source.subgroupCount) ? null : toFloat(source.subgroupCount);
    this.taxonGroup = ReferentialRef.fromObject(source.taxonGroup);
    this.saleType = ReferentialRef.fromObject(source.saleType);
    this.weight = source.weight || undefined;
    this.weightCalculated = source.weightCalculated || false;
    this.parent = source.parent as Entity | null | undefined;
    this.operationId = source.operationId;
    this.saleId = source.saleId;
    this.landingId = source.landingId;
    this.batchId = source.batchId;
    this.measurementValues = { ...source.measurementValues };
    this.saleProducts = (source.saleProducts ?? []).map((line) =>
      Product.fromObject(line as EntitySource<Product>),
    );
    this.samples = (source.samples ?? []).map((sample) => Sample.fromObject(sample!));
    return this;
  }

  override equals(other: Product | null | undefined): boolean {
    if (isNil(other)) return false;
    return (
      equalIdentifiers(this.id, other.id) ??
      (sameReference(this.taxonGroup, other.taxonGroup) &&
        equalsOrNil(this.rankOrder, other.rankOrder) &&
        equalsOrNil(this.individualCount, other.individualCount) &&
        equalsOrNil(this.weight, other.weight) &&
        equalsOrNil(this.subgroupCount, other.subgroupCount) &&
        ReferentialUtils.equals(this.saleType, other.saleType))
    );
  }
}
