import { Component, ContentChild, TemplateRef } from '@angular/core';
import { MatProgressSpinner } from '@angular/material/progress-spinner';
import { Entity } from '@core/model';
import { SharedModule } from '@shared/shared.module';
import { TableColumnBase } from './table-column.base';
import { CellContext } from './table-column.directive';
import { NEW_ROW_ID, TableElement } from './table-element';

interface RowAction {
  icon: string;
  text: string;
  run(event: Event): unknown;
}

/**
 * The column "actions": confirms the row that is edited in the table, or takes its edits back. A template inside draws
 * more buttons for each row, and a button with the attribute `header` stands above them.
 */
@Component({
  selector: 'app-actions-column',
  template: `
    <ng-container matColumnDef>
      <th mat-header-cell *matHeaderCellDef class="narrow" [class]="cellClass()">
        <span class="cdk-visually-hidden">{{ 'COMMON.ACTIONS' | translate }}</span>
        <ng-content select="[header]" />
      </th>
      <td mat-cell *matCellDef="let row" class="narrow" [class]="cellClass()">
        @if (buttons) {
          <ng-container
            [ngTemplateOutlet]="buttons"
            [ngTemplateOutletContext]="{ $implicit: row }"
          />
        }
        @if (table().inlineEdition && row.editing) {
          @if (row.validator?.pending) {
            <mat-spinner diameter="20" [attr.aria-label]="'COMMON.LOADING' | translate" />
          } @else {
            @let action = actionOf(row);
            <app-icon-button
              [icon]="action.icon"
              [text]="action.text"
              (click)="actionOf(row).run($event)"
            />
          }
        }
      </td>
    </ng-container>
  `,
  imports: [MatProgressSpinner, SharedModule],
})
export class ActionsColumnComponent extends TableColumnBase {
  protected readonly columnName = 'actions';
  @ContentChild(TemplateRef, { static: true })
  protected readonly buttons?: TemplateRef<CellContext<Entity>>;

  /** All have one button: it keeps the focus when the field that was just left makes the row valid. */
  protected actionOf(row: TableElement<Entity>): RowAction {
    const table = this.table();
    const isNew = row.id === NEW_ROW_ID;
    if (row.validator?.invalid) {
      const run = (event: Event) => table.cancelOrDelete(event, row);
      return isNew
        ? { icon: 'delete_outline', text: 'COMMON.BTN_DELETE', run }
        : { icon: 'undo', text: 'COMMON.BTN_UNDO', run };
    }
    return isNew
      ? { icon: 'add', text: 'COMMON.BTN_ADD', run: (event) => table.confirmAndAddRow(event, row) }
      : {
          icon: 'check',
          text: 'COMMON.BTN_VALIDATE',
          run: (event) => table.confirmEditCreate(event, row),
        };
  }
}
