import { Directive, inject, input, OnDestroy, OnInit, viewChild } from '@angular/core';
import { MatCellDef, MatColumnDef, MatHeaderCellDef, MatTable } from '@angular/material/table';
import { Entity } from '@core/model';
import { AppTable } from './app-table';

/** Base of the columns that tables share: stands inside a `mat-table`, and defines one column of it. */
@Directive()
export abstract class TableColumnBase<T extends Entity, F> implements OnInit, OnDestroy {
  readonly table = input.required<AppTable<T, F>>();

  protected abstract readonly columnName: string;

  private readonly matTable = inject<MatTable<unknown>>(MatTable);
  private readonly columnDef = viewChild.required(MatColumnDef);
  private readonly headerCell = viewChild.required(MatHeaderCellDef);
  private readonly cell = viewChild.required(MatCellDef);

  ngOnInit(): void {
    const columnDef = this.columnDef();
    columnDef.name = this.columnName;
    // The column would find them only after the table has drawn its rows.
    columnDef.headerCell = this.headerCell();
    columnDef.cell = this.cell();
    this.matTable.addColumnDef(columnDef);
  }

  ngOnDestroy(): void {
    this.matTable.removeColumnDef(this.columnDef());
  }
}
