import { booleanAttribute, Component, inject, Input, numberAttribute, OnInit } from '@angular/core';
import { AccountService } from '@core/account/account.service';
import { ENVIRONMENT, LatLongFormat } from '@core/config/environment';
import { FormUpdateOptions } from '@core/form/child-form';
import { isNotNil, LatLongFormatOptions } from '@core/functions';
import { PlatformService } from '@core/platform/platform.service';
import { DataStateComponent } from '@data/quality/data-state.component';
import { AppTable, RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { EntitiesTableDataSource } from '@shared/table/entities-table-data-source';
import { TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { Operation } from '@trip/model/operation';
import { OperationFilter } from '@trip/model/operation-filter';
import { OperationService } from '@trip/services/operation.service';

const MOBILE_COLUMNS = ['physicalGear', 'targetSpecies', 'startDateTime', 'endDateTime'];
const COLUMNS = [
  'physicalGear',
  'targetSpecies',
  'startDateTime',
  'startPosition',
  'endDateTime',
  'endPosition',
  'comments',
];
/** In the service, all operations of the trip. */
const WITHOUT_PAGES = -1;

/** The fishing operations of one trip. A row opens the operation's own page. */
@Component({
  selector: 'app-operations-table',
  templateUrl: './operations.table.html',
  imports: [DataStateComponent, TABLE_IMPORTS],
})
export class OperationsTable extends AppTable<Operation, OperationFilter> implements OnInit {
  @Input() latLongPattern?: LatLongFormat;
  @Input({ transform: (value: unknown) => numberAttribute(value, NaN) })
  set tripId(tripId: number | undefined) {
    this.setTripId(Number.isNaN(tripId) ? undefined : tripId);
  }
  get tripId(): number | undefined {
    return this.filter?.tripId;
  }
  @Input({ transform: booleanAttribute }) showMap = false;
  /** Its label, for the map. */
  @Input() program?: string | null;

  gearAttributes: string[] = [];
  taxonGroupAttributes: string[] = [];

  private readonly accountService = inject(AccountService);

  constructor() {
    const mobile = inject(PlatformService).mobile;
    super(
      [...RESERVED_START_COLUMNS, ...(mobile ? MOBILE_COLUMNS : COLUMNS), ...RESERVED_END_COLUMNS],
      new EntitiesTableDataSource<Operation, OperationFilter>(
        Operation,
        inject(OperationService),
        null,
        {
          suppressErrors: inject(ENVIRONMENT).production,
          dataServiceOptions: { readOnly: true, withBatchTree: false, withSamples: false },
        },
      ),
    );
    this.i18nColumnPrefix = 'TRIP.OPERATION.LIST.';
    this.confirmBeforeDelete = true;
    this.saveBeforeSort = false;
    this.saveBeforeFilter = false;
    this.saveBeforeDelete = false;
    this.autoLoad = false;
    this.defaultPageSize = WITHOUT_PAGES;
    this.defaultSortBy = mobile ? 'startDateTime' : 'endDateTime';
    this.defaultSortDirection = mobile ? 'desc' : 'asc';
    this.setShowColumn('actions', false);
  }

  /** By what the columns show. */
  override get sortActive(): string | undefined {
    const column = super.sortActive;
    if (column === 'physicalGear') return `physicalGear.gear.${this.gearAttributes[0]}`;
    return column === 'targetSpecies'
      ? `metier.taxonGroup.${this.taxonGroupAttributes[0]}`
      : column;
  }

  protected get positionFormat(): LatLongFormatOptions {
    return { pattern: this.latLongPattern, placeholderChar: '0' };
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.followSettings();
    this.follow(this.settings.onChange, () => {
      if (!this.loading) this.followSettings();
    });
    if (isNotNil(this.tripId)) this.onRefresh.emit();
  }

  /** The same trip again is read again. */
  setTripId(tripId: number | undefined, options?: FormUpdateOptions): void {
    if (tripId === this.tripId) {
      if (isNotNil(tripId) && options?.emitEvent !== false) this.onRefresh.emit();
      return;
    }
    const emitEvent = options?.emitEvent !== false && isNotNil(tripId);
    void this.setFilter({ ...this.filter, tripId }, { emitEvent });
  }

  override clickRow(event: Event | undefined, row: TableElement<Operation>): boolean {
    this.highlightedRow = row;
    return super.clickRow(event, row);
  }

  async openMapModal(_event?: Event): Promise<void> {
    const { OperationsMap } = await import('@trip/operation/map/operations.map');
    const rows = this.rows;
    const modal = await this.modalCtrl.create({
      component: OperationsMap,
      componentProps: {
        operations: rows.map(({ currentData }) => currentData),
        latLongPattern: this.latLongPattern,
        program: this.program,
      },
      cssClass: 'modal-large',
    });
    await modal.present();
    const { data } = await modal.onDidDismiss<Operation | undefined>();
    const row = data && rows.find(({ currentData }) => currentData.id === data.id);
    if (row) this.clickRow(undefined, row);
  }

  /** Each once, in the order of the rows. */
  async getUsedPhysicalGearIds(): Promise<number[]> {
    const ids = this.rows.map(({ currentData }) => currentData.physicalGear?.id);
    return [...new Set(ids.filter(isNotNil))];
  }

  private get rows(): TableElement<Operation>[] {
    return this.dataSource?.rows ?? [];
  }

  private followSettings(): void {
    this.latLongPattern = this.accountService.latLongFormat;
    // On a phone, codes leave room for the rest: with names, a row had four lines.
    const gearAttributes = this.settings.getFieldDisplayAttributes('gear');
    this.gearAttributes = this.mobile ? gearAttributes.slice(0, 1) : gearAttributes;
    this.taxonGroupAttributes = this.settings.getFieldDisplayAttributes('taxonGroup');
    this.markForCheck();
  }
}
