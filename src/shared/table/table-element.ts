import { FormGroup } from '@angular/forms';
import { isNotNil } from '@core/functions';
import { deepCopy } from './deep-copy';
import type { TableDataSource } from './table-data-source';

/** Identifies the one row that was added and not confirmed yet. */
export const NEW_ROW_ID = -1;

export interface TableElementInit<T> {
  id: number;
  editing: boolean;
  currentData: T;
  source: TableDataSource<T>;
  validator?: FormGroup | null;
}

/** One row of a table: its data, its place, and whether it is open for edition. */
export abstract class TableElement<T> {
  /** Place of the row, or -1 for the new row. */
  id!: number;
  source!: TableDataSource<T>;
  /** The data as it was when edition started. */
  originalData?: T;

  /** With edits. For a row with a form: the form's raw value, and never an entity. */
  abstract currentData: T;
  abstract editing: boolean;
  abstract validator: FormGroup | null;

  startEdit(): void {
    if (!this.originalData || !this.source.config.keepOriginalDataAfterConfirm) {
      this.originalData = deepCopy(this.currentData);
    }
    this.editing = true;
  }

  /** False: the row is invalid and stays open. */
  confirmEditCreate(): boolean {
    return this.id === NEW_ROW_ID ? this.source.confirmCreate(this) : this.source.confirmEdit(this);
  }

  /** Gives a row under edition its data back; removes any other row. */
  cancelOrDelete(): void {
    if (this.id === NEW_ROW_ID || !this.editing) this.delete();
    else this.cancelEdit();
  }

  delete(): void {
    this.source.delete(this.id);
  }

  abstract isValid(): boolean;

  private cancelEdit(): void {
    if (this.originalData) this.currentData = this.originalData;
    if (!this.source.config.keepOriginalDataAfterConfirm) this.originalData = undefined;
    this.editing = false;
  }
}

/** A row edited through a form group of its own. */
export class ReactiveFormsTableElement<T> extends TableElement<T> {
  validator: FormGroup;

  constructor(init: TableElementInit<T> & { validator: FormGroup }) {
    super();
    this.validator = init.validator;
    this.id = init.id;
    this.editing = init.editing;
    this.currentData =
      init.id === NEW_ROW_ID ? withoutUnsetFields(init.currentData) : init.currentData;
    this.source = init.source;
  }

  get currentData(): T {
    return this.validator.getRawValue();
  }
  set currentData(data: T) {
    this.validator.patchValue(data as Record<string, unknown>);
  }

  get editing(): boolean {
    return this.validator.enabled;
  }
  set editing(editing: boolean) {
    if (editing) this.validator.enable();
    else this.validator.disable();
  }

  isValid(): boolean {
    if (this.validator.enabled) return this.validator.valid;
    this.validator.enable({ emitEvent: false });
    const valid = this.validator.valid;
    this.validator.disable({ emitEvent: false });
    return valid;
  }
}

/** A row that holds its data and has no form. */
export class DefaultTableElement<T> extends TableElement<T> {
  currentData: T;
  editing: boolean;

  constructor(init: TableElementInit<T>) {
    super();
    this.id = init.id;
    this.editing = init.editing;
    this.currentData = init.currentData;
    this.source = init.source;
  }

  get validator(): FormGroup | null {
    return null;
  }
  set validator(_validator: FormGroup | null) {
    // Rows without form stay so.
  }

  isValid(): boolean {
    return true;
  }
}

/** Over the form of a new row, they would replace its defaults. */
function withoutUnsetFields<T>(data: T): T {
  const fields = Object.entries(data as object).filter(([, value]) => isNotNil(value));
  return Object.fromEntries(fields) as T;
}

export function createTableElement<T>(init: TableElementInit<T>): TableElement<T> {
  return init.validator
    ? new ReactiveFormsTableElement({ ...init, validator: init.validator })
    : new DefaultTableElement(init);
}
