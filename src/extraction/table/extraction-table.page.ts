/*
 * Drives the page that shows one sheet of an extraction as a table with pages, sorting and a
 * filter, and that makes products from it. What is shown is computed from signals: a question goes
 * through `answer`, which translates the columns, and the column items, cell texts and totals
 * follow from the result. Paging, sorting, clicks on values and the filter panel all go through
 * `ask`, whose outcome decides what the controls and the panel do next. Saving applies the filter
 * first and then works with the question that belongs to the shown answer. The choice of columns
 * is kept in the settings, and a counter has it read again after a change.
 */
import { Component, computed, inject, linkedSignal, signal, ViewChild } from '@angular/core';
import { MatPaginator, PageEvent } from '@angular/material/paginator';
import { MatSort, Sort } from '@angular/material/sort';
import { AlertController } from '@ionic/angular';
import { Observable } from 'rxjs';
import { arrayGroupBy, escapeHtml, hasControlKey, isNotNil } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { StatusIds } from '@core/model';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ExtractionCriteriaForm } from '@extraction/criteria/extraction-criteria.form';
import { ExtractionAbstractPage } from '@extraction/extraction-abstract.page';
import { AggregationType } from '@extraction/model/aggregation-type';
import { ExtractionColumn } from '@extraction/model/extraction-column';
import {
  ExtractionPage,
  ExtractionQuestion,
  isSameSheet,
} from '@extraction/model/extraction-question';
import { ExtractionResult } from '@extraction/model/extraction-result';
import { ExtractionType } from '@extraction/model/extraction-type';
import { AggregationService } from '@extraction/services/aggregation.service';
import { FilterButtonComponent } from '@shared/forms/filter-button.component';
import { SharedModule } from '@shared/shared.module';
import {
  ColumnItem,
  DEFAULT_PAGE_SIZE,
  DEFAULT_PAGE_SIZE_OPTIONS,
} from '@shared/table/table-columns';
import { ShownTable } from '@shared/table/table-frame';
import { toCellTexts } from './cell-texts';
import { arrangeColumns, ColumnChoice } from './column-choice';
import { SheetFrameComponent } from './sheet-frame.component';

const FIRST_PAGE: ExtractionPage = { offset: 0, size: DEFAULT_PAGE_SIZE };
/**
 * In milliseconds, how long the panel stays open after a click on a value.
 */
const CLOSE_FILTER_DELAY = 500;
/** Under which the device keeps the choices of columns. */
const PAGE_ID = 'extraction';

/** Shows an extraction sheet by sheet. Supervisors save it as a product for others. */
@Component({
  selector: 'app-extraction-table-page',
  templateUrl: './extraction-table.page.html',
  styleUrls: ['../../shared/table/list-page.scss', './extraction-table.page.scss'],
  host: { class: 'ion-page' },
  imports: [ExtractionCriteriaForm, FilterButtonComponent, SharedModule, SheetFrameComponent],
})
export class ExtractionTablePage extends ExtractionAbstractPage<ExtractionType, ExtractionResult> {
  private readonly products = inject(AggregationService);
  private readonly settings = inject(LocalSettingsService);
  private readonly alertCtrl = inject(AlertController);

  /**
   * Being static, the paginator is there before the first change detection, and must stay outside
   * conditional blocks of the template. The sort is found later and may be missing, which `turn`
   * allows for.
   */
  @ViewChild(MatPaginator, { static: true }) paginator!: MatPaginator;
  @ViewChild(MatSort) sort?: MatSort;

  protected readonly pageSizeOptions = [...DEFAULT_PAGE_SIZE_OPTIONS];
  protected readonly privateStatus = StatusIds.TEMPORARY;
  protected readonly canCreateProduct = this.accounts.isSupervisor();
  protected readonly canOpenMap = this.accounts.hasMinProfile('USER');

