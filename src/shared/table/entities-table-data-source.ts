import { CollectionViewer } from '@angular/cdk/collections';
import {
  BehaviorSubject,
  catchError,
  concatMap,
  defer,
  finalize,
  first,
  firstValueFrom,
  map,
  Observable,
  of,
  Subject,
  takeUntil,
  tap,
  throwError,
  timeout,
} from 'rxjs';
import { AppFormUtils } from '@core/form/app-form-utils';
import {
  AppError,
  appError,
  ErrorCodes,
  isAppError,
  isNotNil,
  ServerErrorCodes,
  sleep,
} from '@core/functions';
import { ListArguments, LoadResult } from '@core/functions/load-result';
import { Entity, Referential } from '@core/model';
import { DataServiceOptions, TableDataService } from '@core/services/data-service';
import { overlayForm } from '@shared/forms/overlay-form';
import { deepCopy } from './deep-copy';
import { isSameValue } from './same-value';
import {
  TableDataSource,
  TableDataSourceOptions,
  UpdateDatasourceOptions,
} from './table-data-source';
import { NEW_ROW_ID, TableElement } from './table-element';
import { ValidatorService } from './validator.service';

export interface TableServiceOptions extends DataServiceOptions {
  readOnly?: boolean;
  /** A save sends only the rows whose form was changed. */
  saveOnlyDirtyRows?: boolean;
}

export interface EntitiesTableDataSourceConfig<T> extends TableDataSourceOptions {
  /** Given to every call of the data service. */
  dataServiceOptions?: TableServiceOptions;
  /** By default, the opposite of `suppressErrors`. */
  debug?: boolean;
  /** Prepares each new row. */
  onRowCreated?: (row: TableElement<T>) => void | Promise<void>;
}

/** A service that holds its list in memory also tells whether the list was changed. */
export type RowsDataService<T, F = unknown> = TableDataService<T, F> & {
  readonly dirty?: boolean;
};

/** What the service has to publish its list without the deleted record, before the row is taken out here. */
const DELETED_ROW_DELAY_MS = 300;
const MAX_LOAD_WAIT_MS = 10_000;
/** Their messages tell the user what to do. */
const EXPLAINED_ERRORS: unknown[] = [
  ErrorCodes.ENTITY_STORAGE_UNAVAILABLE,
  ErrorCodes.UNREACHABLE_NETWORK_ERROR,
  ErrorCodes.UNKNOWN_NETWORK_ERROR,
];

/**
 * Loads, saves and deletes the rows of a table through a data service. What the service publishes by itself never
 * replaces rows while they are edited or saved.
 */
export class EntitiesTableDataSource<T extends Entity, F = unknown> extends TableDataSource<T> {
  readonly $busy = new BehaviorSubject(false);
  readonly options: EntitiesTableDataSourceConfig<T>;
  /** True once rows have been set. */
  loaded = false;
  /** A load is followed, so that what the service publishes is shown. */
  watching = false;
  /** The last load result has replaced all rows. */
  rowsReplaced = false;

  private readonly stop$ = new Subject<void>();
  private readonly loading$ = new BehaviorSubject(false);
  private readonly saving$ = new BehaviorSubject(false);
  /** The record from which a row was built, or which was put into it. */
  private readonly records = new WeakMap<TableElement<T>, T>();
  /** The same, as the service knows it. */
  private readonly storedRecords = new WeakMap<TableElement<T>, T>();
  /** The values of a row's form before its first edit. */
  private readonly savedValues = new WeakMap<TableElement<T>, T>();
  /** What the service has kept in place of a record that was saved. */
  private readonly keptRecords = new WeakMap<T, T>();
  /** Rows with edits that the service doesn't have yet. */
  private readonly editedRows = new Set<TableElement<T>>();
  private deletions = 0;
  private creating = false;

