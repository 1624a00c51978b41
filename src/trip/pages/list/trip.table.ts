import { Component, inject, OnInit } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { addIcons } from 'ionicons';
import { caretDown, cloudDone, cloudOffline } from 'ionicons/icons';
import { AppInstallUpgradeCard } from '@app/install/install-upgrade-card.component';
import { openModal } from '@app/open-modal';
import { ENVIRONMENT } from '@core/config/environment';
import { isNil, startOfLocalDay } from '@core/functions';
import { Person, personsToString, ReferentialRef, StatusIds } from '@core/model';
import { LocationLevelIds } from '@core/model/model-constants';
import { SharedValidators } from '@core/validators/shared-validators';
import { SynchronizationStatus } from '@data/model/synchronization-status';
import { DataStateComponent } from '@data/quality/data-state.component';
import { ImportProgressComponent } from '@data/table/import-progress.component';
import { AppRootTable } from '@data/table/root-table';
import { RootTableMenuComponent } from '@data/table/root-table-menu.component';
import { SynchronizeButtonComponent } from '@data/table/synchronize-button.component';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';
import { FilterButtonComponent } from '@shared/forms/filter-button.component';
import { FilterFormComponent } from '@shared/forms/filter-form.component';
import { RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { AddButtonComponent } from '@shared/toolbar/add-button.component';
import { Trip } from '@trip/model/trip';
import { TripFilter } from '@trip/model/trip-filter';
import { TripsPageSettingsEnum } from '@trip/model/trips-page-settings';
import { TripService } from '@trip/services/trip.service';

/** The trips of the server, or those recorded on this device. */
@Component({
  selector: 'app-trips-table',
  templateUrl: './trip.table.html',
  styleUrl: '../../../data/table/root-list.scss',
  host: { class: 'ion-page' },
  imports: [
    AddButtonComponent,
    AppInstallUpgradeCard,
    DataStateComponent,
    FilterButtonComponent,
    FilterFormComponent,
    ImportProgressComponent,
    RootTableMenuComponent,
    SynchronizeButtonComponent,
    TABLE_IMPORTS,
  ],
})
export class TripTable extends AppRootTable<Trip, TripFilter> implements OnInit {
  private readonly referentialRefs = inject(ReferentialRefService);
  private readonly vesselSnapshots = inject(VesselSnapshotService);

  readonly filterForm = new FormGroup({
    program: new FormControl<ReferentialRef | null>(null, SharedValidators.entity),
    vesselSnapshot: new FormControl<VesselSnapshot | null>(null, SharedValidators.entity),
    location: new FormControl<ReferentialRef | null>(null, SharedValidators.entity),
    startDate: new FormControl<string | null>(null, SharedValidators.validDate),
    endDate: new FormControl<string | null>(null, SharedValidators.validDate),
    synchronizationStatus: new FormControl<SynchronizationStatus | null>(null),
    recorderDepartment: new FormControl<ReferentialRef | null>(null, SharedValidators.entity),
    recorderPerson: new FormControl<Person | null>(null, SharedValidators.entity),
  });

  protected readonly featureId = TripsPageSettingsEnum.FEATURE_ID;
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
        ...RESERVED_END_COLUMNS,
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
    this.registerFilterFields();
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
    const modal = await openModal(
      this.modalCtrl,
      () => import('../trash/trip-trash.modal').then((m) => m.TripTrashModal),
      { cssClass: 'modal-large' },
    );
    await modal.onDidDismiss();
    // The first trip of the device may have been restored: a reload offers to show it.
    if (!this.hasOfflineMode) this.onRefresh.emit();
  }

  protected toFilter(value: TripTable['filterForm']['value']): TripFilter {
    return {
      programLabel: value.program?.label,
      vesselId: value.vesselSnapshot?.id,
      locationId: value.location?.id,
      startDate: startOfLocalDay(value.startDate),
      endDate: startOfLocalDay(value.endDate),
      recorderDepartmentId: value.recorderDepartment?.id,
      recorderPersonId: value.recorderPerson?.id,
    };
  }

  protected isFilterEmpty(filter: TripFilter | null | undefined): boolean {
    return TripFilter.isEmpty(filter);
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
      filter: { entityName: 'Location', levelId: LocationLevelIds.PORT },
      mobile,
    });
    this.registerAutocompleteField('vesselSnapshot', {
      service: this.vesselSnapshots,
      filter: { statusIds: [StatusIds.ENABLE, StatusIds.TEMPORARY] },
      attributes: ['exteriorMarking', 'name'],
      class: 'min-width-medium',
    });
    this.registerRecorderFields();
  }
}
