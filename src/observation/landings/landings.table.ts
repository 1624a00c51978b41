import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  EventEmitter,
  inject,
  Input,
  OnInit,
  Output,
} from '@angular/core';
import { Dayjs } from 'dayjs';
import { ENVIRONMENT } from '@core/config/environment';
import { personsToString, personToString } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { DateFormatPipe } from '@core/pipes/date.pipes';
import { ReferentialToStringPipe } from '@core/pipes/referential-to-string.pipe';
import { BaseMeasurementsTable } from '@data/measurement/base-measurements.table';
import { PmfmColumnComponent } from '@data/measurement/pmfm-column.component';
import { DataStateComponent } from '@data/quality/data-state.component';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { TableElement } from '@shared/table/table-element';
import { equalDates } from '@trip/model/equality';
import { Landing } from '@trip/model/landing';
import { LandingFilter } from '@trip/model/landing-filter';
import { ObservedLocation } from '@trip/model/observed-location';
import { Trip } from '@trip/model/trip';
import { LandingService } from '@trip/services/landing.service';
import { LandingValidatorService } from '@trip/validators/landing-validator.service';

/** What a landing opens in, as its program says; also a part of the address. */
export type LandingEditor = 'landing' | 'control' | 'trip' | 'sampling';

/** The landings of one observed location or trip. */
@Component({
  selector: 'app-landings-table',
  templateUrl: './landings.table.html',
  imports: [
    DataStateComponent,
    DateFormatPipe,
    PmfmColumnComponent,
    ReferentialToStringPipe,
    TABLE_IMPORTS,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LandingsTable extends BaseMeasurementsTable<Landing, LandingFilter> implements OnInit {
  @Input({ transform: booleanAttribute }) canEdit = true;
  @Input({ transform: booleanAttribute }) canDelete = true;

  /** The landing of the row has no trip yet. */
  @Output() readonly onNewTrip = new EventEmitter<{ id: null; row: TableElement<Landing> }>();

  protected readonly personToString = personToString;
  protected readonly personsToString = personsToString;
  private _detailEditor?: LandingEditor;
  private parentDateTime?: Dayjs;

  constructor() {
    super(Landing, inject(LandingService), inject(LandingValidatorService), {
      suppressErrors: inject(ENVIRONMENT).production,
      reservedStartColumns: [
        'vessel',
        'vesselType',
        'vesselBasePortLocation',
        'location',
        'dateTime',
        'observers',
        'creationDate',
        'recorderPerson',
      ],
      reservedEndColumns: ['comments'],
      mapPmfms: (pmfms) => pmfms.filter(({ required }) => required),
    });
    this.acquisitionLevel = AcquisitionLevelCodes.LANDING;
    this.i18nColumnPrefix = 'LANDING.TABLE.';
    this.inlineEdition = false;
    this.autoLoad = false;
    this.confirmBeforeDelete = true;
    this.saveBeforeDelete = true;
    this.defaultSortBy = 'id';
    this.defaultSortDirection = 'asc';
    this.defaultPageSize = 20;
  }

  /** In the editor "trip", measured values are edited in the table, and only a button leads further. */
  @Input()
  set detailEditor(detailEditor: LandingEditor | undefined) {
    this._detailEditor = detailEditor;
    this.inlineEdition = this.isTripDetailEditor;
  }
  get detailEditor(): LandingEditor | undefined {
    return this._detailEditor;
  }

  @Input({ transform: booleanAttribute })
  set showVesselTypeColumn(show: boolean) {
    this.setShowColumn('vesselType', show);
  }
  get showVesselTypeColumn(): boolean {
    return this.getShowColumn('vesselType');
  }

  @Input({ transform: booleanAttribute })
  set showVesselBasePortLocationColumn(show: boolean) {
    this.setShowColumn('vesselBasePortLocation', show);
  }
  get showVesselBasePortLocationColumn(): boolean {
    return this.getShowColumn('vesselBasePortLocation');
  }

  @Input({ transform: booleanAttribute })
  set showLocationColumn(show: boolean) {
    this.setShowColumn('location', show);
  }
  get showLocationColumn(): boolean {
    return this.getShowColumn('location');
  }

  @Input({ transform: booleanAttribute })
  set showDateTimeColumn(show: boolean) {
    this.setShowColumn('dateTime', show);
  }
  get showDateTimeColumn(): boolean {
    return this.getShowColumn('dateTime');
  }

  @Input({ transform: booleanAttribute })
  set showObserversColumn(show: boolean) {
    this.setShowColumn('observers', show);
  }
  get showObserversColumn(): boolean {
    return this.getShowColumn('observers');
  }

  @Input({ transform: booleanAttribute })
  set showCreationDateColumn(show: boolean) {
    this.setShowColumn('creationDate', show);
  }
  get showCreationDateColumn(): boolean {
    return this.getShowColumn('creationDate');
  }

  @Input({ transform: booleanAttribute })
  set showRecorderPersonColumn(show: boolean) {
    this.setShowColumn('recorderPerson', show);
  }
  get showRecorderPersonColumn(): boolean {
    return this.getShowColumn('recorderPerson');
  }

  @Input({ transform: booleanAttribute })
  set showIdColumn(show: boolean) {
    this.setShowColumn('id', show);
  }
  get showIdColumn(): boolean {
    return this.getShowColumn('id');
  }

  get isTripDetailEditor(): boolean {
    return this.detailEditor === 'trip';
  }

  override ngOnInit(): void {
    if (!this.canEdit) this.disable();
    super.ngOnInit();
  }

  /** Lists the landings of this record. */
  setParent(parent: ObservedLocation | Trip | null | undefined): void {
    if (parent instanceof ObservedLocation) {
      this.parentDateTime = parent.startDateTime;
      void this.setFilter({ observedLocationId: parent.id }, { emitEvent: true });
    } else if (parent instanceof Trip) {
      this.parentDateTime = parent.departureDateTime;
      void this.setFilter({ tripId: parent.id }, { emitEvent: true });
    } else if (!parent) {
      this.parentDateTime = undefined;
      void this.setFilter({}, { emitEvent: !this.loading });
    }
  }

  /** Over all pages: the landings of one parent are numbered without a gap. */
  override getMaxRankOrder(): number {
    return this.totalRowCount;
  }

  async getMaxRankOrderOnVessel(vessel: VesselSnapshot): Promise<number> {
    const ranks = this.dataSource!.rows.map(({ currentData }) => currentData)
      .filter(({ vesselSnapshot }) => vesselSnapshot?.id === vessel.id)
      .map(({ rankOrderOnVessel }) => rankOrderOnVessel ?? 0);
    return Math.max(0, ...ranks);
  }

  /** Nothing when it is the date of the parent. */
  getLandingDate({ dateTime }: Landing): Dayjs | undefined {
    return equalDates(dateTime, this.parentDateTime) ? undefined : dateTime;
  }

  /** A new landing has an editor of its own, also where rows are edited in the table. */
  override addRow(event?: Event): boolean {
    if (this.enabled) void this.openNewRowDetail(event);
    return false;
  }
}
