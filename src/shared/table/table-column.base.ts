import { Directive, inject, input, OnDestroy, OnInit, ViewChild } from '@angular/core';
import { MatCellDef, MatColumnDef, MatHeaderCellDef } from '@angular/material/table';
import { TableViewComponent } from './table-view.component';

/** Base of the columns that draw themselves: stands inside an `app-table-view`, and defines one column of its table. */
@Directive()
export abstract class TableColumnBase implements OnInit, OnDestroy {
  /** Of the header and all cells, such as "hidden-xs". */
  readonly cellClass = input('');

  protected abstract readonly columnName: string;

  private readonly view = inject(TableViewComponent);
  protected readonly table = this.view.table;
  // Static queries: others would search all rows again for each new one.
  @ViewChild(MatColumnDef, { static: true }) private readonly columnDef!: MatColumnDef;
  @ViewChild(MatHeaderCellDef, { static: true }) private readonly headerCell!: MatHeaderCellDef;
  @ViewChild(MatCellDef, { static: true }) private readonly cell!: MatCellDef;

  ngOnInit(): void {
    this.columnDef.name = this.columnName;
    // The column would find them only after the table has drawn its rows.
    this.columnDef.headerCell = this.headerCell;
    this.columnDef.cell = this.cell;
    this.view.matTable.addColumnDef(this.columnDef);
  }

  ngOnDestroy(): void {
    this.view.matTable.removeColumnDef(this.columnDef);
  }
}
