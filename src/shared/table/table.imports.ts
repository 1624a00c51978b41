import { MatPaginatorModule } from '@angular/material/paginator';
import { MatSortModule } from '@angular/material/sort';
import { MatTableModule } from '@angular/material/table';
import { ActionsColumnComponent } from './actions-column.component';
import { SelectColumnComponent } from './select-column.component';
import { TableColumnComponent } from './table-column.component';
import { TableRowDirective } from './table-row.directive';
import { TableToolbarComponent } from './table-toolbar.component';
import { TableViewComponent } from './table-view.component';

/** What the template of a concrete table needs. */
export const TABLE_IMPORTS = [
  ActionsColumnComponent,
  MatPaginatorModule,
  MatSortModule,
  MatTableModule,
  SelectColumnComponent,
  TableColumnComponent,
  TableRowDirective,
  TableToolbarComponent,
  TableViewComponent,
] as const;
