/*
 * Shows and edits the calendar of one observed location. The start date and the number of days
 * together give the list of days, setParent makes the filter from it, and the data source reads
 * and saves the rows through CalendarRows. A click opens a modal on a copy of the vessel; what
 * differs in the copy afterwards is merged into the row as it is then, and the table becomes
 * dirty. If the same activities were changed elsewhere, a conflict is thrown, but the rows keep
 * the merged vessels, so the user can look at them and save again.
 */
import { Component, DestroyRef, inject, Input, OnInit } from '@angular/core';
import dayjs, { Dayjs } from 'dayjs';
import { BehaviorSubject, first, firstValueFrom } from 'rxjs';
import { getFromModal } from '@app/open-modal';
import { AccountService } from '@core/account/account.service';
import { ENVIRONMENT } from '@core/config/environment';
import { DateValue, fromDateISOString, isNil, isNotNil } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { NetworkService } from '@core/network/network.service';
import { DateFormatPipe } from '@core/pipes/date.pipes';
import { PmfmTextPipe } from '@data/measurement/pmfm-text.pipe';
import { PmfmNamePipe } from '@data/measurement/pmfm.pipes';
import { PmfmsSource } from '@data/measurement/pmfms-source';
import { MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { AppTable, RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { EntitiesTableDataSource } from '@shared/table/entities-table-data-source';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { TableElement } from '@shared/table/table-element';
import { ObservedLocation } from '@trip/model/observed-location';
import { AggregatedLandingService } from './aggregated-landing.service';
import { changesOf, daysOf, withChanges } from './calendar-changes';
import {
  CalendarConflict,
  calendarConflict,
  CalendarRows,
  VESSEL_ATTRIBUTES,
} from './calendar-rows';
import { AggregatedLanding } from './model/aggregated-landing';
import { AggregatedLandingFilter } from './model/aggregated-landing-filter';
import { calendarDays, isOnDay } from './model/calendar-days';
import { VesselActivity } from './model/vessel-activity';
import type { AggregatedLandingModalResult } from './vessel/aggregated-landing.modal';

/** The calendar of an observed location: a row for each vessel, and a column for each day where there is room. */
@Component({
  selector: 'app-aggregated-landings-table',
  templateUrl: './aggregated-landings.table.html',
  styleUrl: './aggregated-landings.table.scss',
  imports: [PmfmNamePipe, PmfmTextPipe, TABLE_IMPORTS],
})
export class AggregatedLandingsTable
  extends AppTable<AggregatedLanding, AggregatedLandingFilter>
  implements OnInit
{
  readonly $dates = new BehaviorSubject<Dayjs[]>([]);
  isAdmin = false;
  canEdit = false;
  canDelete = false;

  protected readonly vesselAttributes = VESSEL_ATTRIBUTES;
  private readonly calendar: CalendarRows;
  private readonly pmfmsSource = new PmfmsSource({ isInUse: () => this.dirty });
  private readonly account = inject(AccountService);
  private readonly network = inject(NetworkService);
  private readonly dates = inject(DateFormatPipe);
  private readonly destroyRef = inject(DestroyRef);
  private _nbDays = 0;
  private _startDate?: Dayjs;

  constructor() {
    // It has to be made before super(), which needs it for the data source, and the instance can't
    // be used until super() has returned.
    const calendar = new CalendarRows(inject(AggregatedLandingService));
    super(
      [...RESERVED_START_COLUMNS, 'vessel', ...RESERVED_END_COLUMNS],
      new EntitiesTableDataSource(AggregatedLanding, calendar, null, {
        suppressErrors: inject(ENVIRONMENT).production,
        dataServiceOptions: { saveOnlyDirtyRows: true },
      }),
    );
    this.calendar = calendar;
    this.acquisitionLevel = AcquisitionLevelCodes.LANDING;
    this.i18nColumnPrefix = 'TRIP.TABLE.';
    this.autoLoad = false;
    this.confirmBeforeDelete = true;
    this.saveBeforeDelete = false;
    this.defaultPageSize = -1;
    this.defaultSortBy = 'vessel';
    this.defaultSortDirection = 'asc';
    this.setShowColumn('actions', false);
  }

  /** Zero or nothing keeps the former number. */
  @Input()
  set nbDays(count: number | undefined) {
    if (!count || count === this._nbDays) return;
    this._nbDays = count;
    this.refreshDates();
  }

  set startDate(date: Dayjs | undefined) {
    // Another hour of the same day changes nothing: moving a visit from 08:00 to 14:00 keeps the
    // columns.
    if (!date || this._startDate?.isSame(date, 'day')) return;
    this._startDate = date.startOf('day');
    this.refreshDates();
  }

  /** The label of the program that says what is measured. */
  @Input()
  set program(label: string | null | undefined) {
    this.pmfmsSource.set({ programLabel: label });
  }
  get program(): string | null | undefined {
    return this.pmfmsSource.query.programLabel;
  }

  @Input()
  set acquisitionLevel(acquisitionLevel: string | null | undefined) {
    this.pmfmsSource.set({ acquisitionLevel });
  }
  get acquisitionLevel(): string | null | undefined {
    return this.pmfmsSource.query.acquisitionLevel;
  }

  get $pmfms() {
    return this.pmfmsSource.$pmfms;
  }

  override get sortActive(): string | undefined {
    const column = super.sortActive;
    // The column stands for a whole snapshot, which has no order of its own, so sorting uses the
    // first vessel attribute inside it.
    return column === 'vessel' ? `vesselSnapshot.${this.vesselAttributes[0]}` : column;
  }

  /** Calendars are on the server only, and so are the observed locations that have one. */
  get isWithinReach(): boolean {
    return this.network.online && !this.isOnDevice;
  }

  protected get isOnDevice(): boolean {
    // Negative ids belong to records made on the device; a missing id counts as 0 and so as not on
    // the device.
    return (this.filter?.observedLocationId ?? 0) < 0;
  }

  /** The server lists no vessel without activity. */
  protected get idleVessels(): string {
    const idle = this.vessels.filter(({ vesselActivities }) => !vesselActivities.length);
    return idle.map(({ vesselSnapshot }) => vesselSnapshot?.exteriorMarking).join(', ');
  }

  /** Not before it is known which vessels are there. */
  get canAdd(): boolean {
    return this.canEdit && this.enabled && this.isWithinReach && !!this.calendar.shown;
  }

  protected override get canLoad(): boolean {
    return this.isWithinReach && isNotNil(this.filter?.observedLocationId);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.isAdmin = this.account.isAdmin();
    this.canEdit = this.isAdmin || this.account.isUser();
    this.canDelete = this.isAdmin;
    this.setShowColumn('id', this.isAdmin);
    this.setShowColumn('select', this.canEdit);
    this.follow(this.$pmfms, () => this.markForCheck());
    this.follow(this.network.onNetworkStatusChanges, () => this.markForCheck());
  }

  /** The days can't be chosen: they are what the calendar is for. */
  override getDisplayColumns(): string[] {
    const days = this.mobile ? [] : this.$dates.value.map(columnOf);
    // Puts the days directly behind the vessel: columns select, vessel, actions and two days give
    // select, vessel, day 1, day 2, actions, from which hidden ones are then dropped.
    return this.columns
      .flatMap((column) => (column === 'vessel' ? [column, ...days] : [column]))
      .filter((column) => this.getShowColumn(column));
  }

  /** Lists the calendar of this record, of which program and number of days are known. */
  setParent(parent: ObservedLocation | null | undefined): void {
    // This comes first, because the setter renews $dates at once and the filter below takes its
    // limits from there. A missing date keeps the former days.
    this.startDate = parent?.startDateTime;
    const days = this.$dates.value;
    // With seven days from 23 March the filter runs from 00:00 on the 23rd to the last millisecond
    // of the 29th.
    const filter: AggregatedLandingFilter = parent
      ? {
          observedLocationId: parent.id,
          programLabel: this.program ?? undefined,
          locationId: parent.location?.id,
          startDate: days.at(0),
          endDate: days.at(-1)?.endOf('day'),
        }
      : {};
    if (!AggregatedLandingFilter.equals(filter, this.filter)) {
      void this.setFilter(filter, { emitEvent: true });
    }
  }

  /** What was saved is read again, with what others have saved meanwhile. */
  override async save(): Promise<boolean> {
    try {
      const isSaved = await super.save();
      if (isSaved) this.onRefresh.emit();
      return isSaved;
    } catch (error) {
      // Other errors, and even an empty one, have no contested vessels, so the loop is skipped and
      // they are passed on as they are.
      const { contested = [] } = (error ?? {}) as Partial<CalendarConflict>;
      for (const vessel of contested) {
        this.dataSource!.setRecord(this.findRow(vessel.vesselSnapshot!)!, vessel);
      }
      throw error;
    }
  }

  /** Without columns for its days, a vessel opens at the present one, or at the first if the calendar is of another time. */
  override clickRow(event: Event | undefined, row: TableElement<AggregatedLanding>): boolean {
    const days = this.$dates.value;
    if (!this.mobile || !days.length || event?.defaultPrevented || this.loading) return false;
    const today = dayjs();
    // On the 25th, a week that starts on the 23rd opens at the 25th; a month later it opens at the
    // 23rd.
    void this.openModal(event, row, days.find((day) => day.isSame(today, 'day')) ?? days[0]);
    return true;
  }

  clickCell(event: Event, row: TableElement<AggregatedLanding>, day: Dayjs): void {
    void this.openModal(event, row, day);
  }

  /** Ends when the vessel was edited and, if the user wants to see one of its trips, the calendar is saved. */
  async openModal(
    event: Event | undefined,
    { currentData: vessel }: TableElement<AggregatedLanding>,
    day: Dayjs,
  ): Promise<void> {
    event?.stopPropagation();
    // One window at a time: the table is marked as loading from the next line until the finally
    // block, so a second click ends here.
    if (this.loading) return;
    this.markAsLoading();
    try {
      // The vessel was taken from the row when the window opened and stays the basis for the
      // comparison, even if the row gets new data meanwhile.
      const { aggregatedLanding, saveOnDismiss, tripToOpen } = await this.edit(vessel, day);
      // The order matters: a conflict or a save that throws skips the steps after it, so the trip
      // is not opened and the user stays with the unsaved calendar.
      if (aggregatedLanding) await this.takeActivities(vessel, aggregatedLanding);
      if (saveOnDismiss) await this.save();
      if (tripToOpen && !this.destroyRef.destroyed) {
        const { observedLocationId, tripId } = tripToOpen;
        await this.router.navigate(['/observations', observedLocationId, 'trip', tripId]);
      }
    } catch (error) {
      // Callers get no rejection, which lets the click handlers drop the promise.
      this.setError(error);
    } finally {
      this.markAsLoaded();
    }
  }

  override addRow(event?: Event): boolean {
    return this.canAdd && super.addRow(event);
  }

  async addAggregatedRow(vesselSnapshot: VesselSnapshot): Promise<TableElement<AggregatedLanding>> {
    const vessel = new AggregatedLanding();
    vessel.vesselSnapshot = vesselSnapshot;
    const row = await this.addRowToTable();
    this.dataSource!.setRecord(row, vessel);
    // Left open, it would be taken for the next vessel, too.
    this.confirmEditCreate(undefined, row);
    return row;
  }

  async vesselIdsAlreadyPresent(): Promise<number[]> {
    return this.vessels.map(({ vesselSnapshot }) => vesselSnapshot?.id).filter(isNotNil);
  }

  /** Days with activities that a new start would hide are lost from sight only if the user agrees. */
  async canBeginAt(date: DateValue | null | undefined): Promise<boolean> {
    const start = fromDateISOString(date);
    if (!start) return true;
    const shown = calendarDays(start, this._nbDays);
    const isShown = (day: Dayjs) => shown.some((other) => other.isSame(day, 'day'));
    // Say activities lie on the 24th and the 27th, and a week is to start on the 25th. It would
    // show the 25th to the 31st, so the question names the 24th.
    const hidden = daysOf(this.vessels).filter((day) => !isShown(day));
    if (!hidden.length) return true;
    const question = 'AGGREGATED_LANDING.DAYS_LEFT_OUT';
    const params = { days: hidden.map((day) => this.dates.transform(day)).join(', ') };
    const { alertCtrl, translate } = this;
    return !!(await Alerts.askConfirmation(question, alertCtrl, translate, undefined, params));
  }

  getActivities(row: TableElement<AggregatedLanding>, day: Dayjs): VesselActivity[] {
    return row.currentData.vesselActivities.filter((activity) => isOnDay(activity, day));
  }

  protected readonly columnOf = columnOf;

  protected measuredValue({ measurementValues }: VesselActivity, pmfm: DenormalizedPmfmStrategy) {
    return MeasurementValuesUtils.normalizeValueToForm(measurementValues[pmfm.id!], pmfm);
  }

  private async edit(
    vessel: AggregatedLanding,
    initialDate: Dayjs,
  ): Promise<Partial<AggregatedLandingModalResult>> {
    // The modal is imported when it is needed. It gets a clone, as its edits must not reach the
    // row before they are compared.
    const data = await getFromModal<AggregatedLandingModalResult>(
      this.modalCtrl,
      () => import('./vessel/aggregated-landing.modal').then((m) => m.AggregatedLandingModal),
      {
        componentProps: {
          data: vessel.clone(),
          dates: this.$dates.value,
          initialDate,
          programLabel: this.program,
          acquisitionLevel: this.acquisitionLevel,
          disabled: this.disabled || !this.canEdit,
        },
        backdropDismiss: false,
        cssClass: 'modal-large',
      },
    );
    // Without data from the modal, openModal finds nothing to take, save or open.
    return data ?? {};
  }

  /** The calendar may have been read again while the vessel was edited, or still be on its way. */
  private async takeActivities(
    before: AggregatedLanding,
    edited: AggregatedLanding,
  ): Promise<void> {
    const changes = changesOf(before.vesselActivities, edited.vesselActivities);
    // An edit that changed nothing must not make the table dirty.
    if (!changes.removed.length && !changes.added.length) return;
    // A load that is still running would replace the rows, so the merge waits until the data
    // source is idle.
    await firstValueFrom(this.dataSource!.$busy.pipe(first((busy) => !busy)));
    // Looked up after the wait, since a reload may have made new rows. A vessel that is no longer
    // listed gets a new row, so what was typed isn't lost.
    const row =
      this.findRow(before.vesselSnapshot!) ?? (await this.addAggregatedRow(before.vesselSnapshot!));
    // The changes go into the present data of the row instead of the edited vessel replacing it:
    // if 'a' became 'mine' while 'b' was reloaded, the row ends with the new 'b' and 'mine'.
    const { vessel, isContested } = withChanges(row.currentData, changes);
    this.dataSource!.setRecord(row, vessel);
    this.markAsDirty();
    // Thrown after the row has taken the merge and the table is dirty, so openModal shows the
    // conflict while the input is kept.
    if (isContested) throw calendarConflict([vessel]);
  }

  private findRow({ id }: VesselSnapshot): TableElement<AggregatedLanding> | undefined {
    return this.dataSource!.rows.find(({ currentData }) => currentData.vesselSnapshot?.id === id);
  }

  private get vessels(): AggregatedLanding[] {
    return this.dataSource!.rows.map(({ currentData }) => currentData);
  }

  private refreshDates(): void {
    // Start and number of days may come in either order; the days are made once both are there.
    if (isNil(this._startDate) || !this._nbDays) return;
    this.$dates.next(calendarDays(this._startDate, this._nbDays));
    this.updateColumns();
  }
}

/**
 * The name is the start of the day in milliseconds, which differs from day to day and cannot clash
 * with a column such as 'vessel'.
 */
function columnOf(day: Dayjs): string {
  return String(day.valueOf());
}
