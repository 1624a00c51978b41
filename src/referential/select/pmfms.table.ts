/*
 * Sets up the shared selection table for PMFMs. The constructor describes the text columns and the
 * initial order, and the header lookup sends the names of parts to translations of their own.
 */
import { Component } from '@angular/core';
import { Pmfm } from '@referential/model/pmfm';
import { INDIVIDUALS_FIRST, PmfmFilter } from '@referential/services/pmfm.service';
import { SELECT_TABLE_IMPORTS, SelectTable } from './select.table';

/** What a PMFM consists of, besides its parameter. */
const PARTS = ['unit', 'matrix', 'fraction', 'method'];

/** PMFMs to pick from: what is measured on individuals stands before what is measured on batches. */
@Component({
  selector: 'app-pmfms-table',
  templateUrl: './select.table.html',
  styleUrl: './select.table.scss',
  imports: [SELECT_TABLE_IMPORTS],
})
export class PmfmsTable extends SelectTable<Pmfm, PmfmFilter> {
  constructor() {
    // A PMFM without one of these parts gives undefined as its text instead of failing.
    super([
      { name: 'name', cellClass: 'wide', textOf: ({ parameter }) => parameter?.name },
      { name: 'unit', textOf: ({ unit }) => unit?.label },
      { name: 'matrix', sortable: true, textOf: ({ matrix }) => matrix?.name },
      { name: 'fraction', textOf: ({ fraction }) => fraction?.name },
      { name: 'method', textOf: ({ method }) => method?.name },
    ]);
    // Has to follow super(), whose constructor sets the order to ascending 'id' and would
    // overwrite this one.
    this.defaultSortBy = INDIVIDUALS_FIRST.by;
    this.defaultSortDirection = INDIVIDUALS_FIRST.direction;
  }

  /**
   * 'unit' becomes 'REFERENTIAL.PMFM.UNIT', while 'name' is left to the base class.
   */
  override getI18nColumnName(column: string): string {
    return PARTS.includes(column)
      ? `REFERENTIAL.PMFM.${column.toUpperCase()}`
      : super.getI18nColumnName(column);
  }
}
