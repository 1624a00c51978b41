import { Component, inject, OnInit, ViewChild } from '@angular/core';
import { FormGroup, Validators } from '@angular/forms';
import dayjs from 'dayjs';
import { addIcons } from 'ionicons';
import { fish, informationCircle, navigate } from 'ionicons/icons';
import {
  BehaviorSubject,
  distinctUntilChanged,
  filter,
  firstValueFrom,
  map,
  race,
  startWith,
  switchMap,
  timer,
} from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { FormUpdateOptions } from '@core/form/child-form';
import { isNil, isNilOrBlank, isNotNil, isNotNilOrBlank, toBoolean } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { escapeMessageParams } from '@core/messages/message-params';
import { EntitySource } from '@core/model';
import { AcquisitionLevelCodes, PmfmIds } from '@core/model/model-constants';
import { PlatformService } from '@core/platform/platform.service';
import { DataServiceOptions } from '@core/services/data-service';
import { UsageMode } from '@core/settings/local-settings';
import { MeasurementsForm } from '@data/measurement/measurements.form';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { DataRootEntityUtils } from '@data/model/data-root-entity-utils';
import { DataStateComponent } from '@data/quality/data-state.component';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Program } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { AppEntityEditor, UpdateViewOptions } from '@shared/editor/entity-editor';
import { CheckedRecord } from '@shared/editor/following-editor';
import { BrowserHistory } from '@shared/routing/browser-history';
import { BatchTreeComponent } from '@trip/batch/tree/batch-tree.component';
import { Operation } from '@trip/model/operation';
import { Trip } from '@trip/model/trip';
import { joinTaggedSamples } from '@trip/sample/tagged-samples';
import { TaggedSamplesComponent } from '@trip/sample/tagged-samples.component';
import { OperationSaveOptions, OperationService } from '@trip/services/operation.service';
import { TripService } from '@trip/services/trip.service';
import { CompleteOperations } from '@trip/validators/complete-operations';
import { answersOf, CatchAnswer, CatchMode, catchModeOf, putBack, questionsOf } from './catch-mode';
import { defaultTaxonGroupsOf } from './default-taxon-groups';
import { OperationForm } from './operation.form';

const TABS = { general: 0, catch: 1 };
/** For what only helps: a new operation, and a save, go on without it. */
const PATIENCE_MS = 2000;
/** A trip that is planned further ahead is prepared at a desk. */
const DAYS_OF_PREPARATION = 15;

interface TripOptions extends DataServiceOptions {
  tripId?: number | string;
}

/** Records one fishing operation of a trip: gear, times, places, measurements and catch. */
@Component({
  selector: 'app-operation-page',
  templateUrl: './operation.page.html',
  styleUrl: './operation.page.scss',
  imports: [
    BatchTreeComponent,
    DataStateComponent,
    EDITOR_IMPORTS,
    MeasurementsForm,
    OperationForm,
    PmfmFormField,
    TaggedSamplesComponent,
  ],
  host: { class: 'ion-page' },
})
export class OperationPage extends AppEntityEditor<Operation> implements OnInit {
  @ViewChild('opeForm', { static: true }) opeForm!: OperationForm;
  @ViewChild('measurementsForm', { static: true }) measurementsForm!: MeasurementsForm;
  @ViewChild('batchTree', { static: true }) batchTree!: BatchTreeComponent;
  @ViewChild('taggedSamples', { static: true }) taggedSamples!: TaggedSamplesComponent;

  readonly acquisitionLevel = AcquisitionLevelCodes.OPERATION;
  readonly $programLabel = new BehaviorSubject<string | null>(null);
  readonly $program = new BehaviorSubject<Program | null>(null);
  readonly $tripId = new BehaviorSubject<number | null>(null);
  readonly $lastOperations = new BehaviorSubject<Operation[] | null>(null);
  trip?: Trip;
  /** The trip, if it is others' alone to write. */
  ofOthers?: Trip | null;
  catchMode: CatchMode;
  saveOptions: Pick<OperationSaveOptions, 'computeBatchRankOrder' | 'computeBatchIndividualCount'> =
    {};
  readonly mobile = inject(PlatformService).mobile;

