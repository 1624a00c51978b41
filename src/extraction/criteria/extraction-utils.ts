import { Params } from '@angular/router';
import { isNotEmptyArray } from '@core/functions';
import { ExtractionColumn } from '@extraction/model/extraction-column';
import { ExtractionFilter } from '@extraction/model/extraction-filter';
import { ExtractionType } from '@extraction/model/extraction-type';
import { writeCriteria } from './criteria';

const TIME_COLUMN_NAMES = ['year', 'quarter', 'month'];
const SPATIAL_COLUMN_NAMES = ['statistical_rectangle', 'sub_polygon', 'square'];
const IGNORED_COLUMN_NAMES = ['record_type'];
const AGGREGATED_COLUMN = /_count$|_count_by_|(_time|weight|_length|_value)$/;

/** The columns of a sheet by their use. One column can have several. */
export interface DispatchedColumns {
  timeColumns: ExtractionColumn[];
  spatialColumns: ExtractionColumn[];
  /** Whose values are summed up. */
  aggColumns: ExtractionColumn[];
  /** By whose values a chart is split. */
  techColumns: ExtractionColumn[];
  criteriaColumns: ExtractionColumn[];
}

export class ExtractionUtils {
  static isTimeColumn(columnName: string | null | undefined): boolean {
    return TIME_COLUMN_NAMES.includes(columnName ?? '');
  }

  static dispatchColumns(columns: ExtractionColumn[]): DispatchedColumns {
    const isTime = ({ columnName }: ExtractionColumn) => ExtractionUtils.isTimeColumn(columnName);
    const isSpatial = ({ columnName }: ExtractionColumn) =>
      SPATIAL_COLUMN_NAMES.includes(columnName);
    const criteriaColumns = columns.filter(
      (column) =>
        !isTime(column) && !isSpatial(column) && !IGNORED_COLUMN_NAMES.includes(column.columnName),
    );
    return {
      timeColumns: columns.filter(isTime),
      spatialColumns: columns.filter(isSpatial),
      aggColumns: columns.filter(
        ({ type, columnName }) =>
          (!type || type === 'integer' || type === 'double') && AGGREGATED_COLUMN.test(columnName),
      ),
      techColumns: criteriaColumns.filter(
        ({ type, columnName }) => type === 'string' || columnName.endsWith('_class'),
      ),
      criteriaColumns,
    };
  }

  /** Those of the address of a page that shows this. The criteria are those of the form, not those sent to the server. */
  static asQueryParams(
    type: Pick<ExtractionType, 'category' | 'label'> | undefined,
    { sheetName, criteria }: ExtractionFilter,
  ): Params {
    return {
      ...(type && { category: type.category, label: type.label }),
      ...(sheetName && { sheet: sheetName }),
      ...(isNotEmptyArray(criteria) && {
        q: writeCriteria(criteria, sheetName ?? '') || undefined,
      }),
    };
  }

  /** The columns with at least that many values. */
  static filterValuesMinSize(
    columns: ExtractionColumn[] | null | undefined,
    minimum: number,
  ): ExtractionColumn[] {
    return (columns ?? []).filter(({ values }) => (values?.length ?? 0) >= minimum);
  }
}
