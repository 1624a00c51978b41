/*
 * Edits one landing below an observed location or a trip, by way of a form, a samples table and a
 * strategy card. The ids in the address lead to the parent, which is read before the gaps of the
 * landing are filled from it and before its program is loaded. Program and strategy then configure
 * the form, the table and the card, while the strategy label and the date chosen in the form flow
 * on to the table. For saving, the samples are joined to the value of the form, and their dates
 * may move with that of the landing. The parent is state shared by all these steps: once it is
 * validated, the landing can't be written.
 */
import {
  Component,
  ElementRef,
  inject,
  OnDestroy,
  OnInit,
  Optional,
  ViewChild,
} from '@angular/core';
import { FormGroup } from '@angular/forms';
import dayjs from 'dayjs';
import { addIcons } from 'ionicons';
import { chatbubble, chatbubbleOutline, informationCircle, scan } from 'ionicons/icons';
import {
  combineLatest,
  debounce,
  debounceTime,
  defer,
  EMPTY,
  filter,
  map,
  merge,
  Observable,
  startWith,
  Subscription,
  switchMap,
} from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { FormUpdateOptions } from '@core/form/child-form';
import {
  appError,
  fromDateISOString,
  isNil,
  isNilOrBlank,
  isNotEmptyArray,
  isNotNil,
  toDateISOString,
  toInt,
} from '@core/functions';
import { escapeMessageParams } from '@core/messages/message-params';
import { EntitySource, EntityUtils, PlainObject, ReferentialUtils } from '@core/model';
import { PlatformService } from '@core/platform/platform.service';
import { DataServiceOptions } from '@core/services/data-service';
import { UsageMode } from '@core/settings/local-settings';
import { DataOptions } from '@data/editor/data-options.component';
import { AppRootDataEditor } from '@data/editor/root-data-editor';
import { EntityQualityForm } from '@data/quality/entity-quality.form';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Program } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { Strategy } from '@referential/model/strategy';
import { PmfmService } from '@referential/services/pmfm.service';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { AppEntityEditorOptions } from '@shared/editor/entity-editor';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { Sample } from '@trip/model/sample';
import { Trip } from '@trip/model/trip';
import { PreparedSampleForm, SamplesTable } from '@trip/sample/samples.table';
import { followParent as followVisit } from '@trip/services/landing-courier.service';
import { LandingService } from '@trip/services/landing.service';
import { ObservedLocationService } from '@trip/services/observed-location.service';
import { TripService } from '@trip/services/trip.service';
import { LandingForm } from './landing.form';
import { STRATEGY_SUMMARY_DEFAULT_I18N_PREFIX, StrategySummaryCard } from './strategy-summary.card';

const TABS = { general: 0, samples: 1, comments: 2 };
/**
 * Prefix, suffix of the program and key are joined without a separator, so the closing dot is
 * needed.
 */
const I18N_PREFIX = 'LANDING.EDIT.';
/** The parent is mostly the page from which one comes. */
const AS_SHOWN_BEFORE = { fetchPolicy: 'cache-first' } as const;

/**
 * One landing of an observed location or of a trip, with its samples. Its defaults, its program and the way back are those
 * of this parent.
 */
@Component({
  selector: 'app-landing-page',
  templateUrl: './landing.page.html',
  imports: [
    DataOptions,
    EDITOR_IMPORTS,
    EntityQualityForm,
    LandingForm,
    SamplesTable,
    StrategySummaryCard,
  ],
  host: { class: 'ion-page' },
})
export class LandingPage extends AppRootDataEditor<Landing> implements OnInit, OnDestroy {
  /**
   * Static, so that it is already there in ngOnInit, which subscribes to it. In the template it
   * must not stand inside a condition or a loop.
   */
  @ViewChild('landingForm', { static: true }) landingForm!: LandingForm;
  @ViewChild('samplesTable', { static: true }) samplesTable!: SamplesTable;
  /**
   * Not static: it is undefined until the view has rendered it. That's why setProgram and
   * setStrategy check for it first.
   */
  @ViewChild('strategyCard') strategyCard?: StrategySummaryCard;
  /** At the end of the first tab. */
  @ViewChild('firstTabAnchor', { static: true })
  protected readonly firstTabAnchor?: ElementRef<HTMLElement>;
  /** The samples table with what belongs to it. */
  @ViewChild('samplesContent', { static: true })
  protected readonly samplesContent?: ElementRef<HTMLElement>;

