import { ChangeDetectionStrategy, Component, inject, OnInit, ViewChild } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { MatTabChangeEvent } from '@angular/material/tabs';
import { ModalController } from '@ionic/angular/modal-controller';
import dayjs from 'dayjs';
import { addIcons } from 'ionicons';
import { add, informationCircle, navigate, settings } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import { openModal } from '@app/open-modal';
import { ENVIRONMENT } from '@core/config/environment';
import { FormUpdateOptions } from '@core/form/child-form';
import {
  isNil,
  isNotEmptyArray,
  isNotNil,
  isNotNilOrBlank,
  messageOf,
  PromiseEvent,
} from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { escapeMessageParams } from '@core/messages/message-params';
import { EntitySource, ReferentialRef } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { NetworkService } from '@core/network/network.service';
import { DataServiceOptions } from '@core/services/data-service';
import { UsageMode } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { AppRootDataEditor } from '@data/editor/root-data-editor';
import { MeasurementsForm } from '@data/measurement/measurements.form';
import {
  SynchronizationStatus,
  SynchronizationStatusEnum,
} from '@data/model/synchronization-status';
import { DataStateComponent } from '@data/quality/data-state.component';
import { EntityQualityForm } from '@data/quality/entity-quality.form';
import { Program } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { EntityMetadataComponent } from '@shared/editor/entity-metadata.component';
import { TabLabelComponent } from '@shared/editor/tab-label.component';
import { overlayForm } from '@shared/forms/overlay-form';
import { CHANGES_SETTLED } from '@shared/routing/unsaved-changes.guard';
import { SharedModule } from '@shared/shared.module';
import { TableElement } from '@shared/table/table-element';
import { ErrorLineComponent } from '@shared/toolbar/error-line.component';
import { PhysicalGearTable } from '@trip/gear/physical-gear.table';
import { PhysicalGear } from '@trip/model/physical-gear';
import { Sale } from '@trip/model/sale';
import { Trip } from '@trip/model/trip';
import { TripsPageSettingsEnum } from '@trip/model/trips-page-settings';
import { OperationsTable } from '@trip/operation/list/operations.table';
import { OperationService } from '@trip/services/operation.service';
import { TripService } from '@trip/services/trip.service';
import { SaleForm } from './sale.form';
import { SAMPLE_TRIP } from './sample-trip';
import { TripForm } from './trip.form';
/** What the list of trips keeps of its filter. */
interface TripsFilterRecord {
  program?: EntitySource<ReferentialRef> | null;
  vesselSnapshot?: EntitySource<VesselSnapshot> | null;
  location?: EntitySource<ReferentialRef> | null;
  synchronizationStatus?: SynchronizationStatus | null;
}

type BeforeDeleteGears = PromiseEvent<boolean, { rows: TableElement<PhysicalGear>[] }>;

const TABS = { general: 0, gears: 1, operations: 2 };