  /** Not at a desk, where it has more tables, nor where the address may name a tab within it. */
  protected readonly drawsCatchLater =
    this.mobile && Number(this.route.snapshot?.queryParams['tab']) !== TABS.catch;
  protected override readonly validatedMessage = 'TRIP.ERROR.VALIDATED';
  private readonly operations = inject(OperationService);
  private readonly trips = inject(TripService);
  private readonly completeOperations = inject(CompleteOperations);
  private readonly history = inject(BrowserHistory);
  private readonly programRefService = inject(ProgramRefService);
  private readTrip?: Promise<Trip | undefined>;
  /** A new operation begins with the species of the program. */
  private fillsIn = false;
  /** The new operation whose species have been filled in: those that the user has removed stay away. */
  private filledIn?: Operation;
  /** Those that `catchMode` follows from. */
  private answers: CatchAnswer[] = [];

  constructor() {
    super(Operation, inject(OperationService), {
      pathIdAttribute: 'operationId',
      tabCount: 2,
      autoOpenNextTab: !inject(PlatformService).mobile,
    });
    this.historyIcon = { icon: 'navigate' };
    this.debug = !inject(ENVIRONMENT).production;
    addIcons({ fish, informationCircle, navigate });
  }

  get form(): FormGroup {
    return this.opeForm.form;
  }
  /** What is recorded is shown, whatever the answer. */
  get showBatchTables(): boolean {
    return this.catchMode === 'batches' || this.batchTree.size.species > 0;
  }
  get showSampleTables(): boolean {
    return this.catchMode === 'samples' || this.taggedSamples.recordCount > 0;
  }
  protected get catchQuestions(): DenormalizedPmfmStrategy[] {
    return questionsOf(this.measurementsForm.$pmfms.value);
  }
  get isGeneralTabInvalid(): boolean {
    return this.opeForm.invalid || this.measurementsForm.invalid;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.followProgram();
    this.followLastOperations();
    this.followGear();
    this.followMeasurements();
  }

  /** The operations of a validated trip stay closed, and it gets no new ones. */
  override enable(options?: FormUpdateOptions): void {
    if (!this.trip?.validationDate) super.enable(options);
  }

  /** The address names the trip: the server reads it beside the operation. */
  override async load(id?: number, options?: TripOptions): Promise<void> {
    const tripId = options?.tripId ?? this.trip?.id;
    // Also from an operation that is gone.
    if (isNotNil(tripId)) this.defaultBackHref = `/trips/${tripId}?tab=2`;
    this.readTrip = isNil(tripId) ? undefined : this.trips.load(Number(tripId));
    // Told by who needs the trip.
    this.readTrip?.catch(() => undefined);
    await super.load(id, options);
  }

  override save(event?: Event, options?: DataServiceOptions): Promise<boolean> {
    const { isNewData: isNew } = this;
    // Without the program's options, the individuals would not be counted.
    const saving = this.programKnown().then(async () => {
      const saveOptions = { ...this.saveOptions, ...options } as DataServiceOptions;
      const isSaved = await super.save(event, saveOptions);
      if (isSaved) await this.reopenTrip(isNew);
      return isSaved;
    });
    return this.awaitBeforeLeave(saving);
  }

  override async updateView(data: Operation | null, options?: UpdateViewOptions): Promise<void> {
    await super.updateView(data, options);
    await this.fillSpecies();
  }

  isCurrentData({ id }: Operation): boolean {
    return this.isNewData ? isNil(id) : id === this.data?.id;
  }

  override markAsPristine(options?: FormUpdateOptions): void {
    super.markAsPristine(options);
    this.answers = answersOf(this.measurementsForm.form);
  }

  async onLastOperationClick(event: Event | undefined, id: number | undefined): Promise<void> {
    if (event?.defaultPrevented || isNil(id) || id === this.data?.id) return;
    if (await this.settleChanges()) await this.openOperation(id, this.selectedTabIndex);
  }

  async onNewOperationClick(event?: Event): Promise<void> {
    if (event?.defaultPrevented) return;
    const wasNew = this.isNewData;
    if (!(await this.settleChanges())) return;
    // The address stays the same: nothing else would empty the page.
    if (wasNew && this.isNewData) await this.reload();
    else await this.openOperation('new', TABS.general);
  }

