import { booleanAttribute, ChangeDetectionStrategy, Component, inject, Input } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { MatFormFieldModule } from '@angular/material/form-field';
import { MatIconModule } from '@angular/material/icon';
import { MatInputModule } from '@angular/material/input';
import { TranslatePipe } from '@ngx-translate/core';
import { ENVIRONMENT } from '@core/config/environment';
import { TranslateHtmlPipe } from '@core/pipes/translate.pipes';
import { StatusLabelComponent } from '@referential/form/status-label.component';
import { Pmfm } from '@referential/model/pmfm';
import { PmfmFilter } from '@referential/services/pmfm.service';
import { ClearButtonComponent } from '@shared/forms/clear-button.component';
import { FilterPanel } from '@shared/forms/filter-panel';
import { AppTable, RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { TABLE_IMPORTS } from '@shared/table/table.imports';

/** What a PMFM consists of, besides its parameter. */
const PARTS = ['unit', 'matrix', 'fraction', 'method'];

/** PMFMs to pick from, with a search. Its owner gives the data source and asks for the first load. */
@Component({
  selector: 'app-pmfms-table',
  templateUrl: './pmfms.table.html',
  styleUrl: './referential-ref.table.scss',
  imports: [
    ClearButtonComponent,
    MatFormFieldModule,
    MatIconModule,
    MatInputModule,
    ReactiveFormsModule,
    StatusLabelComponent,
    TABLE_IMPORTS,
    TranslateHtmlPipe,
    TranslatePipe,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PmfmsTable extends AppTable<Pmfm, PmfmFilter> {
  @Input({ transform: booleanAttribute }) showToolbar = false;
  @Input({ transform: booleanAttribute }) showFilter = true;

  readonly filterForm = new FormGroup({ searchText: new FormControl<string | null>(null) });
  protected readonly filterPanel = new FilterPanel<PmfmFilter>(this, this.filterForm, {
    toFilter: (search) => ({ ...this.filter, ...search }),
    reloadOnChange: () => this.mobile,
  });

  constructor() {
    super([...RESERVED_START_COLUMNS, 'name', ...PARTS, 'status', ...RESERVED_END_COLUMNS]);
    this.i18nColumnPrefix = 'REFERENTIAL.';
    this.autoLoad = false;
    this.defaultSortBy = 'id';
    this.defaultSortDirection = 'asc';
    this.debug = !inject(ENVIRONMENT).production;
    this.setShowColumn('actions', false);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.registerSubscription(this.filterPanel.start());
  }

  override getI18nColumnName(column: string): string {
    return PARTS.includes(column)
      ? `REFERENTIAL.PMFM.${column.toUpperCase()}`
      : super.getI18nColumnName(column);
  }
}