/** Edits one trip: what it says of itself, its gears, and the way to its fishing operations. */
@Component({
  selector: 'app-trip-page',
  templateUrl: './trip.page.html',
  styleUrl: './trip.page.scss',
  imports: [
    DataStateComponent,
    EntityMetadataComponent,
    EntityQualityForm,
    ErrorLineComponent,
    MeasurementsForm,
    OperationsTable,
    PhysicalGearTable,
    SaleForm,
    SharedModule,
    TabLabelComponent,
    TripForm,
  ],
  host: { class: 'ion-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TripPage extends AppRootDataEditor<Trip> implements OnInit {
  @ViewChild('tripForm', { static: true }) readonly tripForm!: TripForm;
  @ViewChild('saleForm', { static: true }) readonly saleForm!: SaleForm;
  @ViewChild('measurementsForm', { static: true }) readonly measurementsForm!: MeasurementsForm;

  @ViewChild('physicalGearsTable', { static: true })
  readonly physicalGearsTable!: PhysicalGearTable;
  @ViewChild('operationsTable', { static: true }) readonly operationsTable!: OperationsTable;

  readonly acquisitionLevel = AcquisitionLevelCodes.TRIP;
  showSaleForm = false;
  showGearTable = false;
  showOperationTable = false;
  showMap = false;

  protected readonly network = inject(NetworkService);
  private readonly trips: TripService;
  private readonly operations = inject(OperationService);
  private readonly modalCtrl = inject(ModalController);

  constructor() {
    const trips = inject(TripService);
    super(Trip, trips, {
      pathIdAttribute: 'tripId',
      tabCount: 3,
      autoOpenNextTab: !inject(LocalSettingsService).mobile,
      i18nPrefix: 'TRIP.',
    });
    this.trips = trips;
    this.defaultBackHref = '/trips';
    this.historyIcon = { icon: 'boat' };
    this.debug = !inject(ENVIRONMENT).production;
    addIcons({ add, informationCircle, navigate, settings });
  }

  get form(): FormGroup {
    return this.tripForm.form;
  }

  protected get isGeneralTabInvalid(): boolean {
    const { measurementsForm, saleForm, tripForm } = this;
    return tripForm.invalid || (this.showSaleForm && saleForm.invalid) || measurementsForm.invalid;
  }

  /** That of the tab on screen, when rows can be added to it. */
  protected get fabTable(): PhysicalGearTable | OperationsTable | undefined {
    const { gears, operations } = TABS;
    const table = { [gears]: this.physicalGearsTable, [operations]: this.operationsTable }[
      this.selectedTabIndex
    ];
    return table?.enabled ? table : undefined;
  }

  /** Says what has to be filled in, and shows it. */
  override get usageMode(): UsageMode | undefined {
    return super.usageMode;
  }
  override set usageMode(usageMode: UsageMode | undefined) {
    super.usageMode = usageMode;
    if (usageMode) this.tripForm.usageMode = usageMode;
    this.updateMeasurementRules();
  }

  /** The operations of a new trip need it to be saved; at sea nobody is asked. */
  override onTabChange(event: MatTabChangeEvent, paramName?: string): boolean {
    const isChanged = super.onTabChange(event, paramName);
    if (event.index === TABS.operations && this.isNewData && this.isOnFieldMode) void this.save();
    return isChanged;
  }

  /** What an early completion has asked for may still be unknown at sea. */
  override save(event?: Event, options?: DataServiceOptions): Promise<boolean> {
    this.restoreUsageMode();
    return super.save(event, options);
  }

  override confirmLeave(): Promise<boolean> {
    this.restoreUsageMode();
    return super.confirmLeave();
  }

  protected registerForms(): void {
    this.addChildForms([
      this.tripForm,
      // Nobody can mend a sale that the program hides.
      () => (this.showSaleForm ? this.saleForm : undefined),
      this.measurementsForm,
      this.physicalGearsTable,
      this.operationsTable,
    ]);
  }

  /** An operation stands below its trip, so that a new trip has to be saved first. */
  async onNewOperation(event?: Event): Promise<void> {
    const canLeave =
      this.dirty && this.isOnFieldMode
        ? await this.save(event)
        : await this.saveIfDirtyAndConfirm(event);
    if (canLeave) await this.openOperation('new');
  }

  async onOpenOperation({ id }: { id?: number }): Promise<void> {
    if (isNotNil(id) && (await this.saveIfDirtyAndConfirm())) await this.openOperation(id);
  }

  /** Answers whether gears may be deleted: not while operations use them, nor while that is unknown. */
  async onBeforeDeleteGears({ detail }: BeforeDeleteGears): Promise<void> {
    const titleKey = 'TRIP.PHYSICAL_GEAR.ERROR.CANNOT_DELETE';
    let messageKey: string | undefined;
    try {
      const used = await this.loadUsedGears();
      const isUsed = detail.rows.some(({ currentData }) =>
        used.some((gear) => gear.equals(currentData)),
      );
      if (isUsed) messageKey = 'TRIP.PHYSICAL_GEAR.ERROR.CANNOT_DELETE_USED_GEAR_HELP';
    } catch (error) {
      messageKey = messageOf(error);
    }
    detail.success(!messageKey);
    if (messageKey) {
      await Alerts.showError(messageKey, this.alertCtrl, this.translate, { titleKey });
    }
  }

  /** Lets the user choose a gear of an earlier trip of the vessel. */
  async openSelectPreviousGearsModal({ detail }: PromiseEvent<PhysicalGear | null>): Promise<void> {
    const { id, vesselSnapshot, departureDateTime, returnDateTime } = this.tripForm.value;
    const vesselId = vesselSnapshot?.id;
    const endDate = departureDateTime ?? returnDateTime;
    if (isNil(vesselId) || isNil(endDate)) return detail.error('CANCELLED');
    const modal = await openModal(
      this.modalCtrl,
      () => import('@trip/gear/select-physical-gear.modal').then((m) => m.SelectPhysicalGearModal),
      {
        componentProps: {
          filter: { vesselId, endDate, excludeTripId: id },
          program: this.$programLabel.value,
          acquisitionLevel: this.physicalGearsTable.acquisitionLevel,
        },
      },
    );
    const { data } = await modal.onDidDismiss<PhysicalGear[] | undefined>();
    if (isNotEmptyArray(data)) detail.success(data[0]);
    else detail.error('CANCELLED');
  }

  /** For developers, as the next two. */
  protected devFillFakeTrip(): void {
    this.form.patchValue(SAMPLE_TRIP);
    this.form.markAsDirty();
  }

  /** The page goes on with the trip of the server. */
  protected async copyLocally(): Promise<void> {
    if (isNotNil(this.data?.id)) await this.trips.copyLocallyById(this.data.id);
  }

  protected async devToggleOfflineMode(): Promise<void> {
    await this.network.setForceOffline(this.network.online);
  }

  protected override computeUsageMode(trip: Trip): UsageMode {
    const isOnDevice = trip.synchronizationStatus === SynchronizationStatusEnum.DIRTY;
    return isOnDevice ? 'FIELD' : super.computeUsageMode(trip);
  }

  protected override canUserWrite(trip: Trip): boolean {
    return !trip.validationDate && this.trips.canUserWrite(trip);
  }

  /** At sea, a new trip begins now, with what the list of trips was last filtered by. */
  protected override async onNewEntity(trip: Trip): Promise<void> {
    if (!this.isOnFieldMode) return;
    trip.departureDateTime = dayjs().startOf('minute');
    const { PAGE_ID, FILTER_KEY } = TripsPageSettingsEnum;
    const filter = this.settings.getPageSettings<TripsFilterRecord>(PAGE_ID, FILTER_KEY);
    if (!filter) return;
    const { program, vesselSnapshot, location, synchronizationStatus } = filter;
    if (synchronizationStatus && synchronizationStatus !== SynchronizationStatusEnum.SYNC) {
      trip.synchronizationStatus = SynchronizationStatusEnum.DIRTY;
    }
    if (isNotNilOrBlank(program?.label)) trip.program = ReferentialRef.fromObject(program);
    if (vesselSnapshot) trip.vesselSnapshot = VesselSnapshot.fromObject(vesselSnapshot);
    if (location) trip.departureLocation = ReferentialRef.fromObject(location);
  }

  protected override setProgram(program: Program | undefined): void {
    if (!program) return;
    if (this.debug) console.debug(`[trip] Program ${program.label}`, program.properties);
    const isOn = (name: keyof typeof ProgramProperties) =>
      !!program.getPropertyAsBoolean(ProgramProperties[name]);
    this.showSaleForm = isOn('TRIP_SALE_ENABLE');
    if (this.enabled) this.saleForm.enable();
    else this.saleForm.disable();
    this.tripForm.showObservers = isOn('TRIP_OBSERVERS_ENABLE');
    this.tripForm.showMetiers = isOn('TRIP_METIERS_ENABLE');
    this.physicalGearsTable.canEditRankOrder = isOn('TRIP_PHYSICAL_GEAR_RANK_ORDER_ENABLE');
    this.showMap = isOn('TRIP_MAP_ENABLE');
    this.updateMeasurementRules();
    if (this.data) this.updateTabsState(this.data);
    this.startListenProgramRemoteChanges(program);
    this.markForCheck();
  }

  protected override updateViewState(trip: Trip, options?: FormUpdateOptions): void {
    super.updateViewState(trip, options);
    this.updateTabsState(trip);
  }

  /** Gears depend on the program, operations on the gears. */
  protected updateTabsState({ id, gears }: Trip): void {
    this.showGearTable = isNotNil(id) || isNotNilOrBlank(this.$programLabel.value);
    this.showOperationTable ||= this.showGearTable && isNotEmptyArray(gears);
    this.markForCheck();
  }

  protected setValue(trip: Trip): void {
    const programLabel = trip.program?.label;
    if (isNotNil(trip.id)) {
      // Until its program says what it asks for, a trip shows what it has.
      if (this.program?.label !== programLabel) {
        this.tripForm.showObservers = isNotEmptyArray(trip.observers);
        this.tripForm.showMetiers = isNotEmptyArray(trip.metiers);
      }
      this.$programLabel.next(programLabel);
    }
    this.tripForm.value = trip;
    if (trip.sale) this.saleForm.value = trip.sale;
    else this.saleForm.reset();
    this.measurementsForm.value = trip.measurements;
    this.physicalGearsTable.value = [...(trip.gears ?? [])];
    this.operationsTable.setTripId(trip.id);
  }

  protected override async getJsonValueToSave(): Promise<EntitySource<Trip>> {
    const { observers, metiers } = this.tripForm.value;
    if (this.physicalGearsTable.dirty) await this.physicalGearsTable.save();
    return {
      ...(await super.getJsonValueToSave()),
      // Lists that the program hides are to be emptied.
      observers,
      metiers,
      sale: this.getSale(),
      measurements: this.measurementsForm.completeValue,
      gears: this.physicalGearsTable.value,
    } as EntitySource<Trip>;
  }

  protected async computeTitle(trip: Trip): Promise<string> {
    if (isNil(trip.id)) return this.translate.instant('TRIP.NEW.TITLE');
    const { exteriorMarking, name } = trip.vesselSnapshot ?? {};
    const departureDateTime = this.dateFormat.transform(trip.departureDateTime);
    return this.translate.instant(
      'TRIP.EDIT.TITLE',
      escapeMessageParams({ vessel: exteriorMarking || name, departureDateTime }),
    );
  }

  protected getFirstInvalidTabIndex(): number {
    if (this.isGeneralTabInvalid) return TABS.general;
    return this.physicalGearsTable.invalid ? TABS.gears : this.selectedTabIndex;
  }

  private async openOperation(operationId: number | 'new'): Promise<void> {
    const tripId = this.data?.id;
    // The changes of a new trip were given up: there is nothing that an operation could belong to.
    if (isNil(tripId)) return;
    this.markAsLoading();
    await this.router.navigate(['/trips', tripId, 'operation', operationId], {
      info: CHANGES_SETTLED,
    });
    this.markAsLoaded();
  }

  private async loadUsedGears(): Promise<PhysicalGear[]> {
    const tripId = this.data?.id;
    if (isNil(tripId)) return [];
    const { data } = await firstValueFrom(
      this.operations.watchAllByTrip({ tripId }, { fetchPolicy: 'network-only' }),
    );
    return data.map(({ physicalGear }) => physicalGear).filter(isNotNil);
  }

  private getSale(): EntitySource<Sale> | undefined {
    const { data, saleForm } = this;
    if (!this.showSaleForm) return data?.sale as EntitySource<Sale> | undefined;
    return saleForm.empty ? undefined : overlayForm(data?.sale, saleForm.form);
  }

  private updateMeasurementRules(): void {
    const isOptional = this.program?.getPropertyAsBoolean(
      ProgramProperties.TRIP_ON_BOARD_MEASUREMENTS_OPTIONAL,
    );
    this.measurementsForm.forceOptional = !!isOptional && this.isOnFieldMode;
  }

  private restoreUsageMode(): void {
    if (this.data && !this.loading && !this.saving) {
      this.usageMode = this.computeUsageMode(this.data);
    }
  }
}
