interface Columns {
  getShowColumn(column: string): boolean;
  setShowColumn(column: string, show: boolean): void;
}

/** For an input that shows or hides one column of its table. Declared only: a field would hide the column's state. */
export function ShowsColumn(column: string) {
  return (table: Columns, input: string): void => {
    Object.defineProperty(table, input, {
      get(this: Columns) {
        return this.getShowColumn(column);
      },
      set(this: Columns, show: boolean) {
        this.setShowColumn(column, show);
      },
    });
  };
}
