/*
 * Lists vessels with their present features and registration, and lets the user filter them and
 * create new ones. The constructor gives the base table its columns, entity class and service; on
 * start, the saved filter is restored or the list is loaded. Creating opens the vessel modal with
 * settings that depend on the synchronization status shown, and the saved vessel then decides
 * which status the list switches to.
 */
import { booleanAttribute, Component, inject, Input, OnInit } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { openModal } from '@app/open-modal';
import { EntityUtils, StatusIds } from '@core/model';
import { SharedValidators } from '@core/validators/shared-validators';
import { statusToColor } from '@data/model/quality-flag';
import { SynchronizationStatus } from '@data/model/synchronization-status';
import { AppRootTable } from '@data/table/root-table';
import { StatusChoiceComponent } from '@data/table/status-choice.component';
import { StatusLabelComponent } from '@referential/form/status-label.component';
import { StatusSelectComponent } from '@referential/form/status-select.component';
import { ClearButtonComponent } from '@shared/forms/clear-button.component';
import { FilterButtonComponent } from '@shared/forms/filter-button.component';
import { FilterFormComponent } from '@shared/forms/filter-form.component';
import { RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { ShowsColumn } from '@shared/table/shows-column';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { Vessel, VESSEL_FEATURE_NAME } from '@vessel/model/vessel';
import { VesselFilter } from '@vessel/model/vessel-filter';
import { VesselService } from '@vessel/services/vessel.service';

/**
 * `TABLE_ID` is the key under which the table's settings are kept, through `settingsId`.
 */
export const VesselsTableSettingsEnum = {
  TABLE_ID: 'vessels',
  FEATURE_ID: VESSEL_FEATURE_NAME,
} as const;

/**
 * Left out on phones. The names must equal those given in the constructor, or the column stays.
 */
const DESK_COLUMNS = ['features.startDate', 'features.endDate', 'comments'];

/** The register of vessels, and those made on this device. */
@Component({
  selector: 'app-vessels-table',
  templateUrl: './vessels.table.html',
  styleUrl: './vessels.table.scss',
  imports: [
    ClearButtonComponent,
    FilterButtonComponent,
    FilterFormComponent,
    StatusChoiceComponent,
    StatusLabelComponent,
    StatusSelectComponent,
    TABLE_IMPORTS,
  ],
})
export class VesselsTable extends AppRootTable<Vessel, VesselFilter> implements OnInit {
  /** On phones, in place of the one in the toolbar. */
  @Input({ transform: booleanAttribute }) showFabButton = false;
  /** The panel with the search field is open. */
  @Input({ transform: booleanAttribute }) showFilter = false;

  readonly filterForm = new FormGroup({
    searchText: new FormControl<string | null>(null),
    date: new FormControl<string | null>(null, SharedValidators.validDate),
    statusId: new FormControl<number | null>(null),
    synchronizationStatus: new FormControl<SynchronizationStatus | null>(null),
  });
  /**
   * True from the tap until the modal has opened or failed to open.
   */
  private creating = false;
  protected readonly featureId = VesselsTableSettingsEnum.FEATURE_ID;
  protected readonly isFilterEmpty = VesselFilter.isEmpty;
  protected readonly toFilter = (value: VesselFilter): VesselFilter => value;
  /** On a phone, name and port stand beside the codes. */
  protected readonly textClass = this.mobile ? 'medium' : 'wide';
  /**
   * Read from `settings`, which the base class provides, so it is set only after `super` has run.
   */
  protected readonly portAttributes = this.settings.getFieldDisplayAttributes('location');

  /**
   * The order of this list is the order of the columns given to the base class.
   */
  constructor() {
    super(
      [
        ...RESERVED_START_COLUMNS,
        'status',
        'features.exteriorMarking',
        'registration.registrationCode',
        'features.startDate',
        'features.endDate',
        'features.name',
        'vesselType',
        'features.basePortLocation',
        'comments',
      ],
      Vessel,
      inject(VesselService),
    );
    // Of the nine columns named above, six remain on a phone, along with the reserved ones.
    // `mobile` belongs to the base class, so this cannot move before `super`.
    if (this.mobile) this.columns = this.columns.filter((name) => !DESK_COLUMNS.includes(name));
    this.i18nColumnPrefix = 'VESSEL.';
    this.settingsId = VesselsTableSettingsEnum.TABLE_ID;
    this.defaultSortBy = 'features.exteriorMarking';
    this.defaultSortDirection = 'asc';
  }

  /**
   * `declare` emits no field of its own, which would otherwise hide an accessor that the decorator
   * puts on the prototype. The same goes for the vessel type below.
   */
  @Input({ transform: booleanAttribute })
  @ShowsColumn('id')
  declare showIdColumn: boolean;

  @Input({ transform: booleanAttribute })
  @ShowsColumn('vesselType')
  declare showVesselTypeColumn: boolean;

  /**
   * The base class is initialised first, as restoring the filter relies on the table being set up.
   * Loading then goes on in the background.
   */
  override ngOnInit(): void {
    super.ngOnInit();
    void this.restoreFilterOrLoad();
  }

  /** Afterwards the list shows where the new vessel is: on the device, or on the server. */
  override async openNewRowDetail(): Promise<boolean> {
    // A second tap opens no second modal.
    if (this.creating) return false;
    // Set before the first `await`, so that a tap during the import of the modal already finds it
    // true.
    this.creating = true;
    // Taken from the list being shown, not from the network. The modal checks the network itself
    // and then overrides both inputs.
    const isOnline = this.synchronizationStatus === 'SYNC';
    // The modal's code is imported only when a vessel is to be created.
    const load = () => import('@vessel/form/vessel.modal').then((m) => m.VesselModal);
    // A vessel made from any list other than 'SYNC' gets the temporary status, which the user
    // cannot change. With 'SYNC' the default is left undefined, and the modal follows the
    // configuration. `finally` also frees the flag when opening fails; otherwise no modal could be
    // opened again.
    const modal = await openModal(this.modalCtrl, load, {
      componentProps: {
        defaultStatus: isOnline ? undefined : StatusIds.TEMPORARY,
        canEditStatus: isOnline,
      },
      backdropDismiss: false,
      cssClass: 'modal-large',
    }).finally(() => (this.creating = false));
    // Waits until the modal is closed. After a cancel there is no vessel, and the list keeps its
    // status.
    const { data: vessel } = await modal.onDidDismiss<Vessel>();
    if (vessel) await this.setSynchronizationStatus(EntityUtils.isLocal(vessel) ? 'DIRTY' : 'SYNC');
    return true;
  }

  /** Dark enough for a small icon. */
  protected statusColor(statusId: number | undefined): string {
    // Mixes 65% of the status colour with 35% of the text colour, so the result follows the theme.
    const color = `var(--ion-color-${statusToColor(statusId)})`;
    return `color-mix(in srgb, ${color} 65%, var(--ion-text-color))`;
  }
}