  /**
   * Null until loadParent has found it. Rights, title and defaults are computed from it, so code
   * that runs earlier must cope with null.
   */
  parent: ObservedLocation | Trip | null = null;
  i18nPrefix = I18N_PREFIX;
  /** The samples stand below the landing, and the comments in a tab of their own. */
  oneTabMode = false;
  showEntityMetadata = false;
  showQualityForm = false;
  readonly mobile = inject(PlatformService).mobile;

  protected readonly tabs = TABS;
  private readonly observedLocations = inject(ObservedLocationService);
  private readonly trips = inject(TripService);
  private readonly vessels = inject(VesselSnapshotService);
  protected readonly pmfms = inject(PmfmService);
  /** The dates that the landing has had since it was shown. */
  private readonly landingDates = new Set<string>();
  /**
   * The element in which the samples stood at first, kept so that they can go back there.
   */
  private samplesHome?: HTMLElement | null;
  /**
   * The rules of the sample form prepared last. There is one subscription at most, held by
   * onPrepareSampleForm.
   */
  private sampleRules?: Subscription;

  /**
   * The given options are spread last and so win over the defaults set here. Without a provider
   * for them, Angular passes null, which spreads to nothing.
   */
  constructor(@Optional() options?: AppEntityEditorOptions) {
    super(Landing, inject(LandingService), {
      tabCount: 2,
      pathIdAttribute: 'landingId',
      i18nPrefix: I18N_PREFIX,
      ...options,
    });
    this.historyIcon = { icon: 'boat' };
    this.debug = !inject(ENVIRONMENT).production;
    addIcons({ chatbubble, chatbubbleOutline, informationCircle, scan });
  }

  get form(): FormGroup {
    return this.landingForm.form;
  }

  protected get commentsIcon(): string {
    // A comment of nothing but blanks counts as none, because it is trimmed first.
    return this.form.controls['comments'].value?.trim() ? 'chatbubble' : 'chatbubble-outline';
  }

  /** What samples are measured by follows from the strategy. */
  protected get canSample(): boolean {
    // Where no strategy is required, sampling is open at once. Otherwise it waits until the form
    // has a label.
    return !this.landingForm.requiredStrategy || !!this.landingForm.$strategyLabel.value;
  }

  protected get isSamplesTableOnScreen(): boolean {
    return this.selectedTabIndex === (this.oneTabMode ? TABS.general : TABS.samples);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { landingForm, samplesTable } = this;
    // The label goes to two places: the table takes it directly, and the stream of the page passes
    // it on to whatever listens there.
    this.follow(landingForm.$strategyLabel, (label) => {
      samplesTable.strategyLabel = label;
      this.$strategyLabel.next(label);
      this.markForCheck();
    });
    this.follow(this.form.controls['dateTime'].valueChanges, (date) => this.followDate(date));
    // With another strategy, switchMap drops what was still loading for the one before, so late
    // columns of an old strategy can't reach the table. Without a strategy, EMPTY sends nothing
    // and the columns stay as they are.
    this.follow(
      this.$strategy.pipe(switchMap((strategy) => (strategy ? this.watchPmfms(strategy) : EMPTY))),
      (pmfms) => (samplesTable.pmfms = pmfms),
    );
    // After each of these events there may be a first sample or none left, which locks or frees
    // the choice of the strategy. Several events in quick succession lead to one update.
    const { onConfirmEditCreateRow, onCancelOrDeleteRow, onAfterDeletedRows } = samplesTable;
    this.follow(
      // The table counts its rows afterwards.
      merge(onConfirmEditCreateRow, onCancelOrDeleteRow, onAfterDeletedRows).pipe(debounceTime(0)),
      () => this.updateStrategyRight(!samplesTable.empty),
    );
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    // These rules are subscribed to outside of follow, so they have to be ended by hand.
    this.sampleRules?.unsubscribe();
  }

