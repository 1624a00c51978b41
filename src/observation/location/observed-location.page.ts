import { Component, inject, OnInit, ViewChild } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { MatTabChangeEvent } from '@angular/material/tabs';
import { Params } from '@angular/router';
import { ModalController } from '@ionic/angular/modal-controller';
import dayjs from 'dayjs';
import { addIcons } from 'ionicons';
import { boat, informationCircle } from 'ionicons/icons';
import { BehaviorSubject } from 'rxjs';
import { getFromModal } from '@app/open-modal';
import { ConfigService } from '@core/config/config.service';
import { ENVIRONMENT } from '@core/config/environment';
import { TripConfigOptions } from '@core/config/trip-config';
import { FormUpdateOptions } from '@core/form/child-form';
import { escapeHtml, isNil, isNotNil } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { escapeMessageParams } from '@core/messages/message-params';
import { EntitySource, ReferentialRef } from '@core/model';
import { DataServiceOptions } from '@core/services/data-service';
import { HistoryPageReference } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DataOptions } from '@data/editor/data-options.component';
import { AppRootDataEditor } from '@data/editor/root-data-editor';
import { SynchronizationStatusEnum } from '@data/model/synchronization-status';
import { EntityQualityForm } from '@data/quality/entity-quality.form';
import { AggregatedLandingsTable } from '@observation/calendar/aggregated-landings.table';
import { askToLeaveTrips } from '@observation/landings/ask-to-leave-trips';
import { LandingEditor, LandingsTable } from '@observation/landings/landings.table';
import { ObservedLocationsPageSettingsEnum } from '@observation/observed-locations-page-settings';
import { Program } from '@referential/model/program';
import { i18nSuffixOf, ProgramProperties } from '@referential/model/program-options';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { PagePreloading } from '@shared/routing/link-preloading';
import { TableElement } from '@shared/table/table-element';
import { Landing } from '@trip/model/landing';
import { LandingFilter } from '@trip/model/landing-filter';
import { ObservedLocation } from '@trip/model/observed-location';
import { LandingOfTrip } from '@trip/services/landing-of-trip.service';
import { LandingService } from '@trip/services/landing.service';
import { ObservedLocationService } from '@trip/services/observed-location.service';
import { ObservedLocationForm } from './observed-location.form';

const TABS = { general: 0, landings: 1 };
/** Landings of these days before show which vessels come here. */
const HISTORY_DAYS = 15;

/** An observer's visit to a port or an auction, and the way to the landings seen there. */
@Component({
  selector: 'app-observed-location-page',
  templateUrl: './observed-location.page.html',
  styleUrl: './observed-location.page.scss',
  imports: [
    AggregatedLandingsTable,
    DataOptions,
    EDITOR_IMPORTS,
    EntityQualityForm,
    LandingsTable,
    ObservedLocationForm,
  ],
  host: { class: 'ion-page' },
})
export class ObservedLocationPage extends AppRootDataEditor<ObservedLocation> implements OnInit {
  @ViewChild('observedLocationForm', { static: true })
  readonly observedLocationForm!: ObservedLocationForm;
  @ViewChild('landingsTable') readonly landingsTable?: LandingsTable;
  @ViewChild('aggregatedLandingsTable') readonly aggregatedLandingsTable?: AggregatedLandingsTable;

  /** The program is known, and the page shows what it asks for. */
  readonly $ready = new BehaviorSubject(false);
  showLandingTab = false;
  /** The landings stand in a calendar. Nothing until the program is known. */
  aggregatedLandings?: boolean;
  /** Nothing until the program is known: a landing can't be opened before. */
  landingEditor?: LandingEditor;
  allowAddNewVessel = false;
  /** A new landing begins with the choice of its vessel. */
  addLandingUsingHistoryModal = false;
  observedLocationNewName = '';

  protected readonly tabs = TABS;
  protected calendarDayCount?: number;
  /** Label of the program that says what the calendar holds. */
  protected calendarProgram?: string;
  private readonly landings = inject(LandingService);
  private readonly landingOfTrip = inject(LandingOfTrip);
  private readonly config = inject(ConfigService);
  private readonly preloading = inject(PagePreloading);
  private readonly modalCtrl = inject(ModalController);
  /** The record is being saved, or the user asked, before an action that needs it saved. */
  private securing = false;

  constructor() {
    super(ObservedLocation, inject(ObservedLocationService), {
      pathIdAttribute: 'observedLocationId',
      tabCount: 2,
      autoOpenNextTab: !inject(LocalSettingsService).mobile,
      i18nPrefix: 'OBSERVED_LOCATION.EDIT.',
    });
    this.defaultBackHref = '/observations';
    this.historyIcon = { matIcon: 'verified_user' };
    this.debug = !inject(ENVIRONMENT).production;
    addIcons({ boat, informationCircle });
  }

