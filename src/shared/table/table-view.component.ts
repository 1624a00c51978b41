import {
  AfterViewInit,
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  input,
  ViewChild,
  ViewEncapsulation,
} from '@angular/core';
import { MatSort } from '@angular/material/sort';
import { MatTable } from '@angular/material/table';
import { Entity } from '@core/model';
import { SharedModule } from '@shared/shared.module';
import type { AppTable } from './app-table';
import type { TableColumnDirective } from './table-column.directive';
import { TableFrame } from './table-frame';
import { TableRowDirective } from './table-row.directive';
import { TableRows } from './table-rows.directive';

/**
 * The rows of an `AppTable`, in the columns that stand inside. Scrolls them under a header that stays, and shows that
 * they load or that there are none. Texts inside with the attribute `empty` say what the empty list is for.
 */
@Component({
  selector: 'app-table-view',
  templateUrl: './table-view.component.html',
  styleUrl: './table.scss',
  encapsulation: ViewEncapsulation.None,
  imports: [SharedModule, TableRowDirective, TableRows],
  // Shows the state of its table, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class TableViewComponent<T extends Entity = Entity, F = unknown>
  extends TableFrame<AppTable<T, F>>
  implements AfterViewInit
{
  /** The column by which the rows are sorted when neither the user nor the table has chosen one. */
  readonly sortBy = input('');
  /** Names of the columns whose headers stand above the others', each over several of them. */
  readonly groups = input<string[]>();
  readonly hasHeader = input(true);
  readonly stickyHeader = input(true);
  /** Rows are only read: a click does nothing. */
  readonly plain = input(false, { transform: booleanAttribute });

  /** Join by themselves, before the table is drawn. */
  readonly columns = new Set<TableColumnDirective>();
  @ViewChild(MatTable, { static: true }) readonly matTable!: MatTable<unknown>;
  @ViewChild(MatSort, { static: true }) private readonly sort!: MatSort;

  ngAfterViewInit(): void {
    this.table().sort = this.sort;
  }
}
