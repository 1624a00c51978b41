import { ExtractionColumn } from '@extraction/model/extraction-column';
import { ColumnItem } from '@shared/table/table-columns';

/** What the user has chosen for a sheet, in the order of the columns. */
export type ColumnChoice = Pick<ColumnItem, 'name' | 'visible'>[];

/** As the user has chosen. Columns that the choice doesn't know follow, by rank; of these only "id" is hidden. */
export function arrangeColumns(
  columns: ExtractionColumn[],
  choice: ColumnChoice = [],
): ColumnItem[] {
  const items = columns
    .toSorted((a, b) => (a.rankOrder ?? 0) - (b.rankOrder ?? 0))
    .map(({ columnName: name, name: label }) => ({
      name,
      label: label ?? name,
      visible: name !== 'id',
    }));
  const known = choice.flatMap(({ name, visible }) =>
    items.filter((item) => item.name === name).map((item) => ({ ...item, visible })),
  );
  return [...known, ...items.filter(({ name }) => !choice.some((column) => column.name === name))];
}
