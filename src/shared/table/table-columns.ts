/** Shown first whenever the table has them; the user can't hide or move them. */
export const RESERVED_START_COLUMNS: readonly string[] = ['select', 'id'];
/** Shown last whenever the table has them; the user can't hide or move them. */
export const RESERVED_END_COLUMNS: readonly string[] = ['actions'];

export const DEFAULT_PAGE_SIZE = 20;
export const DEFAULT_PAGE_SIZE_OPTIONS: readonly number[] = [20, 50, 100, 200, 500];

/** Settings kept for each table. */
export const DISPLAY_COLUMNS_SETTING_KEY = 'displayColumns';
export const SORTED_COLUMN_SETTING_KEY = 'sortedColumn';

/** A column as the user sees it when choosing. */
export interface ColumnItem {
  name: string;
  /** Translation key. */
  label: string;
  visible: boolean;
  canHide?: boolean;
}

export function isReservedColumn(column: string): boolean {
  return RESERVED_START_COLUMNS.includes(column) || RESERVED_END_COLUMNS.includes(column);
}

/** Puts the table's own reserved columns around the given ones. */
export function withReservedColumns(tableColumns: string[], columns: string[]): string[] {
  return [
    ...tableColumns.filter((column) => RESERVED_START_COLUMNS.includes(column)),
    ...columns,
    ...tableColumns.filter((column) => RESERVED_END_COLUMNS.includes(column)),
  ];
}
