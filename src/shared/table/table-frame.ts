import {
  afterNextRender,
  Directive,
  DoCheck,
  ElementRef,
  inject,
  Injector,
  input,
  OnDestroy,
} from '@angular/core';
import type { MatTable } from '@angular/material/table';
import { FixedColumns } from './fixed-columns';
import { NearRows } from './near-rows';

/** What the frame needs to know of its table. */
export interface ShownTable {
  readonly loading: boolean;
  readonly loaded: boolean;
  readonly visibleRowCount: number;
  readonly error: string | null;
  readonly displayedColumns?: readonly string[];
  readonly dataSource?: { readonly rows?: unknown } | null;
  readonly editedRow?: unknown;
}

/**
 * Base of the frames around a `mat-table`, which scroll it under a header that stays, and show that it loads or is
 * empty. Both bring the styles of all tables.
 */
@Directive({ host: { '[attr.aria-busy]': 'table().loading' } })
export abstract class TableFrame<T extends ShownTable> implements DoCheck, OnDestroy {
  readonly table = input.required<T>();
  /** Translation key. */
  readonly emptyText = input('COMMON.NO_RESULT');

  protected abstract readonly matTable?: MatTable<unknown>;

  private readonly injector = inject(Injector);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly widths = new FixedColumns(this.element);
  private readonly nearRows = new NearRows();
  private drawn: unknown[] = [];
  private rowCount = 0;
  private editedRow?: unknown;

  constructor() {
    // A listener of the template would redraw the page while it scrolls.
    this.element.addEventListener('scroll', () =>
      this.element.classList.toggle('scrolled', this.element.scrollLeft > 0),
    );
  }

  ngDoCheck(): void {
    const { dataSource, displayedColumns, editedRow } = this.table();
    const rowCount = this.matTable?._rowOutlet?.viewContainer.length ?? 0;
    const difference = Math.abs(rowCount - this.rowCount);
    const drawn = [dataSource?.rows, displayedColumns];
    // Not for each row that is typed behind the others: that took a phone a tenth of a second.
    const isOther = difference > 1 || drawn.some((part, index) => part !== this.drawn[index]);
    if (isOther || difference) {
      this.drawn = drawn;
      this.rowCount = rowCount;
      this.nearRows.renew();
      this.afterRender(() => {
        if (isOther) this.widths.measure();
        this.nearRows.follow(this.matTable);
      });
    }
    if (editedRow === this.editedRow) return;
    this.nearRows.refresh(this.editedRow);
    this.nearRows.refresh(editedRow);
    this.editedRow = editedRow;
    if (editedRow) this.makeRoomForFields();
  }

  ngOnDestroy(): void {
    this.widths.stop();
    this.nearRows.stop();
  }

  private afterRender(read: () => void): void {
    afterNextRender({ read }, { injector: this.injector });
  }

  /** Before a field takes the focus, which changes the page: the browser would lay it out once more. */
  private makeRoomForFields(): void {
    const earlyRead = () => this.widths.makeRoomForFields();
    afterNextRender({ earlyRead }, { injector: this.injector });
  }
}
