import { Directive, inject, OnDestroy, OnInit } from '@angular/core';
import { MatColumnDef } from '@angular/material/table';
import { TableViewComponent } from './table-view.component';

/** A header over several columns of the table around it, which names it among its `groups`. */
@Directive({ selector: '[appGroupHeader]' })
export class GroupHeaderDirective implements OnInit, OnDestroy {
  private readonly columnDef = inject(MatColumnDef);
  private readonly table = inject(TableViewComponent).matTable;

  ngOnInit(): void {
    this.table.addColumnDef(this.columnDef);
  }

  ngOnDestroy(): void {
    this.table.removeColumnDef(this.columnDef);
  }
}