  onNewFabButtonClick(event: Event): void {
    if (this.catchMode === 'batches') this.batchTree.addRow(event);
    else if (this.catchMode === 'samples') this.taggedSamples.addRow(event);
  }

  canUserWrite(_operation: Operation): boolean {
    return !!this.trip && !this.trip.validationDate && this.trips.canUserWrite(this.trip);
  }

  protected override updateViewState(operation: Operation, options?: FormUpdateOptions): void {
    super.updateViewState(operation, options);
    this.ofOthers = this.trips.canUserWrite(this.trip) ? null : this.trip;
  }

  protected registerForms(): void {
    this.addChildForms([this.opeForm, this.measurementsForm, this.taggedSamples, this.batchTree]);
  }

  protected setValue(operation: Operation): void {
    const gearId = operation.physicalGear?.gear?.id ?? null;
    this.opeForm.value = operation;
    this.opeForm.trip = this.trip;
    const programLabel = this.trip?.program?.label;
    if (isNotNilOrBlank(programLabel)) this.$programLabel.next(programLabel);
    this.measurementsForm.gearId = gearId;
    this.measurementsForm.programLabel = programLabel;
    this.measurementsForm.value = operation.measurements;
    this.batchTree.gearId = gearId;
    this.taggedSamples.gearId = gearId;
    this.batchTree.programLabel = programLabel;
    this.batchTree.setValue(operation.catchBatch).catch((error) => this.setError(error));
    this.taggedSamples.value = operation.samples;
    this.updateCatchMode();
  }

  protected override async getJsonValueToSave(): Promise<EntitySource<Operation>> {
    return {
      ...(await super.getJsonValueToSave()),
      measurements: this.measurementsForm.completeValue,
      tripId: this.trip?.id,
    } as EntitySource<Operation>;
  }

  protected override async getValue(): Promise<Operation> {
    const operation = await super.getValue();
    await this.batchTree.save();
    operation.catchBatch = this.batchTree.value;
    if (this.showSampleTables) await this.taggedSamples.save();
    operation.samples = this.taggedSamples.value;
    return operation;
  }

  protected override async onNewEntity(operation: Operation, options?: TripOptions): Promise<void> {
    const trip = await this.loadTrip(operation, options);
    if (trip.gears?.length === 1) operation.physicalGear = trip.gears[0];
    if (!this.isOnFieldMode) return;
    operation.startDateTime = dayjs().startOf('minute');
    const before = (await this.lastOperationsKnown()).find(({ metier }) => isNotNil(metier?.id));
    if (!before) return;
    const gear = trip.gears?.find(
      (other) => before.physicalGear && other.equals(before.physicalGear),
    );
    operation.physicalGear = gear ?? operation.physicalGear;
    operation.metier = before.metier;
    operation.rankOrderOnPeriod = (before.rankOrderOnPeriod ?? 0) + 1;
  }

  protected override async onEntityLoaded(
    operation: Operation,
    options?: TripOptions,
  ): Promise<void> {
    const trip = await this.loadTrip(operation, options);
    const { physicalGear } = operation;
    const gear = physicalGear && trip.gears?.find((other) => other.equals(physicalGear));
    if (gear) operation.physicalGear = gear;
  }

  protected override computeUsageMode(): UsageMode {
    if (!this.settings.isUsageMode('FIELD')) return 'DESK';
    if (!this.trip) return 'FIELD';
    const { departureDateTime } = this.trip;
    const isNear =
      departureDateTime && departureDateTime.diff(dayjs(), 'day') < DAYS_OF_PREPARATION;
    return isNear ? 'FIELD' : 'DESK';
  }

