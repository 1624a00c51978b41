import { Directive, ElementRef, inject } from '@angular/core';
import { TableViewComponent } from '@shared/table/table-view.component';

/** A click elsewhere on the page closes the edited row, once it is complete. One on another row does so by itself. */
@Directive({
  selector: 'app-table-view[appConfirmOutside]',
  host: { '(document:click)': 'onClick($event)' },
})
export class ConfirmOutsideDirective {
  private readonly view = inject(TableViewComponent);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected onClick(event: Event): void {
    const table = this.view.table();
    if (!table.editedRow?.validator?.valid) return;
    const path = event.composedPath();
    const isOnRow = path.some((element) => element instanceof HTMLTableRowElement);
    // Suggestions, menus and modals lie beside the page.
    const isOnPage = path.includes(this.element.closest('.ion-page')!);
    if (isOnPage && !isOnRow) table.confirmEditCreate();
  }
}
