import { booleanAttribute, ChangeDetectionStrategy, Component, input } from '@angular/core';
import { MatIcon } from '@angular/material/icon';
import { Entity } from '@core/model';
import { TranslateHtmlPipe } from '@core/pipes/translate.pipes';
import { IconButtonComponent } from '@shared/toolbar/icon-button.component';
import { ReconnectButtonComponent } from '@shared/toolbar/reconnect-button.component';
import { AppTable } from './app-table';

/**
 * The buttons above a table: add and refresh, or delete while rows are selected, then the table's own buttons, its
 * error and the choice of columns. On a phone, rows are added by a button at the bottom of the page.
 */
@Component({
  selector: 'app-table-toolbar',
  template: `
    <ng-content select="[start]" />
    @if (table().selection.isEmpty()) {
      @if (canAdd() && table().takesRows) {
        <app-icon-button
          icon="add"
          text="COMMON.BTN_ADD"
          class="hidden-xs hidden-sm hidden-mobile"
          (click)="table().addRow($event)"
        />
      }
      @if (canRefresh()) {
        <app-icon-button icon="refresh" text="COMMON.BTN_REFRESH" (click)="table().refresh()" />
      }
    } @else if (canDelete() && table().enabled) {
      <app-icon-button
        icon="delete"
        text="COMMON.BTN_DELETE"
        [disabled]="table().busy"
        [class]="deleteClass()"
        (click)="table().deleteSelection($event)"
      />
    }
    <ng-content />
    <div class="table-error" role="alert">
      @if (table().error; as error) {
        <div class="error-line">
          <mat-icon aria-hidden="true">error_outline</mat-icon>
          <span [innerHTML]="error | translateHtml: table().errorParams"></span>
          <app-reconnect-button [error]="error" />
        </div>
      }
    </div>
    <ng-content select="[end]" />
    @if (canSelectColumns()) {
      <app-icon-button
        icon="more_vert"
        text="COMMON.DISPLAYED_COLUMNS"
        (click)="table().openSelectColumnsModal($event)"
      />
    }
  `,
  host: { role: 'toolbar' },
  imports: [IconButtonComponent, MatIcon, ReconnectButtonComponent, TranslateHtmlPipe],
  // Shows the state of its table, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class TableToolbarComponent<T extends Entity, F> {
  readonly table = input.required<AppTable<T, F>>();
  readonly canAdd = input(false, { transform: booleanAttribute });
  readonly canDelete = input(false, { transform: booleanAttribute });
  /** Says on which screens rows can be deleted, such as "hidden-xs". */
  readonly deleteClass = input('');
  readonly canRefresh = input(true, { transform: booleanAttribute });
  /** False: the table has a menu of its own, which offers it. */
  readonly canSelectColumns = input(true, { transform: booleanAttribute });
}
