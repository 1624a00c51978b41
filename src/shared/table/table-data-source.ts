/*
 * Holds the rows in one array and announces them on two ways: `rowsSubject` carries the rows to
 * the table, `datasourceSubject` their plain data to whoever stores it. Rows call back into the
 * source to be confirmed or deleted. Such a change is made in the array itself, then the rows are
 * published, and the data last. What concerns only the unconfirmed row, such as adding, moving or
 * dropping it, publishes no data.
 */
import { CollectionViewer, DataSource, ListRange } from '@angular/cdk/collections';
import { FormGroup } from '@angular/forms';
import { BehaviorSubject, map, Observable, Subject, Subscription } from 'rxjs';
import { inTurns } from './row-turns';
import { createTableElement, NEW_ROW_ID, TableElement } from './table-element';
import { DefaultValidatorService, ValidatorService } from './validator.service';

export interface TableDataSourceOptions {
  /** The new row comes first, and rows are numbered from the bottom. */
  prependNewElements?: boolean;
  /** Writes nothing to the console. */
  suppressErrors?: boolean;
  /** Cancelling returns to the data before the first edition, even after later ones were confirmed. */
  keepOriginalDataAfterConfirm?: boolean;
}

export interface UpdateDatasourceOptions<T> {
  emitEvent?: boolean;
  /** Rows that the user has added and that stay beside those of the new data. */
  keep?: TableElement<T>[];
}

/**
 * Presents a list of data as rows that can be edited, added, removed and moved. At most one row is new, that is not
 * confirmed yet.
 */
export class TableDataSource<T> extends DataSource<TableElement<T>> {
  readonly config: TableDataSourceOptions;
  /** The data after each confirmed change. */
  readonly datasourceSubject = new Subject<T[]>();

  /**
   * Its value is the live array that `rows` returns. Methods change it in place, so subscribers
   * learn of a change only through `publishRows`.
   */
  protected readonly rowsSubject = new BehaviorSubject<TableElement<T>[]>([]);
  protected readonly validatorService: ValidatorService;
  /**
   * The list last published or passed to `updateDatasource`. It is compared by identity there, so
   * a subscriber may hand a published list straight back without a rebuild.
   */
  protected currentData?: T[];

  /**
   * Taken from the first item; they shape a new row when no class was given.
   */
  private readonly dataKeys: string[];
  private keysChecked = false;
  private readonly viewers = new Map<
    CollectionViewer,
    { range: ListRange; subscription: Subscription }
  >();

  constructor(
    data: T[] | null,
    private readonly dataConstructor?: (new () => T) | null,
    validatorService?: ValidatorService | null,
    config?: TableDataSourceOptions,
  ) {
    super();
    if (!dataConstructor && !data?.length) {
      throw new Error(
        'You must define either a non empty array, or an associated class to build the table.',
      );
    }
    this.config = {
      prependNewElements: false,
      suppressErrors: false,
      keepOriginalDataAfterConfirm: false,
      ...config,
    };
    // Keys and validator service must be set before `buildRows`, which uses both.
    this.dataKeys = Object.keys(data?.[0] ?? {});
    this.validatorService = validatorService ?? new DefaultValidatorService();
    this.rowsSubject.next(this.buildRows(data ?? []));
  }

  get rows(): TableElement<T>[] {
    return this.rowsSubject.value;
  }

  /** Adds the new row, unless there is one. */
  createNew(): void {
    if (this.getRow(NEW_ROW_ID)) return;
    const row = this.createRow(NEW_ROW_ID, true, this.createData());
    if (this.config.prependNewElements) this.rows.unshift(row);
    else this.rows.push(row);
    this.publishRows();
  }

  confirmCreate(row: TableElement<T>): boolean {
    if (!row.isValid()) return false;
    // Any number but -1 would do here: `renumber` skips the new row, and this makes it an ordinary
    // one that gets its place.
    row.id = this.rows.length - 1;
    this.renumber(this.rows);
    this.publishRows();
    if (this.config.keepOriginalDataAfterConfirm) row.originalData = row.currentData;
    row.editing = false;
    this.publishData();
    return true;
  }

  /**
   * An invalid row is left untouched and open, and nothing is published.
   */
  confirmEdit(row: TableElement<T>): boolean {
    if (!row.isValid()) return false;
    const index = this.rows.findIndex(({ id }) => id === row.id);
    if (index >= 0) this.rows[index] = row;
    this.publishRows();
    // Has to happen before `publishData`, which prefers `originalData` and would otherwise send
    // out the values from before the edit.
    if (!this.config.keepOriginalDataAfterConfirm) row.originalData = undefined;
    row.editing = false;
    this.publishData();
    return true;
  }

  /**
   * An unknown id is ignored. The rows that remain are numbered again, so an id must not be kept
   * across a deletion.
   */
  delete(id: number): void {
    const index = this.rows.findIndex((row) => row.id === id);
    if (index < 0) return;
    this.rows.splice(index, 1);
    this.renumber(this.rows);
    this.publishRows();
    if (id !== NEW_ROW_ID) this.publishData();
  }

