import { booleanAttribute, Component, inject, Input, OnInit } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { MatSortable } from '@angular/material/sort';
import { ParamMap } from '@angular/router';
import { BehaviorSubject } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { toInt } from '@core/functions';
import { Referential, StatusIds } from '@core/model';
import { StatusLabelComponent } from '@referential/form/status-label.component';
import { StatusSelectComponent } from '@referential/form/status-select.component';
import { ReferentialValidatorService } from '@referential/form/referential.validator';
import { entityNameLabel } from '@referential/model/entity-name';
import { ReferentialFilter } from '@core/model/referential-filter';
import { ReferentialService, ReferentialType } from '@referential/services/referential.service';
import { ClearButtonComponent } from '@shared/forms/clear-button.component';
import { FilterButtonComponent } from '@shared/forms/filter-button.component';
import { FilterFormComponent } from '@shared/forms/filter-form.component';
import { FilterPanel } from '@shared/forms/filter-panel';
import { RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { EntitiesTableDataSource } from '@shared/table/entities-table-data-source';
import { ShowsColumn } from '@shared/table/shows-column';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { TableElement } from '@shared/table/table-element';
import { AppTablePage } from '@shared/table/table-page';
import { ResetOption } from '@shared/toolbar/reset-option.component';

/** One kind of reference records, as the menu shows it. */
export interface EntityItem {
  id: string;
  label: string;
}

export interface ApplyEntityOptions {
  /** False: the list is not loaded. */
  emitEvent?: boolean;
  /** True: the address stays as it is. */
  skipLocationChange?: boolean;
}

interface EntityChoice extends ApplyEntityOptions {
  entityName: string;
  filter?: { searchText: string | null; levelId: number | null; statusId: number | null };
}

/** Kinds whose records are edited on a page of their own; all others are edited in the list. */
const DETAIL_PATHS: Record<string, string> = {
  Software: '/referential/software/:id?label=:label',
  Pmfm: '/referential/pmfm/:id?label=:label',
  Parameter: '/referential/parameter/:id?label=:label',
  Program: '/referential/programs/:id?label=:label',
};

/**
 * The list of reference records of one kind, which the user picks in a menu or which the embedding page gives. Most
 * kinds are edited in the list itself, the others on pages of their own.
 */
@Component({
  selector: 'app-referential-page',
  templateUrl: './referential.page.html',
  styleUrls: ['../../../shared/table/list-page.scss', './referential.page.scss'],
  host: { class: 'ion-page' },
  imports: [
    ClearButtonComponent,
    FilterButtonComponent,
    FilterFormComponent,
    ResetOption,
    StatusLabelComponent,
    StatusSelectComponent,
    TABLE_IMPORTS,
  ],
})
export class ReferentialPage
  extends AppTablePage<Referential, ReferentialFilter>
  implements OnInit
{
  static readonly DEFAULT_ENTITY_NAME = 'Pmfm';

  /** The user picks the kind, and the address names it. */
  @Input({ transform: booleanAttribute }) canSelectEntity = true;
  /** A text or a translation key. */
  @Input() title = 'REFERENTIAL.LIST.TITLE';
  /** By default, for administrators. */
  @Input() canEdit = inject(AccountService).isAdmin();
  /** By default, for those who can edit. */
  @Input() canDelete?: boolean;

  readonly $entities = new BehaviorSubject<EntityItem[]>([]);
  readonly $selectedEntity = new BehaviorSubject<EntityItem | undefined>(undefined);
  readonly filterForm = new FormGroup({
    entityName: new FormControl<string | null>(null),
    searchText: new FormControl<string | null>(null),
    levelId: new FormControl<number | null>(null),
    statusId: new FormControl<number | null>(null),
  });
  levels: Referential[] = [];
  canOpenDetail = false;
  filterIsEmpty = true;

  protected showFilter = false;
  protected readonly filterPanel = new FilterPanel<ReferentialFilter>(this, this.filterForm, {
    reloadOnChange: () => this.mobile,
  });

  private readonly referentialService = inject(ReferentialService);
  private appliedEntityName?: string;
  /** The kind asked for last; another one that is still on its way is given up. */
  private choice?: EntityChoice;
  private choosing = false;
  private entitiesLoad?: Promise<void>;

  constructor() {
    super(
      [
        ...RESERVED_START_COLUMNS,
        'label',
        'name',
        'level',
        'status',
        'updateDate',
        'comments',
        ...RESERVED_END_COLUMNS,
      ],
      new EntitiesTableDataSource(
        Referential,
        inject(ReferentialService),
        inject(ReferentialValidatorService),
        { dataServiceOptions: { saveOnlyDirtyRows: true } },
      ),
    );
    this.i18nColumnPrefix = 'REFERENTIAL.';
    this.defaultSortBy = 'label';
    this.autoLoad = false;
    this.allowRowDetail = false;
    this.confirmBeforeDelete = true;
    this.setShowColumn('updateDate', !this.mobile);
    this.dataSource!.options.onRowCreated = (row) =>
      row.validator?.patchValue({
        entityName: this.appliedEntityName,
        statusId: StatusIds.ENABLE,
      });
  }

  /** The kind that is shown. */
  @Input()
  set entityName(entityName: string) {
    if (entityName === this.entityName) return;
    if (this.initialized) this.onEntityNameChange(entityName);
    else this.choice = { entityName };
  }
  get entityName(): string | undefined {
    return this.appliedEntityName ?? this.choice?.entityName;
  }

  @Input({ transform: booleanAttribute })
  @ShowsColumn('level')
  declare showLevelColumn: boolean;

  /** Also while a kind is on its way. */
  override get loading(): boolean {
    return this.choosing || super.loading;
  }
  override get busy(): boolean {
    return this.choosing || super.busy;
  }

  /** Not where nothing says of which kind a new record would be. */
  protected get canAdd(): boolean {
    return this.canEdit && (this.choosing || !!this.appliedEntityName);
  }

  /** By code, but on the way back as it was left. */
  override getSortedColumn(): MatSortable {
    return this.leftPage?.sort ?? { id: 'label', start: 'asc', disableClear: false };
  }

  override ngOnInit(): void {
    this.inlineEdition = this.canEdit;
    this.canDelete ??= this.canEdit;
    this.setShowColumn('select', this.canDelete);
    this.setShowColumn('actions', this.canEdit);
    super.ngOnInit();
    this.registerSubscription(this.filterPanel.start());
    this.follow(this.onRefresh, () => this.onReload());
    this.follow(this.connection.onReadable, () => this.retryChoice());
    if (this.canSelectEntity) {
      this.follow(this.route.queryParamMap, (params) => this.followAddress(params));
    } else if (this.choice) void this.tryToApply(this.choice);
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    // A kind that arrives later would lead the user back to this page.
    this.choice = undefined;
  }

  /** Shows the records of another kind. Fails, and leaves all as it was, when that is not possible. */
  applyEntityName(entityName: string, options?: ApplyEntityOptions): Promise<void> {
    return this.apply({ ...options, entityName });
  }

  onEntityNameChange(entityName: string): void {
    if (entityName !== this.appliedEntityName) void this.tryToApply({ entityName });
  }

  async loadLevels(entityName: string): Promise<Referential[]> {
    return this.referentialService.loadLevels(entityName, { fetchPolicy: 'network-only' });
  }

  getI18nEntityName(entityName: string | null | undefined): string | undefined {
    if (!entityName) return undefined;
    return entityNameLabel(entityName, (key) => this.translate.instant(key));
  }

  override async openRow(id: number | undefined, row: TableElement<Referential>): Promise<boolean> {
    return this.openDetail(id, row.currentData.label) ?? super.openRow(id, row);
  }

  override async openNewRowDetail(event?: Event): Promise<boolean> {
    return this.openDetail('new') ?? super.openNewRowDetail(event);
  }

  protected selectEntity(entityName: string): void {
    void this.tryToApply({ entityName });
  }

  protected findLevel(id: number | null | undefined): Referential | undefined {
    return this.levels.find((level) => level.id === id);
  }

  private followAddress(params: ParamMap): void {
    const entityName = params.get('entity');
    const shown = this.choosing ? this.choice?.entityName : this.appliedEntityName;
    // The menu's address has no kind: there the list begins anew.
    if (entityName && entityName === shown) return;
    const toId = (name: string) => {
      const id = toInt(params.get(name), null);
      return Number.isNaN(id) ? null : id;
    };
    const filter = {
      searchText: params.get('q'),
      levelId: toId('level'),
      statusId: toId('status'),
    };
    void this.tryToApply({
      entityName: entityName ?? ReferentialPage.DEFAULT_ENTITY_NAME,
      filter,
      // Coming back to an address without a kind must not lead forward again.
      skipLocationChange: !!entityName || !!this.choice,
    });
  }

  private async tryToApply(choice: EntityChoice): Promise<void> {
    try {
      await this.apply(choice);
    } catch (error) {
      console.error('[referential] Could not change the kind of records', error);
    }
  }

  private async apply(choice: EntityChoice): Promise<void> {
    this.choice = choice;
    this.choosing = true;
    this.resetError();
    this.markForCheck();
    let applied = false;
    try {
      const entity = this.canSelectEntity ? await this.findEntity(choice.entityName) : undefined;
      const levels = await this.loadLevels(choice.entityName);
      if (choice !== this.choice || !(await this.saveBeforeAction('filter'))) return;
      if (choice !== this.choice) return;
      this.show(choice, levels, entity);
      applied = true;
    } catch (error) {
      if (choice === this.choice) this.setError(this.error ?? error);
      throw error;
    } finally {
      if (choice === this.choice) {
        this.choosing = false;
        this.markForCheck();
        this.updateAddress(choice, applied);
      }
    }
  }

  private async findEntity(entityName: string): Promise<EntityItem> {
    await this.loadEntities();
    const entity = this.$entities.value.find(({ id }) => id === entityName);
    if (entity) return entity;
    this.setError('REFERENTIAL.ERROR.UNKNOWN_ENTITY');
    throw new Error(`[referential] Entity {${entityName}} not found !`);
  }

  /** Ends when the menu is there. After a failure, the next call asks again. */
  private async loadEntities(): Promise<void> {
    this.entitiesLoad ??= new Promise((resolve, reject) => {
      const types = this.referentialService.loadTypes().subscribe({
        next: (types) => {
          this.$entities.next(this.toMenu(types));
          resolve();
        },
        error: reject,
      });
      this.registerSubscription(types);
    });
    await this.entitiesLoad.catch((error) => {
      this.entitiesLoad = undefined;
      throw error;
    });
  }

  private toMenu(types: ReferentialType[]): EntityItem[] {
    return types
      .map(({ id }) => ({ id, label: this.getI18nEntityName(id)! }))
      .sort((a, b) => (a.label < b.label ? -1 : 1));
  }

  private show(choice: EntityChoice, levels: Referential[], entity: EntityItem | undefined): void {
    const { entityName, emitEvent } = choice;
    const isOther = entityName !== this.appliedEntityName;
    this.appliedEntityName = entityName;
    this.levels = levels;
    if (this.canSelectEntity) {
      this.$selectedEntity.next(entity);
      this.showLevelColumn = levels.length > 0;
    }
    this.canOpenDetail = entityName in DETAIL_PATHS;
    this.inlineEdition = this.canEdit && !this.canOpenDetail;
    this.setShowColumn('actions', this.inlineEdition);
    // A level of one kind would choose among the records of another.
    const filter = { ...(isOther && { levelId: null }), ...choice.filter, entityName };
    const left = this.leftPage?.filter as ReferentialFilter | undefined;
    this.filterForm.patchValue(isOther && left?.entityName === entityName ? left : filter, {
      emitEvent: false,
    });
    this.restoreSort();
    if (isOther) this.dataSource!.updateDatasource([]);
    this.applyFilter(this.filterForm.value as ReferentialFilter, {
      emitEvent: emitEvent !== false,
    });
  }

  /** The address names the kind that is shown, also after another one was refused. */
  private updateAddress({ skipLocationChange = false }: EntityChoice, applied: boolean): void {
    if (!this.canSelectEntity || !this.appliedEntityName || applied === skipLocationChange) return;
    void this.router.navigate([], {
      relativeTo: this.route,
      queryParams: { entity: this.appliedEntityName },
      replaceUrl: !applied,
      // The page keeps its menu button.
      state: { fromMenu: (this.location.getState() as { fromMenu?: boolean } | null)?.fromMenu },
    });
  }

  private onReload(): void {
    this.filterIsEmpty = ReferentialFilter.isEmpty({ ...this.filter, entityName: undefined });
    this.filterForm.markAsPristine();
    this.filterForm.markAsUntouched();
    this.retryChoice();
  }

  /** Nothing could be shown so far. */
  private retryChoice(): void {
    if (!this.appliedEntityName && this.choice && !this.choosing) void this.tryToApply(this.choice);
  }

  private openDetail(id: number | 'new' | undefined, label = ''): Promise<boolean> | undefined {
    const path = DETAIL_PATHS[this.appliedEntityName ?? ''];
    const url = path
      ?.replace(':id', String(id ?? ''))
      .replace(':label', () => encodeURIComponent(label));
    return url ? this.router.navigateByUrl(url) : undefined;
  }
}
