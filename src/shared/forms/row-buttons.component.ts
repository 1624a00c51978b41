import { booleanAttribute, ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { MatIconButton } from '@angular/material/button';
import { MatIcon } from '@angular/material/icon';
import { TranslatePipe } from '@ngx-translate/core';

/** After the field of a row in `.with-buttons`: deletes the row, or adds one. */
@Component({
  selector: 'app-row-buttons',
  template: `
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
    <button
      matIconButton
      type="button"
      [disabled]="disabled()"
      [title]="'COMMON.BTN_ADD' | translate"
      [attr.aria-label]="'COMMON.BTN_ADD' | translate"
      (click)="add.emit()"
    >
      <mat-icon>add</mat-icon>
    </button>
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
  imports: [MatIcon, MatIconButton, TranslatePipe],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class RowButtonsComponent {
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly remove = output();
  readonly add = output();
}
