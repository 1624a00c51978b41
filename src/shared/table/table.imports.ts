import { SharedModule } from '@shared/shared.module';
import { ActionsColumnComponent } from '@shared/table/actions-column.component';
import { CellInputComponent } from '@shared/table/cell-input.component';
import { CommentIconComponent } from '@shared/table/comment-icon.component';
import { ConfirmOnEnterDirective } from '@shared/table/confirm-on-enter.directive';
import { SelectColumnComponent } from '@shared/table/select-column.component';
import { TableColumnDirective } from '@shared/table/table-column.directive';
import { TablePaginatorComponent } from '@shared/table/table-paginator.component';
import { TableToolbarComponent } from '@shared/table/table-toolbar.component';
import { TableViewComponent } from '@shared/table/table-view.component';

/** What the template of a concrete table needs. */
export const TABLE_IMPORTS = [
  ActionsColumnComponent,
  CellInputComponent,
  CommentIconComponent,
  ConfirmOnEnterDirective,
  SelectColumnComponent,
  SharedModule,
  TableColumnDirective,
  TablePaginatorComponent,
  TableToolbarComponent,
  TableViewComponent,
] as const;
