import { Location } from '@angular/common';
import {
  ChangeDetectorRef,
  Directive,
  inject,
  Input,
  reflectComponentType,
  Type,
} from '@angular/core';
import { MatSort, MatSortable, SortDirection } from '@angular/material/sort';
import { ModalController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { BehaviorSubject } from 'rxjs';
import { FormUpdateOptions } from '@core/form/child-form';
import { changeCaseToUnderscore } from '@core/functions';
import { TranslateContextService } from '@core/pipes/translate-context.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { TableSelectColumnsModal } from './select-columns.modal';
import {
  ColumnItem,
  DISPLAY_COLUMNS_SETTING_KEY,
  isReservedColumn,
  SORTED_COLUMN_SETTING_KEY,
  withReservedColumns,
} from './table-columns';

/**
 * The part of `AppTable` that knows its columns: which are shown, in which order, and by which the rows are sorted. The
 * settings keep what the user has chosen.
 */
@Directive()
export abstract class TableWithColumns {
  protected readonly location = inject(Location);
  protected readonly settings = inject(LocalSettingsService);
  protected readonly translate = inject(TranslateService);
  protected readonly cd = inject(ChangeDetectorRef);
  readonly modalCtrl = inject(ModalController);

  /** Prefix of the translation keys of the column headers. */
  @Input() i18nColumnPrefix = 'COMMON.';
  /** Context in which the headers are translated. */
  @Input() i18nColumnSuffix?: string;
  @Input() defaultSortBy = '';
  @Input() defaultSortDirection: SortDirection = '';

  displayedColumns: string[] = [];
  /** Hidden by the program and not by the user. */
  excludesColumns: string[] = [];
  sortEnabled = true;

  protected initialized = false;
  protected readonly sort$ = new BehaviorSubject<MatSort | undefined>(undefined);

  private readonly translateContext = inject(TranslateContextService);
  private currentSettingsId = '';
  /** The table's own sort, while the one that the user has chosen takes its place. */
  private declaredSort?: { by: string; direction: SortDirection };

  constructor(public columns: string[]) {}

  abstract get loading(): boolean;

  /** The headers that the user sorts by. The view gives them. */
  set sort(sort: MatSort | undefined) {
    if (sort !== this.sort) this.sort$.next(sort);
  }
  get sort(): MatSort | undefined {
    return this.sort$.value;
  }

  /** Key of the settings kept for this table. With another one, the user's choices under it hold from the next load. */
  set settingsId(id: string) {
    if (id === this.settingsId) return;
    this.currentSettingsId = id;
    if (this.initialized) this.restoreColumns();
  }
  get settingsId(): string {
    return this.currentSettingsId;
  }

  get sortActive(): string | undefined {
    return (this.sort ? this.sort.active : this.defaultSortBy) || undefined;
  }
  get sortDirection(): SortDirection | undefined {
    const direction = this.sort ? this.sort.direction : this.defaultSortDirection;
    if (!direction) return undefined;
    return direction === 'desc' ? 'desc' : 'asc';
  }

  /** As the user sees it: `sortActive` may give the name that the service has for the column. */
  protected get chosenSort(): MatSortable | undefined {
    const start = this.sortDirection ?? 'asc';
    return this.sort && { id: this.sort.active, start, disableClear: false };
  }

  enableSort(): void {
    this.sortEnabled = true;
  }
  disableSort(): void {
    this.sortEnabled = false;
  }

  /** The columns shown, from what the user has chosen, what the table requires and what the program hides. */
  getDisplayColumns(): string[] {
    const chosen = this.getUserColumns();
    const columns = chosen
      ? [...new Set([...chosen, ...this.getRequiredColumns()])].filter(
          (column) => this.columns.includes(column) && !isReservedColumn(column),
        )
      : this.columns.filter((column) => !isReservedColumn(column));
    return withReservedColumns(this.columns, columns).filter((column) =>
      this.getShowColumn(column),
    );
  }

  updateColumns(): void {
    this.displayedColumns = this.getDisplayColumns();
    if (!this.loading) this.markForCheck();
  }

  /** Those that the user has chosen, if ever. */
  getUserColumns(): string[] | undefined {
    return this.settings.getPageSettings<string[]>(this.settingsId, DISPLAY_COLUMNS_SETTING_KEY);
  }

  getRequiredColumns(): string[] {
    return ['id'];
  }

  getShowColumn(column: string): boolean {
    return !this.excludesColumns.includes(column);
  }
  setShowColumn(column: string, show: boolean, options?: FormUpdateOptions): void {
    if (show === this.getShowColumn(column)) return;
    this.excludesColumns = show
      ? this.excludesColumns.filter((excluded) => excluded !== column)
      : [...this.excludesColumns, column];
    if (options?.emitEvent !== false && this.displayedColumns.length) this.updateColumns();
  }

  /** What the user can choose from. */
  getCurrentColumns(): ColumnItem[] {
    const columns = new Set([...this.displayedColumns, ...this.columns]);
    const required = this.getRequiredColumns();
    return [...columns]
      .filter((column) => !isReservedColumn(column) && this.getShowColumn(column))
      .map((name) => ({
        name,
        label: this.translateContext.instant(this.getI18nColumnName(name), this.i18nColumnSuffix),
        visible: this.displayedColumns.includes(name),
        canHide: !required.includes(name),
      }));
  }

  async openSelectColumnsModal(_event?: Event): Promise<void> {
    const modal = await this.modalCtrl.create({
      component: TableSelectColumnsModal,
      componentProps: { columns: this.getCurrentColumns() },
      htmlAttributes: { 'aria-label': this.translate.instant('COMMON.DISPLAYED_COLUMNS') },
    });
    await modal.present();
    const { data } = await modal.onDidDismiss<ColumnItem[]>();
    if (!data) return;
    const chosen = data
      .filter(({ visible, canHide }) => visible || canHide === false)
      .map(({ name }) => name);
    void this.settings.savePageSetting(
      this.settingsId,
      this.withExcludedColumns(chosen),
      DISPLAY_COLUMNS_SETTING_KEY,
    );
    this.updateColumns();
    // A choice made once and for all must not be lost by closing the application right after it.
    await this.settings.persistLocally(true);
  }

  getI18nColumnName(column: string): string {
    return this.i18nColumnPrefix + changeCaseToUnderscore<never>(column).toUpperCase();
  }

  /** The sort that the user chose last, else the one that the table declares, else by identifier. */
  getSortedColumn(): MatSortable {
    const start = this.defaultSortDirection || 'asc';
    return this.getStoredSort() ?? { id: this.defaultSortBy || 'id', start, disableClear: false };
  }

  /** The same for all records of a page, new ones too, and in every build. */
  generateTableId(): string {
    const path = this.location
      .path(true)
      .split('?')[0]
      .replace(/\/(-?\d+|new(?=\/|$))/g, '_id');
    return `${path}_${reflectComponentType(this.constructor as Type<unknown>)?.selector}`;
  }

  markForCheck(): void {
    this.cd.markForCheck();
  }

  /** Shows the columns and their sort as the user has left them. */
  protected restoreColumns(): void {
    this.currentSettingsId ||= this.generateTableId();
    this.updateColumns();
    this.restoreSort();
  }

  /** Whether the user can have sorted by it. */
  protected hasColumn(name: string): boolean {
    return this.columns.includes(name);
  }

  /** Without a sort chosen or declared, the service's own order holds. */
  protected restoreSort(): void {
    this.defaultSortBy = this.declaredSort?.by ?? this.defaultSortBy;
    this.defaultSortDirection = this.declaredSort?.direction ?? this.defaultSortDirection;
    const declared = { by: this.defaultSortBy, direction: this.defaultSortDirection };
    this.declaredSort = this.getStoredSort() && declared;
    if (declared.by || this.declaredSort) {
      const { id, start } = this.getSortedColumn();
      this.defaultSortBy = id;
      this.defaultSortDirection = start;
    }
    if (!this.sort) return;
    this.sort.active = this.defaultSortBy;
    this.sort.direction = this.defaultSortDirection;
    this.sort._stateChanges.next();
  }

  protected storeSort(): void {
    const { id, start } = this.chosenSort ?? {};
    const value = `${id}:${start}`;
    void this.settings.savePageSetting(this.settingsId, value, SORTED_COLUMN_SETTING_KEY);
  }

  /** Columns that only the program hides for now were not offered, and keep their places. */
  private withExcludedColumns(chosen: string[]): string[] {
    const columns = [...chosen];
    (this.getUserColumns() ?? this.columns)
      .filter((column) => !isReservedColumn(column))
      .forEach((column, index) => {
        if (!this.getShowColumn(column)) columns.splice(index, 0, column);
      });
    return columns;
  }

  private getStoredSort(): MatSortable | undefined {
    const stored = this.settings.getPageSettings<string>(
      this.settingsId,
      SORTED_COLUMN_SETTING_KEY,
    );
    const parts = stored?.split(':') ?? [];
    if (parts.length !== 2 || !this.hasColumn(parts[0])) return undefined;
    return { id: parts[0], start: parts[1] === 'desc' ? 'desc' : 'asc', disableClear: false };
  }
}
