/*
 * Sets up the shared selection table with a label and a name column, and lets the host choose the
 * kind of records through an input that is kept within the table's filter.
 */
import { Component, Input } from '@angular/core';
import { ReferentialRef } from '@core/model';
import { ReferentialRefFilter } from '@referential/services/referential-ref.service';
import { SELECT_TABLE_IMPORTS, SelectTable } from './select.table';

/** Light reference records to pick from. */
@Component({
  selector: 'app-referential-ref-table',
  templateUrl: './select.table.html',
  styleUrl: './select.table.scss',
  imports: [SELECT_TABLE_IMPORTS],
})
export class ReferentialRefTable extends SelectTable<ReferentialRef, ReferentialRefFilter> {
  constructor() {
    super([
      { name: 'label', sortable: true, textOf: ({ label }) => label },
      { name: 'name', cellClass: 'wide', textOf: ({ name }) => name },
    ]);
  }

  @Input()
  set entityName(entityName: string | undefined) {
    // Setting the same name again does nothing. A new one keeps the other criteria of the filter.
    if (entityName !== this.entityName) void this.setFilter({ ...this.filter, entityName });
  }
  get entityName(): string | undefined {
    return this.filter?.entityName;
  }
}
