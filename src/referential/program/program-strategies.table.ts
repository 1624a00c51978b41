/*
 * Lists the strategies of one program, sorted by ascending id, from rows that are read as
 * read-only. The program comes in as an input, and setProgram turns its id into the levelId of the
 * filter, which narrows the rows to that program. Automatic loading is off, so the first load is
 * asked for on init, and only if a program is there.
 */
import { booleanAttribute, Directive, inject, Input, OnInit } from '@angular/core';
import { ENVIRONMENT } from '@core/config/environment';
import { isNil } from '@core/functions';
import { ReferentialFilter } from '@core/model/referential-filter';
import { Program } from '@referential/model/program';
import { Strategy } from '@referential/model/strategy';
import { AppTable, RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { EntitiesTableDataSource, RowsDataService } from '@shared/table/entities-table-data-source';

/**
 * Base of the lists of a program's strategies. They are edited on pages of their own, which the program's page opens;
 * here they can only be deleted, at once.
 */
@Directive()
export abstract class ProgramStrategiesTable<T extends Strategy>
  extends AppTable<T, ReferentialFilter>
  implements OnInit
{
  @Input({ transform: booleanAttribute }) canEdit = false;
  @Input({ transform: booleanAttribute }) canDelete = false;

  private shownProgram?: Program;

  protected constructor(
    columns: string[],
    dataType: new () => T,
    dataService: RowsDataService<T, ReferentialFilter>,
    filter?: ReferentialFilter,
  ) {
    const { production } = inject(ENVIRONMENT);
    super(
      [...RESERVED_START_COLUMNS, ...columns, ...RESERVED_END_COLUMNS],
      new EntitiesTableDataSource(dataType, dataService, null, {
        suppressErrors: production,
        dataServiceOptions: { readOnly: true },
      }),
      filter,
    );
    this.debug = !production;
    this.autoLoad = false;
    this.confirmBeforeDelete = true;
    this.saveBeforeDelete = false;
    this.saveBeforeFilter = false;
    this.saveBeforeSort = false;
    this.defaultSortBy = 'id';
    this.defaultSortDirection = 'asc';
    this.setShowColumn('actions', false);
  }

  /** After a save, its page gives another object: the strategies are read again. */
  @Input()
  set program(program: Program | null | undefined) {
    // An empty value is ignored, so the last program and its filter stay in place.
    if (program) this.setProgram(program);
  }
  get program(): Program | undefined {
    return this.shownProgram;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    // Angular binds inputs before this hook, so a program given from the start is already known
    // here.
    if (this.program) this.onRefresh.emit();
  }

  setProgram(program: Program): void {
    // A program without an id has nothing to filter by. The comparison is by object and not by id:
    // the same object again is ignored, while a reloaded program 12 replaces the former program 12
    // and sets the filter anew.
    if (isNil(program.id) || program === this.program) return;
    this.shownProgram = program;
    void this.setFilter({ ...this.filter, levelId: program.id });
  }
}
