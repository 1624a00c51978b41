import { AsyncPipe } from '@angular/common';
import { Component, inject, OnInit } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonContent, IonFooter } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { map } from 'rxjs';
import { AppInstallUpgradeCard } from '@app/install/install-upgrade-card.component';
import { openModal } from '@app/open-modal';
import { ConfigService } from '@core/config/config.service';
import { ENVIRONMENT } from '@core/config/environment';
import { TripConfigOptions } from '@core/config/trip-config';
import { startOfLocalDay } from '@core/functions';
import { Person, personsToString, ReferentialRef } from '@core/model';
import { LocationLevelIds } from '@core/model/model-constants';
import { DateFormatPipe } from '@core/pipes/date.pipes';
import { MathAbsPipe } from '@core/pipes/number.pipes';
import { ReferentialToStringPipe } from '@core/pipes/referential-to-string.pipe';
import { SharedValidators } from '@core/validators/shared-validators';
import { SynchronizationStatus } from '@data/model/synchronization-status';
import { DataStateComponent } from '@data/quality/data-state.component';
import { ImportProgressComponent } from '@data/table/import-progress.component';
import { AppRootTable, PrepareOfflineOptions } from '@data/table/root-table';
import { RootTableMenuComponent } from '@data/table/root-table-menu.component';
import { StatusChoiceComponent } from '@data/table/status-choice.component';
import { SynchronizeButtonComponent } from '@data/table/synchronize-button.component';
import { ObservedLocationsPageSettingsEnum } from '@observation/observed-locations-page-settings';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { MatAutocompleteField } from '@shared/fields/autocomplete.field';
import { MatDateField } from '@shared/fields/date.field';
import { FilterButtonComponent } from '@shared/forms/filter-button.component';
import { FilterFormComponent } from '@shared/forms/filter-form.component';
import { RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { AddButtonComponent } from '@shared/toolbar/add-button.component';
import { ToolbarComponent } from '@shared/toolbar/toolbar.component';
import { ObservedLocation } from '@trip/model/observed-location';
import {
  ObservedLocationFilter,
  ObservedLocationOfflineFilter,
} from '@trip/model/observed-location-filter';
import {
  ObservedLocationImportOptions,
  ObservedLocationService,
} from '@trip/services/observed-location.service';

/** The observed locations of the server, or those recorded on this device. */
@Component({
  selector: 'app-observed-locations-page',
  templateUrl: './observed-locations.page.html',
  styleUrl: '../../data/table/root-list.scss',
  host: { class: 'ion-page' },
  imports: [
    AddButtonComponent,
    AppInstallUpgradeCard,
    AsyncPipe,
    DataStateComponent,
    DateFormatPipe,
    FilterButtonComponent,
    FilterFormComponent,
    ImportProgressComponent,
    IonContent,
    IonFooter,
    MatAutocompleteField,
    MatDateField,
    MathAbsPipe,
    ReactiveFormsModule,
    ReferentialToStringPipe,
    RootTableMenuComponent,
    StatusChoiceComponent,
    SynchronizeButtonComponent,
    TABLE_IMPORTS,
    ToolbarComponent,
    TranslatePipe,
  ],
})
export class ObservedLocationsPage
  extends AppRootTable<ObservedLocation, ObservedLocationFilter>
  implements OnInit
{
  private readonly referentialRefs = inject(ReferentialRefService);

  readonly filterForm = new FormGroup({
    program: new FormControl<ReferentialRef | null>(null, SharedValidators.entity),
    location: new FormControl<ReferentialRef | null>(null, SharedValidators.entity),
    startDate: new FormControl<string | null>(null, SharedValidators.validDate),
    endDate: new FormControl<string | null>(null, SharedValidators.validDate),
    synchronizationStatus: new FormControl<SynchronizationStatus | null>(null),
    recorderDepartment: new FormControl<ReferentialRef | null>(null, SharedValidators.entity),
    recorderPerson: new FormControl<Person | null>(null, SharedValidators.entity),
  });
  /** What the server calls observed locations. */
  readonly $title = inject(ConfigService).config.pipe(
    map((config) => config.getProperty(TripConfigOptions.OBSERVED_LOCATION_NAME) ?? ''),
  );

  protected readonly featureId = ObservedLocationsPageSettingsEnum.FEATURE_ID;
  protected readonly children = inject(ObservedLocationService).children;
  protected readonly personsToString = personsToString;
  protected showFilter = false;
  /** Chosen for an import that may have to be tried again. Kept for the next visit once it has succeeded. */
  private offlineFilter?: ObservedLocationOfflineFilter;
  private choosing = false;

  constructor() {
    super(
      [
        ...RESERVED_START_COLUMNS,
        'quality',
        'program',
        'location',
        'startDateTime',
        'observers',
        'comments',
        ...RESERVED_END_COLUMNS,
      ],
      ObservedLocation,
      inject(ObservedLocationService),
    );
    this.i18nColumnPrefix = 'OBSERVED_LOCATION.TABLE.';
    this.settingsId = ObservedLocationsPageSettingsEnum.PAGE_ID;
    this.defaultSortBy = 'startDateTime';
    this.defaultSortDirection = 'desc';
    this.debug = !inject(ENVIRONMENT).production;
  }

  /** On the device, records are sorted by what their columns show. */
  override get sortActive(): string | undefined {
    const column = super.sortActive;
    return column === 'program' && this.synchronizationStatus !== 'SYNC' ? 'program.label' : column;
  }

  protected override get importOptions(): ObservedLocationImportOptions {
    return { ...super.importOptions, filter: this.offlineFilter };
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.setShowColumn('id', this.isAdmin);
    this.registerFilterFields();
    void this.restoreFilterOrLoad();
  }

  /** Asks what to import first, unless an import is tried again. */
  override async prepareOfflineMode(
    event?: Event,
    options?: PrepareOfflineOptions,
  ): Promise<boolean | undefined> {
    if (this.importing || this.choosing) return undefined;
    if (event) {
      this.choosing = true;
      const filter = await this.askOfflineFilter().finally(() => (this.choosing = false));
      if (!filter) return undefined;
      this.offlineFilter = filter;
    }
    return super.prepareOfflineMode(undefined, options);
  }

  protected toFilter(value: ObservedLocationsPage['filterForm']['value']): ObservedLocationFilter {
    return {
      programLabel: value.program?.label,
      locationId: value.location?.id,
      startDate: startOfLocalDay(value.startDate),
      endDate: startOfLocalDay(value.endDate),
      recorderDepartmentId: value.recorderDepartment?.id,
      recorderPersonId: value.recorderPerson?.id,
    };
  }

  protected isFilterEmpty(filter: ObservedLocationFilter | null | undefined): boolean {
    return ObservedLocationFilter.isEmpty(filter);
  }

  /** Begins with what was imported last, else with the program of the list. Nothing when the user cancels. */
  private async askOfflineFilter(): Promise<ObservedLocationOfflineFilter | undefined> {
    const stored = this.settings.getOfflineFeature<ObservedLocationOfflineFilter>(this.featureId);
    const value = { programLabel: this.filter?.programLabel, ...stored?.filter };
    const modal = await openModal(
      this.modalCtrl,
      () => import('./observed-location-offline.modal').then((m) => m.ObservedLocationOfflineModal),
      { componentProps: { value }, keyboardClose: true },
    );
    return (await modal.onDidDismiss<ObservedLocationOfflineFilter | undefined>()).data;
  }

  private registerFilterFields(): void {
    const { mobile, referentialRefs: service } = this;
    this.registerAutocompleteField('program', {
      service,
      filter: { entityName: 'Program' },
      mobile,
    });
    this.registerAutocompleteField('location', {
      service,
      filter: {
        entityName: 'Location',
        levelIds: [LocationLevelIds.AUCTION, LocationLevelIds.PORT],
      },
      mobile,
    });
    this.registerRecorderFields();
  }
}
