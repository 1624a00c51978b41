import { NgTemplateOutlet } from '@angular/common';
import { booleanAttribute, Component, input, output } from '@angular/core';
import { MatIconButton } from '@angular/material/button';
import { MatIcon } from '@angular/material/icon';
import { TitleDirective } from '@shared/toolbar/title.directive';

/** After the field of a row in `.with-buttons`: deletes the row, or adds one. */
@Component({
  selector: 'app-row-buttons',
  template: `
    <ng-template #addButton>
      <button
        matIconButton
        type="button"
        [disabled]="disabled()"
        [appTitle]="addText()"
        (click)="add.emit()"
      >
        <mat-icon>add</mat-icon>
      </button>
    </ng-template>
    @if (addFirst()) {
      <ng-container [ngTemplateOutlet]="addButton" />
    }
    <button
      matIconButton
      type="button"
      [disabled]="disabled()"
      appTitle="COMMON.BTN_DELETE"
      (click)="remove.emit()"
    >
      <mat-icon>close</mat-icon>
    </button>
    @if (canAdd() && !addFirst()) {
      <ng-container [ngTemplateOutlet]="addButton" />
    }
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
  imports: [MatIcon, MatIconButton, NgTemplateOutlet, TitleDirective],
})
export class RowButtonsComponent {
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly addFirst = input(false, { transform: booleanAttribute });
  readonly canAdd = input(true);
  /** Translation key. */
  readonly addText = input('COMMON.BTN_ADD');
  readonly remove = output();
  readonly add = output();
}
