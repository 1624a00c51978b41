import {
  booleanAttribute,
  Component,
  EventEmitter,
  inject,
  Input,
  OnInit,
  Output,
} from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { Dayjs } from 'dayjs';
import { addIcons } from 'ionicons';
import { boat } from 'ionicons/icons';
import { ENVIRONMENT } from '@core/config/environment';
import { isNil, isNotNil } from '@core/functions';
import { Person, personsToString, personToString } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { NetworkService } from '@core/network/network.service';
import { BaseMeasurementsTable } from '@data/measurement/base-measurements.table';
import { PmfmColumnComponent } from '@data/measurement/pmfm-column.component';
import { DataStateComponent } from '@data/quality/data-state.component';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { ShowsColumn } from '@shared/table/shows-column';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { TableElement } from '@shared/table/table-element';
import { equalDates } from '@trip/model/record-equality';
import { Landing } from '@trip/model/landing';
import { LandingFilter } from '@trip/model/landing-filter';
import { ObservedLocation } from '@trip/model/observed-location';
import { Trip } from '@trip/model/trip';
import { LandingService } from '@trip/services/landing.service';
import { LandingValidatorService } from '@trip/validators/landing-validator.service';
import { askToLeaveTrips } from './ask-to-leave-trips';
import { ListedLandings } from './listed-landings';

/** What a landing opens in, as its program says; also a part of the address. */
export type LandingEditor = 'landing' | 'control' | 'trip' | 'sampling';

/** The landings of one observed location or trip. */
@Component({
  selector: 'app-landings-table',
  templateUrl: './landings.table.html',
  imports: [DataStateComponent, PmfmColumnComponent, TABLE_IMPORTS],
})
export class LandingsTable extends BaseMeasurementsTable<Landing, LandingFilter> implements OnInit {
  @Input({ transform: booleanAttribute }) canEdit = true;
  @Input({ transform: booleanAttribute }) canDelete = true;
  /** Where the table is not the only one of its page: its columns and sort are kept apart under this name. */
  @Input() name = '';

  /** The landing of the row has no trip yet. */
  @Output() readonly onNewTrip = new EventEmitter<{ id: null; row: TableElement<Landing> }>();

  protected readonly personToString = personToString;
  protected readonly personsToString = personsToString;
  protected readonly vesselAttributes = this.settings.getFieldDisplayAttributes('vesselSnapshot', [
    'exteriorMarking',
    'name',
  ]);
  protected readonly portAttributes = this.settings.getFieldDisplayAttributes('location');
  private readonly landings = inject(LandingService);
  private readonly network = inject(NetworkService);
  private _detailEditor?: LandingEditor;
  private parentDateTime?: Dayjs;