  /** The address names the parent: the server reads it beside the landing. */
  override async load(id?: number, options?: DataServiceOptions): Promise<void> {
    // The read of the parent starts without being awaited, so it runs beside that of the landing.
    // Its failure is swallowed here, as it would otherwise be an unhandled rejection; loadParent
    // asks again with the same fetch policy and awaits the answer.
    const { observedLocationId, tripId } = this.route.snapshot.params;
    // If the address names a trip, the trip decides, both for the service and for the way back.
    const service = isNil(tripId) ? this.observedLocations : this.trips;
    // Also from a landing that is gone.
    this.defaultBackHref = isNil(tripId)
      ? `/observations/${observedLocationId}?tab=1`
      : `/trips/${tripId}?tab=2`;
    // Why it can't be read is told by who needs it.
    service.load(Number(tripId ?? observedLocationId), AS_SHOWN_BEFORE).catch(() => undefined);
    // Awaited, so that the parent is asked for again only after a load that came through.
    await super.load(id, options);
    // It may have been validated since it was shown.
    this.onceShown(() => void this.askForParent());
  }

  /** The landings of a validated parent stay closed, and it gets no new ones. */
  override enable(options?: FormUpdateOptions): void {
    // With a validated parent the call does nothing at all, so a caller can't count on the form
    // being enabled afterwards. As long as no parent is known, the call goes through.
    if (!this.parent?.validationDate) super.enable(options);
  }

  /** For the form of each sample, in its row or in a modal. */
  onPrepareSampleForm({ form, pmfms }: PreparedSampleForm): void {
    // The former rules end before new ones begin. Otherwise the rules of a form that is no longer
    // prepared would go on working beside those of the current one.
    this.sampleRules?.unsubscribe();
    this.sampleRules = this.computeSampleRowValidator(form, pmfms ?? []) ?? undefined;
  }

  /** What it returns ends before the next row form is prepared. */
  protected computeSampleRowValidator(
    _form: FormGroup,
    _pmfms: DenormalizedPmfmStrategy[],
  ): Subscription | void {
    // For subclasses.
  }

  protected registerForms(): void {
    this.addChildForms([this.landingForm, this.samplesTable]);
  }

  protected override canUserWrite(landing: Landing): boolean {
    return !this.parent?.validationDate && super.canUserWrite(landing);
  }

  /** Others may have added the landing to a visit or trip of this user. */
  protected override decidingRecord(): ObservedLocation | Trip | null {
    return this.parent;
  }

  protected override computeUsageMode({ dateTime }: Landing): UsageMode {
    // A landing without a date counts as near. The difference is cut to whole days: 47 hours ahead
    // gives 1 and is near, 50 hours ahead gives 2 and is not.
    const isNear = !dateTime || dateTime.diff(dayjs(), 'day') <= 1;
    // A near date is not enough: the settings must be in field mode too, else the landing is
    // edited as at a desk.
    return this.settings.isUsageMode('FIELD') && isNear ? 'FIELD' : 'DESK';
  }