  constructor(
    readonly dataType: new () => T,
    readonly dataService: RowsDataService<T, F>,
    private readonly rowValidatorService?: ValidatorService | null,
    options: EntitiesTableDataSourceConfig<T> = {},
  ) {
    super([], dataType, rowValidatorService, options);
    this.options = { dataServiceOptions: {}, debug: !options.suppressErrors, ...options };
  }

  get serviceOptions(): TableServiceOptions {
    return this.options.dataServiceOptions ?? {};
  }
  set serviceOptions(options: TableServiceOptions) {
    this.options.dataServiceOptions = options;
  }

  /** The service's list was changed since its owner gave it. */
  get dirty(): boolean {
    return this.dataService.dirty === true;
  }

  /** The list is saved by its owner, and not by the table. */
  get isOfOwner(): boolean {
    return this.dataService.dirty !== undefined;
  }

  /** A reload now would lose rows, or edits in them. */
  get hasUnsavedRows(): boolean {
    return this.rows.some((row) => this.isUnsaved(row));
  }

  get saving(): boolean {
    return this.saving$.value;
  }

  /** `save` would do nothing, whatever there is to save. */
  get refusesSave(): boolean {
    return this.serviceOptions.readOnly === true;
  }

  /** Ends the load followed before, and follows this one. */
  watchAll(
    ...[offset, size, sortBy, sortDirection, filter]: ListArguments<F>
  ): Observable<LoadResult<T>> {
    this.stop$.next();
    this.editedRows.clear();
    this.setLoading(true);
    this.watching = true;
    const options = this.serviceOptions;
    return defer(() =>
      this.dataService.watchAll(offset, size, sortBy, sortDirection, filter, options),
    ).pipe(
      concatMap((result) => this.holdWhileSaving(result)),
      tap((result) => this.receive(result)),
      catchError((error) => {
        if (this.loading) this.removeFormerRows();
        else this.rowsReplaced = false;
        const isExplained = EXPLAINED_ERRORS.includes(error?.code);
        return this.handleError(error, isExplained ? undefined : 'ERROR.LOAD_DATA_ERROR');
      }),
      takeUntil(this.stop$),
      finalize(() => (this.watching = false)),
    );
  }

  /** False when there was nothing to save, or when it may not be saved now. */
  async save(): Promise<boolean> {
    if (this.refusesSave) {
      console.error('[table-datasource] Could not save: the table is read only');
      return false;
    }
    if (!this.loaded || this.loading) {
      if (this.addedRows().length === 0) return false;
      await this.waitForRows();
    }
    if (this.saving) {
      console.error('[table-datasource] Trying to save twice. Should never occur !');
      return false;
    }
    this.setSaving(true);
    try {
      return await this.saveRows();
    } catch (error) {
      if (this.options.debug) console.error('[table-datasource] Error while saving', error);
      throw error;
    } finally {
      this.setSaving(false);
    }
  }

  override createNew(): void {
    void this.asyncCreateNew();
  }

  /** The row is there at once; the promise ends when it has been prepared. */
  async asyncCreateNew(): Promise<void> {
    if (this.creating) return;
    this.creating = true;
    super.createNew();
    const row = this.getRow(NEW_ROW_ID);
    try {
      if (row) {
        this.editedRows.add(row);
        await this.options.onRowCreated?.(row);
      }
    } catch (error) {
      console.error('[table-datasource] Error while preparing a new row', error);
    } finally {
      this.creating = false;
    }
  }

  override confirmCreate(row: TableElement<T>): boolean {
    return super.confirmCreate(row) && this.onConfirmed(row);
  }

  override confirmEdit(row: TableElement<T>): boolean {
    return super.confirmEdit(row) && this.onConfirmed(row);
  }

  /** Does nothing while the rows are being saved, as they are rebuilt then. */
  startEdit(row: TableElement<T>): void {
    if (this.saving) return;
    if (!this.isUnsaved(row)) this.savedValues.set(row, deepCopy(row.currentData));
    this.editedRows.add(row);
    row.startEdit();
  }

