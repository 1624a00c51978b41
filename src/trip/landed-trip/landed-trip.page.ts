import { Component, inject, OnInit, ViewChild } from '@angular/core';
import { MatTabChangeEvent } from '@angular/material/tabs';
import dayjs from 'dayjs';
import { addIcons } from 'ionicons';
import { card, informationCircle, locate, scan } from 'ionicons/icons';
import { BehaviorSubject, merge } from 'rxjs';
import { ChildForm, FormUpdateOptions } from '@core/form/child-form';
import {
  AppError,
  appError,
  isNil,
  isNotEmptyArray,
  isNotNil,
  PromiseEvent,
  toInt,
} from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { EntitySource, EntityUtils, ReferentialRef, ReferentialUtils } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { DataServiceOptions } from '@core/services/data-service';
import { DataOptions } from '@data/editor/data-options.component';
import { MeasurementsForm } from '@data/measurement/measurements.form';
import { PmfmsSource } from '@data/measurement/pmfms-source';
import { Measurement } from '@data/model/measurement';
import { SynchronizationStatusEnum } from '@data/model/synchronization-status';
import { EntityQualityForm } from '@data/quality/entity-quality.form';
import { Program } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { isSameValue } from '@shared/table/same-value';
import { NEW_ROW_ID, TableElement } from '@shared/table/table-element';
import { FishingArea } from '@trip/model/fishing-area';
import { gearsOf } from '@trip/model/group-catch';
import { joinMeasurements, saleOf } from '@trip/model/landed-trip';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { OperationGroup } from '@trip/model/operation-group';
import { Trip } from '@trip/model/trip';
import { TripEditor } from '@trip/pages/trip/trip-editor';
import { TripForm } from '@trip/pages/trip/trip.form';
import { ObservedLocationService } from '@trip/services/observed-location.service';
import { LANDING_HAS_TRIP, TripLoadOptions, TripSaveOptions } from '@trip/services/trip.service';
import { ExpenseForm } from './expenses/expense.form';
import { FishingAreaForm } from './fishing-area/fishing-area.form';
import { LandedCatchComponent } from './landed-catch.component';
import { OperationGroupTable } from './products/operation-group.table';

interface RouteOptions extends DataServiceOptions {
  observedLocationId?: number | string;
}

type BeforeDeleteGroups = PromiseEvent<boolean, { rows: TableElement<OperationGroup>[] }>;

const TABS = { general: 0, operationGroups: 1, catch: 2, expenses: 3 };

/** A trip as it is told at its landing, seen from a port: effort by metier, what was landed and how it was sold. */
@Component({
  selector: 'app-landed-trip-page',
  templateUrl: './landed-trip.page.html',
  styleUrl: '../pages/trip/trip.page.scss',
  imports: [
    DataOptions,
    EDITOR_IMPORTS,
    EntityQualityForm,
    ExpenseForm,
    FishingAreaForm,
    LandedCatchComponent,
    MeasurementsForm,
    OperationGroupTable,
    TripForm,
  ],
  host: { class: 'ion-page' },
})
export class LandedTripPage extends TripEditor implements OnInit {
  @ViewChild('fishingAreaForm', { static: true }) readonly fishingAreaForm!: FishingAreaForm;
  @ViewChild('expenseForm', { static: true }) readonly expenseForm!: ExpenseForm;
  @ViewChild('operationGroupTable', { static: true })
  readonly operationGroupTable!: OperationGroupTable;
  @ViewChild('landedCatch', { static: true }) readonly landedCatch!: LandedCatchComponent;
  @ViewChild(EntityQualityForm) readonly qualityForm!: EntityQualityForm<Trip>;

  readonly $metiers = new BehaviorSubject<ReferentialRef[] | null>(null);
  observedLocationId?: number;
  showOperationGroupTab = false;
  showCatchTab = false;
  showExpenseTab = false;

  protected readonly productSales = new PmfmsSource({ isInUse: () => this.dirty });
  protected readonly packetSales = new PmfmsSource({ isInUse: () => this.dirty });
  private readonly sales = [this.productSales, this.packetSales];
  /** Why sales can't be edited, as it is shown. */
  private salesError?: string | null;
  private readonly observedLocations = inject(ObservedLocationService);
  private readonly vessels = inject(VesselSnapshotService);
  protected override readonly validatedMessage = 'QUALITY.ERROR.VALIDATED';
  private parent?: ObservedLocation;

  constructor() {
    super(4);
    addIcons({ card, informationCircle, locate, scan });
  }

  get isParentValidated(): boolean {
    return !!this.parent?.validationDate;
  }

  protected get isGeneralTabInvalid(): boolean {
    const { fishingAreaForm, measurementsForm, tripForm } = this;
    return tripForm.invalid || measurementsForm.invalid || fishingAreaForm.invalid;
  }