  protected override async onNewEntity(
    landing: Landing,
    _options?: DataServiceOptions,
  ): Promise<void> {
    const { params, queryParams } = this.route.snapshot;
    // Both ids must be set before loadParent is called, which reads them from the landing and not
    // from the address.
    landing.observedLocationId = toId(params['observedLocationId']);
    landing.tripId = toId(params['tripId']);
    // This also awaits the program, whose options are asked for further down.
    const parent = await this.loadParent(landing);
    const vesselId = toId(queryParams['vessel']);
    const { rankOrder, place } = queryParams;
    // With a vessel in the address, rankOrder counts the landings of that vessel, and place is the
    // number in the whole list. So vessel=9, rankOrder=3 and place=12 give a rankOrder of 12 and a
    // rankOrderOnVessel of 3. Without a vessel, rankOrder=12 is itself the number in the list. If
    // the number is missing, it becomes 1.
    landing.rankOrder = toId(isNil(vesselId) ? rankOrder : place) ?? 1;
    if (isNotNil(vesselId)) landing.rankOrderOnVessel = toId(rankOrder);
    if (parent instanceof ObservedLocation) {
      // On the third day of an auction, its beginning is long past.
      if (this.isOnFieldMode && this.isOn('LANDING_DATE_TIME_ENABLE')) {
        // Set before fillFromParent, which takes the date of the parent only where there is none
        // yet.
        landing.dateTime = dayjs().startOf('minute');
      }
      // Only below an observed location: for a trip, fillFromParent sets the vessel of that trip
      // anyway.
      if (isNotNil(vesselId)) {
        landing.vesselSnapshot = (await this.vessels.load(vesselId, AS_SHOWN_BEFORE)) ?? undefined;
      }
    }
    fillFromParent(landing, parent);
    this.showEntityMetadata = false;
  }

  protected override async onEntityLoaded(
    landing: Landing,
    _options?: DataServiceOptions,
  ): Promise<void> {
    fillFromParent(landing, await this.loadParent(landing));
    // A negative id keeps the metadata hidden, and so does a missing one, since undefined >= 0 is
    // false.
    this.showEntityMetadata = landing.id! >= 0;
  }

  /** Of a landing with two parents, the one in the address. */
  protected async loadParent(landing: Landing): Promise<ObservedLocation | Trip> {
    const { observedLocationId, tripId } = landing;
    const isBelowTrip = isNotNil(this.route.snapshot.params['tripId']);
    // A landing with a single parent gets that one, whatever the address says. With tripId 30 and
    // observedLocationId 4, it gets the trip if the address has a tripId, and the observed
    // location if not.
    if (isNotNil(tripId) && (isBelowTrip || isNil(observedLocationId))) {
      this.parent = (await this.trips.load(tripId, AS_SHOWN_BEFORE)) ?? null;
    } else if (isNotNil(observedLocationId)) {
      this.parent =
        (await this.observedLocations.load(observedLocationId, AS_SHOWN_BEFORE)) ?? null;
    }
    // What follows, from the program to the defaults, can't do without a parent, so the load fails
    // here with an error that can be shown.
    if (!this.parent) throw appError('DATA_NOT_FOUND_ERROR', 'ERROR.DATA_NO_FOUND');
    const isTrip = this.parent instanceof Trip;
    this.followParent(this.parent, isTrip ? this.trips : this.observedLocations);
    // Awaited, so that the program has arrived, or failed to, before the landing is handed on.
    await this.loadProgram(this.parent.program?.label);
    return this.parent;
  }

  protected setValue(landing: Landing): void | Promise<void> {
    const { landingForm, samplesTable } = this;
    // The program is that of the parent and so isn't offered. Below a trip the vessel is given as
    // well, and its field is hidden.
    landingForm.configure({
      showProgram: false,
      showVessel: this.parent instanceof ObservedLocation,
    });
    // Cleared before the form gets its value, so that a date which followDate notes during that
    // assignment isn't lost again.
    this.landingDates.clear();
    landingForm.value = landing;
    samplesTable.value = landing.samples;
    // Comes after the form has its value, because the strategy label in the form is part of the
    // decision.
    this.updateStrategyRight(isNotEmptyArray(landing.samples));
  }