  /** Puts a record into a row, such as one edited in a modal, with the fields that the row's form doesn't have. */
  setRecord(row: TableElement<T>, record: T): void {
    this.editedRows.add(row);
    this.records.set(row, record);
    row.currentData = record;
  }

  /** The record of a row, with its edits. */
  toEntity(row: TableElement<T>): T {
    if (!row.validator) return row.currentData;
    const entity = new this.dataType();
    entity.fromObject(overlayForm(this.records.get(row), row.validator));
    return entity;
  }

  /** Takes the edits of a row back; a row without edits, or a new one, is deleted. */
  async cancelOrDelete(row: TableElement<T>): Promise<void> {
    if (row.id === NEW_ROW_ID || !row.editing) return this.deleteRow(row);
    row.cancelOrDelete();
    this.forgetUndoneEdits(row);
  }

  override delete(id: number): void {
    const row = this.getRow(id);
    // The failure has been logged.
    if (row) this.deleteRow(row).catch(() => undefined);
  }

  async deleteAll(rows: TableElement<T>[]): Promise<void> {
    await this.deleteStored(rows);
    const remaining = this.removeRows(rows);
    if (remaining && this.options.debug) {
      console.warn(
        `[table-datasource] Force deletion of ${remaining} rows (Is service applying deletion to observable ?)`,
      );
    }
  }

  async getRows(): Promise<TableElement<T>[]> {
    return [...this.rows];
  }

  override updateDatasource(data: T[], options?: UpdateDatasourceOptions<T>): void {
    super.updateDatasource(data, options);
    this.loaded = true;
  }

  override disconnect(viewer?: CollectionViewer): void {
    super.disconnect(viewer);
    this.stop$.next();
    this.setLoading(false);
  }

  /** Ends with the table. */
  close(): void {
    this.stop$.next();
    this.stop$.complete();
    this.$busy.complete();
  }

  /** Without a message, the error is passed on with its own. */
  handleError(error: unknown, message?: string): Observable<never> {
    this.setLoading(false);
    return throwError(() => this.toShownError(error, message));
  }

  async handleErrorPromise(error: unknown, message?: string): Promise<never> {
    throw this.toShownError(error, message);
  }

  protected override createRow(id: number, editing: boolean, data: T): TableElement<T> {
    const row = super.createRow(id, editing, data);
    if (id !== NEW_ROW_ID) {
      this.records.set(row, data);
      this.storedRecords.set(row, data);
    }
    return row;
  }

  /** The first result of a load is always shown: it waits for the end of a save. */
  private holdWhileSaving(result: LoadResult<T>): Observable<LoadResult<T>> {
    if (!this.loading) return of(result);
    return this.saving$.pipe(
      first((saving) => !saving),
      map(() => result),
    );
  }

  private receive(result: LoadResult<T>): void {
    const added = this.loading ? this.addedRows() : [];
    const skip = !this.loading && !result.reset && (this.saving || this.editedRows.size > 0);
    if (skip) this.logSkipped();
    else {
      this.editedRows.clear();
      added.forEach((row) => this.editedRows.add(row));
      this.updateDatasource(result.data ?? [], { keep: added });
    }
    this.rowsReplaced = !skip && added.length === 0;
    this.setLoading(false);
  }

  /** Those of another page or filter are no answer to a load that failed. */
  private removeFormerRows(): void {
    super.updateDatasource([], { keep: this.addedRows() });
    this.rowsReplaced = true;
  }

  /** Rows that the user has added since the load began. */
  private addedRows(): TableElement<T>[] {
    return this.rows.filter((row) => this.editedRows.has(row) && !this.storedRecords.has(row));
  }

  /** Without the rows still on their way, a save would take the added ones for the whole list. */
  private async waitForRows(): Promise<void> {
    const failure = () => throwError(() => new Error('ERROR.LOAD_DATA_ERROR'));
    const loaded$ = this.loading$.pipe(first((loading) => !loading));
    await firstValueFrom(loaded$.pipe(timeout({ first: MAX_LOAD_WAIT_MS, with: failure })));
  }

