import { Component, inject, OnInit } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { addIcons } from 'ionicons';
import { caretDown, cloudDone, cloudOffline } from 'ionicons/icons';
import { AppInstallUpgradeCard } from '@app/install/install-upgrade-card.component';
import { getFromModal } from '@app/open-modal';
import { ENVIRONMENT } from '@core/config/environment';
import { isNil } from '@core/functions';
import { personsToString, StatusIds } from '@core/model';
import { LocationLevelIds } from '@core/model/model-constants';
import { SharedValidators } from '@core/validators/shared-validators';
import { DataStateComponent } from '@data/quality/data-state.component';
import { ImportProgressComponent } from '@data/table/import-progress.component';
import { rootFilterControls, toRootFilter } from '@data/table/root-filter-controls';
import { RootFilterFormComponent } from '@data/table/root-filter-form.component';
import { AppRootTable } from '@data/table/root-table';
import { RootTableMenuComponent } from '@data/table/root-table-menu.component';
import { SynchronizeButtonComponent } from '@data/table/synchronize-button.component';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';
import { FilterButtonComponent } from '@shared/forms/filter-button.component';
import { RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { Trip } from '@trip/model/trip';
import { TripFilter } from '@trip/model/trip-filter';
import { TripsPageSettingsEnum } from '@trip/model/trips-page-settings';
import { TripService } from '@trip/services/trip.service';

/** The trips of the server, or those recorded on this device. */
@Component({
  selector: 'app-trips-table',
  templateUrl: './trip.table.html',
  styleUrl: '../../../shared/table/list-page.scss',
  styles: '.unreachable { color: var(--ion-color-medium); }',
  host: { class: 'ion-page' },
  imports: [
    AppInstallUpgradeCard,
    DataStateComponent,
    FilterButtonComponent,
    ImportProgressComponent,
    RootFilterFormComponent,
    RootTableMenuComponent,
    SynchronizeButtonComponent,
    TABLE_IMPORTS,
  ],
})
export class TripTable extends AppRootTable<Trip, TripFilter> implements OnInit {
  private readonly vesselSnapshots = inject(VesselSnapshotService);

  readonly filterForm = new FormGroup({
    ...rootFilterControls(),
    vesselSnapshot: new FormControl<VesselSnapshot | null>(null, SharedValidators.entity),
  });

  protected readonly featureId = TripsPageSettingsEnum.FEATURE_ID;
  protected readonly isFilterEmpty = TripFilter.isEmpty;
  protected readonly children = inject(TripService).children;
  protected readonly personsToString = personsToString;
  protected showFilter = false;

  constructor() {
    super(
      [
        ...RESERVED_START_COLUMNS,
        'quality',
        'program',
        'vessel',
        'departureLocation',
        'departureDateTime',
        'returnDateTime',
        'observers',
        'comments',
      ],
      Trip,
      inject(TripService),
    );
    addIcons({ caretDown, cloudDone, cloudOffline });
    this.i18nColumnPrefix = 'TRIP.TABLE.';
    this.settingsId = TripsPageSettingsEnum.PAGE_ID;
    this.defaultSortBy = 'departureDateTime';
    this.defaultSortDirection = 'desc';
    this.debug = !inject(ENVIRONMENT).production;
  }

  /** On the device, records are sorted by what their columns show. */
  override get sortActive(): string | undefined {
    const column = super.sortActive;
    if (this.synchronizationStatus === 'SYNC') return column;
    switch (column) {
      case 'program':
        return 'program.label';
      case 'vessel':
        return `vesselSnapshot.${this.autocompleteFields['vesselSnapshot'].attributes[0]}`;
      case 'observers':
        return 'observers.0.lastName';
      default:
        return column;
    }
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.setShowColumn('id', this.isAdmin);
    this.registerFilterFields([LocationLevelIds.PORT]);
    this.registerAutocompleteField('vesselSnapshot', {
      service: this.vesselSnapshots,
      filter: { statusIds: [StatusIds.ENABLE, StatusIds.TEMPORARY] },
      attributes: ['exteriorMarking', 'name'],
      class: 'min-width-medium',
    });
    void this.restoreFilterOrLoad();
  }

  /** What was told at a landing is edited beneath its observed location. */
  override async openRow(id: number | undefined, row: TableElement<Trip>): Promise<boolean> {
    const { observedLocationId } = row.currentData;
    if (isNil(observedLocationId)) return super.openRow(id, row);
    return this.router.navigate(['/observations', observedLocationId, 'trip', id]);
  }

  async openTrashModal(_event?: Event): Promise<void> {
    console.debug('[trips] Opening trash modal...');
    await getFromModal(
      this.modalCtrl,
      () => import('../trash/trip-trash.modal').then((m) => m.TripTrashModal),
      { cssClass: 'modal-large' },
    );
    // The first trip of the device may have been restored: a reload offers to show it.
    if (!this.hasOfflineMode) this.onRefresh.emit();
  }

  protected toFilter(value: TripTable['filterForm']['value']): TripFilter {
    return { ...toRootFilter(value), vesselId: value.vesselSnapshot?.id };
  }
}
