import {
  afterNextRender,
  Directive,
  ElementRef,
  EventEmitter,
  inject,
  Input,
  Output,
} from '@angular/core';
import { AppFormUtils } from '@core/form/app-form-utils';
import {
  appError,
  createPromiseEventEmitter,
  emitPromiseEvent,
  PromiseEvent,
} from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { Entity } from '@core/model';
import { showInvalidField } from '@shared/forms/show-invalid-field';
import { CellValueListeners } from './cell-value-listeners';
import { PagedTable, TableAction } from './paged-table';
import { NEW_ROW_ID, TableElement } from './table-element';

export * from './table-columns';
export type { TableAction } from './paged-table';

export interface OpenRowEvent<T> {
  id: number | undefined;
  row: TableElement<T>;
}

export interface BeforeSaveDetail {
  action: TableAction;
  valid: boolean;
}
export interface BeforeSaveAnswer {
  /** Go on with the action. */
  confirmed: boolean;
  save: boolean;
}

/**
 * Base of every list and table. A concrete table gives its columns and its data source, and a template that draws them
 * in an `app-table-view`. Rows are edited in the table, one at a time, or on a page or in a modal of their own.
 */
@Directive()
export abstract class AppTable<T extends Entity, F = unknown> extends PagedTable<T, F> {
  /** False: rows can't be opened, and no new one is created by detail. */
  @Input() allowRowDetail = true;

  @Output() readonly onOpenRow = new EventEmitter<OpenRowEvent<T>>();
  @Output() readonly onNewRow = new EventEmitter<Event | undefined>();
  /** Its fields are drawn. */
  @Output() readonly onStartEditingRow = new EventEmitter<TableElement<T>>();
  @Output() readonly onConfirmEditCreateRow = new EventEmitter<TableElement<T>>();
  @Output() readonly onCancelOrDeleteRow = new EventEmitter<TableElement<T>>();
  @Output() readonly onAfterDeletedRows = new EventEmitter<TableElement<T>[]>();
  /** Questions to one listener. */
  @Output() readonly onBeforeDeleteRows: EventEmitter<
    PromiseEvent<boolean, { rows: TableElement<T>[] }>
  > = createPromiseEventEmitter();
  @Output() readonly onBeforeSave: EventEmitter<PromiseEvent<BeforeSaveAnswer, BeforeSaveDetail>> =
    createPromiseEventEmitter();

  /** The row clicked last, in lists that show it. */
  highlightedRow?: TableElement<T>;

  protected readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly cellListeners = new CellValueListeners();
  protected saveUnderWay?: Promise<boolean>;
  /** From their question on. */
  private deletionsUnderWay = 0;

  /** The owner would save its list with the rows that are just being deleted. */
  override get pending(): boolean {
    const isListDue = this.deletionsUnderWay > 0 && !!this.dataSource?.isOfOwner;
    return isListDue || super.pending;
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    this.cellListeners.stopAll();
  }

  /** What a row is, for the styles of the table. */
  classOf(row: TableElement<T>): string {
    return row === this.highlightedRow ? 'highlighted' : '';
  }

  /** False: the click did nothing. */
  clickRow(event: Event | undefined, row: TableElement<T>): boolean {
    if (row.id === NEW_ROW_ID || row.editing) return true;
    if (event?.defaultPrevented || this.busy) return false;
    if (this.inlineEdition) return this.onEditRow(event, row);
    event?.stopPropagation();
    event?.preventDefault();
    void this.openClickedRow(row);
    return true;
  }

  /** Closes the row that was edited, and opens this one. */
  onEditRow(event: Event | undefined, row: TableElement<T>): boolean {
    if (this.disabled) return false;
    if (row === this.editedRow) return true;
    if (event?.defaultPrevented || !this.confirmEditCreate()) return false;
    if (!row.editing && !this.busy) this.dataSource?.startEdit(row);
    if (row.editing) this.startEditing(row);
    return row.editing;
  }

  /** Add is offered. */
  get takesRows(): boolean {
    return this.enabled;
  }

  /** True when a row was added in the table. */
  addRow(event?: Event): boolean {
    if (this.disabled) return false;
    if (!this.inlineEdition) {
      void this.openNewRowDetail(event);
      return false;
    }
    if (!this.confirmEditCreate(event)) return false;
    void this.addRowToTable();
    return true;
  }

