/*
 * Describes one map layer by the names of the columns it is aggregated by, and copies itself field
 * by field from plain data or from another layer.
 */
import { toBoolean } from '@core/functions';
import { copierOf, Entity, EntitySource, Reader } from '@core/model';

export type AggregationFunction = 'SUM' | 'AVG';

/** A layer of the map: what is aggregated of a sheet, and by which columns. */
export class AggregationStrata extends Entity {
  static readonly TYPENAME = 'AggregationStrataVO';

  static readonly fromObject: Reader<AggregationStrata> = copierOf(AggregationStrata);

  override __typename?: string = AggregationStrata.TYPENAME;
  sheetName?: string;
  /**
   * findStrata prefers a layer with this set and otherwise takes the first.
   */
  isDefault = false;
  spatialColumnName?: string;
  timeColumnName?: string;
  aggColumnName?: string;
  aggFunction?: AggregationFunction;
  techColumnName?: string;

  /**
   * A new field has to be added here too, or copies such as the yearly one in loadTechRange lose
   * it.
   */
  override fromObject(source: EntitySource<AggregationStrata>): void {
    super.fromObject(source);
    this.sheetName = source.sheetName;
    this.isDefault = toBoolean(source.isDefault, false);
    this.spatialColumnName = source.spatialColumnName;
    this.timeColumnName = source.timeColumnName;
    this.aggColumnName = source.aggColumnName;
    this.aggFunction = source.aggFunction;
    this.techColumnName = source.techColumnName;
  }
}
