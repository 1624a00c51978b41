import {
  equalsOrNil,
  isNil,
  isNilOrBlank,
  isNotNil,
  toFloat,
  toInt,
  toNumber,
} from '@core/functions';
import {
  AsObjectOptions,
  DataEntity,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  ReferentialRef,
} from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { Measurement } from '@data/model/measurement';
import { MeasurementUtils } from '@data/model/measurement-utils';
import { MeasurementValues, MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { TaxonName } from '@referential/model/taxon';
import { equalIdentifiers, equalOrMissing } from './record-equality';
import { arrayToTrees, treeToArray } from './tree';

/** How much a batch weighs, as its form shows it, and how that is known. */
export interface BatchWeight {
  methodId?: number | null;
  estimated?: boolean;
  computed?: boolean;
  /** In kilograms. */
  value?: number | null;
}

export interface BatchOptions {
  withChildren?: boolean;
}

export type BatchSource = EntitySource<Batch> & {
  sortingMeasurements?: EntitySource<Measurement>[] | null;
  quantificationMeasurements?: EntitySource<Measurement>[] | null;
};

/** A part of what a fishing operation brought up. The parts form a tree, and their labels tell their places in it. */
export class Batch extends DataEntity {
  static readonly TYPENAME = 'BatchVO';
  /** Ends the label of the part that was sampled. */
  static readonly SAMPLING_BATCH_SUFFIX = '.%';

  static fromObject(source: BatchSource, options?: BatchOptions): Batch {
    return new Batch().fromObject(source, options);
  }

  static equals(
    a: EntitySource<Batch> | null | undefined,
    b: EntitySource<Batch> | null | undefined,
  ): boolean {
    if (isNil(a) || isNil(b)) return false;
    return (
      equalIdentifiers(a.id, b.id) ??
      (equalsOrNil(a.rankOrder, b.rankOrder) &&
        equalOrMissing(a.operationId, b.operationId) &&
        equalOrMissing(a.label || undefined, b.label || undefined))
    );
  }

  static treeAsObjectArray(
    batch: Batch | null | undefined,
    options?: AsObjectOptions,
  ): PlainObject[] | null {
    if (!batch) return null;
    return treeToArray(batch, (item) => item.asObject({ ...options, withChildren: false }));
  }

  /** The whole catch. A single batch that hangs under no other is it, whatever its label. */
  static fromObjectArrayAsTree(batches: readonly BatchSource[] | null | undefined): Batch | null {
    if (!batches) return null;
    const list = batches.map((source) => Batch.fromObject(source, { withChildren: false }));
    const candidates = list.filter(({ parentId }) => isNil(parentId));
    const isCatch = ({ label }: Batch) =>
      isNilOrBlank(label) || label === AcquisitionLevelCodes.CATCH_BATCH;
    const root = candidates.find(isCatch) ?? (candidates.length === 1 ? candidates[0] : undefined);
    if (!root) return null;
    arrayToTrees(list);
    list.forEach((batch) => (batch.parentId = null));
    return root;
  }

  override __typename?: string = Batch.TYPENAME;
  label?: string | null = null;
  rankOrder?: number | null = null;
  exhaustiveInventory?: boolean | null = null;
  /** Of a sampled part: which fraction of its parent it is, from 0 to 1. */
  samplingRatio?: number | null = null;
  samplingRatioText?: string | null = null;
  individualCount?: number | null = null;
  taxonGroup?: ReferentialRef | null = null;
  taxonName?: TaxonName | null = null;
  comments?: string | null = null;
  operationId?: number | null = null;
  parentId?: number | null = null;
  parent?: Batch | null = null;
  measurementValues: MeasurementValues = {};
  children: Batch[] = [];
  weight?: BatchWeight | null = null;

  get hasTaxonNameOrGroup(): boolean {
    return isNotNil(this.taxonName?.id) || isNotNil(this.taxonGroup?.id);
  }

  override asObject(options?: AsObjectOptions & BatchOptions): PlainObject {
    const whole = { ...options, ...NOT_MINIFY_OPTIONS, keepEntityName: true };
    const target: PlainObject = {
      ...super.asObject(options),
      taxonGroup: this.taxonGroup?.asObject(whole),
      taxonName: this.taxonName?.asObject(whole),
      samplingRatio: this.samplingRatio ?? null,
      individualCount: this.individualCount ?? null,
      parentId: this.parentId ?? this.parent?.id,
      measurementValues: MeasurementValuesUtils.asObject(this.measurementValues, options),
      children: this.children.map((child) => child.asObject(options)),
    };
    delete target['parent'];
    if (options?.withChildren === false) delete target['children'];
    if (options?.minify) {
      delete target['parentId'];
      delete target['weight'];
    }
    return target;
  }

  override fromObject(source: BatchSource, options?: BatchOptions): this {
    super.fromObject(source, options);
    this.label = source.label;
    this.rankOrder = toNumber(source.rankOrder);
    this.exhaustiveInventory = source.exhaustiveInventory;
    this.samplingRatio = isNilOrBlank(source.samplingRatio) ? null : toFloat(source.samplingRatio);
    this.samplingRatioText = source.samplingRatioText;
    this.individualCount = isNilOrBlank(source.individualCount)
      ? null
      : toInt(source.individualCount);
    this.taxonGroup = ReferentialRef.fromObject(source.taxonGroup);
    this.taxonName = TaxonName.fromObject(source.taxonName);
    this.comments = source.comments;
    this.operationId = source.operationId;
    this.parentId = source.parentId;
    this.parent = source.parent as Batch | null | undefined;
    this.weight = source.weight;
    this.readMeasurements(source);
    if (source.children && options?.withChildren !== false) {
      this.children = source.children.map((child) => {
        const own = Batch.fromObject(child as BatchSource, options);
        own.parent = this;
        return own;
      });
    }
    return this;
  }

  override equals(other: Batch | null | undefined): boolean {
    return Batch.equals(this, other);
  }

  private readMeasurements(source: BatchSource): void {
    const { measurementValues, sortingMeasurements, quantificationMeasurements } = source;
    if (measurementValues) {
      this.measurementValues = { ...measurementValues };
    } else if (sortingMeasurements || quantificationMeasurements) {
      const measurements = [...(sortingMeasurements ?? []), ...(quantificationMeasurements ?? [])];
      this.measurementValues = MeasurementUtils.toMeasurementValues(
        measurements.map((item) => Measurement.fromObject(item)),
      );
    }
  }
}