  move(id: number, delta: number): void {
    const from = this.rows.findIndex((row) => row.id === id);
    if (from < 0 || delta === 0) return;
    // Keeps the target inside the list: with three rows, moving id 0 by 5 leads to place 2. It is
    // the place in the finished list, since the row is taken out before it is put in.
    const to = Math.min(Math.max(from + delta, 0), this.rows.length - 1);
    this.rows.splice(to, 0, ...this.rows.splice(from, 1));
    this.renumber(this.rows);
    this.publishRows();
    if (id !== NEW_ROW_ID) this.publishData();
  }

  getRow(id: number): TableElement<T> | null {
    return this.rows.find((row) => row.id === id) ?? null;
  }

  /** Rebuilds all rows, unless the list is the one already shown. */
  updateDatasource(data: T[], options?: UpdateDatasourceOptions<T>): void {
    if (data === this.currentData) return;
    this.currentData = data;
    // Kept rows remain the same objects, with their edits. A new one among them keeps its id -1.
    this.rowsSubject.next(this.buildRows(data, options?.keep));
    // Sent unless `emitEvent` is exactly `false`; leaving the options out sends it too.
    if (options?.emitEvent !== false) this.datasourceSubject.next(data);
  }

  /** The rows; for a viewer that reports a range, those in it. */
  connect(viewer?: CollectionViewer): Observable<TableElement<T>[]> {
    // Without a viewer, the whole list comes at once and not in turns.
    if (!viewer) return this.rowsSubject.asObservable();
    this.follow(viewer);
    return this.rowsSubject.pipe(
      map((rows) => this.inRange(rows, viewer)),
      inTurns(),
    );
  }

  disconnect(viewer?: CollectionViewer): void {
    if (viewer) this.unfollow(viewer);
  }

  protected createRow(id: number, editing: boolean, data: T): TableElement<T> {
    // Asked for once per row, because a row with a form keeps its data and its open state in that
    // form group.
    const validator = this.validatorService.getRowValidator();
    if (validator) this.checkKeys(validator);
    return createTableElement({ id, editing, currentData: data, source: this, validator });
  }

  /** Gives every confirmed row the number of its place. */
  private renumber(rows: TableElement<T>[]): void {
    rows.forEach((row, index) => {
      if (row.id === NEW_ROW_ID) return;
      // With three rows counted from the bottom the ids are 2, 1, 0. A new row on top makes the
      // length 4, and the next row still gets 4 - 1 - 1 = 2.
      row.id = this.config.prependNewElements ? rows.length - 1 - index : index;
    });
  }

  private buildRows(data: T[], keep: TableElement<T>[] = []): TableElement<T>[] {
    // The index is provisional. It must not be -1, or the row would be taken for a new one.
    const loaded = data.map((item, index) => this.createRow(index, false, item));
    const rows = this.config.prependNewElements ? [...keep, ...loaded] : [...loaded, ...keep];
    this.renumber(rows);
    return rows;
  }

  private publishRows(): void {
    this.rowsSubject.next(this.rows);
  }

  private publishData(): void {
    // A row still under edition counts with its `originalData`, so unconfirmed input stays out.
    // When originals are kept after confirming, they may be older than the last confirmed values,
    // so the current data is taken instead.
    const keepsOriginal = this.config.keepOriginalDataAfterConfirm;
    this.currentData = this.rows
      .filter((row) => row.id !== NEW_ROW_ID)
      .map((row) => (!keepsOriginal && row.originalData) || row.currentData);
    this.datasourceSubject.next(this.currentData);
  }

  private createData(): T {
    if (this.dataConstructor) return new this.dataConstructor();
    return Object.fromEntries(this.dataKeys.map((key) => [key, undefined])) as T;
  }

  private follow(viewer: CollectionViewer): void {
    // Connecting the same viewer again must not leave its earlier subscription running.
    this.unfollow(viewer);
    const entry = { range: { start: 0, end: -1 }, subscription: new Subscription() };
    // Stored before subscribing, as `viewChange` may emit at once. Until it does, the end of -1
    // stands for no limit.
    this.viewers.set(viewer, entry);
    entry.subscription.add(viewer.viewChange.subscribe((range) => (entry.range = range)));
  }

  private unfollow(viewer: CollectionViewer): void {
    this.viewers.get(viewer)?.subscription.unsubscribe();
    this.viewers.delete(viewer);
  }

  private inRange(rows: TableElement<T>[], viewer: CollectionViewer): TableElement<T>[] {
    const { start, end } = this.viewers.get(viewer)?.range ?? { start: 0, end: -1 };
    if (start <= 0) return rows;
    // From 10 to 20 gives places 10 to 19; an end that is not past the start gives all from the
    // start on.
    return end > start ? rows.slice(start, end) : rows.slice(start);
  }

  /** Tells the developer, once, of controls that no data has. */
  private checkKeys(validator: FormGroup): void {
    if (this.keysChecked || this.config.suppressErrors) return;
    // Set on the first row with a form, whatever the result, so a long list does not repeat the
    // message.
    this.keysChecked = true;
    // Only keys that a blank item really has count, so a class field has to exist on a fresh
    // instance.
    const keys = Object.keys(this.createData() as object);
    const invalid = Object.keys(validator.controls).filter((key) => !keys.includes(key));
    if (invalid.length) {
      console.error(
        'Validator form control keys must match row object keys. Invalid keys: ' +
          invalid.join(','),
      );
    }
  }
}
