import { Component, inject, ViewChild } from '@angular/core';
import { MatTabChangeEvent } from '@angular/material/tabs';
import { ModalController } from '@ionic/angular/modal-controller';
import dayjs from 'dayjs';
import { addIcons } from 'ionicons';
import { informationCircle, navigate, settings } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import { getFromModal } from '@app/open-modal';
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
import { EntitySource, ReferentialRef } from '@core/model';
import { DataOptions, EditorAction } from '@data/editor/data-options.component';
import { DataServiceOptions } from '@core/services/data-service';
import { ListFilter } from '@data/editor/root-data-editor';
import { MeasurementsForm } from '@data/measurement/measurements.form';
import { EntityQualityForm } from '@data/quality/entity-quality.form';
import { Program } from '@referential/model/program';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { overlayForm } from '@shared/forms/overlay-form';
import { PagePreloading } from '@shared/routing/link-preloading';
import { TableElement } from '@shared/table/table-element';
import { PhysicalGearTable } from '@trip/gear/physical-gear.table';
import { PhysicalGear } from '@trip/model/physical-gear';
import { Sale } from '@trip/model/sale';
import { Trip } from '@trip/model/trip';
import { TripsPageSettingsEnum } from '@trip/model/trips-page-settings';
import { OperationsTable } from '@trip/operation/list/operations.table';
import { OperationService } from '@trip/services/operation.service';
import { SaleForm } from './sale.form';
import { SAMPLE_TRIP } from './sample-trip';
import { TripForm } from './trip.form';
import { TripEditor } from './trip-editor';

/** What the list of trips keeps of its filter. */
interface TripsFilter extends ListFilter {
  vesselSnapshot?: EntitySource<VesselSnapshot> | null;
}

type BeforeDeleteGears = PromiseEvent<boolean, { rows: TableElement<PhysicalGear>[] }>;

const TABS = { general: 0, gears: 1, operations: 2 };

/** Edits one trip: what it says of itself, its gears, and the way to its fishing operations. */
@Component({
  selector: 'app-trip-page',
  templateUrl: './trip.page.html',
  styleUrl: './trip.page.scss',
  imports: [
    DataOptions,
    EDITOR_IMPORTS,
    EntityQualityForm,
    MeasurementsForm,
    OperationsTable,
    PhysicalGearTable,
    SaleForm,
    TripForm,
  ],
  host: { class: 'ion-page' },
})
export class TripPage extends TripEditor {
  @ViewChild('saleForm', { static: true }) readonly saleForm!: SaleForm;
  @ViewChild('physicalGearsTable', { static: true })
  readonly physicalGearsTable!: PhysicalGearTable;
  @ViewChild('operationsTable', { static: true }) readonly operationsTable!: OperationsTable;

  showSaleForm = false;
  showOperationTable = false;
  showMap = false;

  /** Whose operations are asked for with the trip itself. */
  private expectedTripId?: number;
  private readonly operations = inject(OperationService);
  private readonly preloading = inject(PagePreloading);
  private readonly modalCtrl = inject(ModalController);

  constructor() {
    super(3);
    this.defaultBackHref = '/trips';
    addIcons({ informationCircle, navigate, settings });
  }

  get showGearTable(): boolean {
    return isNotNil(this.data?.id) || isNotNilOrBlank(this.form.controls['program'].value?.label);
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
    return table?.takesRows ? table : undefined;
  }

  /** The address names the trip: the server reads its operations beside it, where their tab is opened. */
  override async load(id?: number, options?: DataServiceOptions): Promise<void> {
    const opensOperations = Number(this.route.snapshot.queryParams['tab']) === TABS.operations;
    if (isNotNil(id) && !this.data && opensOperations) {
      this.expectedTripId = id;
      this.operationsTable.setTripId(id);
    }
    await super.load(id, options);
  }

  /** The operations of a new trip need it to be saved; at sea nobody is asked. */
  override onTabChange(event: MatTabChangeEvent, paramName?: string): boolean {
    const isChanged = super.onTabChange(event, paramName);
    if (event.index === TABS.operations && this.isNewData && this.isOnFieldMode) void this.save();
    return isChanged;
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
        ? await this.saveAll()
        : await this.saveIfDirtyAndConfirm(event);
    if (canLeave) await this.openOperation('new');
  }

  async onOpenOperation({ id }: { id?: number }): Promise<void> {
    if (isNotNil(id) && (await this.saveIfDirtyAndConfirm())) await this.openOperation(id);
  }

  /** Whether operations use one of the gears. Fails while that is unknown. */
  readonly areUsed = async (gears: readonly PhysicalGear[]): Promise<boolean> => {
    const tripId = this.data?.id;
    if (isNil(tripId)) return false;
    const options = { fetchPolicy: 'network-only', mustBeKnown: true } as const;
    const { data } = await firstValueFrom(this.operations.watchAllByTrip({ tripId }, options));
    return data.some(({ physicalGear }) => gears.some((gear) => physicalGear?.equals(gear)));
  };

