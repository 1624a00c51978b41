import { ChangeDetectionStrategy, Component, input, ViewChild } from '@angular/core';
import { MatPaginator } from '@angular/material/paginator';
import { Entity } from '@core/model';
import { PaginatorLabels } from '@shared/paginator-i18n';
import type { AppTable } from './app-table';

/** Turns the pages of a table, and says how many rows it has. The first rows come before it. */
@Component({
  selector: 'app-table-paginator',
  template: `
    @defer (when table().pagedRowCount > 0) {
      <mat-paginator
        showFirstLastButtons
        [length]="table().pagedRowCount"
        [pageSize]="table().defaultPageSize"
        [pageSizeOptions]="table().defaultPageSizeOptions"
      />
    } @placeholder {
      <div class="room"></div>
    }
  `,
  styles: `
    :host {
      display: contents;
    }
    .room {
      min-height: var(--mat-paginator-container-size, 56px);
    }
  `,
  imports: [MatPaginator, PaginatorLabels],
  // Shows the state of its table, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class TablePaginatorComponent<T extends Entity, F> {
  readonly table = input.required<AppTable<T, F>>();

  @ViewChild(MatPaginator) protected set paginator(paginator: MatPaginator | undefined) {
    this.table().paginator = paginator;
  }
}
