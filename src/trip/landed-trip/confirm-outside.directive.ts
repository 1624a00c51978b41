import { Directive, ElementRef, inject, OnInit } from '@angular/core';
import { TableViewComponent } from '@shared/table/table-view.component';

/** A click elsewhere on the page closes the edited row, once it is complete. One on another row does so by itself. */
@Directive({
  selector: 'app-table-view[appConfirmOutside]',
  host: { '(document:click)': 'onClick($event)' },
})
export class ConfirmOutsideDirective implements OnInit {
  private readonly view = inject(TableViewComponent);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /** Clicks come from the moment on that the table is made; it is bound a little later. */
  private isBound = false;

  ngOnInit(): void {
    this.isBound = true;
  }

  protected onClick(event: Event): void {
    if (!this.isBound) return;
    const table = this.view.table();
    if (!table.editedRow?.validator?.valid) return;
    const path = event.composedPath();
    const isOnRow = path.some((element) => element instanceof HTMLTableRowElement);
    // Suggestions, menus and modals lie beside the page.
    const isOnPage = path.includes(this.element.closest('.ion-page')!);
    if (isOnPage && !isOnRow) table.confirmEditCreate();
  }
}
