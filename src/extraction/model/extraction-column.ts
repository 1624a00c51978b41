import { Reader, readerOf } from '@core/model';

export type CellValue = string | number | boolean | null;

/** A column of a sheet. */
export class ExtractionColumn {
  static readonly fromObject: Reader<ExtractionColumn, Partial<ExtractionColumn>> =
    readerOf(ExtractionColumn);

  /** With the place that each has in the list, where the cells of a row are found. */
  static fromList(sources: Partial<ExtractionColumn>[]): ExtractionColumn[] {
    return sources.map((source, index) => ExtractionColumn.fromObject({ ...source, index }));
  }

  id?: number;
  creationDate?: unknown;
  index?: number;
  label?: string;
  /** As the server gives it; pages replace it by its translation. */
  name?: string;
  /** Names the column in criteria and strata. */
  columnName!: string;
  /** "integer", "double", "string", "date" or "boolean"; other servers may have more. */
  type?: string;
  description?: string;
  rankOrder?: number;
  /** All different values, where the server was asked for them. */
  values?: CellValue[];

  fromObject(source: Partial<ExtractionColumn>): void {
    this.id = source.id;
    this.creationDate = source.creationDate;
    this.index = source.index;
    this.label = source.label;
    this.name = source.name;
    this.columnName = source.columnName!;
    this.type = source.type;
    this.description = source.description;
    this.rankOrder = source.rankOrder;
    this.values = source.values && [...source.values];
  }
}
