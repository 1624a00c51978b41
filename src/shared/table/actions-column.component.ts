import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, ContentChild, TemplateRef } from '@angular/core';
import { MatIconButton } from '@angular/material/button';
import { MatIcon } from '@angular/material/icon';
import { MatProgressSpinner } from '@angular/material/progress-spinner';
import { MatTableModule } from '@angular/material/table';
import { TranslatePipe } from '@ngx-translate/core';
import { Entity } from '@core/model';
import { TableColumnBase } from './table-column.base';
import { CellContext } from './table-column.component';
import { NEW_ROW_ID } from './table-element';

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
          } @else if (row.validator?.invalid) {
            @let undo = row.id === newRowId ? 'COMMON.BTN_DELETE' : 'COMMON.BTN_UNDO';
            <button
              mat-icon-button
              type="button"
              [title]="undo | translate"
              [attr.aria-label]="undo | translate"
              (click)="table().cancelOrDelete($event, row)"
            >
              <mat-icon>{{ row.id === newRowId ? 'delete_outline' : 'undo' }}</mat-icon>
            </button>
          } @else if (row.id === newRowId) {
            <button
              mat-icon-button
              type="button"
              [title]="'COMMON.BTN_ADD' | translate"
              [attr.aria-label]="'COMMON.BTN_ADD' | translate"
              (click)="table().confirmAndAddRow($event, row)"
            >
              <mat-icon>add</mat-icon>
            </button>
          } @else {
            <button
              mat-icon-button
              type="button"
              [title]="'COMMON.BTN_VALIDATE' | translate"
              [attr.aria-label]="'COMMON.BTN_VALIDATE' | translate"
              (click)="table().confirmEditCreate($event, row)"
            >
              <mat-icon>check</mat-icon>
            </button>
          }
        }
      </td>
    </ng-container>
  `,
  imports: [
    NgTemplateOutlet,
    MatIcon,
    MatIconButton,
    MatProgressSpinner,
    MatTableModule,
    TranslatePipe,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ActionsColumnComponent<T extends Entity, F> extends TableColumnBase<T, F> {
  protected readonly columnName = 'actions';
  protected readonly newRowId = NEW_ROW_ID;
  @ContentChild(TemplateRef, { static: true })
  protected readonly buttons?: TemplateRef<CellContext<T>>;
}
