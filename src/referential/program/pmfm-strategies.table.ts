import { booleanAttribute, Component, inject, Input, OnInit, Output } from '@angular/core';
import { AbstractControl } from '@angular/forms';
import {
  BehaviorSubject,
  distinctUntilChanged,
  filter,
  map,
  Observable,
  skip,
  startWith,
  switchMap,
} from 'rxjs';
import { ENVIRONMENT } from '@core/config/environment';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import {
  compareValues,
  filterNotNil,
  isNil,
  isNotNil,
  isString,
  joinPropertiesPath,
  LoadResult,
  removeDuplicatesFromArray,
  SortDirection,
} from '@core/functions';
import { isInUse, ReferentialRef, ReferentialUtils, StatusIds } from '@core/model';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { PmfmTextPipe } from '@data/measurement/pmfm-text.pipe';
import { Parameter } from '@referential/model/parameter';
import { Pmfm } from '@referential/model/pmfm';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { PmfmUtils } from '@referential/model/pmfm-utils';
import { QuantityLimits } from '@referential/model/quantity-limits';
import { INDIVIDUALS_FIRST, PmfmFilter, PmfmService } from '@referential/services/pmfm.service';
import {
  ReferentialRefFilter,
  ReferentialRefService,
} from '@referential/services/referential-ref.service';
import { getDisplayValueFn } from '@shared/fields/form-field';
import { AppInMemoryTable } from '@shared/table/app-in-memory-table';
import { RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { InMemoryEntitiesService } from '@shared/table/in-memory-entities.service';
import { ShowsColumn } from '@shared/table/shows-column';
import { NEW_ROW_ID, TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { pmfmStrategyFields } from './pmfm-strategy-fields';
import { PmfmStrategyFilter } from './pmfm-strategy-filter';
import { canHaveDefault, fromRow, toRow } from './pmfm-strategy-rows';
import { PmfmStrategyValidatorService } from './pmfm-strategy.validator';

/** Columns that a row without details doesn't have. */
const DETAILS_COLUMNS = [
  'acquisitionLevel',
  'rankOrder',
  'isMandatory',
  'acquisitionNumber',
  'minValue',
  'maxValue',
  'defaultValue',
];
const PARTS = ['parameter', 'matrix', 'fraction', 'method'] as const;
const SORT_PATHS: Record<string, string> = {
  pmfm: 'pmfm.parameter.name',
  parameter: 'parameter.name',
};

/**
 * What a strategy measures: at which level, in which order, how often, within which bounds. `value` holds the entries as
 * they are stored; rows have their own form of them.
 */
@Component({
  selector: 'app-pmfm-strategies-table',
  templateUrl: './pmfm-strategies.table.html',
  styleUrl: './pmfm-strategies.table.scss',
  imports: [PmfmFormField, PmfmTextPipe, TABLE_IMPORTS],
  providers: [PmfmStrategyValidatorService],
  host: { '[class.without-header]': '!showHeaderRow' },
})
export class PmfmStrategiesTable
  extends AppInMemoryTable<PmfmStrategy, PmfmStrategyFilter>
  implements OnInit
{
  @Input({ transform: booleanAttribute }) showToolbar = true;
  /** False: each row has its own buttons to add and to delete. */
  @Input({ transform: booleanAttribute }) showHeaderRow = true;
  /** False: a row only says what is measured. */
  @Input({ transform: booleanAttribute }) withDetails = true;
  /** Narrows the PMFMs and parameters that are suggested. */
  @Input() pmfmFilter?: PmfmFilter;
  @Input({ transform: booleanAttribute }) showPmfmLabel = true;
  /** False: there is a row to fill from the start. */
  @Input({ transform: booleanAttribute }) allowNoRow = false;
  /** The header stays in sight. */
  @Input({ transform: booleanAttribute }) sticky = false;
  /** May hold markup. */
  @Input() title?: string;
  /** Names the gears and taxa to which an entry is limited. */
  @Input() nameLimits: (limits: QuantityLimits) => string[] = () => [];

  @Output() readonly selectionChanges = this.selection.changed.pipe(
    map(() => this.selection.selected),
  );

  readonly $acquisitionLevels = new BehaviorSubject<ReferentialRef[] | null>(null);
  fieldDefinitions: FormFieldDefinition[] = [];

  protected readonly newRowId = NEW_ROW_ID;
  protected readonly canHaveDefault = canHaveDefault;
  private readonly validator = inject(PmfmStrategyValidatorService);
  private readonly pmfms = inject(PmfmService);
  private readonly referentialRefs = inject(ReferentialRefService);
  private levelsRequest?: Promise<ReferentialRef[]>;

  constructor() {
    const service: InMemoryEntitiesService<PmfmStrategy, PmfmStrategyFilter> =
      new InMemoryEntitiesService(PmfmStrategy, {
        keepsOrder: true,
        onSort: (entries, sortBy, direction) =>
          sortBy && sortBy !== 'id'
            ? service.sort(entries, SORT_PATHS[sortBy] ?? sortBy, direction)
            : sortById(entries, direction),
        onLoad: (entries) => this.onLoad(entries),
        onSave: (rows) => rows.map(fromRow),
        filterFnFactory: PmfmStrategyFilter.searchFilter,
      });
    super(
      [
        ...RESERVED_START_COLUMNS,
        'acquisitionLevel',
        'rankOrder',
        'pmfm',
        'parameter',
        'isMandatory',
        'acquisitionNumber',
        'minValue',
        'maxValue',
        'defaultValue',
        ...RESERVED_END_COLUMNS,
      ],
      PmfmStrategy,
      service,
      inject(PmfmStrategyValidatorService),
      { suppressErrors: true, onRowCreated: (row) => this.onRowCreated(row) },
      new PmfmStrategyFilter(),
    );
    this.i18nColumnPrefix = 'PROGRAM.STRATEGY.PMFM_STRATEGY.';
    this.inlineEdition = true;
    this.defaultSortBy = 'id';
    this.defaultSortDirection = 'asc';
    this.debug = !inject(ENVIRONMENT).production;
  }

  /** True: shows everything about an entry but its parameter; false: the opposite. */
  @Input({ transform: booleanAttribute })
  set showDetailsColumns(show: boolean) {
    DETAILS_COLUMNS.forEach((column) => this.setShowColumn(column, show));
    this.setShowColumn('parameter', !show);
  }

  @Input({ transform: booleanAttribute })
  @ShowsColumn('id')
  declare showIdColumn: boolean;

  @Input({ transform: booleanAttribute })
  @ShowsColumn('select')
  declare showSelectColumn: boolean;

  override ngOnInit(): void {
    this.validator.withDetails = this.withDetails;
    super.ngOnInit();
    this.fieldDefinitions = pmfmStrategyFields({
      i18nPrefix: this.i18nColumnPrefix,
      levels: filterNotNil(this.$acquisitionLevels).pipe(map((levels) => levels.filter(isInUse))),
      suggestPmfms: (value) => this.suggestPmfms(value),
      suggestParameters: (value, search) => this.suggestParameters(value, search as object),
      pmfmAttributes: this.showPmfmLabel
        ? this.settings.getFieldDisplayAttributes('pmfm', ['label', 'name'])
        : ['name'],
    });
    this.follow(
      this.onStartEditingRow.pipe(switchMap((row) => pmfmChangesOf(row).pipe(map(() => row)))),
      (row) => this.onPmfmChange(row),
    );
    if (this.withDetails) {
      this.follow(this.registerCellValueChanges('acquisitionLevel'), (level) =>
        this.fillRankOrder(level as ReferentialRef | string | null),
      );
    }
    if (!this.allowNoRow && !this.value) this.value = [new PmfmStrategy()];
  }

  override async setFilter(
    filterBy: PmfmStrategyFilter | null | undefined,
    options?: { emitEvent?: boolean },
  ): Promise<void> {
    await super.setFilter(Object.assign(new PmfmStrategyFilter(), filterBy), options);
  }

  /** Those out of use too: entries keep theirs. None when they can't be loaded, which is tried again with the next rows. */
  async loadAcquisitionLevels(): Promise<ReferentialRef[]> {
    return this.$acquisitionLevels.value ?? (this.levelsRequest ??= this.requestLevels());
  }

  /** By their parameter, and by their own code where it is shown. Rows without details say what is measured on individuals. */
  async suggestPmfms(value: unknown): Promise<LoadResult<Pmfm>> {
    const suggest = (search: PmfmFilter) =>
      this.pmfms.suggest(
        value,
        { ...search, ...this.pmfmFilter },
        this.withDetails ? undefined : INDIVIDUALS_FIRST,
      );
    if (!this.showPmfmLabel) return suggest({ searchJoin: 'parameter', searchAttribute: 'name' });
    const [byCode, byParameter] = await Promise.all([
      suggest({ searchAttribute: 'label' }),
      suggest({ searchJoin: 'parameter' }),
    ]);
    const data = removeDuplicatesFromArray<Pmfm>([...byCode.data, ...byParameter.data], 'id');
    return { data };
  }

  /** Under a filter, the parameters of the PMFMs that it lets pass. */
  async suggestParameters(
    value: unknown,
    search?: ReferentialRefFilter,
  ): Promise<LoadResult<ReferentialRef> | ReferentialRef[]> {
    if (ReferentialUtils.isNotEmpty(value as ReferentialRef)) return [value as ReferentialRef];
    if (!this.pmfmFilter) {
      const statusIds = [StatusIds.ENABLE, StatusIds.TEMPORARY];
      return this.referentialRefs.suggest(value, { ...search, entityName: 'Parameter', statusIds });
    }
    const { data } = await this.pmfms.suggest(value, {
      searchJoin: 'parameter',
      ...this.pmfmFilter,
    });
    const parameters = new Map<string | undefined, Parameter>();
    for (const { parameter } of data) {
      if (parameter && !parameters.has(parameter.label)) parameters.set(parameter.label, parameter);
    }
    return [...parameters.values()];
  }

  /** The button of one row. */
  async deleteRow(event: Event, row: TableElement<PmfmStrategy>): Promise<void> {
    event.stopPropagation();
    if (row.editing) return this.cancelOrDelete(event, row);
    this.selection.setSelection(row);
    if (await this.deleteSelection(event)) this.onCancelOrDeleteRow.emit(row);
  }

  protected addRowBelow(event: Event): void {
    event.stopPropagation();
    this.addRow(event);
  }

  protected textOf(
    { validator }: TableElement<PmfmStrategy>,
    definition: FormFieldDefinition,
  ): string {
    const value: unknown = validator?.controls[definition.key]?.value;
    if (definition.type === 'boolean') return value ? '✔' : '';
    if (definition.type !== 'entity') return String(value ?? '');
    if (isNil(value) && definition.key === 'pmfm') return this.describeParts(validator?.value);
    return value ? getDisplayValueFn(definition)(value) : '';
  }

  private onLoad(entries: PmfmStrategy[]): PmfmStrategy[] | Promise<PmfmStrategy[]> {
    const toRows = (levels: ReferentialRef[]) => entries.map((entry) => toRow(entry, levels));
    const levels = this.withDetails ? this.$acquisitionLevels.value : [];
    return levels ? toRows(levels) : this.loadAcquisitionLevels().then(toRows);
  }

  /** A new entry is for what the table is filtered on. */
  private async onRowCreated({ validator }: TableElement<PmfmStrategy>): Promise<void> {
    if (!this.withDetails) return;
    const levels = await this.loadAcquisitionLevels();
    const { acquisitionLevel, gearIds, taxonGroupIds, referenceTaxonIds } = this.filter ?? {};
    const level = levels.find(({ label }) => label === acquisitionLevel);
    validator?.patchValue({
      acquisitionLevel: level ?? null,
      rankOrder: level ? this.getMaxRankOrder(level) + 1 : null,
      gearIds: [...(gearIds ?? [])],
      taxonGroupIds: [...(taxonGroupIds ?? [])],
      referenceTaxonIds: [...(referenceTaxonIds ?? [])],
    });
  }

  /** A new quantity comes after the others of the level that is chosen for it. */
  private fillRankOrder(level: ReferentialRef | string | null): void {
    const rankOrder = this.editedRow?.validator?.controls['rankOrder'];
    if (!level || isString(level) || !rankOrder || isNotNil(rankOrder.value)) return;
    rankOrder.setValue(this.getMaxRankOrder(level) + 1);
  }

  private getMaxRankOrder(level: ReferentialRef): number {
    const ranks = this.dataSource!.rows.map(({ validator }) => {
      const { acquisitionLevel, rankOrder } = validator!.controls;
      return ReferentialUtils.equals(acquisitionLevel.value, level) ? Number(rankOrder.value) : 0;
    });
    return Math.max(0, ...ranks);
  }

  private async requestLevels(): Promise<ReferentialRef[]> {
    const { DISABLE, ENABLE, TEMPORARY, DELETED } = StatusIds;
    const statusIds = [DISABLE, ENABLE, TEMPORARY, DELETED];
    const levelFilter = { entityName: 'AcquisitionLevel', statusIds };
    try {
      const { data } = await this.referentialRefs.loadAll(0, 100, null, null, levelFilter);
      this.$acquisitionLevels.next(data);
      return data;
    } catch (error) {
      this.setError(error);
      return [];
    } finally {
      this.levelsRequest = undefined;
    }
  }

  /** What was chosen for another PMFM must not be taken for the new one. */
  private onPmfmChange({ validator }: TableElement<PmfmStrategy>): void {
    const { pmfm, ...others } = validator!.controls;
    others['defaultValue']?.setValue(null);
    // Nobody could take away a parameter that isn't shown.
    if (pmfm.value && !this.getShowColumn('parameter')) {
      PARTS.forEach((part) => others[part].setValue(null));
    }
    void this.loadQualitativeValues(pmfm);
  }

  /** Suggested PMFMs come without them. */
  private async loadQualitativeValues(control: AbstractControl<Pmfm | null>): Promise<void> {
    const chosen = control.value;
    if (!chosen?.isQualitative || PmfmUtils.getQualitativeValues(chosen).length) return;
    try {
      const pmfm = await this.pmfms.load(chosen.id!);
      if (pmfm && control.value === chosen) control.setValue(pmfm);
    } catch (error) {
      this.setError(error);
    }
  }

  /** For an entry that names no whole PMFM, where no other column says it. */
  private describeParts(entry: PmfmStrategy): string {
    const parts = this.getShowColumn('parameter') ? PARTS.slice(1) : PARTS;
    return joinPropertiesPath(
      entry,
      parts.map((part) => `${part}.name`),
    );
  }
}

/** A row that gets its data back has its PMFM first, and what belongs to it after that. */
function pmfmChangesOf({ validator }: TableElement<PmfmStrategy>): Observable<unknown> {
  const { pmfm } = validator!.controls;
  return pmfm.valueChanges.pipe(
    startWith(pmfm.value),
    // The text of a search is no choice yet.
    filter((value) => !isString(value)),
    distinctUntilChanged(ReferentialUtils.equals),
    skip(1),
  );
}

/** New entries come last. Ranks only count within a level: ordered by them, the levels would mingle. */
function sortById(entries: PmfmStrategy[], direction?: SortDirection | null): PmfmStrategy[] {
  const sign = direction === 'desc' ? -1 : 1;
  return entries.sort((a, b) => sign * compareValues(a.id ?? Infinity, b.id ?? Infinity));
}
