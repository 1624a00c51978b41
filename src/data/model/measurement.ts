import { isNil, isNotNil } from '@core/functions';
import {
  AsObjectOptions,
  copierOf,
  DataEntity,
  EntitySource,
  PlainObject,
  Reader,
  ReferentialRef,
} from '@core/model';

/** One measured value that the server keeps as a record of its own. Which field holds it depends on the PMFM's type. */
export class Measurement extends DataEntity {
  static readonly TYPENAME = 'MeasurementVO';

  static readonly fromObject: Reader<Measurement> = copierOf(Measurement);

  override __typename?: string = Measurement.TYPENAME;
  pmfmId?: number;
  /** A text, or a date as ISO text. */
  alphanumericalValue?: string;
  /** A number; 1 or 0 for yes or no. */
  numericalValue?: number;
  digitCount?: number;
  rankOrder?: number | null = null;
  qualitativeValue?: ReferentialRef;
  /** Kind of measurement on the server, such as "VesselUseMeasurement". */
  entityName?: string;

  copy(target: Measurement): void {
    target.fromObject(this);
  }

  override asObject(options?: AsObjectOptions): PlainObject {
    return {
      ...super.asObject(options),
      qualitativeValue: this.qualitativeValue?.asObject(options),
    };
  }

  override fromObject(source: EntitySource<Measurement>, options?: unknown): void {
    super.fromObject(source, options);
    this.pmfmId = source.pmfmId;
    this.alphanumericalValue = source.alphanumericalValue;
    this.numericalValue = source.numericalValue;
    this.digitCount = source.digitCount;
    this.rankOrder = source.rankOrder;
    this.entityName = source.entityName;
    this.qualitativeValue = ReferentialRef.fromObject(source.qualitativeValue);
  }

  /** New ones are told apart by what they measure. */
  override equals(other: Measurement | null | undefined): boolean {
    if (isNil(other)) return false;
    if (isNotNil(this.id) && this.id === other.id) return true;
    return (
      this.pmfmId === other.pmfmId &&
      (this.rankOrder ?? undefined) === (other.rankOrder ?? undefined)
    );
  }
}
