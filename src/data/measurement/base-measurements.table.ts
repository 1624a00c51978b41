import { booleanAttribute, Directive, inject, Input, OnDestroy, OnInit } from '@angular/core';
import { FormBuilder, FormGroup } from '@angular/forms';
import {
  concatMap,
  filter,
  firstValueFrom,
  map,
  merge,
  Observable,
  switchMap,
  takeWhile,
  tap,
} from 'rxjs';
import { AppFormUtils } from '@core/form/app-form-utils';
import {
  appError,
  filterNotNil,
  firstFalsePromise,
  framePainted,
  isNil,
  isNotNil,
  Turns,
} from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { MeasurementsValidatorService } from '@data/validators/measurements-validator.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { getPmfmName } from '@referential/model/pmfm-name';
import { PmfmValueUtils } from '@referential/model/pmfm-value-utils';
import { AppTable } from '@shared/table/app-table';
import { deepCopy } from '@shared/table/deep-copy';
import {
  EntitiesTableDataSource,
  EntitiesTableDataSourceConfig,
  RowsDataService,
} from '@shared/table/entities-table-data-source';
import { ShowsColumn } from '@shared/table/shows-column';
import { RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/table-columns';
import { TableElement } from '@shared/table/table-element';
import { FormGroupConfig, ValidatorService } from '@shared/table/validator.service';
import { MeasuredEntity, MeasurementsDataService } from './measurements-data-service';
import { openMeasures } from './open-measures';
import { MapPmfms, PmfmsSource } from './pmfms-source';

export interface MeasurementsTableOptions<T> extends EntitiesTableDataSourceConfig<T> {
  /** Columns before those of the measured values. */
  reservedStartColumns?: string[];
  /** Columns after them. */
  reservedEndColumns?: string[];
  /** Changes each list of PMFMs before it is used, for instance to hide some. */
  mapPmfms?: MapPmfms;
  /** Nothing is measured before the strategy is known. */
  requiredStrategy?: boolean;
  /** New rows begin with the defaults, unless they have no form. */
  withDefaults?: boolean;
}

export interface SetRecordOptions {
  /** False: the row stays open. */
  confirmCreate?: boolean;
}

interface Numbered {
  rankOrder?: number | null;
}

type PmfmList = DenormalizedPmfmStrategy[];
type MaybePmfms = PmfmList | null | undefined;

/**
 * Base of tables with a column for each quantity that the program measures at their acquisition level. Their template
 * draws these columns with `app-pmfm-column`, for each of `shownPmfms`.
 */
@Directive()
export abstract class BaseMeasurementsTable<T extends MeasuredEntity, F = unknown>
  extends AppTable<T, F>
  implements ValidatorService, OnInit, OnDestroy
{
  /** Users give the numbers of the rows, and no two may be the same. */
  @Input({ transform: booleanAttribute }) canEditRankOrder = false;

  /** The records have a number in the table. */
  readonly hasRankOrder: boolean;
  readonly measurementsDataService: MeasurementsDataService<T, F>;

  protected readonly pmfmsSource: PmfmsSource;
  protected readonly formBuilder = inject(FormBuilder);
  private readonly measurementsValidator = inject(MeasurementsValidatorService);
  private measurementsGroupConfig: FormGroupConfig = {};
  /** Somebody has asked for the rows before they could be loaded. */
  private loadRequested = false;
  private readonly additions = new Turns();

  constructor(
    protected readonly dataType: new () => T,
    dataService: RowsDataService<T, F>,
    protected readonly validatorService?: ValidatorService | null,
    protected readonly options: MeasurementsTableOptions<T> = {},
  ) {
    super([]);
    this.defaultPageSize = -1;
    this.hasRankOrder = Object.hasOwn(new dataType(), 'rankOrder');
    this.pmfmsSource = new PmfmsSource({
      mapPmfms: options.mapPmfms,
      isInUse: () => this.dirty,
    });
    if (options.requiredStrategy) this.requiredStrategy = true;
    this.measurementsDataService = new MeasurementsDataService(
      dataService,
      options.withDefaults ?? !!validatorService,
      (pmfm, record) => this.isAsked?.(pmfm, record) ?? true,
    );
    this.columns = this.listColumns();
    this.setDatasource(
      new EntitiesTableDataSource<T, F>(
        dataType,
        this.measurementsDataService,
        validatorService && this,
        { suppressErrors: true, ...options, onRowCreated: (row) => this.onRowCreated(row) },
      ),
    );
  }

  @Input()
  set programLabel(programLabel: string | null | undefined) {
    this.pmfmsSource.set({ programLabel });
  }
  get programLabel(): string | null | undefined {
    return this.pmfmsSource.query.programLabel;
  }

  @Input()
  set acquisitionLevel(acquisitionLevel: string | null | undefined) {
    this.pmfmsSource.set({ acquisitionLevel });
  }
  get acquisitionLevel(): string | null | undefined {
    return this.pmfmsSource.query.acquisitionLevel;
  }

  @Input()
  set strategyLabel(strategyLabel: string | null | undefined) {
    this.pmfmsSource.set({ strategyLabel });
  }
  get strategyLabel(): string | null | undefined {
    return this.pmfmsSource.query.strategyLabel;
  }

  /** A missing gear keeps the former one. */
  @Input()
  set gearId(gearId: number | null | undefined) {
    this.pmfmsSource.set({ gearId });
  }
  get gearId(): number | null | undefined {
    return this.pmfmsSource.query.gearId;
  }

  /** The commercial species of all rows, where what is measured depends on it. */
  @Input()
  set taxonGroupId(taxonGroupId: number | null | undefined) {
    this.pmfmsSource.set({ taxonGroupId });
  }
  get taxonGroupId(): number | null | undefined {
    return this.pmfmsSource.query.taxonGroupId;
  }

  @Input({ transform: booleanAttribute })
  set requiredStrategy(requiredStrategy: boolean) {
    this.pmfmsSource.set({ requiredStrategy });
  }

  /** Used in place of what the program measures. */
  @Input()
  set pmfms(pmfms: PmfmList | Observable<MaybePmfms> | null | undefined) {
    this.pmfmsSource.give(pmfms);
  }

  @Input()
  set dataService(dataService: RowsDataService<T, F>) {
    if (dataService === this.dataService) return;
    this.measurementsDataService.delegate = dataService;
    if (this.loadRequested) this.onRefresh.emit();
  }
  get dataService(): RowsDataService<T, F> {
    return this.measurementsDataService.delegate;
  }

  @Input({ transform: booleanAttribute })
  @ShowsColumn('comments')
  declare showCommentsColumn: boolean;

  /** What the table measures, hidden PMFMs too. Nothing until that is known. */
  get $pmfms(): Observable<PmfmList | undefined> {
    return this.measurementsDataService.$pmfms;
  }

  /** Those with a column. */
  get shownPmfms(): PmfmList {
    return this.measurementsDataService.pmfms.filter(({ hidden }) => !hidden);
  }
  override get loading(): boolean {
    const isAwaited = !this.canLoad && this.loadRequested && this.pmfmsSource.loading;
    return super.loading || isAwaited;
  }

  protected override get canLoad(): boolean {
    return isNotNil(this.measurementsDataService.$pmfms.value);
  }

  override ngOnInit(): void {
    if (this.initialized) return;
    this.loadRequested = this.autoLoad;
    super.ngOnInit();
    this.follow(this.onRefresh, () => this.onReload());
    if (this.isAsked) this.followEditedRow();
    this.follow(this.onStartEditingRow, (row) => this.fillMandatory(row));
    // A row that can't be saved keeps other columns out until it is closed.
    const rowClosed$ = merge(this.onConfirmEditCreateRow, this.onCancelOrDeleteRow);
    this.registerSubscription(
      merge(this.pmfmsSource.$pmfms, rowClosed$)
        .pipe(concatMap(() => this.followPmfms()))
        .subscribe(),
    );
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    this.measurementsDataService.$pmfms.complete();
  }

  /** Resolves as soon as it is known what the table measures. */
  async ready(): Promise<void> {
    await firstValueFrom(filterNotNil(this.$pmfms), { defaultValue: undefined });
  }

  /** Reloads at the user's wish, with the columns that could not be loaded before. */
  override async refresh(): Promise<void> {
    this.pmfmsSource.retry();
    await super.refresh();
  }

  /** Not before it is known what is measured. */
  override get takesRows(): boolean {
    return super.takesRows && this.canLoad;
  }

  /** A row can't be edited in the table before its measured values are known. */
  override addRow(event?: Event): boolean {
    return (this.canLoad || !this.inlineEdition) && super.addRow(event);
  }

  /** Also of a row that was opened just now, before its fields are drawn. */
  override confirmEditCreate(
    event?: Event,
    row: TableElement<T> | undefined = this.editedRow,
  ): boolean {
    if (row?.editing) this.openMeasures(row);
    return super.confirmEditCreate(event, row);
  }

  /** The form of a row, with a control for each measured value. */
  getRowValidator(): FormGroup | null {
    const form = this.validatorService?.getRowValidator() ?? null;
    const values = this.formBuilder.group(this.measurementsGroupConfig);
    form?.setControl('measurementValues', values, { emitEvent: false });
    return form;
  }

  /** The columns of measured values stay between the others, wherever the user has put these. */
  override getDisplayColumns(): string[] {
    const displayed = super.getDisplayColumns();
    return this.columns.filter((column) => displayed.includes(column));
  }

  override getRequiredColumns(): string[] {
    return [...super.getRequiredColumns(), ...this.shownPmfms.map(columnOf)];
  }

  override getI18nColumnName(column: string): string {
    const pmfm = this.shownPmfms.find((shown) => columnOf(shown) === column);
    return (pmfm && getPmfmName(pmfm)) || super.getI18nColumnName(column);
  }

  /** Each program has its own columns, and so the user's choices for it. */
  override generateTableId(): string {
    const id = super.generateTableId();
    return this.programLabel ? `${id}-${this.programLabel}` : id;
  }

  /** The record of a row, with its edits. Its measured values are those of a form. */
  toEntity(row: TableElement<T>, clone?: boolean): T {
    const entity = this.dataSource!.toEntity(row);
    return clone ? deepCopy(entity) : entity;
  }

  /** Gives a new record its number, unless it has one. */
  onNewEntity(entity: T): void | Promise<void> {
    const numbered = entity as Numbered;
    if (this.hasRankOrder) numbered.rankOrder ??= this.getMaxRankOrder() + 1;
  }

  getMaxRankOrder(): number {
    const ranks = this.dataSource!.rows.map((row) => this.rankOrderOf(row) ?? 0);
    return Math.max(0, ...ranks);
  }

  /** Whether a row has this number, other than the given one. */
  existsRankOrder(rankOrder: number, except?: TableElement<T>): boolean {
    const edited = except && this.findCurrent(except);
    return this.dataSource!.rows.some(
      (row) => row !== edited && this.rankOrderOf(row) === rankOrder,
    );
  }

  /**
   * Puts a record that was made elsewhere into a new row. Fails, without a trace in the table, when the row would be
   * invalid. With `confirmCreate` false the row stays open, and is closed by `confirmEditCreate`.
   */
  addEntityToTable(entity: T, options?: SetRecordOptions): Promise<TableElement<T>> {
    if (!entity) return Promise.reject(new Error('Missing data to add'));
    // The table has only one new row at a time.
    return this.additions.take(() => this.addRecord(deepCopy(entity), options));
  }

  /** Puts a record that was edited elsewhere into its row. Fails, and leaves the row as it was, when that is invalid. */
  async updateEntityToTable(
    entity: T,
    row: TableElement<T>,
    options?: SetRecordOptions,
  ): Promise<TableElement<T>> {
    if (!entity || !row) throw new Error('Missing data, or table row to update');
    // A save builds the rows again.
    if (this.dataSource!.saving) await firstFalsePromise(this.dataSource!.$busy);
    const current = this.findCurrent(row);
    if (!current) return this.addEntityToTable(entity, options);
    await this.refuseUsedRankOrder(entity, current);
    const before = this.toEntity(current, true);
    if (!current.editing) this.dataSource!.startEdit(current);
    this.setRecord(current, deepCopy(entity));
    try {
      await this.confirmRecord(current, options);
    } catch (error) {
      this.dataSource!.setRecord(current, before);
      throw error;
    }
    return current;
  }

  /** Gives a record the values that its row shows. */
  normalizeEntityToRow(entity: T, _row: TableElement<T>): void {
    this.measurementsDataService.normalizeToRow(entity);
  }

  protected async onRowCreated(row: TableElement<T>): Promise<void> {
    const entity = this.toEntity(row);
    await this.onNewEntity(entity);
    this.normalizeEntityToRow(entity, row);
    this.dataSource!.setRecord(row, entity);
    await this.options.onRowCreated?.(row);
    this.markForCheck();
  }

  /** Where not everything is asked of each record, by its species for example: whether this quantity is. */
  protected isAsked?(pmfm: DenormalizedPmfmStrategy, record: T): boolean;

  /** All columns, in their order. */
  protected listColumns(): string[] {
    const { reservedStartColumns = [], reservedEndColumns = [] } = this.options;
    return [
      ...RESERVED_START_COLUMNS,
      ...reservedStartColumns,
      ...this.shownPmfms.map(columnOf),
      ...reservedEndColumns,
      ...RESERVED_END_COLUMNS,
    ];
  }

  /** What the user changes in a row may decide on what else is asked. */
  private followEditedRow(): void {
    const edited$ = this.onStartEditingRow.pipe(
      filter(({ validator }) => !!validator),
      tap((row) => this.openMeasures(row)),
      switchMap((row) =>
        row.validator!.valueChanges.pipe(
          // Not any more while its edits are taken back.
          takeWhile(() => row.editing && row === this.editedRow),
          map(() => row),
        ),
      ),
    );
    this.follow(edited$, (row) => this.openMeasures(row, { clear: true }));
  }

  private openMeasures({ validator }: TableElement<T>, options?: { clear?: boolean }): void {
    if (!this.isAsked || !validator) return;
    const measures = validator.controls['measurementValues'] as FormGroup;
    const record: T = validator.getRawValue();
    const { pmfms } = this.measurementsDataService;
    openMeasures(measures, pmfms, (pmfm) => this.isAsked!(pmfm, record), options);
  }

  /** What has become mandatory since the record was stored begins with its default: the row could not be closed without. */
  private fillMandatory({ validator }: TableElement<T>): void {
    for (const pmfm of this.measurementsDataService.pmfms) {
      const control = validator?.get(['measurementValues', String(pmfm.id)]);
      if (!pmfm.required || !control?.enabled || isNotNil(control.value)) continue;
      control.setValue(PmfmValueUtils.fromModelValue(null, pmfm), { emitEvent: false });
    }
  }

  private onReload(): void {
    this.loadRequested = true;
    if (this.pmfmsSource.error) this.setError(this.pmfmsSource.error);
  }

  private async followPmfms(): Promise<void> {
    // On a tab that nobody has opened yet: what is in sight is drawn first.
    if (!this.element.isConnected) await framePainted();
    const { pmfms, error } = this.pmfmsSource;
    const shown = this.measurementsDataService.$pmfms.value;
    this.markForCheck();
    if (error) {
      this.setError(error);
      // Without the measured values, but all is there.
      if (!shown) this.showPmfms([]);
    } else if (pmfms && pmfms !== shown) {
      const canReplace = !shown || (await this.saveBeforeAction('filter'));
      // Another list may have come meanwhile: it is the next.
      if (canReplace && pmfms === this.pmfmsSource.pmfms) this.showPmfms(pmfms);
    }
  }

  private showPmfms(pmfms: PmfmList): void {
    this.measurementsGroupConfig = this.measurementsValidator.getFormGroupConfig(null, { pmfms });
    this.measurementsDataService.$pmfms.next(pmfms);
    this.columns = this.listColumns();
    this.settingsId = this.generateTableId();
    this.updateColumns();
    // Rows that arrive ahead of the next check would be drawn without these columns, and then once more.
    this.cd.detectChanges();
    this.restoreSort();
    if (this.loadRequested) this.onRefresh.emit();
  }

  /** One at a time. */
  protected async addRecord(entity: T, options?: SetRecordOptions): Promise<TableElement<T>> {
    await this.ready();
    await this.refuseUsedRankOrder(entity);
    await this.confirmEditedRow();
    const wasDirty = this.dirty;
    const row = await this.addRowToTable();
    const numbered = entity as Numbered;
    if (this.hasRankOrder && !(this.canEditRankOrder && isNotNil(numbered.rankOrder))) {
      numbered.rankOrder = this.rankOrderOf(row);
    }
    await this.onNewEntity(entity);
    this.setRecord(row, entity);
    try {
      await this.confirmRecord(row, options);
    } catch (error) {
      if (!wasDirty) this.markAsPristine();
      throw error;
    }
    return row;
  }

  private setRecord(row: TableElement<T>, entity: T): void {
    this.normalizeEntityToRow(entity, row);
    this.dataSource!.setRecord(row, entity);
    row.validator?.markAsDirty();
  }

  /** Closes a row whose record was made or edited elsewhere; takes that back when the row refuses it. */
  private async confirmRecord(row: TableElement<T>, options?: SetRecordOptions): Promise<void> {
    if (options?.confirmCreate === false) {
      this.editedRow = row;
    } else {
      if (row.validator?.pending) await AppFormUtils.waitWhilePending(row.validator);
      if (!this.confirmEditCreate(undefined, row)) {
        await this.cancelOrDelete(undefined, row, true);
        throw appError('TABLE_INVALID_ROW_ERROR');
      }
    }
    this.markAsDirty();
  }

  /** The row that shows the same record now: the list may have been loaded again since. */
  private findCurrent(row: TableElement<T>): TableElement<T> | undefined {
    const { rows } = this.dataSource!;
    if (rows.includes(row)) return row;
    const before = this.toEntity(row);
    return rows.find((other) => this.toEntity(other).equals(before));
  }

  private async refuseUsedRankOrder(entity: T, row?: TableElement<T>): Promise<void> {
    const { rankOrder } = entity as Numbered;
    if (!this.canEditRankOrder || isNil(rankOrder) || !this.existsRankOrder(rankOrder, row)) return;
    const message = 'TRIP.MEASUREMENT.ERROR.DUPLICATE_RANK_ORDER';
    await Alerts.showError(message, this.alertCtrl, this.translate, undefined, { rankOrder });
    throw new Error('DUPLICATE_RANK_ORDER');
  }

  private rankOrderOf(row: TableElement<T>): number | null | undefined {
    const control = row.validator?.get('rankOrder');
    return control ? control.value : (this.toEntity(row) as Numbered).rankOrder;
  }
}

function columnOf({ id }: DenormalizedPmfmStrategy): string {
  return String(id);
}
