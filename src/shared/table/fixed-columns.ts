/** Shorter tables are laid out quickly as they are. */
const LONG_TABLE = 100;
const CLASS = 'fixed-columns';
/** Between a field and the edges of its cell. */
const FIELD_GAP = 4;
/** No text column becomes narrower for the fields of others. */
const WIDE_ENOUGH = 160;
/** As many characters are not always as wide: of each column, so many of its longest texts are laid out. */
const LONGEST_TEXTS = 3;

/**
 * Keeps the columns of a long table at the widths that they have once its rows are loaded. The browser then lays out the
 * rows in sight, and not all of them whenever one is opened. All stay on the page: for the keyboard, for searches and
 * for screen readers.
 */
export class FixedColumns {
  private widths: number[] = [];
  private measuredAt = 0;
  private observer?: ResizeObserver;

  constructor(private readonly frame: HTMLElement) {}

  /** After other rows or columns were drawn. */
  measure(): void {
    const { table } = this;
    const isLong = !!table && table.tBodies[0]?.rows.length >= LONG_TABLE;
    // Ahead of all that makes the browser lay out the page.
    table?.classList.toggle(CLASS, isLong);
    if (!isLong) return;
    this.followFrame();
    this.measuredAt = this.frame.clientWidth;
    // Not on screen for now.
    if (!this.measuredAt) return;
    this.widths = widthsOf(table);
    this.apply();
  }

  /** A field may need more room than the text whose place it takes. The widest column gives it, as long as it can. */
  makeRoomForFields(): void {
    if (!this.table?.classList.contains(CLASS)) return;
    const [row] = this.table.getElementsByClassName('editing');
    const cells = [...(row?.children ?? [])] as HTMLElement[];
    const visible = cells.filter((cell) => cell.offsetWidth > 0);
    const needed = visible.map((cell) => {
      const field = cell.querySelector<HTMLElement>('mat-form-field');
      return field && field.offsetWidth > cell.offsetWidth ? field.offsetWidth + FIELD_GAP : 0;
    });
    if (!needed.some((width) => width > 0)) return;
    const widths = this.widths.map((width, index) => Math.max(width, needed[index] ?? 0));
    const widest = widths.indexOf(Math.max(...widths));
    const rest = widths[widest] - (sum(widths) - sum(this.widths));
    widths[widest] = Math.max(rest, Math.min(widths[widest], WIDE_ENOUGH));
    this.widths = widths;
    this.apply();
  }

  stop(): void {
    this.observer?.disconnect();
  }

  private get table(): HTMLTableElement | null {
    return this.frame.querySelector('table');
  }

  private apply(): void {
    const columns = this.widths.map((width) => `${width}px`).join(' ');
    this.table?.style.setProperty('--table-columns', columns);
  }

  private followFrame(): void {
    if (this.observer) return;
    this.observer = new ResizeObserver(() => {
      if (this.frame.clientWidth !== this.measuredAt) this.measure();
    });
    this.observer.observe(this.frame);
  }
}

/** Of the columns, as the browser chooses them for a copy with those rows that need most room. */
function widthsOf(table: HTMLTableElement): number[] {
  const copy = table.cloneNode() as HTMLTableElement;
  copy.classList.remove(CLASS);
  const body = table.tBodies[0].cloneNode() as HTMLElement;
  body.append(...widestRows(table.tBodies[0]).map((row) => row.cloneNode(true)));
  copy.append(table.tHead!.cloneNode(true), body);
  const place = document.createElement('div');
  place.style.cssText = 'height: 0; overflow: hidden; visibility: hidden';
  place.append(copy);
  table.after(place);
  const widths = [...copy.querySelectorAll('thead > tr:last-child > th')]
    .map((header) => header.getBoundingClientRect().width)
    .filter((width) => width > 0);
  place.remove();
  return widths;
}

function widestRows({ rows }: HTMLTableSectionElement): HTMLTableRowElement[] {
  const lengths = [...rows].map((row) => ({
    row,
    cells: [...row.cells].map(({ textContent }) => textContent.trim().length),
  }));
  const columns = lengths[0].cells.keys();
  const longest = [...columns].flatMap((column) =>
    lengths
      .toSorted((a, b) => b.cells[column] - a.cells[column])
      .slice(0, LONGEST_TEXTS)
      .map(({ row }) => row),
  );
  return [...new Set([...longest, ...[...rows].filter((row) => row.matches('.editing'))])];
}

function sum(widths: number[]): number {
  return widths.reduce((total, width) => total + width, 0);
}
