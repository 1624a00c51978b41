/*
 * Turns a list of text columns into a searchable table with one shared template. Subclasses pass
 * their columns to the constructor, which adds the reserved and status columns and sets defaults
 * that they may change afterwards. The search form feeds a filter panel that merges its text into
 * the current filter, and the panel starts once the base table is initialised.
 */
import { booleanAttribute, Directive, inject, Input, OnInit } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { ENVIRONMENT } from '@core/config/environment';
import { Entity } from '@core/model';
import { ReferentialFilter } from '@core/model/referential-filter';
import { StatusLabelComponent } from '@referential/form/status-label.component';
import { ClearButtonComponent } from '@shared/forms/clear-button.component';
import { FilterPanel } from '@shared/forms/filter-panel';
import { AppTable, RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { ShowsColumn } from '@shared/table/shows-column';
import { TABLE_IMPORTS } from '@shared/table/table.imports';

/**
 * One column: `name` identifies it among the table's columns, and `textOf` may return undefined
 * where a record has nothing to show.
 */
export interface TextColumn<T> {
  name: string;
  cellClass?: string;
  sortable?: boolean;
  textOf: (record: T) => string | undefined;
}

/** What `select.table.html` needs. */
export const SELECT_TABLE_IMPORTS = [
  ClearButtonComponent,
  StatusLabelComponent,
  TABLE_IMPORTS,
] as const;

/**
 * Base of the tables of references to pick from, with a search. Their owner gives the data source and asks for the first
 * load.
 */
@Directive()
export abstract class SelectTable<T extends Entity, F extends ReferentialFilter>
  extends AppTable<T, F>
  implements OnInit
{
  @Input({ transform: booleanAttribute }) showToolbar = false;
  @Input({ transform: booleanAttribute }) showFilter = true;
  /** False: a click on a row chooses it. */
  @Input({ transform: booleanAttribute })
  @ShowsColumn('select')
  declare showSelectColumn: boolean;

  /**
   * Has to be declared before the panel, which receives this form when the fields are initialised
   * in order.
   */
  readonly filterForm = new FormGroup({ searchText: new FormControl<string | null>(null) });
  protected readonly filterPanel = new FilterPanel<F>(this, this.filterForm, {
    // The search comes last and so replaces its old text, while other criteria such as the entity
    // name stay.
    toFilter: (search) => ({ ...this.filter, ...search }) as F,
    // A function, so the platform is looked up when the panel asks, not when it is built.
    reloadOnChange: () => this.mobile,
  });

  protected constructor(protected readonly textColumns: TextColumn<T>[]) {
    const names = textColumns.map(({ name }) => name);
    // With 'label' and 'name' the order is: reserved start, label, name, status, reserved end.
    super([...RESERVED_START_COLUMNS, ...names, 'status', ...RESERVED_END_COLUMNS]);
    this.i18nColumnPrefix = 'REFERENTIAL.';
    this.autoLoad = false;
    // A subclass changes the order by assigning it after its own super() call.
    this.defaultSortBy = 'id';
    this.defaultSortDirection = 'asc';
    this.debug = !inject(ENVIRONMENT).production;
    this.setShowColumn('actions', false);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    // Registering the subscription leaves it to the table to end it.
    this.registerSubscription(this.filterPanel.start());
  }
}