  /** Never fails: a saved operation would be reported as not saved. */
  protected async computeTitle(operation: Operation): Promise<string> {
    const start = this.dateFormat.transform(operation.startDateTime, { time: true });
    // A phone has room for one date: that of the operation takes the place of its trip's.
    const [date, startDateTime = start] = this.mobile ? start.split(' ') : [];
    const prefix = this.trip ? this.computeTitlePrefix(this.trip, date) : '';
    if (this.isNewData) return prefix + this.translate.instant('TRIP.OPERATION.NEW.TITLE');
    const rankOrder = this.mobile ? undefined : await this.findRankOrder(operation);
    const key = isNil(rankOrder) ? 'EDIT.TITLE_NO_RANK' : 'EDIT.TITLE';
    return prefix + this.translate.instant(`TRIP.OPERATION.${key}`, { startDateTime, rankOrder });
  }

  protected override computePageUrl(id: number | 'new'): string {
    return `/trips/${this.trip?.id}/operation/${id}`;
  }

  protected override getFirstInvalidTabIndex(): number {
    if (this.isGeneralTabInvalid) return TABS.general;
    const subTab = this.batchTree.getFirstInvalidTabIndex();
    if (subTab !== -1) this.batchTree.setSelectedTabIndex(subTab);
    else if (this.taggedSamples.invalid) this.taggedSamples.selectInvalidTab();
    else return -1;
    return TABS.catch;
  }

  protected async showAll(): Promise<void> {
    await this.history.goBackTo(this.defaultBackHref!);
  }

  private computeTitlePrefix({ vesselSnapshot, departureDateTime }: Trip, date?: string): string {
    const departure = this.dateFormat.dayOf(departureDateTime);
    return this.translate.instant(
      this.mobile ? 'TRIP.OPERATION.TITLE_PREFIX_ON_PHONE' : 'TRIP.OPERATION.TITLE_PREFIX',
      escapeMessageParams({
        vessel: vesselSnapshot?.exteriorMarking || vesselSnapshot?.name || '',
        departureDateTime: departure,
        date: date || departure,
      }),
    );
  }

  private async findRankOrder(operation: Operation): Promise<number | undefined> {
    try {
      return await this.operations.computeRankOrder(operation, { fetchPolicy: 'cache-first' });
    } catch (error) {
      console.warn('[operation] Cannot tell the number of the operation', error);
      return undefined;
    }
  }

  private async loadTrip(operation: Operation, options?: TripOptions): Promise<Trip> {
    const tripId = Number(options?.tripId ?? this.trip?.id ?? operation.tripId ?? NaN);
    if (Number.isNaN(tripId)) throw new Error("Missing argument 'options.tripId'!");
    operation.tripId = tripId;
    // A new operation begins like the last one.
    if (isNil(operation.id)) this.$tripId.next(tripId);
    this.defaultBackHref = `/trips/${tripId}?tab=2`;
    const reading = this.readTrip ?? this.trips.load(tripId);
    // By the next time, others may have changed it.
    this.readTrip = undefined;
    const trip = await reading;
    if (!trip) throw { code: 0, message: 'ERROR.DATA_NOT_FOUND' };
    this.trip = trip;
    this.followParent(trip, this.trips);
    this.onceShown(() => this.$tripId.next(tripId));
    return trip;
  }

  /** Others may have added the gear that is to be chosen here. */
  protected override onParentChange(parent: CheckedRecord, latest: CheckedRecord): void {
    super.onParentChange(parent, latest);
    void this.renewTrip(this.trip!);
  }

  private async renewTrip(trip: Trip): Promise<void> {
    const latest = await this.trips.load(trip.id!).catch(() => undefined);
    if (!latest || trip !== this.trip) return;
    const { gears, departureDateTime, returnDateTime } = latest;
    this.opeForm.trip = Object.assign(trip, { gears, departureDateTime, returnDateTime });
  }

  /** A completed trip has to be completed again once an operation is new, or lacks something since it was corrected. */
  private async reopenTrip(isNew: boolean): Promise<void> {
    if (!DataRootEntityUtils.isComplete(this.trip)) return;
    try {
      if (!isNew && !(await this.lacksSomething())) return;
      const trip = await this.trips.load(this.trip!.id!);
      if (!trip) return;
      const { controlDate, synchronizationStatus } = await this.trips.save(trip);
      Object.assign(this.trip!, { controlDate, synchronizationStatus });
    } catch (error) {
      this.setError(error);
    }
  }

