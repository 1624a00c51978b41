import { Directive, inject, Injectable } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { MatPaginator, MatPaginatorIntl } from '@angular/material/paginator';
import { TranslateService } from '@ngx-translate/core';

/** The paginators' labels, in the language of the user. */
@Injectable()
export class MatPaginatorI18n extends MatPaginatorIntl {
  private readonly translate = inject(TranslateService, { optional: true });
  private of = 'of';

  constructor() {
    super();
    this.itemsPerPageLabel = 'Items per page';
    this.translate
      ?.stream([
        'COMMON.PAGINATOR.ITEMS_PER_PAGE',
        'COMMON.PAGINATOR.NEXT_PAGE',
        'COMMON.PAGINATOR.PREVIOUS_PAGE',
        'COMMON.PAGINATOR.OF',
      ])
      .pipe(takeUntilDestroyed())
      .subscribe((texts: Record<string, string>) => {
        this.itemsPerPageLabel = texts['COMMON.PAGINATOR.ITEMS_PER_PAGE'];
        this.nextPageLabel = texts['COMMON.PAGINATOR.NEXT_PAGE'];
        this.previousPageLabel = texts['COMMON.PAGINATOR.PREVIOUS_PAGE'];
        this.of = texts['COMMON.PAGINATOR.OF'];
        this.changes.next();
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