  private async saveRows(): Promise<boolean> {
    const shown = this.rows;
    const rows = [...shown];
    await this.confirmRows(rows);
    const entities = rows.map((row) => this.toEntity(row));
    const changed = entities.filter((_, index) => this.mustBeSaved(rows[index]));
    if (this.serviceOptions.saveOnlyDirtyRows && changed.length === 0) return false;
    try {
      await this.saveRecords(changed);
    } catch (error) {
      const hasOthers = !!this.serviceOptions.saveOnlyDirtyRows && changed.length > 1;
      if (!hasOthers || !isConflict(error)) throw error;
      await this.saveEach(
        new Map(changed.map((record) => [record, rows[entities.indexOf(record)]])),
      );
    }
    // The owner of the list may have given another one meanwhile.
    if (this.rows === shown) this.showSaved(rows, entities);
    return true;
  }

  /** Those that somebody else has changed meanwhile stay as they were typed, and are named. */
  private async saveEach(rows: Map<T, TableElement<T>>): Promise<void> {
    const refused: string[] = [];
    for (const [record, row] of rows) {
      try {
        await this.saveRecords([record]);
        this.keepAsSaved(row, record);
      } catch (error) {
        if (!isConflict(error)) throw error;
        refused.push(nameOf(record));
      }
    }
    if (refused.length === 0) return;
    const messageParams = { rows: refused.join(', ') };
    throw { code: ServerErrorCodes.BAD_UPDATE_DATE, message: 'ERROR.ROWS_CHANGED', messageParams };
  }

  private keepAsSaved(row: TableElement<T>, record: T): void {
    row.currentData = record;
    row.validator?.markAsPristine();
    this.records.set(row, record);
    this.storedRecords.set(row, record);
    this.editedRows.delete(row);
  }

  /** Services that store copies answer with them, in the same order. */
  private async saveRecords(sent: T[]): Promise<void> {
    const kept = await this.dataService.saveAll(sent, this.serviceOptions);
    sent.forEach((record, index) => {
      const copy = kept?.[index];
      if (copy && copy !== record && copy.id === record.id) this.keptRecords.set(record, copy);
    });
  }

  private async confirmRows(rows: TableElement<T>[]): Promise<void> {
    const refused: TableElement<T>[] = [];
    for (const row of rows.filter(({ editing }) => editing)) {
      if (row.validator?.pending) await AppFormUtils.waitWhilePending(row.validator);
      if (!row.confirmEditCreate()) refused.push(row);
    }
    if (refused.length === 0) return;
    if (this.options.debug) refused.forEach((row) => this.logRowErrors(row));
    throw appError('TABLE_INVALID_ROW_ERROR');
  }

  private mustBeSaved(row: TableElement<T>): boolean {
    if (!this.serviceOptions.saveOnlyDirtyRows || !this.rowValidatorService) return true;
    return this.isUnsaved(row);
  }

  /** The service doesn't have the row as it is. */
  private isUnsaved(row: TableElement<T>): boolean {
    const stored = this.storedRecords.get(row);
    if (!stored || this.records.get(row) !== stored) return true;
    return row.validator ? row.validator.dirty : this.editedRows.has(row);
  }

  /** Sent as a change, the record would get a new date, and the save of a colleague be refused. */
  private forgetUndoneEdits(row: TableElement<T>): void {
    const saved = this.savedValues.get(row);
    if (!saved || !isSameValue(row.currentData, saved)) return;
    row.validator?.markAsPristine();
    if (this.records.get(row) === this.storedRecords.get(row)) this.editedRows.delete(row);
  }

  private showSaved(rows: TableElement<T>[], entities: T[]): void {
    const added = this.rows.filter((row) => !rows.includes(row) && !this.storedRecords.has(row));
    this.editedRows.clear();
    added.forEach((row) => this.editedRows.add(row));
    this.updateDatasource(entities, { emitEvent: false, keep: added });
  }

