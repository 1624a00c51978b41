import { Directive } from '@angular/core';

/** What a row does of its own accord. */
export interface ActiveRow {
  open(event: Event): void;
  pressKey(event: Event): void;
  openByKey(event: Event): void;
  moveFocus(event: Event, down: boolean): void;
}

/**
 * Hears clicks and keys in the place of the rows: hundreds with listeners of their own take a phone its time, also when
 * their page is left.
 */
@Directive({
  selector: 'table[appTableRows]',
  host: {
    '(click)': 'rowOf($event)?.open($event)',
    '(keydown.enter)': 'rowOf($event)?.pressKey($event)',
    '(keyup.enter)': 'rowOf($event)?.openByKey($event)',
    '(keydown.arrowDown)': 'rowOf($event)?.moveFocus($event, true)',
    '(keydown.arrowUp)': 'rowOf($event)?.moveFocus($event, false)',
  },
})
export class TableRows {
  private readonly rows = new WeakMap<EventTarget, ActiveRow>();

  add(element: HTMLTableRowElement, row: ActiveRow): void {
    this.rows.set(element, row);
  }

  /** What was clicked may be gone from its row by now, or the row from its table. */
  protected rowOf(event: Event): ActiveRow | undefined {
    const element = event.composedPath().find((target) => this.rows.has(target)) as Element;
    return element?.isConnected ? this.rows.get(element) : undefined;
  }
}
