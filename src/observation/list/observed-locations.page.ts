/*
 * Shows observed locations in a filterable table and lets the user choose what to import before
 * working offline. The constructor gives the shared table class its columns, entity, service and
 * settings keys, and a few overrides adapt sorting, deletion and import. On init the filter is
 * restored or the rows are loaded. An import that starts with an event first opens a dialog, whose
 * result is kept in `offlineFilter`. `importOptions` adds that filter to the options of the base
 * class, so it has to be stored before super is called. Without an event the dialog is skipped and
 * the last choice is used again.
 */
import { Component, inject, OnInit } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { map } from 'rxjs';
import { AppInstallUpgradeCard } from '@app/install/install-upgrade-card.component';
import { getFromModal } from '@app/open-modal';
import { ConfigService } from '@core/config/config.service';
import { ENVIRONMENT } from '@core/config/environment';
import { TripConfigOptions } from '@core/config/trip-config';
import { personsToString } from '@core/model';
import { LocationLevelIds } from '@core/model/model-constants';
import { DataStateComponent } from '@data/quality/data-state.component';
import { ImportProgressComponent } from '@data/table/import-progress.component';
import { rootFilterControls, toRootFilter } from '@data/table/root-filter-controls';
import { RootFilterFormComponent } from '@data/table/root-filter-form.component';
import { AppRootTable, PrepareOfflineOptions } from '@data/table/root-table';
import { RootTableMenuComponent } from '@data/table/root-table-menu.component';
import { StatusChoiceComponent } from '@data/table/status-choice.component';
import { SynchronizeButtonComponent } from '@data/table/synchronize-button.component';
import { askToLeaveTrips } from '@observation/landings/ask-to-leave-trips';
import { ObservedLocationsPageSettingsEnum } from '@observation/observed-locations-page-settings';
import { FilterButtonComponent } from '@shared/forms/filter-button.component';
import { RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { ObservedLocation } from '@trip/model/observed-location';
import {
  ObservedLocationFilter,
  ObservedLocationOfflineFilter,
} from '@trip/model/observed-location-filter';
import { LandingService } from '@trip/services/landing.service';
import {
  ObservedLocationImportOptions,
  ObservedLocationService,
} from '@trip/services/observed-location.service';

/** The observed locations of the server, or those recorded on this device. */
@Component({
  selector: 'app-observed-locations-page',
  templateUrl: './observed-locations.page.html',
  styleUrl: '../../shared/table/list-page.scss',
  host: { class: 'ion-page' },
  imports: [
    AppInstallUpgradeCard,
    DataStateComponent,
    FilterButtonComponent,
    ImportProgressComponent,
    RootFilterFormComponent,
    RootTableMenuComponent,
    StatusChoiceComponent,
    SynchronizeButtonComponent,
    TABLE_IMPORTS,
  ],
})
export class ObservedLocationsPage
  extends AppRootTable<ObservedLocation, ObservedLocationFilter>
  implements OnInit
{
  /**
   * Field initialisers run after super() has returned, so the base constructor can't read this
   * form or the fields below.
   */
  readonly filterForm = new FormGroup(rootFilterControls());
  /** What the server calls observed locations. */
  readonly $title = inject(ConfigService).config.pipe(
    map((config) => config.getProperty(TripConfigOptions.OBSERVED_LOCATION_NAME) ?? ''),
  );

  protected readonly featureId = ObservedLocationsPageSettingsEnum.FEATURE_ID;
  protected readonly toFilter = toRootFilter;
  protected readonly isFilterEmpty = ObservedLocationFilter.isEmpty;
  protected readonly children = inject(ObservedLocationService).children;
  /**
   * A template reaches only members of its component, so the imported function is held as one.
   */
  protected readonly personsToString = personsToString;
  protected showFilter = false;
  private readonly landings = inject(LandingService);
  /** Chosen for an import that may have to be tried again. Kept for the next visit once it has succeeded. */
  private offlineFilter?: ObservedLocationOfflineFilter;
  /**
   * True from the tap until the dialog has closed or failed. `importing` alone would not stop a
   * second tap, as the choice comes before super is asked to import.
   */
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
      ],
      ObservedLocation,
      inject(ObservedLocationService),
    );
    // `this` can't be used before super() has returned, so these are assigned here.
    this.i18nColumnPrefix = 'OBSERVED_LOCATION.TABLE.';
    this.settingsId = ObservedLocationsPageSettingsEnum.PAGE_ID;
    this.defaultSortBy = 'startDateTime';
    this.defaultSortDirection = 'desc';
    this.debug = !inject(ENVIRONMENT).production;
  }

  /** On the device, records are sorted by what their columns show. */
  override get sortActive(): string | undefined {
    const column = super.sortActive;
    // With 'SYNC' the column name goes out unchanged. With another status 'program' becomes
    // 'program.label', as the value of the column is an object and its label is the text to
    // compare.
    return column === 'program' && this.synchronizationStatus !== 'SYNC' ? 'program.label' : column;
  }

  protected override get importOptions(): ObservedLocationImportOptions {
    // Read anew at each access, so it carries the latest choice. Before a choice was made `filter`
    // is undefined, and that also replaces a filter from super.
    return { ...super.importOptions, filter: this.offlineFilter };
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.setShowColumn('id', this.isAdmin);
    this.registerFilterFields([LocationLevelIds.AUCTION, LocationLevelIds.PORT]);
    // Not awaited: ngOnInit returns before the filter is back or rows have arrived.
    void this.restoreFilterOrLoad();
  }

  override async askDeleteConfirmation(event?: Event): Promise<boolean> {
    const visits = this.selection.selected.map(({ currentData }) => currentData);
    const landed = await this.landings.findAllWithTrip(visits);
    const answer = await askToLeaveTrips(landed, this.alertCtrl, this.translate, event);
    // Only null or undefined leads on to the usual question. A false is an answer too and is
    // returned as it is, which `||` would not do.
    return answer ?? super.askDeleteConfirmation(event);
  }

  /** Asks what to import first, unless an import is tried again. */
  override async prepareOfflineMode(
    event?: Event,
    options?: PrepareOfflineOptions,
  ): Promise<boolean | undefined> {
    // Undefined says that nothing was started, neither by a second tap nor after a cancelled
    // dialog.
    if (this.importing || this.choosing) return undefined;
    if (event) {
      this.choosing = true;
      // `finally` also resets the flag when the dialog can't be loaded. Otherwise the guard above
      // would turn down every later attempt.
      const filter = await this.askOfflineFilter().finally(() => (this.choosing = false));
      // A cancelled dialog leaves the earlier `offlineFilter` in place.
      if (!filter) return undefined;
      this.offlineFilter = filter;
    }
    return super.prepareOfflineMode(undefined, options);
  }

  /** Begins with what was imported last, else with the program of the list. Nothing when the user cancels. */
  private async askOfflineFilter(): Promise<ObservedLocationOfflineFilter | undefined> {
    const stored = this.settings.getOfflineFeature<ObservedLocationOfflineFilter>(this.featureId);
    // The later spread wins: with 'A' in the list and 'B' stored, the dialog starts with 'B'. With
    // nothing stored, the spread adds nothing and 'A' remains.
    const value = { programLabel: this.filter?.programLabel, ...stored?.filter };
    return getFromModal<ObservedLocationOfflineFilter>(
      this.modalCtrl,
      () => import('./observed-location-offline.modal').then((m) => m.ObservedLocationOfflineModal),
      { componentProps: { value } },
    );
  }
}