  readonly typesByCategory = computed(() => [...(arrayGroupBy(this.types(), 'category') ?? [])]);
  readonly title = computed(() => {
    const type = this.type();
    if (!type) return this.translate.instant('MENU.EXTRACTIONS');
    const category = this.translate.instant(`EXTRACTION.CATEGORY.${type.category}`);
    // This is markup, so both texts are escaped: a "<" in the name of a type would otherwise be
    // read as the start of a tag.
    return `<small>${escapeHtml(category)}<br/></small>${escapeHtml(type.name)}`;
  });
  readonly page = computed(() => this.question()?.page ?? FIRST_PAGE);
  readonly result = computed(() => this.shown()?.answer);
  readonly total = computed(() => this.result()?.total ?? 0);
  /** Those of the sheet stay for its criteria when an answer fails. */
  readonly columns = linkedSignal<Asked, ExtractionColumn[] | null>({
    // The question travels with the columns, so that the computation can tell whether the former
    // columns belong to the same sheet.
    source: () => ({ question: this.question(), columns: this.result()?.columns }),
    // Columns of an answer win, even an empty list. Without an answer the former value stays as
    // long as the sheet is the same, also through several failures in a row. Another sheet starts
    // with null, so it never shows the columns of the one before.
    computation: ({ question, columns }, previous) =>
      columns ??
      (previous && isSameSheet(question, previous.source.question) ? previous.value : null),
  });
  readonly columnItems = computed(() => arrangeColumns(this.columns() ?? [], this.choice()));
  readonly displayedColumns = computed(() =>
    this.columnItems()
      .filter(({ visible }) => visible)
      .map(({ name }) => name),
  );
  /**
   * The texts keep the rows and columns of the answer in their order, hidden columns included, so
   * an index found in the table also fits the raw values.
   */
  readonly rows = computed(() => {
    const text = (key: string): string => this.translate.instant(`COMMON.${key}`);
    const texts = { yes: text('YES'), no: text('NO'), datePattern: text('DATE_TIME_PATTERN') };
    const result = this.result();
    return result ? toCellTexts(result, texts) : [];
  });
  /** For the frame of the table. */
  protected readonly table = computed<ShownTable>(() => ({
    loading: this.loading(),
    loaded: !!this.result(),
    visibleRowCount: this.rows().length,
    error: this.error(),
    dataSource: { rows: this.rows() },
    displayedColumns: this.displayedColumns(),
  }));

  /** Counts the changes of the choice, which the settings keep. */
  private readonly choices = signal(0);
  private readonly choice = computed(() => {
    // Read for its dependency alone: without it, a newly saved choice would not show until the
    // type or sheet changed.
    this.choices();
    return this.settings.getPageSettings<Record<string, ColumnChoice>>(PAGE_ID)?.[this.choiceKey()];
  });
  /**
   * Types of the same format share their choice for a sheet: format `F` and sheet `CT` give
   * `F_CT`.
   */
  private readonly choiceKey = computed(() => `${this.type()?.format}_${this.sheetName()}`);

  /** Reloads the first page without any criterion. */
  async resetFilter(): Promise<void> {
    this.criteriaForm.reset();
    await this.applyFilterAndClosePanel();
  }

  async applyFilterAndClosePanel(): Promise<void> {
    // If `ask` doesn't succeed, the panel stays open with the criteria in view.
    if (await this.ask()) this.filterOpen.set(false);
  }

  /** A click on a value filters by it. With the Ctrl key several are collected first. */
  async onCellValueClick(event: MouseEvent): Promise<void> {
    // The click may hit an element inside the cell. Outside a cell the indexes become -1, no value
    // is found, and the method ends below.
    const cell = (event.target as Element).closest('td');
    // The position in the table counts displayed columns, but a row of the answer holds all of
    // them, so the way leads over the name. With the columns id, gear, port and the display port,
    // gear, a click on the first cell has index 0, gives "port", and so reads index 2 of the row.
    const column = this.displayedColumns()[cell?.cellIndex ?? -1];
    const index = this.columns()?.findIndex(({ columnName }) => columnName === column) ?? -1;
    // Counted within the section of the table, so that rows of a separate header don't shift it.
    const row = (cell?.parentElement as HTMLTableRowElement | undefined)?.sectionRowIndex ?? -1;
    // The raw value is taken and not the shown text, as a date or a yes would be formatted for
    // reading.
    const value = this.result()?.rows?.[row]?.[index];
    // Empty cells end here, while 0 and false are values to filter by.
    if (!isNotNil(value)) return;
    const criterion = { name: column, operator: '=' as const, value, sheetName: this.sheetName() };
    this.criteriaForm.addFilterCriterion(criterion, { appendValue: hasControlKey(event) });
    // Must be read before the panel is opened: a panel that the user had open already is not
    // closed afterwards.
    const wasOpen = this.filterOpen();
    this.filterOpen.set(true);
    // The order matters: with the Ctrl key `ask` isn't called at all, and after an `ask` without
    // success the panel stays open.
    if (hasControlKey(event) || !(await this.ask()) || wasOpen) return;
    // The user sees what the click has done.
    setTimeout(() => this.filterOpen.set(false), CLOSE_FILTER_DELAY);
  }

  async openSelectColumnsModal(): Promise<void> {
    const { TableSelectColumnsModal } = await import('@shared/table/select-columns.modal');
    // The modal gets copies, so that what it changes doesn't reach the computed items when the
    // user cancels.
    const modal = await this.modalCtrl.create({
      component: TableSelectColumnsModal,
      componentProps: { columns: this.columnItems().map((item) => ({ ...item })) },
      htmlAttributes: { 'aria-label': this.translate.instant('COMMON.DISPLAYED_COLUMNS') },
    });
    await modal.present();
    const { data } = await modal.onDidDismiss<ColumnItem[]>();
    // Closed without a choice, so the saved one stays.
    if (!data) return;
    // Labels are left out, as they are derived again from the translated columns.
    const choice: ColumnChoice = data.map(({ name, visible }) => ({ name, visible }));
    await this.settings.savePageSetting(PAGE_ID, choice, this.choiceKey());
    // Comes after the saving, so that the recomputed choice reads the new settings.
    this.choices.update((count) => count + 1);
  }