  private async lacksSomething(): Promise<boolean> {
    const { value: program } = this.$program;
    const errors = program && (await this.completeOperations.findErrors([this.data!], program));
    return !!errors && Object.keys(errors).length > 0;
  }

  /** In the field, changes are saved without asking. */
  private async settleChanges(): Promise<boolean> {
    return this.isOnFieldMode && this.dirty && this.valid
      ? this.save()
      : this.saveIfDirtyAndConfirm(undefined, this.saveOptions as DataServiceOptions);
  }

  private async openOperation(id: number | 'new', tab: number): Promise<void> {
    const queryParams = { tab };
    await this.openPage(['/trips', this.trip?.id, 'operation', id], {
      queryParams,
      replaceUrl: true,
    });
  }

  private followProgram(): void {
    const program$ = this.$programLabel.pipe(
      filter((label) => !isNilOrBlank(label)),
      distinctUntilChanged(),
      switchMap((label) =>
        this.programRefService.watchByLabel(label!).pipe(
          this.connection.retryWhenReadable((error) =>
            console.warn('[operation] Cannot load the program', error),
          ),
          startWith(null),
        ),
      ),
    );
    this.follow(program$, (program) => {
      this.setProgram(program);
      this.$program.next(program);
    });
  }

  private setProgram(program: Program | null): void {
    if (!program) return;
    const sign = (name: 'TRIP_LATITUDE_SIGN' | 'TRIP_LONGITUDE_SIGN') =>
      program.getProperty(ProgramProperties[name]) as '+' | '-' | undefined;
    this.opeForm.defaultLatitudeSign = sign('TRIP_LATITUDE_SIGN');
    this.opeForm.defaultLongitudeSign = sign('TRIP_LONGITUDE_SIGN');
    const isOn = (name: keyof typeof ProgramProperties) =>
      program.getPropertyAsBoolean(ProgramProperties[name]);
    this.saveOptions = {
      computeBatchRankOrder: isOn('TRIP_BATCH_MEASURE_RANK_ORDER_COMPUTE'),
      computeBatchIndividualCount: isOn('TRIP_BATCH_INDIVIDUAL_COUNT_COMPUTE'),
    };
    void this.setDefaultTaxonGroups(!!isOn('TRIP_BATCH_AUTO_FILL'));
    this.markForCheck();
  }

  private async setDefaultTaxonGroups(enabled: boolean): Promise<void> {
    const { trip } = this;
    const programLabel = this.$programLabel.value;
    try {
      const pmfms =
        enabled && programLabel
          ? await this.programRefService.loadProgramPmfms(programLabel, {
              acquisitionLevel: AcquisitionLevelCodes.TRIP,
            })
          : [];
      this.batchTree.defaultTaxonGroups = defaultTaxonGroupsOf(trip, pmfms) ?? null;
      this.fillsIn = enabled;
      if (!this.loading) await this.fillSpecies();
    } catch (error) {
      console.warn('[operation] Cannot tell which species to begin with', error);
    }
  }

  private async fillSpecies(): Promise<void> {
    const { data } = this;
    if (!data || !this.isNewData || this.catchMode !== 'batches' || !this.fillsIn) return;
    if (this.filledIn === data) return;
    this.filledIn = data;
    await this.batchTree.autoFill();
  }

  private followLastOperations(): void {
    this.follow(
      this.$tripId.pipe(
        filter(isNotNil),
        distinctUntilChanged(),
        switchMap((tripId) => this.watchLastOperations(tripId)),
      ),
      (operations) => this.$lastOperations.next(operations),
    );
  }

  private watchLastOperations(tripId: number) {
    const options = { withBatchTree: false, withSamples: false, computeRankOrder: false };
    return this.operations
      .watchAll(
        0,
        5,
        'startDateTime',
        'desc',
        { tripId },
        { ...options, fetchPolicy: 'cache-first' },
      )
      .pipe(
        map(({ data }) => data ?? []),
        this.connection.retryWhenReadable((error) => {
          console.warn('[operation] Cannot load the last operations', error);
          this.$lastOperations.next([]);
        }),
      );
  }

  private lastOperationsKnown(): Promise<Operation[]> {
    const nothing$ = timer(PATIENCE_MS).pipe(map((): Operation[] => []));
    return firstValueFrom(race(this.$lastOperations.pipe(filter(isNotNil)), nothing$));
  }