  /** The row is in the table at once, and is edited when it has been prepared. */
  async addRowToTable(): Promise<TableElement<T>> {
    const dataSource = this.requireDataSource();
    const prepared = dataSource.asyncCreateNew();
    const row = dataSource.getRow(NEW_ROW_ID);
    if (!row) throw new Error('Could not add row to table');
    await prepared;
    if (row.editing) this.startEditing(row);
    this.updateRowCount();
    this.markAsDirty({ emitEvent: false });
    this.markForCheck();
    return row;
  }

  /** Closes a row, by default the edited one. False: it is invalid, and shows its errors. */
  confirmEditCreate(event?: Event, row: TableElement<T> | undefined = this.editedRow): boolean {
    if (!row?.editing) return true;
    event?.stopPropagation();
    if (this.isUnused(row)) {
      void this.cancelOrDelete(undefined, row, true);
      return true;
    }
    if (!row.confirmEditCreate()) {
      this.onRefused(row);
      return false;
    }
    if (row === this.editedRow) this.editedRow = undefined;
    if (row.validator?.dirty) this.markAsDirty();
    this.onConfirmEditCreateRow.emit(row);
    return true;
  }

  confirmAndAddRow(event?: Event, row?: TableElement<T>): boolean {
    this.followingRow = undefined;
    if (!this.confirmEditCreate(event, row) || !this.addRow(event)) return false;
    this.followingRow = this.dataSource?.getRow(NEW_ROW_ID);
    return true;
  }

  /** Takes the edits of an open row back; a closed row, or a new one, is deleted. */
  async cancelOrDelete(
    event: Event | undefined,
    row: TableElement<T>,
    confirmed?: boolean,
  ): Promise<void> {
    event?.stopPropagation();
    await this.whileDeleting(() => this.giveUpRow(row, confirmed));
  }

  private async giveUpRow(row: TableElement<T>, confirmed?: boolean): Promise<void> {
    if (!confirmed && !(await this.canGiveUp(row))) return;
    if (row === this.editedRow) this.editedRow = undefined;
    this.resetError();
    try {
      await this.dataSource?.cancelOrDelete(row);
    } catch (error) {
      this.setError(error);
      return;
    }
    this.onCancelOrDeleteRow.emit(row);
    this.updateRowCount();
    this.markForCheck();
  }

  async openRow(id: number | undefined, row: TableElement<T>): Promise<boolean> {
    if (!this.allowRowDetail) return false;
    if (!this.onOpenRow.observed) {
      return this.router.navigate([id], { relativeTo: this.route, queryParams: {} });
    }
    this.onOpenRow.emit({ id, row });
    return true;
  }

  async openNewRowDetail(event?: Event): Promise<boolean> {
    if (!this.allowRowDetail) return false;
    if (!this.onNewRow.observed) {
      return this.router.navigate(['new'], { relativeTo: this.route });
    }
    this.onNewRow.emit(event);
    return true;
  }

  moveRow(id: number, delta: number): void {
    this.dataSource?.move(id, delta);
  }

  /**
   * False when there was nothing to save. Fails, and shows why, when a row is invalid or the service refuses. Who asks
   * during a save gets its answer.
   */
  save(): Promise<boolean> {
    this.saveUnderWay ??= this.saveOnce().finally(() => (this.saveUnderWay = undefined));
    return this.saveUnderWay;
  }

  private async saveOnce(): Promise<boolean> {
    if (this.readOnly) throw appError('TABLE_READ_ONLY');
    this.resetError();
    try {
      await this.confirmEditedRow();
      return await this.saveRows();
    } catch (error) {
      this.setError(error);
      throw error;
    }
  }

  /** Reloads at the user's wish. Asks first when rows that are not saved would go. */
  async refresh(): Promise<void> {
    const asks = this.dataSource?.hasUnsavedRows;
    if (asks && !(await Alerts.askToDropChanges(this.alertCtrl, this.translate))) return;
    this.onRefresh.emit();
  }

  /** Reloads, without the changes that are not saved. */
  cancel(): void {
    this.onRefresh.emit();
  }

