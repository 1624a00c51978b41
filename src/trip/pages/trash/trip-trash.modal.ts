/*
 * Shows the trips of the server's trash as a read-only table in a modal, and lets the selected
 * ones be copied back to the device or deleted from that trash. The table reads through the trip
 * service with its trash option, while restoring and deleting go through the remote trash service.
 * Both actions ask for a confirmation, then run in one shared wrapper that holds the loading
 * state, keeps the error and answers whether it worked. While that loading state is on, neither
 * action starts.
 */
import { Component, inject, Input, OnInit } from '@angular/core';
import { AccountService } from '@core/account/account.service';
import { appError, hasControlKey, isNotNil, sleep } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { EntitySource, personsToString } from '@core/model';
import { TrashRemoteService } from '@core/social/trash-remote.service';
import { AppTable, RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { EntitiesTableDataSource } from '@shared/table/entities-table-data-source';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { TableElement } from '@shared/table/table-element';
import { Trip } from '@trip/model/trip';
import { TripFilter } from '@trip/model/trip-filter';
import { TripService } from '@trip/services/trip.service';

/**
 * Wait before the toast. The caller of the toast doesn't wait for it, so the modal can be closing
 * in the meantime.
 */
const TOAST_DELAY_MS = 200;

type Rows = readonly TableElement<Trip>[];

/** Trips that were deleted on the server. They come back as new trips of the device. */
@Component({
  selector: 'app-trip-trash-modal',
  templateUrl: './trip-trash.modal.html',
  styleUrl: './trip-trash.modal.scss',
  host: { class: 'ion-page' },
  imports: [TABLE_IMPORTS],
})
export class TripTrashModal extends AppTable<Trip, TripFilter> implements OnInit {
  /** By default for administrators. */
  @Input() showIdColumn?: boolean;

  canDelete = false;
  readonly displayedAttributes = {
    vesselSnapshot: this.settings.getFieldDisplayAttributes('vesselSnapshot', [
      'exteriorMarking',
      'name',
    ]),
    location: this.settings.getFieldDisplayAttributes('location'),
  };

  protected readonly personsToString = personsToString;

  private readonly trips = inject(TripService);
  private readonly accounts = inject(AccountService);
  private readonly remoteTrash = inject(TrashRemoteService);

  constructor() {
    super(
      [
        ...RESERVED_START_COLUMNS,
        'updateDate',
        'program',
        'vessel',
        'departureLocation',
        'departureDateTime',
        'returnDateTime',
        'observers',
        'comments',
        ...RESERVED_END_COLUMNS,
      ],
      new EntitiesTableDataSource<Trip, TripFilter>(Trip, inject(TripService), null, {
        dataServiceOptions: { trash: true },
      }),
    );
    this.i18nColumnPrefix = 'TRIP.TABLE.';
    this.readOnly = true;
    // Nothing loads by itself, because the filter is set later, in ngOnInit.
    this.autoLoad = false;
    this.defaultSortBy = 'updateDate';
    this.defaultSortDirection = 'desc';
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.canDelete = this.accounts.isAdmin();
    // An input of false hides the column from an administrator too, as the role decides only when
    // the input is null or undefined.
    this.setShowColumn('id', this.showIdColumn ?? this.canDelete);
    this.filter = { synchronizationStatus: 'SYNC' };
  }

  override getI18nColumnName(column: string): string {
    return column === 'updateDate' ? 'TRIP.TRASH.DELETION_DATE' : super.getI18nColumnName(column);
  }

  /** Selects the row; trips of the trash cannot be opened. */
  override clickRow(event: Event | undefined, row: TableElement<Trip>): boolean {
    // A click that something inside the row has already handled leaves the selection alone.
    if (event?.defaultPrevented) return false;
    const isSelected = this.selection.isSelected(row);
    // With A and B selected, a plain click on C leaves C alone, while a plain click on A takes out
    // A and keeps B. With the control key, C joins A and B.
    if (!isSelected && !hasControlKey(event)) this.selection.clear();
    this.selection.toggle(row);
    return true;
  }

  async closeAndRestore(event: Event | undefined, rows: Rows): Promise<void> {
    // Closes on true alone. Cancelled or failed (false) and nothing done (undefined) both keep the
    // modal open.
    if (await this.restore(event, rows)) await this.close();
  }

  /** Nothing when there was nothing to do, false when it was cancelled or has failed. */
  async restore(event: Event | undefined, rows: Rows): Promise<boolean | undefined> {
    // The row would take it for a click of its own.
    event?.stopPropagation();
    if (this.loading) return undefined;
    if (!(await this.askRestoreConfirmation())) return false;
    if (!rows.length) return undefined;
    const isRestored = await this.whileLoading(async () => {
      // One trip after the other, so a failure stops the rest. If the second of three fails, the
      // first is on the device and out of the selection, while the second and third can be tried
      // again.
      for (const { currentData: trip } of rows) {
        await this.trips.copyLocally(await this.loadWhole(trip.id!));
        this.unselect(trip);
      }
    });
    if (isRestored) {
      void this.tell(`TRIP.TRASH.INFO.${rows.length > 1 ? 'MANY_TRIPS' : 'ONE_TRIP'}_RESTORED`);
    }
    return isRestored;
  }

  async cleanRemoteTrash(event: Event | undefined, rows: Rows): Promise<void> {
    event?.stopPropagation();
    if (this.loading) return;
    if (!(await Alerts.askActionConfirmation(this.alertCtrl, this.translate))) return;
    // The ids are sorted out before anything is sent: from 12, nothing and -3 only 12 goes to the
    // server, since a negative id belongs to a trip of the device. If none is left, no request is
    // made.
    const ids = rows.map(({ currentData }) => currentData.id).filter(isNotNil);
    const remoteIds = ids.filter((id) => id >= 0);
    if (!remoteIds.length) return;
    const isDeleted = await this.whileLoading(() => this.remoteTrash.deleteAll('Trip', remoteIds));
    if (isDeleted) this.onRefresh.emit();
  }

  async close(_event?: Event): Promise<void> {
    await this.modalCtrl.dismiss();
  }

  override cancel(): void {
    void this.close();
  }

  private async loadWhole(id: number): Promise<Trip> {
    // An empty answer becomes an error, so that the loop of restore stops there and the user is
    // told, instead of an empty trip being copied.
    const source = await this.remoteTrash.load<EntitySource<Trip>>('Trip', id);
    if (source) return Trip.fromObject(source);
    const error = appError('LOAD_TRASH_ENTITY_ERROR');
    throw error;
  }

  /** Restored again after a failure further on, it would exist twice. */
  private unselect(trip: Trip): void {
    const rows = this.selection.selected.filter(({ currentData }) => currentData.id === trip.id);
    this.selection.deselect(...rows);
  }

  /** False when the action has failed, and the user sees why. */
  private async whileLoading(action: () => Promise<unknown>): Promise<boolean> {
    // The error of the last attempt goes first. Loading ends in the finally block, after a failure
    // as well, because restore and cleanRemoteTrash return early as long as it is on.
    this.resetError();
    this.markAsLoading();
    try {
      await action();
      return true;
    } catch (error) {
      console.error('[trip-trash]', error);
      this.setError(error);
      return false;
    } finally {
      this.markAsLoaded();
    }
  }

  private async tell(message: string): Promise<void> {
    await sleep(TOAST_DELAY_MS);
    await this.showToast({ type: 'info', message });
  }
}
