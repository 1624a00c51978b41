import { AfterViewInit, ChangeDetectionStrategy, Component, input, ViewChild } from '@angular/core';
import { MatPaginator } from '@angular/material/paginator';
import { Entity } from '@core/model';
import { PaginatorLabels } from '@shared/paginator-i18n';
import type { AppTable } from './app-table';

/** Turns the pages of a table, and says how many rows it has. */
@Component({
  selector: 'app-table-paginator',
  template: `
    <mat-paginator
      showFirstLastButtons
      [length]="table().pagedRowCount"
      [pageSize]="table().defaultPageSize"
      [pageSizeOptions]="table().defaultPageSizeOptions"
    />
  `,
  styles: ':host { display: contents }',
  imports: [MatPaginator, PaginatorLabels],
  // Shows the state of its table, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Default,
})
export class TablePaginatorComponent<T extends Entity, F> implements AfterViewInit {
  readonly table = input.required<AppTable<T, F>>();
  @ViewChild(MatPaginator, { static: true }) private readonly paginator!: MatPaginator;

  ngAfterViewInit(): void {
    this.table().paginator = this.paginator;
  }
}