  protected override setProgram(program: Program | undefined): void | Promise<void> {
    // Without a program, the page keeps the configuration that it has.
    if (!program) return;
    const { landingForm, samplesTable, strategyCard } = this;
    const suffix = program.getProperty(ProgramProperties.I18N_SUFFIX) as string | undefined;
    // The suffix 'legacy' means the same as none: the prefix is then 'LANDING.EDIT.' alone.
    this.i18nContext.suffix = !suffix || suffix === 'legacy' ? '' : suffix;
    this.i18nPrefix = I18N_PREFIX + this.i18nContext.suffix;
    // One option decides whether the strategy is shown and whether it is required, in the form as
    // in the table. So it can't be required while its field is hidden.
    const withStrategy = this.isOn('LANDING_STRATEGY_ENABLE');
    landingForm.configure({
      locationLevelIds:
        program.getPropertyAsNumbers(ProgramProperties.OBSERVED_LOCATION_LOCATION_LEVEL_IDS) ?? [],
      allowAddNewVessel: this.isOn('OBSERVED_LOCATION_CREATE_VESSEL_ENABLE'),
      requiredStrategy: withStrategy,
      showStrategy: withStrategy,
      showObservers: this.isOn('LANDING_OBSERVERS_ENABLE'),
      showDateTime: this.isOn('LANDING_DATE_TIME_ENABLE'),
      showLocation: this.isOn('LANDING_LOCATION_ENABLE'),
      i18nPrefix: this.i18nPrefix,
    });
    samplesTable.requiredStrategy = withStrategy;
    samplesTable.programLabel = program.label;
    samplesTable.i18nColumnSuffix = this.i18nContext.suffix;
    // Spread first, so that modal options set elsewhere survive a change of program.
    samplesTable.modalOptions = {
      ...samplesTable.modalOptions,
      maxVisibleButtons: program.getPropertyAsInt(
        ProgramProperties.MEASUREMENTS_MAX_VISIBLE_BUTTONS,
      ),
    };
    if (strategyCard) {
      strategyCard.i18nPrefix = STRATEGY_SUMMARY_DEFAULT_I18N_PREFIX + this.i18nContext.suffix;
    }
    // On a mobile device the tabs stay apart, whatever the program says.
    this.setOneTabMode(!this.mobile && this.isOn('LANDING_ONE_TAB_ENABLE'));
    // Has to follow the new suffix and prefix, from which computeTitle builds its keys.
    void this.updateTitle();
    this.startListenProgramRemoteChanges(program);
    this.startListenStrategyRemoteChanges(program);
    this.markForCheck();
  }

  /** The samples are there all the same, with their measured values if these can be told by now. */
  protected override onProgramFailed(error: unknown): void {
    super.onProgramFailed(error);
    // loadProgram has put the label into the stream before it asks for the program, so the label
    // is known here although the program is not.
    this.samplesTable.programLabel = this.$programLabel.value;
  }

  protected override setStrategy(strategy: Strategy | undefined): void {
    if (!strategy) return;
    const { samplesTable, strategyCard } = this;
    if (strategyCard) strategyCard.value = strategy;
    // The first species of the strategy becomes the default for new samples. A strategy without
    // species resets the default to undefined.
    samplesTable.defaultTaxonName = strategy.taxonNames[0]?.taxonName;
    samplesTable.showTaxonGroupColumn = false;
    this.markForCheck();
  }

  protected override async getJsonValueToSave(): Promise<EntitySource<Landing>> {
    // The samples are missing here on purpose: getValue adds them from the table.
    return this.landingForm.value as EntitySource<Landing>;
  }

  protected override async getValue(): Promise<Landing> {
    const { samplesTable } = this;
    const landing = await super.getValue();
    // Rows still being edited have to be saved in the table first, as its value is read right
    // after. The dates are moved last, once the landing has these samples.
    if (samplesTable.dirty) await samplesTable.save();
    landing.samples = samplesTable.value ?? undefined;
    this.moveSamples(landing);
    return landing;
  }

  /** A landing moves with its visit, which is no change of its own. */
  protected override contentOf(landing: Landing): PlainObject {
    // followVisit changes the landing that it is given, so it gets a copy and the edited landing
    // stays as it is.
    const moved = landing.clone();
    if (this.parent instanceof ObservedLocation) followVisit(moved, this.parent, this.program);
    return super.contentOf(moved);
  }

  protected async computeTitle({ id, vesselSnapshot }: Landing): Promise<string> {
    const { suffix } = this.i18nContext;
    const prefix = this.computeTitlePrefix('LANDING.EDIT.TITLE_PREFIX');
    // A landing without an id has no vessel to be named by, so its title comes from other keys,
    // with the suffix placed before TITLE.
    if (isNil(id)) return prefix + this.translate.instant(`LANDING.NEW.${suffix}TITLE`);
    // With || an empty marking gives way to the name too, which ?? would not do.
    const vessel = vesselSnapshot?.exteriorMarking || vesselSnapshot?.name;
    return (
      prefix + this.translate.instant(`${this.i18nPrefix}TITLE`, escapeMessageParams({ vessel }))
    );
  }

