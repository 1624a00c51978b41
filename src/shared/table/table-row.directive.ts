import {
  afterNextRender,
  Directive,
  ElementRef,
  inject,
  Injector,
  input,
  OnInit,
} from '@angular/core';
import { Entity } from '@core/model';
import { AppTable } from './app-table';
import { NEW_ROW_ID, TableElement } from './table-element';

const FIELDS = 'input:not([disabled]):not([type=checkbox]), textarea, mat-select, select';

/**
 * A row that can be clicked, or reached by the arrow keys and opened by Enter. When it opens for edition, the clicked
 * field takes the focus, else the first one.
 */
@Directive({
  selector: 'tr[appTableRow]',
  host: {
    class: 'app-row',
    '[class.app-row-error]': 'row().editing && row().validator?.invalid',
    '[class.app-row-dirty]': 'row().validator?.dirty',
    '[class.app-row-disabled]': '!row().editing',
    '[class.app-row-selected]': 'table().selection.isSelected(row())',
    '[attr.tabindex]': 'row().editing ? null : 0',
    '(click)': 'open($event)',
    '(keydown.enter)': 'openByKey($event)',
    '(keydown.arrowDown)': 'moveFocus($event, true)',
    '(keydown.arrowUp)': 'moveFocus($event, false)',
  },
})
export class TableRowDirective<T extends Entity, F> implements OnInit {
  readonly row = input.required<TableElement<T>>({ alias: 'appTableRow' });
  readonly table = input.required<AppTable<T, F>>();

  private readonly element = inject<ElementRef<HTMLTableRowElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);

  ngOnInit(): void {
    if (this.row().id === NEW_ROW_ID) this.focusField();
  }

  protected open(event: Event): void {
    const wasEditing = this.row().editing;
    const cell = (event.target as Element).closest('td');
    this.table().clickRow(event, this.row());
    if (!wasEditing && this.row().editing) this.focusField(cell);
  }

  protected openByKey(event: Event): void {
    if (event.target === this.element) this.open(event);
  }

  protected moveFocus(event: Event, down: boolean): void {
    if (event.target !== this.element) return;
    const sibling = down ? this.element.nextElementSibling : this.element.previousElementSibling;
    if (!(sibling instanceof HTMLElement)) return;
    event.preventDefault();
    sibling.focus();
  }

  private focusField(cell?: Element | null): void {
    const focus = () => {
      if (!this.row().editing) return;
      const field = cell?.querySelector(FIELDS) ?? this.element.querySelector(FIELDS);
      if (field instanceof HTMLElement) field.focus();
    };
    afterNextRender({ write: focus }, { injector: this.injector });
  }
}