  /** That of the tab on screen, when rows can be added to it. */
  protected get fabTable(): OperationGroupTable | LandedCatchComponent | undefined {
    const { operationGroups, catch: landedCatch } = TABS;
    const table = { [operationGroups]: this.operationGroupTable, [landedCatch]: this.landedCatch }[
      this.selectedTabIndex
    ];
    return table?.enabled ? table : undefined;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.tripForm.metiersForm.valueChanges, () => this.followMetiers());
    const { onAfterDeletedRows, onCancelOrDeleteRow, onConfirmEditCreateRow, onRefresh } =
      this.operationGroupTable;
    this.follow(onAfterDeletedRows, (rows) => this.landedCatch.deleteOf(this.groupsOf(rows)));
    this.follow(merge(onAfterDeletedRows, onCancelOrDeleteRow, onConfirmEditCreateRow), () =>
      this.landedCatch.offerGroups(this.shownGroups),
    );
    // Efforts that were not saved are gone.
    this.follow(onRefresh, () =>
      this.landedCatch.offerGroups(this.operationGroupTable.value ?? []),
    );
    this.follow(this.$programLabel, (programLabel) => {
      const { PACKET_SALE, PRODUCT_SALE } = AcquisitionLevelCodes;
      this.productSales.set({ programLabel, acquisitionLevel: PRODUCT_SALE });
      this.packetSales.set({ programLabel, acquisitionLevel: PACKET_SALE });
    });
    this.followSales();
    this.openSubTab();
  }

  /** The trip is read whole, also when the page is loaded again. */
  override async load(id?: number, options?: RouteOptions): Promise<void> {
    this.setObservedLocationId(toInt(options?.observedLocationId));
    const fetchPolicy = this.network.online ? 'network-only' : undefined;
    const reading: TripLoadOptions = { ...options, isLandedTrip: true, fetchPolicy };
    this.retrySales();
    await super.load(id, reading);
  }

  /**
   * The program is that of the observed location, the vessel that of the landing, unless none was chosen. Once the observed
   * location is validated, all stays closed.
   */
  override enable(options?: FormUpdateOptions): void {
    if (this.isParentValidated) return;
    super.enable(options);
    const { program, vesselSnapshot } = this.form.controls;
    program.disable({ emitEvent: false });
    const isOpen = this.isNewData && ReferentialUtils.isEmpty(this.data?.vesselSnapshot);
    if (!isOpen) vesselSnapshot.disable({ emitEvent: false });
    // Nobody could fill in what it asks for: its tab opens with the first save.
    if (this.isNewData) this.expenseForm.disable(options);
  }

  /** What was caught can name an effort as soon as that is left. */
  override onTabChange(event: MatTabChangeEvent, paramName?: string): boolean {
    const isChanged = super.onTabChange(event, paramName);
    if (paramName) return isChanged;
    if (event.index !== TABS.operationGroups) this.operationGroupTable.confirmEditCreate();
    this.later(() => {
      this.landedCatch.realignInkBar();
      this.expenseForm.realignInkBar();
    });
    return isChanged;
  }

  /** The catch of a group is deleted with it, once that is gone. */
  async onBeforeDeleteGroups({ detail }: BeforeDeleteGroups): Promise<void> {
    const { landedCatch, operationGroupTable } = this;
    // The button of a single row only takes its changes back.
    const isDeletion = detail.rows === operationGroupTable.selection.selected;
    const groups = isDeletion ? this.groupsOf(detail.rows) : [];
    try {
      if (landedCatch.hasAnyOf(groups)) await landedCatch.save();
    } catch {
      detail.success(false);
      landedCatch.selectInvalidTab();
      this.setSelectedTabIndex(TABS.catch);
      return;
    }
    const { products, packets } = landedCatch.countOf(groups);
    if (!products && !packets) {
      detail.success(await operationGroupTable.askDeleteConfirmation());
      return;
    }
    const isConfirmed = await Alerts.askConfirmation(
      'TRIP.LANDED_CATCH.CONFIRM_DELETE_OPERATION_GROUP',
      this.alertCtrl,
      this.translate,
      undefined,
      { products, packets },
    );
    detail.success(!!isConfirmed);
  }

  override setError(error: unknown): void {
    const { message, details } = (error ?? {}) as Partial<AppError>;
    const isSecond = [message, details].includes(LANDING_HAS_TRIP.message);
    // A phone shows no details.
    super.setError(isSecond ? LANDING_HAS_TRIP : error);
    // The page opens again first.
    if (isSecond) this.later(() => void this.chooseTrip());
  }

  protected registerForms(): void {
    this.addChildForms([
      this.tripForm,
      this.measurementsForm,
      this.fishingAreaForm,
      this.expenseForm,
      this.operationGroupTable,
      this.landedCatch,
    ]);
  }

  protected updateMeasurementRules(): void {
    this.measurementsForm.forceOptional = this.isOnFieldMode;
    this.expenseForm.forceOptional = this.isOnFieldMode;
  }

  protected override setProgram(program: Program | undefined): void {
    super.setProgram(program);
    const levels = ProgramProperties.LANDED_TRIP_FISHING_AREA_LOCATION_LEVEL_IDS;
    if (program) this.fishingAreaForm.locationLevelIds = program.getPropertyAsNumbers(levels) ?? [];
  }

  /** A new trip begins with what is known from the port, and in the address. */
  protected override async onNewEntity(trip: Trip): Promise<void> {
    const { observedLocationId } = this;
    if (isNil(observedLocationId)) {
      throw new Error('[landedTrip-page] the observedLocationId must be present');
    }
    await this.loadParent(observedLocationId);
    if (!this.parent) {
      throw appError('DATA_NOT_FOUND_ERROR', 'ERROR.DATA_NO_FOUND');
    }
    fillFromPort(trip, this.parent);
    const { vessel, landing, rankOrder } = this.route.snapshot.queryParams;
    if (isNotNil(vessel)) {
      trip.vesselSnapshot = await this.vessels.load(Number(vessel), { fetchPolicy: 'cache-first' });
    }
    if (isNotNil(landing) || isNotNil(rankOrder)) {
      trip.landing = Landing.fromObject({
        id: toInt(landing),
        rankOrderOnVessel: toInt(rankOrder),
      });
    }
    // What is above it has to be sent first.
    if ([observedLocationId, trip.landing?.id].some((id) => isNotNil(id) && id < 0)) {
      trip.synchronizationStatus = SynchronizationStatusEnum.DIRTY;
    }
    if (this.isOnFieldMode) {
      trip.departureDateTime = dayjs().startOf('minute');
      trip.returnDateTime = trip.departureDateTime;
    }
  }

  /** The observed location may have been sent since the page got its address. */
  protected override async onEntityLoaded({ observedLocationId }: Trip): Promise<void> {
    this.setObservedLocationId(observedLocationId);
    // It may be unknown without network, or deleted: the trip is shown all the same.
    await this.loadParent(this.observedLocationId!).catch(() => undefined);
  }

  protected override canUserWrite(trip: Trip): boolean {
    return !this.isParentValidated && super.canUserWrite(trip);
  }

  protected override updateViewState(trip: Trip, options?: FormUpdateOptions): void {
    super.updateViewState(trip, options);
    const isSaved = isNotNil(trip.id);
    this.showOperationGroupTab = this.showCatchTab = this.showExpenseTab = isSaved;
    if (this.isParentValidated) this.setError({ message: 'TRIP.ERROR.PARENT_VALIDATED' });
  }

  protected override setValue(trip: Trip): void {
    super.setValue(trip);
    this.fishingAreaForm.value = trip.fishingArea ?? new FishingArea();
    this.expenseForm.value = trip.measurements;
    this.$metiers.next(trip.metiers);
    this.landedCatch.value = trip.operationGroups;
    this.operationGroupTable.value = trip.operationGroups.map((group) =>
      Object.assign(new OperationGroup(), group, { products: [], packets: [] }),
    );
  }

  /** Only what was changed takes the place of what is stored. */
  protected override async getJsonValueToSave(): Promise<EntitySource<Trip>> {
    const { landedCatch, operationGroupTable } = this;
    const trip = await super.getJsonValueToSave();
    const json = {
      ...trip,
      sale: saleOf(trip, this.data!),
      measurements: this.getMeasurements(),
      fishingArea: this.getFishingArea(),
    };
    if (!this.isCatchChanged) return json as EntitySource<Trip>;
    await landedCatch.save();
    if (operationGroupTable.dirty) await operationGroupTable.save();
    const operationGroups = landedCatch.giveTo(operationGroupTable.value ?? []);
    const gears = gearsOf(operationGroups, this.data!);
    return { ...json, operationGroups, gears } as EntitySource<Trip>;
  }

  protected override getSaveOptions(options?: DataServiceOptions): TripSaveOptions {
    return { withLanding: true, withOperationGroup: this.isCatchChanged, ...options };
  }

  protected override computePageUrl(id: number | 'new'): string {
    return `${this.getParentPageUrl()}/trip/${id}`;
  }

  protected override getFirstInvalidTabIndex(): number {
    if (this.isGeneralTabInvalid) return TABS.general;
    if (this.operationGroupTable.invalid) return TABS.operationGroups;
    if (this.landedCatch.invalid) {
      this.landedCatch.selectInvalidTab();
      return TABS.catch;
    }
    if (!this.expenseForm.invalid) return this.selectedTabIndex;
    this.expenseForm.selectInvalidTab();
    return TABS.expenses;
  }

  protected override async copyLocally(): Promise<void> {
    const options = { isLandedTrip: true, withOperationGroup: true };
    if (isNotNil(this.data?.id)) await this.trips.copyLocallyById(this.data.id, options);
  }

  /** Also what the tables have already given to a save that failed. */
  private get isCatchChanged(): boolean {
    return this.operationGroupTable.dirty || this.landedCatch.dirty;
  }

  /** Somebody else has recorded a trip of this landing, too. */
  private async chooseTrip(): Promise<void> {
    const question = 'TRIP.LANDING_HAS_TRIP.QUESTION';
    const answer = await Alerts.askToChoose(this.alertCtrl, this.translate, question, {
      theirs: 'TRIP.LANDING_HAS_TRIP.BTN_OPEN_THEIRS',
      another: 'TRIP.LANDING_HAS_TRIP.BTN_ANOTHER',
    });
    if (answer === 'theirs') await this.openTheirs();
    if (answer === 'another') await this.saveAsAnother();
  }

  private async openTheirs(): Promise<void> {
    try {
      const id = await this.trips.giveWay(await this.getValue());
      if (isNil(id)) return void (await this.save());
      await this.openPage([this.computePageUrl(id)], { replaceUrl: true });
    } catch (error) {
      this.setError(error);
    }
  }

  /** It gets a landing of its own. One of the device was on its way to the server, and goes on. */
  private async saveAsAnother(): Promise<void> {
    this.data!.landing = new Landing();
    this.markAsDirty();
    if (!(await this.save()) || !EntityUtils.isLocal(this.data)) return;
    if (await this.qualityForm.terminate()) await this.qualityForm.synchronize();
  }

  private async loadParent(id: number): Promise<void> {
    this.parent = undefined;
    this.parent = await this.observedLocations.load(id);
    if (this.parent) this.followParent(this.parent, this.observedLocations);
  }

  private setObservedLocationId(id: number | undefined): void {
    this.observedLocationId = id ?? this.observedLocationId;
    this.defaultBackHref = `/observations/${this.observedLocationId}?tab=1`;
  }

  private get shownGroups(): OperationGroup[] {
    const { rows } = this.operationGroupTable.dataSource!;
    return this.groupsOf(rows.filter(({ id }) => id !== NEW_ROW_ID));
  }

  private groupsOf(rows: TableElement<OperationGroup>[]): OperationGroup[] {
    return rows.map((row) => this.operationGroupTable.toEntity(row));
  }

  private followSales(): void {
    for (const source of this.sales) {
      this.follow(source.$pmfms, () => this.showSalesError(source));
    }
    const { packetsTable, productsTable } = this.landedCatch;
    const refreshed$ = merge(packetsTable.onRefresh, productsTable.onRefresh);
    this.follow(refreshed$, () => this.retrySales());
  }

  private retrySales(): void {
    this.sales.forEach((source) => source.retry());
  }

  private showSalesError({ error, pmfms }: PmfmsSource): void {
    if (error) {
      this.setError(error);
      this.salesError = this.error;
    } else if (pmfms && this.error === this.salesError) {
      this.error = null;
      this.markForCheck();
    }
  }

  private followMetiers(): void {
    if (!this.tripForm.showMetiers) return;
    const metiers = this.tripForm.metiersForm.value.filter(ReferentialUtils.isNotEmpty);
    if (!isSameValue(metiers, this.$metiers.value)) this.$metiers.next(metiers);
  }

  private getMeasurements(): Measurement[] {
    const forms = [this.measurementsForm, this.expenseForm]
      .filter((form) => this.isToSave(form))
      .map(({ pmfmIds, value }) => ({ pmfmIds, values: value }));
    return joinMeasurements(this.data?.measurements ?? [], forms);
  }

  private getFishingArea(): FishingArea | null | undefined {
    const { data, fishingAreaForm } = this;
    if (!this.isToSave(fishingAreaForm)) return data?.fishingArea;
    return fishingAreaForm.empty ? null : fishingAreaForm.value;
  }

  /** A new trip also takes what a form begins with. */
  private isToSave({ dirty }: ChildForm): boolean {
    return dirty || this.isNewData;
  }

  /** That of the address, when it belongs to the open tab. */
  private openSubTab(): void {
    const { tab, subtab } = this.route.snapshot.queryParams;
    const index = toInt(subtab) ?? 0;
    if (toInt(tab) === TABS.catch) this.landedCatch.selectedTabIndex = index;
    if (toInt(tab) === TABS.expenses) this.expenseForm.selectedTabIndex = index;
  }
}

function fillFromPort(trip: Trip, { id, program, location, observers }: ObservedLocation): void {
  Object.assign(trip, {
    observedLocationId: id,
    program,
    departureLocation: location,
    returnLocation: location,
    ...(isNotEmptyArray(observers) && { observers }),
  });
}
