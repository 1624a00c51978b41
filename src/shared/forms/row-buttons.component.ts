/*
 * Draws a delete button and, from one shared template, an add button before or after it. Neither
 * changes a row: a click only emits remove or add, and the owner of the rows acts on it.
 */
import { NgTemplateOutlet } from '@angular/common';
import { booleanAttribute, Component, input, output } from '@angular/core';
import { IconButtonComponent } from '@shared/toolbar/icon-button.component';

/** After the field of a row in `.with-buttons`: deletes the row, or adds one. */
@Component({
  selector: 'app-row-buttons',
  template: `
    <ng-template #addButton>
      <app-icon-button icon="add" [text]="addText()" [disabled]="disabled()" (click)="add.emit()" />
    </ng-template>
    @if (addFirst()) {
      <ng-container [ngTemplateOutlet]="addButton" />
    }
    <app-icon-button
      icon="close"
      text="COMMON.BTN_DELETE"
      [disabled]="disabled()"
      (click)="remove.emit()"
    />
    @if (canAdd() && !addFirst()) {
      <ng-container [ngTemplateOutlet]="addButton" />
    }
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
  imports: [IconButtonComponent, NgTemplateOutlet],
})
export class RowButtonsComponent {
  readonly disabled = input(false, { transform: booleanAttribute });
  /**
   * Puts the add button before the delete button, whatever canAdd says.
   */
  readonly addFirst = input(false, { transform: booleanAttribute });
  /**
   * Counts only for the place after the delete button. Without a transform, it has to be bound to
   * a boolean.
   */
  readonly canAdd = input(true);
  /** Translation key. */
  readonly addText = input('COMMON.BTN_ADD');
  readonly remove = output();
  readonly add = output();
}
