import { isNotNil, toInt } from '@core/functions';
import { DispatchedColumns, ExtractionUtils } from '@extraction/criteria/extraction-utils';
import { ExtractionColumn } from '@extraction/model/extraction-column';

/** What the columns of a sheet offer to a map. */
export interface MapSheet extends DispatchedColumns {
  /** How each column is called. */
  names: Map<string, string>;
  years: number[];
}

export function toMapSheet(columns: ExtractionColumn[]): MapSheet {
  const dispatched = ExtractionUtils.dispatchColumns(columns);
  const years = columns.find(({ columnName }) => columnName === 'year')?.values ?? [];
  return {
    ...dispatched,
    // One value leaves nothing to choose.
    criteriaColumns: ExtractionUtils.filterValuesMinSize(dispatched.criteriaColumns, 2),
    names: new Map(columns.map(({ columnName, name }) => [columnName, name ?? columnName])),
    years: years
      .map((year) => toInt(year))
      .filter(isNotNil)
      .sort((a, b) => a - b),
  };
}
