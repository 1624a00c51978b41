import { CellValue, ExtractionColumn } from './extraction-column';
import { Reader, readerOf } from '@core/model';

/** The cells of a row: that of a column stands at the column's `index`. */
export type ExtractionRow = CellValue[];

type Source = Partial<{
  total: number;
  columns: Partial<ExtractionColumn>[] | null;
  rows: ExtractionRow[] | null;
}>;

/** One page of a sheet. */
export class ExtractionResult {
  static readonly fromObject: Reader<ExtractionResult, Source> = readerOf(ExtractionResult);

  /** All rows that match, on every page. */
  total = 0;
  columns: ExtractionColumn[] | null = null;
  rows: ExtractionRow[] | null = null;

  fromObject(source: Source): void {
    this.total = source.total ?? 0;
    this.columns = source.columns ? ExtractionColumn.fromList(source.columns) : null;
    this.rows = source.rows ? [...source.rows] : null;
  }
}
