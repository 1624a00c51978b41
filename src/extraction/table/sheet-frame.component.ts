import { ChangeDetectionStrategy, Component, ContentChild, ViewEncapsulation } from '@angular/core';
import { MatProgressBar } from '@angular/material/progress-bar';
import { MatTable } from '@angular/material/table';
import { TranslatePipe } from '@ngx-translate/core';
import { TranslateHtmlPipe } from '@core/pipes/translate.pipes';
import { ShownTable, TableFrame } from '@shared/table/table-frame';

/** The frame around a sheet, whose rows are plain texts: thousands of cells are drawn in the shortest way. */
@Component({
  selector: 'app-sheet-frame',
  template: `
    @if (table().loading) {
      <mat-progress-bar mode="indeterminate" [attr.aria-label]="'COMMON.LOADING' | translate" />
    }
    <ng-content />
    @if (table().loaded && table().visibleRowCount === 0 && !table().error) {
      <div class="table-empty">
        <p [innerHTML]="emptyText() | translateHtml"></p>
      </div>
    }
  `,
  styleUrl: '../../shared/table/table.scss',
  encapsulation: ViewEncapsulation.None,
  imports: [MatProgressBar, TranslateHtmlPipe, TranslatePipe],
  // Shows the state of its table, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class SheetFrameComponent extends TableFrame<ShownTable> {
  @ContentChild(MatTable) protected readonly matTable?: MatTable<unknown>;
}