  get form(): FormGroup {
    return this.observedLocationForm.form;
  }

  /** On a phone, rows are added by a button of the page. It stays during a save: a tap would be lost as it fades. */
  protected get canAddRow(): boolean {
    const { aggregatedLandingsTable, landingsTable, landingEditor, saving } = this;
    if (aggregatedLandingsTable) return aggregatedLandingsTable.canAdd;
    return !!landingsTable?.takesRows || (saving && !!landingEditor);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.config.config, (config) => {
      this.observedLocationNewName =
        config.getProperty(TripConfigOptions.OBSERVED_LOCATION_NEW_NAME) ?? '';
      if (this.data && this.isNewData) void this.updateTitle();
    });
  }

  /** Landings stand below their observed location, so that a new one has to be saved first. */
  override onTabChange(event: MatTabChangeEvent, paramName?: string): boolean {
    const isChanged = super.onTabChange(event, paramName);
    if (event.index === TABS.landings && this.data && this.isNewData) void this.saveNew();
    return isChanged;
  }

  override async save(event?: Event, options?: DataServiceOptions): Promise<boolean> {
    if (this.isOnlyCalendarDirty && !this.loading && !this.saving) {
      return this.awaitBeforeLeave(this.saveCalendar());
    }
    const { startDateTime } = this.observedLocationForm.value as EntitySource<ObservedLocation>;
    const canMove =
      !this.dirty || (await this.aggregatedLandingsTable?.canBeginAt(startDateTime)) !== false;
    return canMove && super.save(event, options);
  }

  /** The calendar is read with its record, but only shown anew when its days change. */
  override async reload(): Promise<void> {
    this.aggregatedLandingsTable?.cancel();
    await super.reload();
  }

  /** The table takes rows only once the visit is saved. */
  async addRow(event?: Event): Promise<void> {
    if (this.saving && !(await this.saveAll())) return;
    (this.landingsTable ?? this.aggregatedLandingsTable)?.addRow(event);
  }

  async onOpenLanding({ id }: { id?: number }): Promise<void> {
    if (isNil(id)) return;
    const parentId = await this.secure(undefined, { asks: true });
    if (isNotNil(parentId)) await this.openLanding(parentId, id);
  }

  async onNewLanding(event?: Event): Promise<void> {
    const parentId = await this.secure(event);
    if (isNil(parentId)) return;
    await this.whileLoading(async () => {
      const place = this.landingsTable!.getMaxRankOrder() + 1;
      if (!this.addLandingUsingHistoryModal) {
        return this.openLanding(parentId, 'new', { rankOrder: place });
      }
      const vessel = await this.openSelectVesselModal();
      if (!vessel) return;
      const rankOrder = (await this.landingsTable!.getMaxRankOrderOnVessel(vessel)) + 1;
      await this.openLanding(parentId, 'new', { vessel: vessel.id, rankOrder, place });
    });
  }

  /** The vessel gets a row, which is saved with the page. */
  async onNewAggregatedLanding(event?: Event): Promise<void> {
    // One row after the other: they are saved together.
    const isOpen = this.isOnlyCalendarDirty && !this.isOnFieldMode;
    if (!isOpen && isNil(await this.secure(event))) return;
    await this.whileLoading(async () => {
      const vessel = await this.openSelectVesselModal(true);
      if (vessel) await this.aggregatedLandingsTable?.addAggregatedRow(vessel);
    });
  }

  /** A landing may have got its trip since it was listed. */
  async onNewTrip({ row }: { row: TableElement<Landing> }): Promise<void> {
    // A save makes new rows.
    const { id, vesselSnapshot } = row.currentData;
    const parentId = await this.secure();
    if (isNil(parentId) || isNil(id)) return;
    await this.whileLoading(async () => {
      const tripId = await this.landingOfTrip.findTripId(id);
      if (isNotNil(tripId)) await this.openLanding(parentId, tripId);
      else await this.openLanding(parentId, 'new', { vessel: vesselSnapshot?.id, landing: id });
    });
  }

  /** Gives nothing when the user cancels, or chooses a vessel that is excluded because it stands in the calendar. */
  async openSelectVesselModal(excludeExistingVessels = false): Promise<VesselSnapshot | undefined> {
    const calendar = this.aggregatedLandingsTable;
    const excludeVesselIds =
      (excludeExistingVessels && (await calendar?.vesselIdsAlreadyPresent())) || [];
    const landingFilter = { ...this.recentLandings(), excludeVesselIds };
    const data = await getFromModal<VesselSnapshot[]>(
      this.modalCtrl,
      () => import('@observation/landings/select-vessel.modal').then((m) => m.SelectVesselModal),
      {
        componentProps: {
          allowMultiple: false,
          allowAddNewVessel: this.allowAddNewVessel,
          showVesselTypeColumn: this.isOn('VESSEL_TYPE_ENABLE'),
          landingFilter,
          visitDate: landingFilter.endDate,
        },
        cssClass: 'modal-large',
      },
    );
    const vessel = data?.[0];
    if (!excludeVesselIds.includes(vessel?.id ?? NaN)) return vessel;
    await Alerts.showError(
      'AGGREGATED_LANDING.VESSEL_ALREADY_PRESENT',
      this.alertCtrl,
      this.translate,
    );
    return undefined;
  }

  /** Those whose vessels are offered for a new row. */
  private recentLandings(): LandingFilter {
    const { startDateTime, program, location } = this.data ?? {};
    if (!startDateTime || !program) {
      throw new Error(
        'Root entity has no program and start date. Cannot open select vessels modal',
      );
    }
    const calendar = this.aggregatedLandingsTable;
    return {
      programLabel: calendar?.program ?? program.label,
      startDate: startDateTime.subtract(HISTORY_DAYS, 'day'),
      endDate: startDateTime,
      locationId: location?.id,
      groupByVessel: !!calendar || this.landingEditor === 'trip',
      synchronizationStatus: SynchronizationStatusEnum.SYNC,
    };
  }

  protected registerForms(): void {
    this.addChildForms([
      this.observedLocationForm,
      () => this.landingsTable,
      () => this.aggregatedLandingsTable,
    ]);
  }

  /** In the field, a visit begins now, with what the list was last filtered by. */
  protected override async onNewEntity(record: ObservedLocation): Promise<void> {
    if (!this.isOnFieldMode) return;
    record.startDateTime = dayjs().startOf('minute');
    const filter = this.takeListFilter(record, ObservedLocationsPageSettingsEnum);
    if (filter?.location) record.location = ReferentialRef.fromObject(filter.location);
  }

  protected override async askDeleteConfirmation(event?: Event): Promise<boolean> {
    const landed = await this.landings.findAllWithTrip([this.data!]);
    const answer = await askToLeaveTrips(landed, this.alertCtrl, this.translate, event);
    return answer ?? super.askDeleteConfirmation(event);
  }

  protected override setProgram(program: Program | undefined): void {
    if (!program) return;
    if (this.debug) {
      console.debug(`[observed-location] Program ${program.label}`, program.properties);
    }
    this.observedLocationForm.showEndDateTime = this.isOn('OBSERVED_LOCATION_END_DATE_TIME_ENABLE');
    this.observedLocationForm.locationLevelIds =
      program.getPropertyAsNumbers(ProgramProperties.OBSERVED_LOCATION_LOCATION_LEVEL_IDS) ?? [];
    if (this.isNewData) void this.observedLocationForm.checkLocation();
    this.allowAddNewVessel = this.isOn('OBSERVED_LOCATION_CREATE_VESSEL_ENABLE');
    this.addLandingUsingHistoryModal = this.isOn('OBSERVED_LOCATION_SHOW_LANDINGS_HISTORY');
    this.landingEditor = program.getPropertyAsChoice<LandingEditor>(
      ProgramProperties.LANDING_EDITOR,
    );
    const landing = ['/observations', this.data?.id ?? 'new', this.landingEditor, 'new'];
    this.preloading.expect(this.router.createUrlTree(landing));
    this.i18nContext.suffix = i18nSuffixOf(program);
    this.calendarDayCount = program.getPropertyAsInt(
      ProgramProperties.OBSERVED_LOCATION_AGGREGATED_LANDINGS_DAY_COUNT,
    );
    this.calendarProgram =
      program.getProperty(ProgramProperties.OBSERVED_LOCATION_AGGREGATED_LANDINGS_PROGRAM) ||
      program.label;
    this.showTable(this.isOn('OBSERVED_LOCATION_AGGREGATED_LANDINGS_ENABLE'));
    void this.updateTitle();
    this.startListenProgramRemoteChanges(program);
  }

  /** The landings are there all the same. What a program that was read before has asked for stays. */
  protected override onProgramFailed(error: unknown): void {
    super.onProgramFailed(error);
    if (this.program?.label !== this.$programLabel.value) this.showTable(false);
  }

  /** What was read without network lacks landings. One that fails again at once must not take away those that are there. */
  protected override async onReturn(): Promise<void> {
    const { data, dirty, loading } = this;
    if (!data || this.isNewData || dirty || loading) return super.onReturn();
    this.aggregatedLandingsTable?.cancel();
    await this.showLatest(data);
  }

  protected setValue(record: ObservedLocation): void {
    if (isNotNil(record.id)) this.$programLabel.next(record.program?.label);
    this.observedLocationForm.value = record;
    this.showParent();
  }

  protected override updateViewState(record: ObservedLocation, options?: FormUpdateOptions): void {
    super.updateViewState(record, options);
    this.updateTabsState(record);
  }

  /** At a desk, a record opens with its landings, unless a tab was chosen before. */
  protected updateTabsState({ id }: ObservedLocation): void {
    this.showLandingTab ||= isNotNil(id) || this.isOnFieldMode;
    const isTabChosen = isNotNil(this.route.snapshot.queryParams['tab']);
    if (isNotNil(id) && !this.isOnFieldMode && !isTabChosen) {
      this.setSelectedTabIndex(TABS.landings);
    }
    this.markForCheck();
  }

  protected override async getJsonValueToSave(): Promise<EntitySource<ObservedLocation>> {
    for (const table of this.tables) if (table.dirty) await table.save();
    return this.observedLocationForm.value as EntitySource<ObservedLocation>;
  }

  protected async computeTitle({ id, location, startDateTime }: ObservedLocation): Promise<string> {
    if (isNil(id)) return this.translate.instant(this.observedLocationNewName);
    const { prefix, suffix } = this.i18nContext;
    return this.translate.instant(
      `${prefix}${suffix}TITLE`,
      escapeMessageParams({
        location: location?.name || location?.label,
        dateTime: this.dateFormat.dayOf(startDateTime),
      }),
    );
  }

  /** Its title there has no room for the place. */
  protected override async computePageHistory(title: string): Promise<HistoryPageReference> {
    const { location } = this.data!;
    const subtitle = escapeHtml(location?.name || location?.label);
    return { ...(await super.computePageHistory(title)), subtitle };
  }

  protected override getFirstInvalidTabIndex(): number {
    if (this.observedLocationForm.invalid) return TABS.general;
    return this.tables.some(({ invalid }) => invalid) ? TABS.landings : -1;
  }

  /**
   * For actions that lead to what belongs to this record: gives its identifier once it is saved, or nothing when the user
   * has to stay, or has left meanwhile. In the field, changes are saved without a question. A save under way is waited for.
   */
  private async secure(event?: Event, options?: { asks: boolean }): Promise<number | undefined> {
    if (this.securing) return undefined;
    this.securing = true;
    try {
      const isSaved = this.isNewData
        ? await this.saveNew()
        : this.isOnFieldMode && !options?.asks
          ? await this.saveAll()
          : await this.saveIfDirtyAndConfirm(event);
      return isSaved && !this.destroyed ? this.data?.id : undefined;
    } finally {
      this.securing = false;
    }
  }

  /** Filled in by itself, a new record may be untouched. */
  private saveNew(): Promise<boolean> {
    this.markAsDirty();
    return this.saveAll();
  }

  private get isOnlyCalendarDirty(): boolean {
    const isRecordDirty = this.ownDirty || this.observedLocationForm.dirty;
    return !isRecordDirty && !!this.aggregatedLandingsTable?.dirty;
  }

  /** The record stays as it is: saved too, it would be out of date for all others who fill in the same calendar. */
  private async saveCalendar(): Promise<boolean> {
    this.markAsSaving();
    this.error = null;
    try {
      await this.aggregatedLandingsTable!.save();
      return true;
    } catch (error) {
      this.setError(error);
      return false;
    } finally {
      this.markAsSaved();
    }
  }

  private async whileLoading(action: () => Promise<void>): Promise<void> {
    this.markAsLoading();
    try {
      await action();
    } catch (error) {
      this.setError(error);
    } finally {
      this.markAsLoaded();
    }
  }

  private async openLanding(
    parentId: number,
    id: number | 'new',
    queryParams?: Params,
  ): Promise<void> {
    await this.openPage(['/observations', parentId, this.landingEditor, id], { queryParams });
  }

  /** What is drawn only now has missed whether the page is open, and of which record it is. */
  private showTable(aggregatedLandings: boolean): void {
    const isDrawn = aggregatedLandings === this.aggregatedLandings;
    this.aggregatedLandings = aggregatedLandings;
    this.cd.detectChanges();
    this.$ready.next(true);
    for (const table of this.tables) {
      table.disabled = this.disabled;
      // Also those that can only be read.
      table.enableSort();
    }
    // Landings may be edited while their program changes. A calendar gets other days by it.
    if (!isDrawn || aggregatedLandings) this.showParent();
    this.markForCheck();
  }

  private showParent(): void {
    if (!this.data || this.isNewData) return;
    this.landingsTable?.setParent(this.data);
    this.aggregatedLandingsTable?.setParent(this.data);
  }
}
