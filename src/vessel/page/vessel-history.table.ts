import { Directive, inject, Type } from '@angular/core';
import { AccountService } from '@core/account/account.service';
import { ENVIRONMENT } from '@core/config/environment';
import { Entity } from '@core/model';
import { TableDataService } from '@core/services/data-service';
import { AppTable } from '@shared/table/app-table';
import { EntitiesTableDataSource } from '@shared/table/entities-table-data-source';
import { VesselHistoryFilter } from '@vessel/services/vessel-history.service';

/** There is no paginator: every period must be in the first answer. */
const ALL_PERIODS = 1000;

/** The periods of the vessel that the filter names, the newest first. They are only read here. */
@Directive()
export abstract class VesselHistoryTable<T extends Entity> extends AppTable<
  T,
  VesselHistoryFilter
> {
  readonly isAdmin = inject(AccountService).isAdmin();

  protected constructor(
    dataType: Type<T>,
    service: TableDataService<T, VesselHistoryFilter>,
    i18nColumnPrefix: string,
    columns: string[],
  ) {
    super(
      ['id', 'startDate', 'endDate', ...columns],
      new EntitiesTableDataSource<T, VesselHistoryFilter>(dataType, service, null, {
        suppressErrors: inject(ENVIRONMENT).production,
      }),
    );
    this.i18nColumnPrefix = i18nColumnPrefix;
    this.autoLoad = false;
    this.defaultPageSize = ALL_PERIODS;
    this.defaultSortBy = 'startDate';
    this.defaultSortDirection = 'desc';
    this.setShowColumn('id', this.isAdmin);
  }
}
