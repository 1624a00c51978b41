import { SelectionModel } from '@angular/cdk/collections';
import {
  AfterViewInit,
  Directive,
  EventEmitter,
  inject,
  Injector,
  Input,
  OnDestroy,
  OnInit,
  Output,
  signal,
} from '@angular/core';
import { MatPaginator } from '@angular/material/paginator';
import { ActivatedRoute, Router } from '@angular/router';
import { AlertController, Platform, ToastController } from '@ionic/angular';
import {
  BehaviorSubject,
  defer,
  distinctUntilChanged,
  EMPTY,
  filter,
  map,
  merge,
  Observable,
  of,
  retry,
  Subject,
  Subscription,
  switchMap,
  tap,
  timer,
} from 'rxjs';
import { ChildForm, FormUpdateOptions } from '@core/form/child-form';
import { AppFormUtils } from '@core/form/app-form-utils';
import { AppError, isNil, isNotNil, messageOf, startsWithUpperCase } from '@core/functions';
import { LoadResult } from '@core/functions/load-result';
import { MessageParams } from '@core/messages/message-params';
import { ShowToastOptions, ToastResult, Toasts } from '@core/messages/toasts';
import { Entity } from '@core/model';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { MatAutocompleteFieldConfigHolder } from '@shared/fields/autocomplete-config-holder';
import {
  MatAutocompleteFieldAddOptions,
  MatAutocompleteFieldConfig,
} from '@core/form/autocomplete-field-config';
import { EntitiesTableDataSource } from './entities-table-data-source';
import { PageMemory, TablePage } from './page-memory';
import { DEFAULT_PAGE_SIZE, DEFAULT_PAGE_SIZE_OPTIONS } from './table-columns';
import { NEW_ROW_ID, TableElement } from './table-element';
import { TableWithColumns } from './table-with-columns';

/** What a table does after saving what is pending. A change of page counts as a sort. */
export type TableAction = 'delete' | 'filter' | 'sort';

/** The loading indicator stays on during shorter pauses, so that it doesn't flicker. */
const IDLE_DELAY_MS = 250;
/** A table may stand in a part of the template that is drawn later. */
const TEMPLATE_CHECK_DELAY_MS = 500;