  /** Where and when the landing was seen. */
  protected computeTitlePrefix(key: string): string {
    // A title may be asked for before the parent is there; it then goes without prefix.
    if (!this.parent) return '';
    const { location, dateTime } = whereAndWhen(this.parent);
    return this.translate.instant(
      key,
      escapeMessageParams({
        location: location?.name || location?.label,
        date: this.dateFormat.dayOf(dateTime),
      }),
    );
  }

  protected override computePageUrl(id: number | 'new'): string | unknown[] | undefined {
    const parentUrl = this.getParentPageUrl();
    // Without a URL of the parent there is none for the landing either, rather than a path that
    // begins with "undefined".
    return parentUrl && `${parentUrl}/landing/${id}`;
  }

  protected override getFirstInvalidTabIndex(): number {
    // The form comes first: if both are invalid, the user is led to the first tab. A result of -1
    // means that neither is invalid.
    if (this.landingForm.invalid) return TABS.general;
    if (!this.samplesTable.invalid) return -1;
    return this.oneTabMode ? TABS.general : TABS.samples;
  }

  /** Moves the samples below the landing, and back. */
  protected refreshTabLayout(): void {
    const content = this.samplesContent?.nativeElement;
    if (!content) return;
    // Remembered once, before the first move. Later the parent element may be the first tab, and
    // the way back would be lost.
    this.samplesHome ??= content.parentElement;
    const place = this.oneTabMode ? this.firstTabAnchor?.nativeElement : this.samplesHome;
    // Appending an element that is already in the page moves it instead of copying it, so the
    // table keeps its component and the rows in it.
    place?.append(content);
  }

  private setOneTabMode(oneTabMode: boolean): void {
    // The mode is false at first, so a program with separate tabs leaves the elements where they
    // are.
    if (oneTabMode === this.oneTabMode) return;
    this.oneTabMode = oneTabMode;
    // The comments have index 2 in TABS, also when the samples have left index 1, so three tabs
    // are counted in that mode.
    this.tabCount = oneTabMode ? 3 : 2;
    this.refreshTabLayout();
  }

  /** The options of a program that comes later would redraw the form. Why it doesn't come, the page hears by itself. */
  private async loadProgram(label: string | undefined): Promise<void> {
    if (!label) return;
    this.$programLabel.next(label);
    this.program = await this.programRefService.loadByLabel(label).catch(() => undefined);
  }

  /** Samples belong to the strategy by which they were measured. */
  private updateStrategyRight(hasSamples: boolean): void {
    // Samples lock a strategy that is already chosen. If there are samples but no strategy yet, it
    // can still be chosen.
    this.landingForm.canEditStrategy = !hasSamples || !this.landingForm.$strategyLabel.value;
  }

  protected followDate(value: unknown): void {
    const date = fromDateISOString(value as string);
    // An emptied or unreadable date changes nothing: new samples keep the last default.
    if (!date) return;
    this.samplesTable.defaultSampleDate = date;
    // Kept as text, because a Set compares objects by identity and would not find an equal date in
    // another object.
    this.landingDates.add(date.toISOString());
  }

  /** Where the date of a sample is hidden, nobody could correct it with that of the landing. */
  private moveSamples({ dateTime, samples }: Landing): void {
    if (!dateTime || this.samplesTable.showDateTimeColumn) return;
    for (const sample of EntityUtils.listOfTreeToArray<Sample>(samples) ?? []) {
      // If the landing was shown with 08:00 and is corrected to 09:00, both times are in
      // landingDates. A sample of 08:00 moves to 09:00, while one of 10:00 was never dated by the
      // landing and stays. Samples below other samples are treated alike, since the tree is
      // flattened first.
      const date = toDateISOString(sample.sampleDate);
      if (date && this.landingDates.has(date)) sample.sampleDate = dateTime;
    }
  }

