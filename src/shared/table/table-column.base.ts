import { Directive, inject, input, OnDestroy, OnInit, ViewChild } from '@angular/core';
import { MatCellDef, MatColumnDef, MatHeaderCellDef, MatTable } from '@angular/material/table';
import { Entity } from '@core/model';
import { AppTable } from './app-table';

/** Base of the columns that tables share: stands inside a `mat-table`, and defines one column of it. */
@Directive()
export abstract class TableColumnBase<T extends Entity, F> implements OnInit, OnDestroy {
  readonly table = input.required<AppTable<T, F>>();
  /** Of the header and all cells, such as "hidden-xs". */
  readonly cellClass = input('');

  protected abstract readonly columnName: string;

  private readonly matTable = inject<MatTable<unknown>>(MatTable);
  // Static queries: others would search all rows again for each new one.
  @ViewChild(MatColumnDef, { static: true }) private readonly columnDef!: MatColumnDef;
  @ViewChild(MatHeaderCellDef, { static: true }) private readonly headerCell!: MatHeaderCellDef;
  @ViewChild(MatCellDef, { static: true }) private readonly cell!: MatCellDef;

  ngOnInit(): void {
    this.columnDef.name = this.columnName;
    // The column would find them only after the table has drawn its rows.
    this.columnDef.headerCell = this.headerCell;
    this.columnDef.cell = this.cell;
    this.matTable.addColumnDef(this.columnDef);
  }

  ngOnDestroy(): void {
    this.matTable.removeColumnDef(this.columnDef);
  }
}
