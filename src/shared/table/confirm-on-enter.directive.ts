import { Directive, ElementRef, inject } from '@angular/core';
import { NEW_ROW_ID } from './table-element';
import { TableViewComponent } from './table-view.component';

/** Enter in a field closes the row. Behind a new one it begins the next: many are typed one after the other. */
@Directive({
  selector: 'app-table-view[appConfirmOnEnter]',
  host: { '(keydown.enter)': 'onPress($event)' },
})
export class ConfirmOnEnterDirective {
  private readonly view = inject(TableViewComponent);
  /** The key was not pressed elsewhere, nor to choose an option. */
  private isPressed = false;

  constructor() {
    // Fields keep the release of the key to themselves.
    inject<ElementRef<HTMLElement>>(ElementRef).nativeElement.addEventListener(
      'keyup',
      (event) => {
        if (event.key === 'Enter') this.onRelease(event);
      },
      true,
    );
  }

  protected onPress(event: Event): void {
    const { target, defaultPrevented } = event;
    const isInRow = target instanceof HTMLInputElement && !!target.closest('.editing');
    this.isPressed = isInRow && !defaultPrevented;
  }

  private onRelease(event: Event): void {
    if (!this.isPressed) return;
    this.isPressed = false;
    const table = this.view.table();
    const row = table.editedRow;
    if (row?.id === NEW_ROW_ID) table.confirmAndAddRow(event, row);
    else table.confirmEditCreate(event);
  }
}
