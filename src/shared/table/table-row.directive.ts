import {
  afterNextRender,
  Directive,
  DoCheck,
  ElementRef,
  inject,
  Injector,
  input,
  OnInit,
} from '@angular/core';
import { Entity } from '@core/model';
import { AppTable } from './app-table';
import { NEW_ROW_ID, TableElement } from './table-element';
import { ActiveRow, TableRows } from './table-rows.directive';

const FIELDS = 'input:not([disabled]):not([type=checkbox]), textarea, mat-select, select';

/**
 * A row that can be clicked, or reached by the arrow keys and opened by Enter. When it opens for edition, the clicked
 * field takes the focus, else the first one.
 */
@Directive({
  selector: 'tr[appTableRow]',
  host: {
    class: 'clickable',
    '[class.editing]': 'row().editing',
    '[class.error]': 'isWrong',
    '[class.dirty]': 'row().validator?.dirty',
    '[class.selected]': 'table().selection.isSelected(row())',
    '[attr.tabindex]': 'row().editing ? null : 0',
  },
})
export class TableRowDirective<T extends Entity, F> implements ActiveRow, OnInit, DoCheck {
  readonly row = input.required<TableElement<T>>({ alias: 'appTableRow' });
  readonly table = input.required<AppTable<T, F>>();

  private readonly element = inject<ElementRef<HTMLTableRowElement>>(ElementRef).nativeElement;
  /** Enter went down on the row itself, and not on the button that has closed it and left it the focus. */
  private isPressed = false;
  private readonly injector = inject(Injector);

  private editing = false;

  constructor() {
    inject(TableRows).add(this.element, this);
  }

  ngOnInit(): void {
    if (this.row() === this.table().leftRow) this.comeBack();
    if (this.row().id !== NEW_ROW_ID) return;
    this.focusField();
    this.ignoreOnlyChoices();
  }

  ngDoCheck(): void {
    const { editing } = this.row();
    if (this.editing && !editing && this.element.contains(document.activeElement)) this.keepFocus();
    this.editing = editing;
  }

  /** A new row is not, before something is typed in it. */
  protected get isWrong(): boolean {
    const { id, editing, validator } = this.row();
    return editing && !!validator?.invalid && (id !== NEW_ROW_ID || validator.dirty);
  }

  open(event: Event): void {
    const wasEditing = this.row().editing;
    const cell = (event.target as Element).closest('td');
    this.table().clickRow(event, this.row());
    if (!wasEditing && this.row().editing) this.focusField(cell);
  }

  pressKey(event: Event): void {
    this.isPressed = event.target === this.element;
  }

  openByKey(event: Event): void {
    if (event.target === this.element && this.isPressed) this.open(event);
    this.isPressed = false;
  }

  moveFocus(event: Event, down: boolean): void {
    if (event.target !== this.element) return;
    const sibling = down ? this.element.nextElementSibling : this.element.previousElementSibling;
    if (!(sibling instanceof HTMLElement)) return;
    event.preventDefault();
    sibling.focus();
  }

  private focusField(cell?: Element | null): void {
    this.afterRender(async () => {
      // Fields for references write their text a moment later, and select it when they get the focus.
      await Promise.resolve();
      if (!this.row().editing) return;
      const field = cell?.querySelector(FIELDS) ?? this.element.querySelector(FIELDS);
      if (field instanceof HTMLElement) field.focus();
    });
  }

  /** A required field that is left empty takes its only choice: nobody has typed in the new row by that. */
  private ignoreOnlyChoices(): void {
    const { element } = this;
    let typed: TableElement<T> | undefined;
    let untyped: TableElement<T> | undefined;
    element.addEventListener('input', () => (typed = this.row()), true);
    // Before the field hears of it, and after.
    element.addEventListener(
      'blur',
      () => {
        const row = this.row();
        untyped = row === typed || row.validator?.dirty ? undefined : row;
      },
      true,
    );
    element.addEventListener('focusout', () => {
      if (untyped?.id === NEW_ROW_ID) untyped.validator?.markAsPristine();
    });
  }

  /** Whoever has gone elsewhere meanwhile stays there. */
  private comeBack(): void {
    this.table().leftRow = undefined;
    this.afterRender(() => {
      if (document.activeElement !== document.body) return;
      this.element.scrollIntoView({ block: 'center', behavior: 'instant' });
      this.element.focus({ preventScroll: true });
    });
  }

  /** The field or button that had the focus goes when the row is closed. */
  private keepFocus(): void {
    this.afterRender(() => {
      if (document.activeElement === document.body) this.element.focus();
    });
  }

  private afterRender(write: () => unknown): void {
    afterNextRender({ write }, { injector: this.injector });
  }
}