  private async programKnown(): Promise<void> {
    await firstValueFrom(race(this.$program.pipe(filter(isNotNil)), timer(PATIENCE_MS)));
  }

  private followGear(): void {
    this.follow(
      this.form.controls['physicalGear'].valueChanges.pipe(filter(() => !this.loading)),
      (gear) => {
        const gearId = gear?.gear?.id ?? null;
        for (const part of [this.measurementsForm, this.batchTree, this.taggedSamples]) {
          part.gearId = gearId;
        }
      },
    );
  }

  private followMeasurements(): void {
    const { $pmfms, valueChanges } = this.measurementsForm;
    this.follow($pmfms, () => this.updateCatchMode());
    this.follow(valueChanges, () => void this.onAnswer());
  }

  /**
   * Nothing but an answer that somebody gives now removes what is recorded: not one that was stored beside it, nor a list
   * of questions that is late or fails to load.
   */
  private async onAnswer(): Promise<void> {
    const { catchMode: former, answers } = this;
    this.updateCatchMode();
    const mode = this.catchMode;
    if (!mode || mode === former) return;
    const { species, individuals } = this.batchTree.size;
    const losesCatch = mode !== 'batches' && species > 0;
    const tagged = mode === 'samples' ? 0 : this.taggedSamples.recordCount;
    if (!losesCatch && !tagged) return;
    const isConfirmed = await Alerts.askConfirmation(
      'TRIP.OPERATION.CONFIRM_ANSWER',
      this.alertCtrl,
      this.translate,
      undefined,
      {
        recorded: this.describeRecords({
          species: losesCatch ? species : 0,
          fish: losesCatch ? individuals + tagged : tagged,
        }),
      },
    );
    if (!isConfirmed) {
      putBack(this.measurementsForm.form, answers);
      this.updateCatchMode();
    } else await this.removeRecords({ ofCatch: losesCatch, ofSamples: tagged > 0 });
  }

  private describeRecords({ species, fish }: { species: number; fish: number }): string {
    const counts = [
      { key: 'TRIP.OPERATION.COUNT_SPECIES', count: species },
      { key: 'TRIP.OPERATION.COUNT_FISH', count: fish },
    ];
    return counts
      .filter(({ count }) => count > 0)
      .map(({ key, count }) => this.translate.instant(key, { count }))
      .join(', ');
  }

  private async removeRecords(removed: { ofCatch: boolean; ofSamples: boolean }): Promise<void> {
    if (removed.ofSamples) {
      const nothing = { tests: [], monitoring: [], releases: [] };
      this.taggedSamples.value = joinTaggedSamples(nothing, this.taggedSamples.value);
    }
    if (removed.ofCatch) {
      await this.batchTree.removeSpecies();
      this.filledIn = undefined;
    }
    this.markForCheck();
  }

  private updateCatchMode(): void {
    const values = this.measurementsForm.form.getRawValue();
    const mode = catchModeOf(this.measurementsForm.$pmfms.value, values);
    // An answer that is being typed over, or erased, is none yet.
    if (mode || !this.measurementsForm.dirty)
      this.answers = answersOf(this.measurementsForm.form, this.answers);
    this.requireComments(values[PmfmIds.TRIP_PROGRESS]);
    if (mode === this.catchMode) return;
    // At first, the tab is that of the address.
    this.batchTree.setSelectedTabIndex(this.catchMode ? 0 : this.batchTree.selectedTabIndex);
    this.catchMode = mode;
    this.markForCheck();
    if (!this.loading) void this.fillSpecies();
  }

  /** An operation that did not go as planned needs a word. */
  private requireComments(isNormal: unknown): void {
    const comments = this.form.controls['comments'];
    const isRequired = isNotNilOrBlank(isNormal) && !toBoolean(isNormal);
    if (isRequired === comments.hasValidator(Validators.required)) return;
    if (isRequired) {
      comments.addValidators(Validators.required);
      comments.markAsTouched();
    } else {
      comments.removeValidators(Validators.required);
    }
    comments.updateValueAndValidity({ emitEvent: false });
  }
}