  private onConfirmed(row: TableElement<T>): true {
    this.editedRows.add(row);
    this.forgetUndoneEdits(row);
    if (row.editing && row.validator) {
      console.warn('[table-datasource] A confirmed row was still open');
      row.validator.disable({ onlySelf: true, emitEvent: false });
    }
    return true;
  }

  private async deleteRow(row: TableElement<T>): Promise<void> {
    if (row.id !== NEW_ROW_ID && this.isStored(row)) {
      this.setDeletions(+1);
      try {
        await this.deleteStored([row]);
        await sleep(DELETED_ROW_DELAY_MS);
      } finally {
        this.setDeletions(-1);
      }
    }
    this.removeRows([row]);
  }

  /** Rows that the service has never had are not its business. */
  private async deleteStored(rows: TableElement<T>[]): Promise<void> {
    const records = rows
      .filter((row) => this.isStored(row))
      .map((row) => this.storedRecords.get(row) ?? this.toEntity(row))
      .map((record) => this.keptRecords.get(record) ?? record);
    if (records.length === 0) return;
    this.setDeletions(+1);
    try {
      await this.dataService.deleteAll(records, this.serviceOptions);
    } catch (error) {
      await this.handleErrorPromise(error, isAppError(error) ? undefined : 'Unable to delete row');
    } finally {
      this.setDeletions(-1);
    }
  }

  private isStored(row: TableElement<T>): boolean {
    return this.storedRecords.has(row) || isNotNil(row.currentData.id);
  }

  /** Gives the number of rows that were still there. */
  private removeRows(rows: TableElement<T>[]): number {
    const remaining = rows.filter((row) => this.rows.includes(row));
    remaining.sort((a, b) => b.id - a.id).forEach((row) => super.delete(row.id));
    rows.forEach((row) => this.editedRows.delete(row));
    return remaining.length;
  }

  private toShownError(error: unknown, message?: string): unknown {
    const cause = (error as Partial<AppError> | null)?.message ?? error;
    const service = this.dataService.constructor.name;
    console.error(`${cause} (dataService: ${service})`, error);
    return message ? new Error(message) : error;
  }

  private logSkipped(): void {
    if (!this.options.debug) return;
    const reason = this.saving ? 'still saving' : `${this.editedRows.size} rows are edited`;
    const service = this.dataService.constructor.name;
    console.info(`[table-datasource] Service ${service} sent data, but ${reason}: skip`);
  }

  private logRowErrors(row: TableElement<T>): void {
    const errors = Object.entries(row.validator?.controls ?? {})
      .filter(([, control]) => control.invalid)
      .map(([name, control]) => `'${name}' (${Object.keys(control.errors ?? {})})`);
    console.warn(`[table-datasource] Row (id=${row.id}) has errors: ${errors.join(', ')}`);
  }

  private setLoading(loading: boolean): void {
    this.loading$.next(loading);
    this.updateBusy();
  }

  private setSaving(saving: boolean): void {
    this.saving$.next(saving);
    this.updateBusy();
  }

  private setDeletions(delta: number): void {
    this.deletions += delta;
    this.updateBusy();
  }

  private get loading(): boolean {
    return this.loading$.value;
  }

  private updateBusy(): void {
    const busy = this.loading || this.saving || this.deletions > 0;
    if (busy !== this.$busy.value) this.$busy.next(busy);
  }
}

/** Somebody else has saved the record meanwhile. */
function isConflict(error: unknown): boolean {
  return (error as Partial<AppError> | null)?.code === ServerErrorCodes.BAD_UPDATE_DATE;
}

/** As the list shows it: the number of the server may stand nowhere. */
function nameOf({ id, label, rankOrder }: Entity & Partial<Referential>): string {
  return label || `#${rankOrder || id}`;
}