  /** False: the action must not go on. A failed save has shown its error. */
  override async saveBeforeAction(action: TableAction): Promise<boolean> {
    if (!this.hasUnsavedRows) return true;
    const { confirmed, save } = await this.askBeforeSave(action);
    return confirmed && (!save || this.savePending());
  }

  /** Shows that something is under way, and takes no second click. */
  async whileBusy<R>(task: () => Promise<R>): Promise<R> {
    this.markAsLoading();
    try {
      return await task();
    } finally {
      this.markAsLoaded();
    }
  }

  isAllSelected(): boolean {
    const count = this.selection.selected.length;
    return count === this.totalRowCount || count === this.visibleRowCount;
  }

  async masterToggle(): Promise<void> {
    if (this.busy) return;
    if (this.isAllSelected()) this.selection.clear();
    else this.selection.select(...(this.dataSource?.rows ?? []));
  }

  /** Gives the number of deleted rows. */
  async deleteSelection(_event?: Event): Promise<number> {
    if (this.readOnly) throw appError('TABLE_READ_ONLY');
    const { selection, toDelete } = this;
    if (this.disabled || this.busy || selection.isEmpty() || toDelete.hasValue()) return 0;
    toDelete.select(...selection.selected);
    return this.whileDeleting(() => this.deleteSelected()).finally(() => toDelete.clear());
  }

  private async deleteSelected(): Promise<number> {
    const { selection, toDelete } = this;
    if (!(await this.canDeleteRows(selection.selected))) return 0;
    const { editedRow } = this;
    // Nothing could be saved with it.
    if (editedRow?.validator?.invalid && toDelete.isSelected(editedRow)) {
      await this.cancelOrDelete(undefined, editedRow, true);
    }
    if (!(await this.saveBeforeAction('delete'))) return 0;
    const rows = toDelete.selected
      .filter((row) => selection.isSelected(row))
      .sort((a, b) => b.id - a.id);
    // What is selected meanwhile is for the next deletion.
    selection.deselect(...rows);
    this.resetError();
    try {
      await this.dataSource?.deleteAll(rows);
    } catch (error) {
      selection.select(...rows.filter((row) => this.dataSource?.rows.includes(row)));
      this.setError(error);
      return 0;
    }
    this.onDeleted(rows);
    return rows.length;
  }

  async canDeleteRows(rows: TableElement<T>[]): Promise<boolean> {
    if (this.onBeforeDeleteRows.observed && !(await this.askBeforeDelete(rows))) return false;
    return !this.confirmBeforeDelete || this.askDeleteConfirmation();
  }

  private async whileDeleting<R>(deletion: () => Promise<R>): Promise<R> {
    this.deletionsUnderWay++;
    try {
      return await deletion();
    } finally {
      this.deletionsUnderWay--;
    }
  }

  /** Who stays in a row that can't be closed is led to what it lacks. */
  private async canGiveUp(row: TableElement<T>): Promise<boolean> {
    if (!row.editing) return this.canDeleteRows([row]);
    if (!row.validator?.dirty) return true;
    const givesUp = await Alerts.askToDropChanges(this.alertCtrl, this.translate);
    if (!givesUp) this.onRefused(row);
    return givesUp;
  }

  askDeleteConfirmation(event?: Event): Promise<boolean> {
    return this.askConfirmation(true, event);
  }
  askRestoreConfirmation(event?: Event): Promise<boolean> {
    return this.askConfirmation(false, event);
  }

  /** The values of one cell, by the path of its control, in whichever row is edited. */
  registerCellValueChanges(
    name: string,
    formPath?: string,
    emitInitialValue?: boolean,
  ): EventEmitter<unknown> {
    if (!this.cellListeners.has(name)) {
      this.follow(this.onStartEditingRow, (row) => this.startCellValueChanges(name, row));
    }
    return this.cellListeners.register(name, formPath, emitInitialValue);
  }
  startCellValueChanges(name: string, row: TableElement<T>): void {
    this.cellListeners.start(name, row.validator);
  }
  stopCellValueChanges(name: string): void {
    this.cellListeners.stop(name);
  }

  /** Fails when the row that is edited can't be closed. */
  protected async confirmEditedRow(): Promise<void> {
    const form = this.editedRow?.validator;
    if (form?.pending) await AppFormUtils.waitWhilePending(form);
    if (!this.confirmEditCreate()) throw appError('TABLE_INVALID_ROW_ERROR');
  }

