/*
 * Holds a list of reference records in memory while the surrounding editor is open, and lets the
 * user edit them in the rows. An in-memory service built in the constructor sorts them, and the
 * shared reference validator checks them. The kind of record is kept in the filter, from where
 * each new row gets it.
 */
import { Component, inject, Input, OnInit } from '@angular/core';
import { ENVIRONMENT } from '@core/config/environment';
import { isNotNil } from '@core/functions';
import { Referential, StatusIds } from '@core/model';
import { ReferentialFilter } from '@core/model/referential-filter';
import { ReferentialValidatorService } from '@referential/form/referential.validator';
import { StatusLabelComponent } from '@referential/form/status-label.component';
import { StatusSelectComponent } from '@referential/form/status-select.component';
import { AppInMemoryTable } from '@shared/table/app-in-memory-table';
import { RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { InMemoryEntitiesService } from '@shared/table/in-memory-entities.service';
import { ShowsColumn } from '@shared/table/shows-column';
import { TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { ValidatorService } from '@shared/table/validator.service';

const TEXT_COLUMNS = ['label', 'name', 'description'] as const;

/** Edits the reference records that belong to the record of an editor, such as the values of a parameter. */
@Component({
  selector: 'app-simple-referential-table',
  templateUrl: './simple-referential.table.html',
  styleUrl: './simple-referential.table.scss',
  imports: [StatusLabelComponent, StatusSelectComponent, TABLE_IMPORTS],
  providers: [{ provide: ValidatorService, useExisting: ReferentialValidatorService }],
})
export class SimpleReferentialTable
  extends AppInMemoryTable<Referential, ReferentialFilter>
  implements OnInit
{
  /** True: sorted by identifier, or not at all, the rows follow their rank. Unless given, they do. */
  @Input() hasRankOrder?: boolean;

  /**
   * Also switches on the debug mode in the constructor.
   */
  protected readonly canRefresh = !inject(ENVIRONMENT).production;
  protected readonly textColumns = TEXT_COLUMNS;

  constructor() {
    // The type is written out because the callback names the constant that is being defined, which
    // rules out inferring it. The callback runs only on sorting, when the constant is set.
    const service: InMemoryEntitiesService<Referential, ReferentialFilter> =
      new InMemoryEntitiesService(Referential, {
        // The column 'status' is sorted by the field 'statusId'; other columns bear the name of
        // their field.
        onSort: (rows, sortBy, direction) =>
          service.sort(rows, sortBy === 'status' ? 'statusId' : sortBy, direction),
      });
    // The arrow function puts off the use of 'this', which can't be read before this call returns.
    super(
      [
        ...RESERVED_START_COLUMNS,
        ...TEXT_COLUMNS,
        'status',
        'updateDate',
        'comments',
        ...RESERVED_END_COLUMNS,
      ],
      Referential,
      service,
      inject(ValidatorService),
      { suppressErrors: true, onRowCreated: (row) => this.prepareRow(row) },
      { entityName: 'Program' },
    );
    this.i18nColumnPrefix = 'REFERENTIAL.';
    this.inlineEdition = true;
    this.confirmBeforeDelete = true;
    // Only a default: Angular sets inputs after the constructor, so a template can still show the
    // column.
    this.showUpdateDateColumn = false;
    this.debug = this.canRefresh;
  }

  /** Given to every new row. */
  @Input()
  set entityName(entityName: string | undefined) {
    // The spread keeps the other criteria. No second copy of the name exists that could differ
    // from the filter.
    void this.setFilter({ ...this.filter, entityName });
  }
  get entityName(): string | undefined {
    return this.filter?.entityName;
  }

  /**
   * Declared only, as a real field on the instance would hide an accessor that the decorator puts
   * on the prototype.
   */
  @Input()
  @ShowsColumn('updateDate')
  declare showUpdateDateColumn: boolean;

  override ngOnInit(): void {
    // Set before the base class starts. False is passed on as well; only null or undefined leaves
    // the service's own setting.
    if (isNotNil(this.hasRankOrder)) this.memoryDataService.hasRankOrder = this.hasRankOrder;
    super.ngOnInit();
  }

  /**
   * Without a validator, a row stays as it was created.
   */
  private prepareRow(row: TableElement<Referential>): void {
    row.validator?.patchValue({ entityName: this.entityName, statusId: StatusIds.ENABLE });
  }
}
