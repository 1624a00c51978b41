/*
 * Lists the past and present periods of one vessel, for its features and for its registration. The
 * shared base class builds the data source and the common columns, and each table adds its
 * service, its label prefix and its own columns. Nothing is loaded until a filter with a vessel's
 * id is set from outside.
 */
import { Component, Directive, inject, Type } from '@angular/core';
import { AccountService } from '@core/account/account.service';
import { ENVIRONMENT } from '@core/config/environment';
import { Entity } from '@core/model';
import { TypedNumberPipe } from '@core/pipes/number.pipes';
import { TableDataService } from '@core/services/data-service';
import { AppTable } from '@shared/table/app-table';
import { EntitiesTableDataSource } from '@shared/table/entities-table-data-source';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { ErrorLineComponent } from '@shared/toolbar/error-line.component';
import { VesselFeatures } from '@vessel/model/vessel-features';
import { VesselRegistration } from '@vessel/model/vessel-registration';
import {
  VesselFeaturesHistoryService,
  VesselHistoryFilter,
  VesselRegistrationHistoryService,
} from '@vessel/services/vessel-history.service';

/** There is no paginator: every period must be in the first answer. */
const ALL_PERIODS = 1000;

/** The periods of the vessel that the filter names, the newest first. They are only read here. */
@Directive()
abstract class VesselHistoryTable<T extends Entity> extends AppTable<T, VesselHistoryFilter> {
  protected abstract readonly title: string;
  readonly isAdmin = inject(AccountService).isAdmin();

  /**
   * The columns passed in come after the id and the two dates, in the order given.
   */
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
    // The history services throw when the filter has no vesselId, so loading must wait for
    // setFilter.
    this.autoLoad = false;
    this.defaultPageSize = ALL_PERIODS;
    this.defaultSortBy = 'startDate';
    // Without this the service would sort ascending, which is its own default, and the oldest
    // period would come first.
    this.defaultSortDirection = 'desc';
    // The column exists for everybody and is merely hidden from those who are not administrators.
    // isAdmin is already set here, since field initialisers run right after super returns.
    this.setShowColumn('id', this.isAdmin);
  }
}

/** What a vessel was like, period by period. */
@Component({
  selector: 'app-vessel-features-history-table',
  templateUrl: './vessel-history.table.html',
  styleUrl: './vessel-history.table.scss',
  imports: [TABLE_IMPORTS, TypedNumberPipe],
})
export class VesselFeaturesHistoryTable extends VesselHistoryTable<VesselFeatures> {
  /**
   * Both tables use the same template, so their headings have to differ through this key.
   */
  protected readonly title = 'VESSEL.HISTORY.FEATURES';

  constructor() {
    super(VesselFeatures, inject(VesselFeaturesHistoryService), 'VESSEL.FEATURES.', [
      'exteriorMarking',
      'name',
      'administrativePower',
      'lengthOverAll',
      'grossTonnageGt',
      'basePortLocation',
      'comments',
    ]);
  }
}

/** Where and under which codes it was registered. */
@Component({
  selector: 'app-vessel-registration-history-table',
  templateUrl: './vessel-history.table.html',
  styleUrl: './vessel-history.table.scss',
  imports: [ErrorLineComponent, TABLE_IMPORTS, TypedNumberPipe],
})
export class VesselRegistrationHistoryTable extends VesselHistoryTable<VesselRegistration> {
  protected readonly title = 'VESSEL.HISTORY.REGISTRATIONS';

  constructor() {
    // Only the national code and the place are columns here; the international code is not shown.
    super(VesselRegistration, inject(VesselRegistrationHistoryService), 'VESSEL.REGISTRATION.', [
      'registrationCode',
      'registrationLocation',
    ]);
  }
}
