import { NgTemplateOutlet } from '@angular/common';
import { booleanAttribute, Component, input, output } from '@angular/core';
import { MatIconButton } from '@angular/material/button';
import { MatIcon } from '@angular/material/icon';
import { TranslatePipe } from '@ngx-translate/core';

/** After the field of a row in `.with-buttons`: deletes the row, or adds one. */
@Component({
  selector: 'app-row-buttons',
  template: `
    <ng-template #addButton>
      <button
        matIconButton
        type="button"
        [disabled]="disabled()"
        [title]="addText() | translate"
        [attr.aria-label]="addText() | translate"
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
      [title]="'COMMON.BTN_DELETE' | translate"
      [attr.aria-label]="'COMMON.BTN_DELETE' | translate"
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
  imports: [MatIcon, MatIconButton, NgTemplateOutlet, TranslatePipe],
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