  private startEditing(row: TableElement<T>): void {
    this.editedRow = row;
    // Fields set the rules of their controls when they are drawn: those of a listener come after, and stay.
    afterNextRender(() => this.tellEditing(row), { injector: this.injector });
  }

  private tellEditing(row: TableElement<T>): void {
    if (row !== this.editedRow) return;
    // Rules about several fields mark them as touched, but nobody has had the time to fill them in.
    if (row.id === NEW_ROW_ID) row.validator?.markAsUntouched();
    this.onStartEditingRow.emit(row);
    this.markForCheck();
  }

  private async openClickedRow(row: TableElement<T>): Promise<void> {
    const id = row.currentData.id;
    if (id == null) console.warn('[table] Opening a row without id', row.currentData);
    else this.leaveRow(id);
    await this.whileBusy(() => this.openRow(id, row));
  }

  /** Shows the errors of a row; one whose checks still run is confirmed when they have ended. */
  private onRefused(row: TableElement<T>): void {
    const form = row.validator;
    if (!form) return;
    if (form.pending) {
      void AppFormUtils.waitWhilePending(form)?.then(() => this.confirmEditCreate(undefined, row));
    } else if (this.debug) AppFormUtils.logFormErrors(form, '[table]');
    AppFormUtils.markAsTouched(form);
    this.markForCheck();
    afterNextRender(() => showInvalidField(this.element), { injector: this.injector });
  }

  private async saveRows(): Promise<boolean> {
    const dataSource = this.requireDataSource();
    const saved = await dataSource.save();
    if (saved) this.renewSelection((row) => dataSource.getRow(row.id));
    // Rows may have been added meanwhile.
    if (!dataSource.refusesSave && !dataSource.hasUnsavedRows) this.markAsPristine();
    return saved;
  }

  /** False when something is left to save: the reason is shown above the list. */
  protected async savePending(): Promise<boolean> {
    try {
      const isSaved = await this.save();
      // What was typed meanwhile would go with the rows.
      if (isSaved && this.hasUnsavedRows) return await this.savePending();
      return !this.dataSource?.refusesSave;
    } catch {
      return false;
    }
  }

  private async askBeforeSave(action: TableAction): Promise<BeforeSaveAnswer> {
    const save = this.mustSaveBefore(action);
    if (!save || !this.onBeforeSave.observed) return { confirmed: true, save };
    const question = emitPromiseEvent(this.onBeforeSave, 'beforeSave', {
      detail: { action, valid: this.valid },
    });
    return unlessCancelled(question, { confirmed: false, save: false });
  }

  private mustSaveBefore(action: TableAction): boolean {
    const choices: Record<TableAction, boolean | undefined> = {
      delete: this.saveBeforeDelete,
      filter: this.saveBeforeFilter,
      sort: this.saveBeforeSort,
    };
    return choices[action] ?? true;
  }

  private askBeforeDelete(rows: TableElement<T>[]): Promise<boolean> {
    const question = emitPromiseEvent(this.onBeforeDeleteRows, 'canDelete', { detail: { rows } });
    return unlessCancelled(question, false);
  }

  private async askConfirmation(immediate: boolean, event?: Event): Promise<boolean> {
    const answer = await Alerts.askActionConfirmation(
      this.alertCtrl,
      this.translate,
      immediate,
      event,
    );
    return answer === true;
  }

  private onDeleted(rows: TableElement<T>[]): void {
    if (this.editedRow && rows.includes(this.editedRow)) this.editedRow = undefined;
    this.updateRowCount();
    this.markForCheck();
    this.onAfterDeletedRows.emit(rows);
  }

  private requireDataSource() {
    if (!this.dataSource) throw new Error('[table] dataSource not set !');
    return this.dataSource;
  }
}

/** The answer to a question, or another one when the user has cancelled it. Other failures are passed on. */
async function unlessCancelled<R>(question: Promise<R>, cancelled: R): Promise<R> {
  try {
    return await question;
  } catch (error) {
    if (error === 'CANCELLED') return cancelled;
    console.error('[table] A question to the owner of the table failed', error);
    throw error;
  }
}