  constructor() {
    super(Landing, new ListedLandings(inject(LandingService)), inject(LandingValidatorService), {
      dataServiceOptions: { saveOnlyDirtyRows: true, fetchPolicy: 'cache-and-network' },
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
    this.setShowColumn('actions', false);
    addIcons({ boat });
  }

  /** In the editor "trip", measured values are edited in the table, and only a button leads further. */
  @Input()
  set detailEditor(detailEditor: LandingEditor | undefined) {
    this._detailEditor = detailEditor;
    this.inlineEdition = this.isTripDetailEditor;
    this.setShowColumn('actions', this.inlineEdition);
  }
  get detailEditor(): LandingEditor | undefined {
    return this._detailEditor;
  }

  @Input({ transform: booleanAttribute })
  @ShowsColumn('vesselType')
  declare showVesselTypeColumn: boolean;

  @Input({ transform: booleanAttribute })
  @ShowsColumn('vesselBasePortLocation')
  declare showVesselBasePortLocationColumn: boolean;

  @Input({ transform: booleanAttribute })
  @ShowsColumn('location')
  declare showLocationColumn: boolean;

  @Input({ transform: booleanAttribute })
  @ShowsColumn('dateTime')
  declare showDateTimeColumn: boolean;

  @Input({ transform: booleanAttribute })
  @ShowsColumn('observers')
  declare showObserversColumn: boolean;

  @Input({ transform: booleanAttribute })
  @ShowsColumn('creationDate')
  declare showCreationDateColumn: boolean;

  @Input({ transform: booleanAttribute })
  @ShowsColumn('recorderPerson')
  declare showRecorderPersonColumn: boolean;

  @Input({ transform: booleanAttribute })
  @ShowsColumn('id')
  declare showIdColumn: boolean;

  get isTripDetailEditor(): boolean {
    return this.detailEditor === 'trip';
  }

  /** New landings that wait all stand on the first page: they need no further one. Vessels come all at once. */
  override get pagedRowCount(): number {
    if (this.filter?.groupByVessel) return 0;
    return this.totalRowCount - Math.max(0, this.visibleRowCount - this.pageSize);
  }

  /** On the device, records are sorted by what their columns show. */
  override get sortActive(): string | undefined {
    const column = super.sortActive;
    const parentId = this.filter?.observedLocationId ?? this.filter?.tripId;
    const isOnDevice = isNil(parentId) ? this.network.offline : parentId < 0;
    if (!isOnDevice) return column;
    switch (column) {
      case 'vessel':
        return `vesselSnapshot.${this.vesselAttributes[0]}`;
      case 'observers':
        return 'observers.0.lastName';
      case 'recorderPerson':
        return 'recorderPerson.lastName';
      default:
        return column;
    }
  }

  override ngOnInit(): void {
    if (!this.canEdit) {
      this.disable();
      this.enableSort();
    }
    super.ngOnInit();
    this.setShowColumn('select', this.canEdit);
  }

  override generateTableId(): string {
    return super.generateTableId() + this.name;
  }

  /** A row shows what its form holds, and nobody edits the observers here. */
  override getRowValidator(): FormGroup | null {
    const form = super.getRowValidator();
    form?.addControl('observers', new FormControl<Person[] | null>(null));
    return form;
  }

  /** Lists the landings of this record, read anew: what was edited is saved by now, or given up. */
  setParent(parent: ObservedLocation | Trip | null | undefined): void {
    if (parent instanceof ObservedLocation) {
      this.parentDateTime = parent.startDateTime;
      this.applyFilter({ observedLocationId: parent.id }, { emitEvent: true });
    } else if (parent instanceof Trip) {
      this.parentDateTime = parent.departureDateTime;
      this.applyFilter({ tripId: parent.id }, { emitEvent: true });
    } else if (!parent) {
      this.parentDateTime = undefined;
      this.applyFilter({}, { emitEvent: !this.loading });
    }
  }

  /** Below their trip, landings leave nothing behind. */
  override async canDeleteRows(rows: TableElement<Landing>[]): Promise<boolean> {
    const landings = isNil(this.filter?.tripId) ? rows.map(({ currentData }) => currentData) : [];
    const answer = await askToLeaveTrips(landings, this.alertCtrl, this.translate);
    return answer ?? super.canDeleteRows(rows);
  }

  /** Over all pages: the landings of one parent are numbered without a gap. */
  override getMaxRankOrder(): number {
    return this.totalRowCount;
  }

  /** Over all pages, too. Those that the server has not numbered yet take the next numbers. */
  async getMaxRankOrderOnVessel({ id }: VesselSnapshot): Promise<number> {
    const landings = await this.findLandingsOfVessel(id!);
    const ranks = landings.map(({ rankOrderOnVessel }) => rankOrderOnVessel).filter(isNotNil);
    return Math.max(0, ...ranks) + landings.length - ranks.length;
  }

  /** Nothing when it is the date of the parent. */
  getLandingDate({ dateTime }: Landing): Dayjs | undefined {
    return equalDates(dateTime, this.parentDateTime) ? undefined : dateTime;
  }

  /** Only the program tells which editor a new landing has. */
  override get takesRows(): boolean {
    return super.takesRows && this.allowRowDetail;
  }

  /** A new landing has an editor of its own, also where rows are edited in the table. */
  override addRow(event?: Event): boolean {
    if (this.enabled) void this.openNewRowDetail(event);
    return false;
  }

  /** The trip of a landing, or a new one. False while the edited row can't be closed. */
  confirmAndEditTrip(event: Event | undefined, row: TableElement<Landing>): boolean {
    // The row beneath would be edited.
    event?.stopPropagation();
    if (!this.confirmEditCreate()) return false;
    const { tripId } = row.currentData;
    if (isNotNil(tripId)) this.onOpenRow.emit({ id: tripId, row });
    else this.onNewTrip.emit({ id: null, row });
    return true;
  }

  /** Without network, those that are listed have to do. */
  private async findLandingsOfVessel(vesselId: number): Promise<Landing[]> {
    try {
      return await this.landings.loadAllOfVessel({ ...this.filter, vesselId });
    } catch (error) {
      if (this.network.online) throw error;
      return this.dataSource!.rows.map(({ currentData }) => currentData).filter(
        ({ vesselSnapshot }) => vesselSnapshot?.id === vesselId,
      );
    }
  }
}
