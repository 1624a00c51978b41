import { booleanAttribute, ChangeDetectionStrategy, Component, input } from '@angular/core';
import { MatIconButton } from '@angular/material/button';
import { MatIcon } from '@angular/material/icon';
import { Entity } from '@core/model';
import { TranslateHtmlPipe } from '@core/pipes/translate.pipes';
import { TitleDirective } from '@shared/toolbar/title.directive';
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
        <button
          mat-icon-button
          type="button"
          class="hidden-xs hidden-sm hidden-mobile"
          appTitle="COMMON.BTN_ADD"
          (click)="table().addRow($event)"
        >
          <mat-icon>add</mat-icon>
        </button>
      }
      @if (canRefresh()) {
        <button
          mat-icon-button
          type="button"
          appTitle="COMMON.BTN_REFRESH"
          (click)="table().refresh()"
        >
          <mat-icon>refresh</mat-icon>
        </button>
      }
    } @else if (canDelete() && table().enabled) {
      <button
        mat-icon-button
        type="button"
        [class]="deleteClass()"
        [disabled]="table().busy"
        appTitle="COMMON.BTN_DELETE"
        (click)="table().deleteSelection($event)"
      >
        <mat-icon>delete</mat-icon>
      </button>
    }
    <ng-content />
    <div class="table-error" role="alert">
      @if (table().error; as error) {
        <div class="error-line">
          <mat-icon aria-hidden="true">error_outline</mat-icon>
          <span [innerHTML]="error | translateHtml: table().errorParams"></span>
        </div>
      }
    </div>
    <ng-content select="[end]" />
    @if (canSelectColumns()) {
      <button
        mat-icon-button
        type="button"
        appTitle="COMMON.DISPLAYED_COLUMNS"
        (click)="table().openSelectColumnsModal($event)"
      >
        <mat-icon>more_vert</mat-icon>
      </button>
    }
  `,
  host: { role: 'toolbar' },
  imports: [MatIcon, MatIconButton, TitleDirective, TranslateHtmlPipe],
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
