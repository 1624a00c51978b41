import { Component, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { MatTableModule } from '@angular/material/table';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { TableColumnBase } from './table-column.base';

/**
 * The column "select": check boxes for each row and for all. They are those of the browser: hundreds of the control
 * kit's own would slow the table down.
 */
@Component({
  selector: 'app-select-column',
  template: `
    <ng-container matColumnDef>
      <th mat-header-cell *matHeaderCellDef class="narrow" [class]="cellClass()">
        @let some = table().selection.hasValue();
        @let all = some && table().isAllSelected();
        <label>
          <input
            type="checkbox"
            [checked]="all"
            [disabled]="table().busy"
            [indeterminate]="some && !all"
            [attr.aria-label]="'COMMON.SELECT_ALL' | translate"
            (change)="table().masterToggle()"
          />
        </label>
      </th>
      <td
        mat-cell
        *matCellDef="let row"
        class="narrow"
        [class]="cellClass()"
        (click)="$event.stopPropagation()"
      >
        <label>
          <input
            type="checkbox"
            [checked]="table().selection.isSelected(row)"
            [attr.aria-label]="rowLabel()"
            (change)="table().selection.toggle(row)"
          />
        </label>
      </td>
    </ng-container>
  `,
  imports: [MatTableModule, TranslatePipe],
})
export class SelectColumnComponent extends TableColumnBase {
  protected readonly columnName = 'select';
  /** Translated once, and not for each row. */
  protected readonly rowLabel = toSignal<string>(
    inject(TranslateService).stream('COMMON.SELECT_ROW'),
  );
}