  /** Saves what is computed live as a product, and shows that. */
  async save(): Promise<void> {
    // Brings the answer in line with the criteria in the form. The `!` below relies on a
    // successful `applyFilter` leaving a shown answer.
    if (!(await this.applyFilter())) return;
    const { type, filter } = this.shown()!.question;
    // Something that is a product already is not saved again this way, whereas `aggregateAndSave`
    // takes types of each category.
    if (!this.canCreateProduct || type.category !== 'LIVE') return;
    await this.run(async () => {
      const product = type.clone();
      product.name = this.translate.instant('EXTRACTION.PRODUCT.NEW_NAME', { name: type.name });
      // Just the criteria are passed on. The rest of the filter, such as the name of the shown
      // sheet, stays out of the product.
      const saved = await this.service.save(product, { criteria: filter.criteria });
      await this.setType(saved);
    });
  }

  /** Makes a product for the map, and opens it for its layers to be chosen. */
  async aggregateAndSave(): Promise<void> {
    if (!this.canCreateProduct || !(await this.applyFilter())) return;
    const { type, filter } = this.shown()!.question;
    await this.run(async () => {
      const product = AggregationType.fromObject({
        // The service replaces the last part.
        label: `${type.label}-new`,
        category: type.category,
        name: this.translate.instant('EXTRACTION.AGGREGATION.NEW_NAME', { name: type.name }),
      });
      const saved = await this.products.save(product, { criteria: filter.criteria });
      // The user may have left the page while the product was being made, and must not be pulled
      // away from where they are now.
      if (!this.destroyRef.destroyed) await this.openAggregationType(saved);
    });
  }

  async delete(event?: Event): Promise<void> {
    const type = this.type();
    if (!type || !this.canEdit()) return;
    const { alertCtrl, translate } = this;
    if (!(await Alerts.askActionConfirmation(alertCtrl, translate, true, event))) return;
    await this.run(async () => {
      await this.products.delete(AggregationType.fromObject(type));
      // Read after the deletion, not before. With an empty list no other type is opened.
      const [first] = this.types() ?? [];
      if (first) await this.setType(first);
    });
  }

  async openAggregationType(type = this.type()): Promise<void> {
    await this.router.navigate(['/extraction/aggregation', type?.id]);
  }

  async openMap(): Promise<void> {
    // The criteria go into the address of the map, so they are checked before leaving.
    if (!this.checkCriteria()) return;
    await this.router.navigate(['/extraction/map'], { queryParams: this.getQueryParams() });
  }

  protected watchTypes(): Observable<ExtractionType[]> {
    return this.service.watchAll();
  }

  protected async answer(question: ExtractionQuestion): Promise<ExtractionResult> {
    const { type, filter, page = FIRST_PAGE } = question;
    const { offset, size, sortBy, sortDirection } = page;
    const result = await this.service.loadRows(type, offset, size, sortBy, sortDirection, filter);
    // Replaces the names with titles before the result is shown. `columnName` stays, since cells,
    // sorting and saved choices go by it.
    result.columns = this.titles.translateColumns(result.columns ?? [], type);
    return result;
  }

  protected onPage({ pageIndex, pageSize }: PageEvent): Promise<void> {
    // Page index 2 with a size of 50 gives the offset 100. The sorting is taken over from the
    // current page.
    return this.turn({ ...this.page(), offset: pageIndex * pageSize, size: pageSize });
  }

  protected onSort({ active, direction }: Sort): Promise<void> {
    // Material gives an empty direction when the sorting is cleared, which becomes "asc" here. The
    // offset stays.
    return this.turn({ ...this.page(), sortBy: active, sortDirection: direction || 'asc' });
  }

  /** An incomplete criterion keeps the page: the controls must not show another one. */
  private async turn(page: ExtractionPage): Promise<void> {
    await this.ask({ page });
    // Read again after `ask`: this is the new page if the question was accepted, and the former
    // one otherwise.
    const { offset, size, sortBy, sortDirection } = this.page();
    // The reverse of `onPage`: offset 100 with size 50 gives index 2. It needs an offset that is a
    // multiple of the size.
    Object.assign(this.paginator, { pageIndex: offset / size, pageSize: size });
    if (this.sort)
      Object.assign(this.sort, { active: sortBy ?? '', direction: sortDirection ?? '' });
  }
}

/**
 * What `columns` is derived from, kept as one value so that the former question can be compared.
 */
interface Asked {
  question?: ExtractionQuestion;
  columns?: ExtractionColumn[] | null;
}
