import { ChangeDetectionStrategy, Component } from '@angular/core';
import { MatCheckbox } from '@angular/material/checkbox';
import { MatTableModule } from '@angular/material/table';
import { TranslatePipe } from '@ngx-translate/core';
import { Entity } from '@core/model';
import { TableColumnBase } from './table-column.base';

/** The column "select": check boxes for each row and for all. */
@Component({
  selector: 'app-select-column',
  template: `
    <ng-container matColumnDef>
      <th mat-header-cell *matHeaderCellDef class="app-narrow-cell">
        <mat-checkbox
          [checked]="table().selection.hasValue() && table().isAllSelected()"
          [indeterminate]="table().selection.hasValue() && !table().isAllSelected()"
          [aria-label]="'COMMON.SELECT_ALL' | translate"
          (change)="table().masterToggle()"
        />
      </th>
      <td
        mat-cell
        *matCellDef="let row"
        class="app-narrow-cell"
        (click)="$event.stopPropagation()"
        (keydown)="$event.stopPropagation()"
      >
        <mat-checkbox
          [checked]="table().selection.isSelected(row)"
          [aria-label]="'COMMON.SELECT_ROW' | translate"
          (change)="table().selection.toggle(row)"
        />
      </td>
    </ng-container>
  `,
  imports: [MatCheckbox, MatTableModule, TranslatePipe],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SelectColumnComponent<T extends Entity, F> extends TableColumnBase<T, F> {
  protected readonly columnName = 'select';
}