  /** With what samples were measured by though the strategy doesn't ask for it, in the order of the samples. */
  private watchPmfms(strategy: Strategy): Observable<DenormalizedPmfmStrategy[]> {
    const { acquisitionLevel, $pmfms } = this.samplesTable;
    const asked = (strategy.denormalizedPmfms ?? []).filter(
      (pmfm) => pmfm.acquisitionLevel === acquisitionLevel,
    );
    // The keys of the measured values are ids written as text, so they are turned into numbers to
    // be compared with those of the strategy.
    const measured = (this.data?.samples ?? []).flatMap((sample) =>
      Object.keys(sample.measurementValues ?? {}).map(Number),
    );
    // If the samples hold 5 and 12, then 8 and 12, and the strategy asks for 5, what remains is 12
    // and 8, each once.
    const ids = [...new Set(measured)].filter((id) => !asked.some((pmfm) => pmfm.id === id));
    // With no ids, combineLatest completes without a value, and the table keeps the columns that
    // it has. Otherwise the list grows as the single ones arrive, and empty lists are held back.
    // While $pmfms has no value yet, a newer list replaces the one that waits.
    return combineLatest(ids.map((id) => this.watchPmfm(id))).pipe(
      map((others) => others.filter(isNotNil)),
      filter(isNotEmptyArray),
      debounce(() => $pmfms.pipe(filter(isNotNil))),
      map((others) => [...asked, ...others]),
    );
  }

  /** Nothing as long as it can't be read: it gets no column, and its values stay. */
  private watchPmfm(id: number): Observable<DenormalizedPmfmStrategy | undefined> {
    // With defer, each new attempt calls load again; a promise made once would only repeat its
    // failure. The undefined at the start lets combineLatest go on with the others while this one
    // is still out.
    return defer(() => this.pmfms.load(id)).pipe(
      this.connection.retryWhenReadable((error) =>
        console.warn(`[landing-page] Cannot load the PMFM #${id}`, error),
      ),
      startWith(undefined),
      map((pmfm) => pmfm && DenormalizedPmfmStrategy.fromPmfm(pmfm)),
    );
  }
}

function toId(param: string | undefined): number | undefined {
  // A blank or missing parameter gives undefined, so that a caller can put its own default with
  // ??.
  return isNilOrBlank(param) ? undefined : toInt(param);
}

/** What a landing doesn't say is as its parent has it. */
function fillFromParent(landing: Landing, parent: ObservedLocation | Trip): void {
  const { location, dateTime } = whereAndWhen(parent);
  if (ReferentialUtils.isEmpty(landing.program)) landing.program = parent.program;
  // An empty list of observers counts as unsaid, just like a missing one.
  if (!isNotEmptyArray(landing.observers)) landing.observers = parent.observers;
  if (ReferentialUtils.isEmpty(landing.location)) landing.location = location;
  landing.dateTime ??= dateTime;
  // Unlike the rest, the vessel is replaced even if the landing has one: below a trip it can only
  // be that of the trip.
  if (parent instanceof Trip) landing.vesselSnapshot = parent.vesselSnapshot;
}

function whereAndWhen(parent: ObservedLocation | Trip): Pick<Landing, 'location' | 'dateTime'> {
  return parent instanceof Trip ? returnOf(parent) : visitOf(parent);
}

/**
 * Place and date fall back to the departure independently: a trip with a return date but no return
 * location gives its return date with its departure location.
 */
function returnOf(trip: Trip): Pick<Landing, 'location' | 'dateTime'> {
  return {
    location: trip.returnLocation ?? trip.departureLocation,
    dateTime: trip.returnDateTime ?? trip.departureDateTime,
  };
}

/**
 * An observed location without a start is dated by its end; if it has neither, the date stays
 * undefined.
 */
function visitOf(visit: ObservedLocation): Pick<Landing, 'location' | 'dateTime'> {
  return { location: visit.location, dateTime: visit.startDateTime ?? visit.endDateTime };
}
