import { Dayjs } from 'dayjs';
import { fromDateISOString, isNil, isNotNil } from '@core/functions';
import {
  AsObjectOptions,
  copierOf,
  DataEntity,
  EntitySource,
  NOT_MINIFY_OPTIONS,
  PlainObject,
  Reader,
  ReferentialRef,
} from '@core/model';
import { MeasurementValues, MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { TaxonGroup, TaxonName } from '@referential/model/taxon';
import { equalIdentifiers } from './record-equality';
import { arrayToTrees, treeToArray } from './tree';

export interface SampleOptions {
  /** False leaves out what was taken from the sample. */
  withChildren?: boolean;
}

/** An individual, or a part of one, that was taken and measured; samples can be taken from it again. */
export class Sample extends DataEntity {
  static readonly TYPENAME = 'SampleVO';

  static readonly fromObject: Reader<Sample, EntitySource<Sample>, SampleOptions> =
    copierOf(Sample);

  /** Takes plain records too: tables hold the values of their forms. */
  static equals(
    a: EntitySource<Sample> | null | undefined,
    b: EntitySource<Sample> | null | undefined,
  ): boolean {
    if (isNil(a) || isNil(b)) return false;
    return equalIdentifiers(a.id, b.id) ?? (isNotNil(a.label) && a.label === b.label);
  }

  /** One list of records, each behind the one that it was taken from, whose number it carries. */
  static treeAsObjectArray(
    samples: readonly Sample[] | null | undefined,
    options?: AsObjectOptions,
  ): PlainObject[] {
    return (samples ?? []).flatMap((sample) =>
      treeToArray(sample, (item) => item.asObject({ ...options, withChildren: false } as never)),
    );
  }

  static fromObjectArrayAsTree(
    sources: readonly EntitySource<Sample>[] | null | undefined,
  ): Sample[] {
    return arrayToTrees((sources ?? []).map((source) => Sample.fromObject(source)));
  }

  override __typename?: string = Sample.TYPENAME;
  label?: string;
  rankOrder?: number;
  sampleDate?: Dayjs;
  individualCount?: number;
  size?: number;
  sizeUnit?: string;
  comments?: string;
  creationDate?: Dayjs;
  validationDate?: Dayjs;
  /** The same value under two names: forms hold the identifier, the server takes the record. */
  matrix?: ReferentialRef;
  matrixId?: number;
  taxonGroup?: TaxonGroup;
  taxonName?: TaxonName;
  measurementValues: MeasurementValues = {};
  parent?: Sample;
  parentId?: number;
  children: Sample[] = [];
  operationId?: number;
  landingId?: number;
  batchId?: number;

  override asObject(options?: AsObjectOptions & SampleOptions): PlainObject {
    const whole = { ...options, ...NOT_MINIFY_OPTIONS, keepEntityName: true };
    const target: PlainObject = {
      ...super.asObject(options),
      matrix: this.matrix?.asObject(whole),
      taxonGroup: this.taxonGroup?.asObject(whole),
      taxonName: this.taxonName?.asObject(whole),
      measurementValues: MeasurementValuesUtils.asObject(this.measurementValues, options),
      parentId: this.parent?.id ?? this.parentId,
      children: this.children.map((child) => child.asObject(options)),
    };
    delete target['parent'];
    delete target['matrixId'];
    if (options?.withChildren === false) delete target['children'];
    return target;
  }

  override fromObject(source: EntitySource<Sample>, options?: SampleOptions): this {
    super.fromObject(source, options);
    this.label = source.label;
    this.rankOrder = source.rankOrder;
    this.sampleDate = fromDateISOString(source.sampleDate);
    this.individualCount = source.individualCount;
    this.size = source.size;
    this.sizeUnit = source.sizeUnit;
    this.comments = source.comments;
    this.creationDate = fromDateISOString(source.creationDate);
    this.validationDate = fromDateISOString(source.validationDate);
    this.matrixId = source.matrixId === undefined ? source.matrix?.id : source.matrixId;
    this.matrix = isNil(this.matrixId)
      ? undefined
      : ReferentialRef.fromObject(
          source.matrix?.id === this.matrixId ? source.matrix : { id: this.matrixId },
        );
    this.taxonGroup = source.taxonGroup
      ? new TaxonGroup().fromObject(source.taxonGroup)
      : undefined;
    this.taxonName = TaxonName.fromObject(source.taxonName);
    this.measurementValues = { ...source.measurementValues };
    this.parent = (source.parent ?? undefined) as Sample | undefined;
    // A row of a table keeps the former number beside a parent that was chosen since.
    this.parentId = this.parent ? this.parent.id : source.parentId;
    this.operationId = source.operationId;
    this.landingId = source.landingId;
    this.batchId = source.batchId;
    if (source.children && options?.withChildren !== false) {
      this.children = source.children.map((child) => {
        const own = Sample.fromObject(child as EntitySource<Sample>, options);
        own.parent = this;
        own.parentId = this.id;
        return own;
      });
    }
    return this;
  }

  override equals(other: Sample | null | undefined): boolean {
    return Sample.equals(this, other);
  }
}
