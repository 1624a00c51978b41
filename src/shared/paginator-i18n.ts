import { Directive, inject, Injectable } from '@angular/core';
import { MatPaginator, MatPaginatorIntl } from '@angular/material/paginator';
import { translateLabels } from './kit-labels';

/** The paginators' labels, in the language of the user. */
@Injectable()
export class MatPaginatorI18n extends MatPaginatorIntl {
  of = 'of';

  constructor() {
    super();
    this.itemsPerPageLabel = 'Items per page';
    translateLabels(this, {
      itemsPerPageLabel: 'COMMON.PAGINATOR.ITEMS_PER_PAGE',
      firstPageLabel: 'COMMON.PAGINATOR.FIRST_PAGE',
      previousPageLabel: 'COMMON.PAGINATOR.PREVIOUS_PAGE',
      nextPageLabel: 'COMMON.PAGINATOR.NEXT_PAGE',
      lastPageLabel: 'COMMON.PAGINATOR.LAST_PAGE',
      of: 'COMMON.PAGINATOR.OF',
    });
  }

  override getRangeLabel = (page: number, pageSize: number, length: number): string => {
    if (length === 0 || pageSize === 0) return `0 ${this.of} ${length}`;
    const total = Math.max(length, 0);
    const start = page * pageSize;
    const end = start < total ? Math.min(start + pageSize, total) : start + pageSize;
    return `${start + 1} - ${end} ${this.of} ${total}`;
  };
}

/** Gives each paginator those labels. Without rows it stays hidden: "0 of 0" would be said of lists that still load. */
@Directive({
  selector: 'mat-paginator',
  providers: [{ provide: MatPaginatorIntl, useClass: MatPaginatorI18n }],
  host: { '[style.visibility]': "paginator.length ? null : 'hidden'" },
})
export class PaginatorLabels {
  protected readonly paginator = inject(MatPaginator);
}
