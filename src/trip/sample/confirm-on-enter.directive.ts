import { Directive, ElementRef, inject } from '@angular/core';
import { NEW_ROW_ID } from '@shared/table/table-element';
import { TableRowDirective } from '@shared/table/table-row.directive';
import { Sample } from '@trip/model/sample';

/** Enter in a field closes the row. Behind a new one it begins the next: many are typed one after the other. */
@Directive({ selector: 'tr[appConfirmOnEnter]', host: { '(keydown.enter)': 'onPress($event)' } })
export class ConfirmOnEnterDirective {
  private readonly host = inject<TableRowDirective<Sample, unknown>>(TableRowDirective);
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
    this.isPressed = event.target instanceof HTMLInputElement && !event.defaultPrevented;
  }

  private onRelease(event: Event): void {
    if (!this.isPressed) return;
    this.isPressed = false;
    const [table, row] = [this.host.table(), this.host.row()];
    if (row.id === NEW_ROW_ID) table.confirmAndAddRow(event, row);
    else table.confirmEditCreate(event, row);
  }
}