/** The part of `AppTable` that shows its rows, page by page: loading, filter, and the state that parents read. */
@Directive()
export abstract class PagedTable<T extends Entity, F = unknown>
  extends TableWithColumns
  implements ChildForm, OnInit, AfterViewInit, OnDestroy
{
  protected readonly injector = inject(Injector);
  protected readonly route = inject(ActivatedRoute);
  protected readonly router = inject(Router);
  protected readonly platform = inject(Platform);
  protected readonly alertCtrl = inject(AlertController);
  protected readonly toastCtrl = inject(ToastController);

  /** Load once at the start, instead of waiting for a refresh. */
  @Input() autoLoad = true;
  @Input() readOnly = false;
  /** Rows are edited in the table, and not on a page or in a modal of their own. */
  @Input() inlineEdition = false;
  /** The first field of a new row takes the focus. */
  @Input() focusFirstColumn = false;
  @Input() confirmBeforeDelete = false;
  /** These three are on by default, except in a read-only table. */
  @Input() saveBeforeDelete?: boolean;
  @Input() saveBeforeSort?: boolean;
  @Input() saveBeforeFilter?: boolean;
  @Input() debug = false;
  /** -1: all rows on one page. */
  @Input() defaultPageSize = DEFAULT_PAGE_SIZE;
  @Input() defaultPageSizeOptions: readonly number[] = DEFAULT_PAGE_SIZE_OPTIONS;

  /** A sort or another page was accepted, and the reload follows. */
  @Output() readonly onSort = new EventEmitter<void>();
  /** Emit on it to reload. Unsaved changes are dropped. */
  @Output() readonly onRefresh = new EventEmitter<unknown>();

  readonly loadingSubject = new BehaviorSubject(true);
  /** The data source has ended its work; only the indicator stays on for a moment. */
  private resting = false;
  readonly selection = new SelectionModel<TableElement<T>>(true, []);
  /** Those that the user is asked about. Until they are gone, he may select others. */
  protected readonly toDelete = new SelectionModel<TableElement<T>>(true, []);
  readonly mobile = this.platform.is('mobile');
  totalRowCount = 0;
  visibleRowCount = 0;
  /** The row being edited. */
  editedRow?: TableElement<T>;
  /** The new row that nobody has asked for: it was opened behind one that was added. */
  protected followingRow?: TableElement<T> | null;
  /** The record of this row was opened before: the way back leads there. */
  leftRow?: TableElement<T>;
  errorParams?: MessageParams;

  private readonly shownError = signal<string | null>(null);
  private readonly pageMemory = inject(PageMemory);
  protected readonly connection = inject(ConnectionSequence);
  private readonly subscription = new Subscription();
  private readonly autocomplete = new MatAutocompleteFieldConfigHolder({
    getUserAttributes: (field, attributes) =>
      this.settings.getFieldDisplayAttributes(field, attributes),
  });
  private readonly firstLoad$ = new Subject<void>();
  private readonly paginator$ = new BehaviorSubject<MatPaginator | undefined>(undefined);
  private busySubscription?: Subscription;
  private currentDataSource?: EntitiesTableDataSource<T, F> | null;
  private currentFilter?: F | null;
  private unsavedChanges = false;
  private active = true;
  private pageIndex = 0;
  private hasComeBack = false;

  constructor(
    columns: string[],
    dataSource?: EntitiesTableDataSource<T, F> | null,
    filter?: F | null,
  ) {
    super(columns);
    this.currentDataSource = dataSource;
    this.currentFilter = filter;
    // The table of the template calls it without its owner.
    this.trackByFn = this.trackByFn.bind(this);
  }

  set paginator(paginator: MatPaginator | undefined) {
    if (paginator === this.paginator) return;
    this.paginator$.next(paginator);
    // Its buttons have just been drawn.
    if (paginator) queueMicrotask(() => (paginator.pageIndex = this.pageIndex));
  }
  get paginator(): MatPaginator | undefined {
    return this.paginator$.value;
  }

  @Input()
  set dataSource(dataSource: EntitiesTableDataSource<T, F> | null | undefined) {
    if (dataSource) this.setDatasource(dataSource);
  }
  get dataSource(): EntitiesTableDataSource<T, F> | null | undefined {
    return this.currentDataSource;
  }

  @Input()
  set filter(filter: F | null | undefined) {
    void this.setFilter(filter);
  }
  get filter(): F | null | undefined {
    return this.currentFilter;
  }

  @Input()
  set disabled(disabled: boolean) {
    if (disabled === this.disabled) return;
    if (disabled) this.disable({ emitEvent: false });
    else this.enable({ emitEvent: false });
  }
  get disabled(): boolean {
    return !this.active;
  }
  get enabled(): boolean {
    return this.active;
  }

  /** A text or a translation key. */
  get error(): string | null {
    return this.shownError();
  }
  set error(error: string | null) {
    this.shownError.set(error);
  }

  get loading(): boolean {
    return this.loadingSubject.value;
  }
  /** What decides whether rows and buttons can be used: `loading` is there for the eye, and lasts longer. */
  get busy(): boolean {
    return this.loading && !this.resting;
  }
  get loaded(): boolean {
    return !this.loading;
  }
  get empty(): boolean {
    return this.loading || this.totalRowCount === 0;
  }

  /** Something was changed since the owner gave the list, or since the last load or save. */
  get dirty(): boolean {
    return this.hasUnsavedRows || this.dataSource?.dirty === true;
  }
  get valid(): boolean {
    return this.editedForm?.valid ?? true;
  }
  get invalid(): boolean {
    return this.editedForm?.invalid ?? false;
  }
  get pending(): boolean {
    return this.editedForm?.pending ?? false;
  }

  get pageSize(): number {
    return this.paginator?.pageSize || this.defaultPageSize || DEFAULT_PAGE_SIZE;
  }
  set pageSize(size: number) {
    this.defaultPageSize = size;
    if (this.paginator) this.paginator.pageSize = size;
  }
  get pageOffset(): number {
    return this.pageIndex * this.pageSize;
  }
  /** What the paginator counts. */
  get pagedRowCount(): number {
    return this.totalRowCount;
  }

  get autocompleteFields(): Record<string, MatAutocompleteFieldConfig> {
    return this.autocomplete.fields;
  }

  ngOnInit(): void {
    if (this.initialized) return;
    this.initialized = true;
    this.inlineEdition = this.inlineEdition && !this.readOnly;
    this.saveBeforeDelete ??= !this.readOnly;
    this.saveBeforeSort ??= !this.readOnly;
    this.saveBeforeFilter ??= !this.readOnly;
    this.restoreColumns();
    this.pageSize = this.leftPage?.pageSize ?? this.defaultPageSize;
    this.showPage(this.recallPageIndex());
    this.followRefreshes();
    if (this.dataSource) this.listenDatasource(this.dataSource);
  }

  ngAfterViewInit(): void {
    const sorted$ = this.sort$.pipe(
      switchMap((sort) => sort?.sortChange ?? EMPTY),
      map(() => ({ pageIndex: 0, isSorted: true })),
    );
    const paged$ = this.paginator$.pipe(
      switchMap((paginator) => paginator?.page ?? EMPTY),
      map(({ pageIndex }) => ({ pageIndex, isSorted: false })),
    );
    this.follow(merge(sorted$, paged$), (change) => void this.onSortOrPageChange(change));
    if (this.debug) this.reportMistakes();
  }

  ngOnDestroy(): void {
    this.subscription.unsubscribe();
    this.dataSource?.close();
  }

  abstract saveBeforeAction(action: TableAction): Promise<boolean>;

  markAsDirty(options?: FormUpdateOptions): void {
    this.setUnsavedChanges(true, options);
  }
  markAsPristine(options?: FormUpdateOptions): void {
    this.setUnsavedChanges(false, options);
  }
  markAsUntouched(options?: FormUpdateOptions): void {
    if (!this.unsavedChanges && !this.editedRow) return;
    this.unsavedChanges = false;
    this.editedRow = undefined;
    this.redraw(options);
  }
  markAsTouched(options?: FormUpdateOptions): void {
    if (this.editedRow?.validator) {
      AppFormUtils.markAsTouched(this.editedRow.validator, options);
    }
    this.redraw(options);
  }

  markAsLoading(options?: FormUpdateOptions): void {
    this.setLoading(true, options);
  }
  markAsLoaded(options?: FormUpdateOptions): void {
    this.setLoading(false, options);
  }
  setLoading(loading: boolean, options?: FormUpdateOptions): void {
    this.resting = false;
    if (loading === this.loading) return;
    this.loadingSubject.next(loading);
    this.redraw(options);
  }

  private setResting(resting: boolean): void {
    this.resting = resting;
    if (resting) this.redraw();
  }

  disable(options?: FormUpdateOptions): void {
    this.active = false;
    this.disableSort();
    this.redraw(options);
  }
  enable(options?: FormUpdateOptions): void {
    this.active = true;
    this.enableSort();
    this.redraw(options);
  }
  setDatasource(dataSource: EntitiesTableDataSource<T, F>): void {
    if (this.currentDataSource) throw new Error('[table] dataSource already set !');
    this.currentDataSource = dataSource;
    if (this.initialized) this.listenDatasource(dataSource);
  }

  /** Shows the table as loading while its data source is busy. */
  listenDatasource(dataSource?: EntitiesTableDataSource<T, F> | null): void {
    if (!dataSource) throw new Error('[table] dataSource not set !');
    if (this.busySubscription) this.unregisterSubscription(this.busySubscription);
    this.busySubscription = this.registerSubscription(
      dataSource.$busy
        .pipe(
          distinctUntilChanged(),
          tap((busy) => this.setResting(!busy)),
          switchMap((busy) => (busy ? of(true) : timer(IDLE_DELAY_MS).pipe(map(() => false)))),
        )
        .subscribe((busy) => this.setLoading(busy)),
    );
  }

  /** Saves what is pending, and keeps the old filter when that is refused. Options without `emitEvent`: no reload. */
  async setFilter(filter: F | null | undefined, options?: FormUpdateOptions): Promise<void> {
    const refused =
      this.saveBeforeFilter && this.hasUnsavedRows && !(await this.saveBeforeAction('filter'));
    if (!refused) this.applyFilter(filter, { emitEvent: options ? options.emitEvent : true });
  }

  applyFilter(filter: F | null | undefined, options: FormUpdateOptions): void {
    this.currentFilter = filter;
    if (options.emitEvent !== true) return;
    this.showPage(this.recallPageIndex());
    this.onRefresh.emit();
  }

  /** Listens until the table is destroyed. */
  protected follow<V>(source: Observable<V>, onValue: (value: V) => void): void {
    this.registerSubscription(source.subscribe(onValue));
  }

  /** Keeps a subscription until the table is destroyed. */
  registerSubscription(subscription: Subscription): Subscription {
    this.subscription.add(subscription);
    return subscription;
  }
  unregisterSubscription(subscription: Subscription): void {
    this.subscription.remove(subscription);
    subscription.unsubscribe();
  }

  registerAutocompleteField<E = unknown, G = unknown>(
    fieldName: string,
    options?: MatAutocompleteFieldAddOptions<E, G>,
  ): MatAutocompleteFieldConfig<E, G> {
    return this.autocomplete.add(fieldName, options);
  }

  showToast(options: ShowToastOptions): Promise<ToastResult | void> {
    return Toasts.show(this.toastCtrl, this.translate, options);
  }

  resetError(): void {
    this.setError(null);
  }

  trackByFn(_index: number, row: TableElement<T>): unknown {
    return row.id;
  }

  startsWithUpperCase(text: string | null | undefined, prefix: string): boolean {
    return startsWithUpperCase(text, prefix);
  }

  /** False: a load does nothing. The table then loads by itself as soon as it can. */
  protected get canLoad(): boolean {
    return true;
  }

  /** Rows were changed or added and not saved, in the open row too. */
  protected get hasUnsavedRows(): boolean {
    return this.unsavedChanges || this.editedForm?.dirty === true;
  }

  protected redraw(options?: FormUpdateOptions): void {
    if (options?.emitEvent !== false) this.markForCheck();
  }

  protected setError(error: unknown): void {
    const text = isNil(error) ? null : messageOf(error);
    const params = (error as Partial<AppError> | null)?.messageParams;
    if (text === this.error && params === this.errorParams) return;
    this.error = text;
    this.errorParams = params;
    this.markForCheck();
  }

  /** Counts again after rows were added or removed here. */
  protected updateRowCount(): void {
    const count = this.dataSource?.rows.length ?? 0;
    this.totalRowCount += count - this.visibleRowCount;
    this.visibleRowCount = count;
  }

  /** Replaces the selected rows after they were rebuilt; those without successor are not selected any more. */
  protected renewSelection(
    successor: (row: TableElement<T>) => TableElement<T> | null | undefined,
  ): void {
    for (const rows of [this.selection, this.toDelete]) {
      if (rows.hasValue()) rows.setSelection(...rows.selected.map(successor).filter(isNotNil));
    }
  }

  /** The row that followed an added one by itself is none until something is typed in it. */
  protected isUnused(row: TableElement<T>): boolean {
    return row === this.followingRow && row.id === NEW_ROW_ID && !row.validator?.dirty;
  }

  private get editedForm() {
    const row = this.editedRow;
    return row?.editing && !this.isUnused(row) ? row.validator : null;
  }

  private setUnsavedChanges(unsaved: boolean, options?: FormUpdateOptions): void {
    if (unsaved === this.unsavedChanges) return;
    this.unsavedChanges = unsaved;
    this.redraw(options);
  }

  private followRefreshes(): void {
    this.follow(
      merge(this.onRefresh, this.firstLoad$).pipe(switchMap(() => this.load())),
      (result) => this.onLoaded(result),
    );
    if (this.autoLoad) this.firstLoad$.next();
  }

  private load(): Observable<LoadResult<T> | null> {
    const isFree = () => !this.hasUnsavedRows && !this.dataSource?.hasUnsavedRows;
    return defer(() => this.loadOnce()).pipe(
      tap({ error: (error) => this.onLoadFailed(error) }),
      // What could not be read may be readable with the network.
      retry({ delay: () => this.connection.onReadable.pipe(filter(isFree)) }),
    );
  }

  private loadOnce(): Observable<LoadResult<T> | null> {
    if (!this.canLoad) return of(null);
    this.error = null;
    this.unsavedChanges = false;
    this.selection.clear();
    this.editedRow = undefined;
    if (!this.dataSource) return of(null);
    const { pageOffset, pageSize, sortActive, sortDirection } = this;
    return this.dataSource.watchAll(pageOffset, pageSize, sortActive, sortDirection, this.filter);
  }

  private onLoadFailed(error: unknown): void {
    this.setError(error);
    this.onLoaded(null);
  }

  private onLoaded(result: LoadResult<T> | null): void {
    if (result || this.dataSource?.rowsReplaced) this.countRows(result);
    if (result && this.dataSource?.rowsReplaced) {
      this.renewSelectionByEntity();
      this.markAsUntouched({ emitEvent: false });
      this.markAsPristine({ emitEvent: false });
      if (!this.visibleRowCount) this.leaveMissingPage();
    }
    if (result) {
      this.keepPage();
      this.findLeftRow();
    }
    this.markForCheck();
  }

  private countRows(result: LoadResult<T> | null): void {
    const loaded = result?.data?.length ?? 0;
    this.visibleRowCount = loaded;
    if (result?.data) this.totalRowCount = result.total ?? this.pageOffset + loaded;
    // The paginator leads back from a page that can't be read.
    else if (!this.pageIndex) this.totalRowCount = 0;
    // Rows that the user has added stay beside those of the service.
    this.updateRowCount();
    // What is published during a save already counts the rows that it adds.
    if (this.dataSource?.saving) this.totalRowCount = result?.total ?? this.totalRowCount;
  }

  private renewSelectionByEntity(): void {
    if (this.selection.isEmpty()) return;
    const rows = new Map(this.dataSource?.rows.map((row) => [row.currentData.id, row]));
    rows.delete(undefined);
    this.renewSelection((row) => rows.get(row.currentData.id));
  }

  private reportMistakes(): void {
    if (!this.initialized) console.warn('[table] The initialisation of the base was skipped');
    const check = timer(TEMPLATE_CHECK_DELAY_MS).subscribe(() => {
      if (!this.sort) console.warn('[table] The template has no table');
    });
    this.registerSubscription(check);
  }

  /** False in a modal, whose address is that of the page below it. */
  private get hasAddress(): boolean {
    return this.route !== this.router.routerState?.root;
  }

  /** What the list showed when it was left, on the way back to it. */
  protected get leftPage(): TablePage | undefined {
    return this.hasAddress ? this.pageMemory.find(this.settingsId) : undefined;
  }

  private recallPageIndex(): number {
    return this.hasAddress ? this.pageMemory.findIndex(this.settingsId, this.filter) : 0;
  }

  private keepPage(): void {
    if (!this.paginator || !this.hasAddress) return;
    const { pageIndex, pageSize, filter, chosenSort: sort } = this;
    this.pageMemory.keep(this.settingsId, { pageIndex, pageSize, filter, sort });
  }

  /** Called when the record of a row is opened. */
  protected leaveRow(id: number): void {
    if (this.hasAddress) this.pageMemory.keepOpenedId(this.settingsId, id);
  }

  /** Once: later, the user has gone on to other rows. */
  private findLeftRow(): void {
    if (this.hasComeBack || !this.hasAddress) return;
    this.hasComeBack = true;
    const id = this.pageMemory.findOpenedId(this.settingsId);
    if (id !== undefined)
      this.leftRow = this.dataSource?.rows.find((row) => row.currentData.id === id);
  }

  /** The last page goes with its last rows. */
  private leaveMissingPage(): void {
    const lastIndex = Math.max(Math.ceil(this.totalRowCount / this.pageSize) - 1, 0);
    if (this.pageIndex <= lastIndex) return;
    this.showPage(lastIndex);
    // The client fails when a list is left while it still gives its answer, and no load would ever follow.
    queueMicrotask(() => this.onRefresh.emit());
  }

  private showPage(index: number): void {
    this.pageIndex = index;
    if (this.paginator) this.paginator.pageIndex = index;
  }

  private async onSortOrPageChange(change: {
    pageIndex: number;
    isSorted: boolean;
  }): Promise<void> {
    let isAllowed = false;
    try {
      isAllowed = await this.saveBeforeAction('sort');
    } catch (error) {
      console.error('[table] Could not sort or change the page', error);
    }
    // The paginator has turned by itself, whatever the rows do.
    this.showPage(isAllowed ? change.pageIndex : this.pageIndex);
    if (!isAllowed) return;
    if (change.isSorted) this.storeSort();
    this.onSort.emit();
    this.onRefresh.emit();
  }
}