  /** Answers whether gears may be deleted: not while operations use them, nor while that is unknown. */
  async onBeforeDeleteGears({ detail }: BeforeDeleteGears): Promise<void> {
    const titleKey = 'TRIP.PHYSICAL_GEAR.ERROR.CANNOT_DELETE';
    let messageKey: string | undefined;
    const gears = detail.rows.map(({ currentData }) => currentData);
    try {
      const isUsed = await this.physicalGearsTable.whileBusy(() => this.areUsed(gears));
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
    const data = await getFromModal<PhysicalGear[]>(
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
    if (isNotEmptyArray(data)) detail.success(data[0]);
    else detail.error('CANCELLED');
  }

  /** For developers. */
  protected override get developerActions(): EditorAction[] {
    const actions = super.developerActions;
    if (!this.debug || !this.isNewData) return actions;
    return [{ text: 'Test data (#developer)', run: () => this.devFillFakeTrip() }, ...actions];
  }

  private devFillFakeTrip(): void {
    this.form.patchValue(SAMPLE_TRIP);
    this.form.markAsDirty();
  }

  /** What was told at a landing has a page of its own. Lists lead there; a typed address leads here. */
  protected override async onEntityLoaded({ id, observedLocationId }: Trip): Promise<void> {
    if (isNil(observedLocationId)) return;
    const path = ['/observations', observedLocationId, 'trip', id];
    await this.openPage(path, { replaceUrl: true });
  }

  /** At sea, a new trip begins now, with what the list of trips was last filtered by. */
  protected override async onNewEntity(trip: Trip): Promise<void> {
    this.showOperationTable = false;
    if (!this.isOnFieldMode) return;
    trip.departureDateTime = dayjs().startOf('minute');
    const { vesselSnapshot, location } =
      this.takeListFilter<TripsFilter>(trip, TripsPageSettingsEnum) ?? {};
    if (vesselSnapshot) trip.vesselSnapshot = VesselSnapshot.fromObject(vesselSnapshot);
    if (location) trip.departureLocation = ReferentialRef.fromObject(location);
  }

  protected override setProgram(program: Program | undefined): void {
    super.setProgram(program);
    if (!program) return;
    this.showSaleForm = this.isOn('TRIP_SALE_ENABLE');
    if (this.enabled) this.saleForm.enable();
    else this.saleForm.disable();
    this.physicalGearsTable.canEditRankOrder = this.isOn('TRIP_PHYSICAL_GEAR_RANK_ORDER_ENABLE');
    this.showMap = this.isOn('TRIP_MAP_ENABLE');
    if (this.data) this.updateTabsState(this.data);
  }

  protected updateMeasurementRules(): void {
    this.measurementsForm.forceOptional =
      this.isOn('TRIP_ON_BOARD_MEASUREMENTS_OPTIONAL') && this.isOnFieldMode;
  }

  protected override updateViewState(trip: Trip, options?: FormUpdateOptions): void {
    super.updateViewState(trip, options);
    this.updateTabsState(trip);
  }

  /** Gears depend on the program, operations on the gears. */
  protected updateTabsState({ gears }: Trip): void {
    this.showOperationTable ||= this.showGearTable && isNotEmptyArray(gears);
    this.markForCheck();
  }

  protected override setValue(trip: Trip): void {
    super.setValue(trip);
    if (trip.sale) this.saleForm.value = trip.sale;
    else this.saleForm.reset();
    this.physicalGearsTable.value = [...(trip.gears ?? [])];
    this.showOperations(trip);
    this.preloading.expect(this.router.createUrlTree(['/trips', trip.id, 'operation', 'new']));
  }

  protected override async getJsonValueToSave(): Promise<EntitySource<Trip>> {
    if (this.physicalGearsTable.dirty) await this.physicalGearsTable.save();
    return {
      ...(await super.getJsonValueToSave()),
      sale: this.getSale(),
      measurements: this.measurementsForm.completeValue,
      gears: this.physicalGearsTable.value,
    } as EntitySource<Trip>;
  }

  protected override getFirstInvalidTabIndex(): number {
    if (this.isGeneralTabInvalid) return TABS.general;
    return this.physicalGearsTable.invalid ? TABS.gears : this.selectedTabIndex;
  }

  private showOperations({ id }: Trip): void {
    const { expectedTripId } = this;
    this.expectedTripId = undefined;
    if (id === expectedTripId && isNotNil(id)) return;
    const show = () => this.operationsTable.setTripId(id);
    if (this.selectedTabIndex === TABS.operations) show();
    else this.onceShown(show);
  }

  private async openOperation(operationId: number | 'new'): Promise<void> {
    const tripId = this.data?.id;
    // The changes of a new trip were given up: there is nothing that an operation could belong to.
    if (isNil(tripId)) return;
    this.markAsLoading();
    await this.openPage(['/trips', tripId, 'operation', operationId]);
    this.markAsLoaded();
  }

  private getSale(): EntitySource<Sale> | undefined {
    const { data, saleForm } = this;
    if (!this.showSaleForm) return data?.sale as EntitySource<Sale> | undefined;
    return saleForm.empty ? undefined : overlayForm(data?.sale, saleForm.form);
  }
}
