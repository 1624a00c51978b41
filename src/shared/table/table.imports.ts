import { MatPaginatorModule } from '@angular/material/paginator';
import { MatSortModule } from '@angular/material/sort';
import { MatTableModule } from '@angular/material/table';
import { PaginatorLabels } from '@shared/paginator-i18n';
import { ActionsColumnComponent } from '@shared/table/actions-column.component';
import { CommentIconComponent } from '@shared/table/comment-icon.component';
import { SelectColumnComponent } from '@shared/table/select-column.component';
import { TableColumnComponent } from '@shared/table/table-column.component';
import { TableRowDirective } from '@shared/table/table-row.directive';
import { TableToolbarComponent } from '@shared/table/table-toolbar.component';
import { TableViewComponent } from '@shared/table/table-view.component';

/** What the template of a concrete table needs. */
export const TABLE_IMPORTS = [
  ActionsColumnComponent,
  CommentIconComponent,
  MatPaginatorModule,
  MatSortModule,
  MatTableModule,
  PaginatorLabels,
  SelectColumnComponent,
  TableColumnComponent,
  TableRowDirective,
  TableToolbarComponent,
  TableViewComponent,
] as const;
