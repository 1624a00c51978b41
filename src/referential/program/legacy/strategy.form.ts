/*
 * Spreads a strategy over lists and a table, and gathers it again. Setting a value fills them and
 * resets the table's filter; getting it first saves what is pending in the table. In between,
 * selections in the lists pass through one delayed stream, after which the filter is computed
 * afresh and set only if it differs. The buttons of the list items work the other way: they add an
 * id to the selected rows or remove it. Names of limits that the lists may lack are loaded
 * separately, for display only.
 */
import { Component, DestroyRef, inject, input, OnInit, signal, ViewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { MatExpansionModule } from '@angular/material/expansion';
import { ModalController } from '@ionic/angular/modal-controller';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { arrowBackCircleOutline, arrowForwardCircleOutline } from 'ionicons/icons';
import { BehaviorSubject, debounceTime, merge, Subject } from 'rxjs';
import { ChildForm } from '@core/form/child-form';
import { isNil, isNotNil, messageOf } from '@core/functions';
import { ReferentialRef, referentialToString, ReferentialUtils, StatusList } from '@core/model';
import { referentialError } from '@core/services/referential-error-codes';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { Program } from '@referential/model/program';
import { QuantityLimits } from '@referential/model/quantity-limits';
import { Strategy } from '@referential/model/strategy';
import { TaxonGroupStrategy, TaxonNameStrategy } from '@referential/model/taxon-strategy';
import {
  ReferentialRefFilter,
  ReferentialRefService,
} from '@referential/services/referential-ref.service';
import { ListFormOptions } from '@shared/forms/list.form';
import { isSameValue } from '@shared/table/same-value';
import { PmfmStrategiesTable } from '../pmfm-strategies.table';
import { PmfmStrategyFilter } from '../pmfm-strategy-filter';
import { findLevel } from '../pmfm-strategy-rows';
import { selectReferentials } from '../select-referentials';
import { FilterList } from './filter-list.component';

/**
 * What getValue returns. The head of the strategy isn't part of it, so the caller has to merge the
 * two.
 */
export type StrategyParts = Pick<Strategy, 'gears' | 'taxonGroups' | 'taxonNames' | 'pmfms'>;
/**
 * Fields in which a row holds the ids it is limited to.
 */
type Restriction = 'gearIds' | 'taxonGroupIds' | 'referenceTaxonIds';

/** Several items can be selected one after the other: the table follows once. */
const FILTER_DELAY_MS = 450;
/** No record is of this level: nothing can be chosen while the program doesn't say from what. */
const NO_LEVEL = -1;
const PRIORITY_OF_ADDED_TAXA = 1;
/**
 * Limits the search by name in loadTaxonName. A chosen record that isn't among the results counts
 * as not found.
 */
const MAX_NAMESAKES = 1000;

/**
 * What a strategy consists of: gears, taxa, and what is measured. What is selected in the lists filters the table, and can
 * be made a restriction of its selected rows. The list of levels only filters.
 */
@Component({
  selector: 'app-strategy-form',
  templateUrl: './strategy.form.html',
  styleUrl: './strategy.form.scss',
  imports: [FilterList, MatExpansionModule, PmfmStrategiesTable, TranslatePipe],
})
export class StrategyForm implements OnInit {
  /** Says which gears and groups can be added. */
  readonly program = input<Program | null>(null);

  /**
   * Static, because ngOnInit already subscribes to its events.
   */
  @ViewChild('pmfmsTable', { static: true }) readonly pmfmsTable!: PmfmStrategiesTable;
  @ViewChild('levels', { static: true }) private readonly levels!: FilterList<ReferentialRef>;
  @ViewChild('gears', { static: true }) private readonly gears!: FilterList<ReferentialRef>;
  @ViewChild('taxonGroups', { static: true })
  private readonly taxonGroups!: FilterList<TaxonGroupStrategy>;
  @ViewChild('taxonNames', { static: true })
  private readonly taxonNames!: FilterList<TaxonNameStrategy>;

  /**
   * Disables the buttons of the list items while true, as it is at first. It has to be declared
   * before the options below, which read it as the fields are initialised.
   */
  protected readonly $isPmfmStrategyEmpty = new BehaviorSubject(true);
  protected readonly levelOptions: ListFormOptions<ReferentialRef> = {
    allowMultipleSelection: false,
  };
  protected readonly gearOptions = this.createOptions<ReferentialRef>('gearIds', ({ id }) => id);
  protected readonly taxonGroupOptions = this.createOptions<TaxonGroupStrategy>(
    'taxonGroupIds',
    ({ taxonGroup }) => taxonGroup?.id,
  );
  /**
   * Rows are limited by reference taxon: a name with id 5 and reference taxon 50 adds 50 to them,
   * not 5.
   */
  protected readonly taxonNameOptions = this.createOptions<TaxonNameStrategy>(
    'referenceTaxonIds',
    ({ taxonName }) => taxonName?.referenceTaxonId,
  );

  /** Without this, nobody would see why observers are not asked for something. */
  protected readonly nameLimits = (limits: QuantityLimits): string[] => {
    const taxonGroups = this.taxonGroups.form.value.map(({ taxonGroup }) => taxonGroup);
    const taxa = this.taxonNames.form.value.map(({ taxonName }) => ({
      id: taxonName?.referenceTaxonId,
      name: taxonName?.name,
    }));
    // The strategy's own lists come first, so their names win over the loaded ones. No names are
    // loaded for taxa, so one that isn't listed shows as its number, such as #50.
    return [
      ...nameEach(limits.gearIds, [...this.gears.form.value, ...this.limitingGears()]),
      ...nameEach(limits.taxonGroupIds, [...taxonGroups, ...this.limitingTaxonGroups()]),
      ...nameEach(limits.referenceTaxonIds, taxa),
    ];
  };

  protected readonly referentialEquals = ReferentialUtils.equals;
  protected readonly getReferentialName = ({ name }: ReferentialRef) => name ?? '';
  protected readonly taxonGroupStrategyToString = ({ taxonGroup }: TaxonGroupStrategy) =>
    referentialToString(taxonGroup);
  protected readonly taxonNameStrategyToString = ({ taxonName }: TaxonNameStrategy) =>
    referentialToString(taxonName);
  /**
   * Compares the groups themselves, so the same group with another priority counts as the same
   * item.
   */
  protected readonly taxonGroupStrategyEquals = (a: TaxonGroupStrategy, b: TaxonGroupStrategy) =>
    ReferentialUtils.equals(a.taxonGroup, b.taxonGroup);
  protected readonly taxonNameStrategyEquals = (a: TaxonNameStrategy, b: TaxonNameStrategy) =>
    ReferentialUtils.equals(a.taxonName, b.taxonName);

  private readonly modalCtrl = inject(ModalController);
  private readonly referentialRefs = inject(ReferentialRefService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly selectionChanges = new Subject<void>();
  /** Which the strategy need not list, or lists no more. */
  private readonly limitingGears = signal<ReferentialRef[]>([]);
  private readonly limitingTaxonGroups = signal<ReferentialRef[]>([]);

  constructor() {
    addIcons({ arrowBackCircleOutline, arrowForwardCircleOutline });
  }

  /** For the page, which registers them as its own. */
  get children(): ChildForm[] {
    // Relies on the static queries, so it can't be read in the constructor.
    const lists = [this.levels, this.gears, this.taxonGroups, this.taxonNames];
    return [this.pmfmsTable, ...lists.map(({ form }) => form)];
  }

  /**
   * Confirming or cancelling a row triggers the stream as well, which gives a filter that was held
   * back another chance. If it is in place already, filterTable does nothing.
   */
  ngOnInit(): void {
    const { onConfirmEditCreateRow, onCancelOrDeleteRow } = this.pmfmsTable;
    // The table keeps its filter as long as the row that is edited is invalid.
    merge(this.selectionChanges, onConfirmEditCreateRow, onCancelOrDeleteRow)
      .pipe(debounceTime(FILTER_DELAY_MS), takeUntilDestroyed(this.destroyRef))
      .subscribe(() => this.filterTable());
  }

  setValue({ gears, taxonGroups, taxonNames, pmfms = [] }: Strategy): void {
    this.gears.form.setValue(gears);
    this.taxonGroups.form.setValue(taxonGroups);
    this.taxonNames.form.setValue(taxonNames);
    // Neither of the two loads is awaited: the levels and the names of limits may appear after
    // this method has returned.
    void this.showLevels(pmfms);
    void this.loadLimits(pmfms);
    // Nothing is selected any more.
    this.pmfmsTable.applyFilter(new PmfmStrategyFilter(), { emitEvent: false });
    // Comes after the silent reset of the filter, so the new rows aren't measured against the old
    // selection.
    this.pmfmsTable.setValue(pmfms, { emitEvent: true });
  }

  /**
   * Rejects if the table can't be saved, so no incomplete strategy is returned. Rows that the
   * filter hides are still part of the value.
   */
  async getValue(): Promise<StrategyParts> {
    const { pmfmsTable } = this;
    if (pmfmsTable.dirty && !(await pmfmsTable.save())) {
      throw new Error('Failed to save pmfmsTable');
    }
    return {
      gears: this.gears.form.value,
      taxonGroups: this.taxonGroups.form.value,
      taxonNames: this.taxonNames.form.value,
      pmfms: pmfmsTable.value ?? [],
    };
  }

  /**
   * Only announces the change. The filter follows once no further change has come for the length
   * of the delay.
   */
  protected updateFilter(): void {
    this.selectionChanges.next();
  }

  /**
   * Levels added here are not part of what getValue returns.
   */
  protected async addAcquisitionLevel(): Promise<void> {
    await this.addTo(this.levels, { entityName: 'AcquisitionLevel' }, (level) => level);
  }

  protected async addGear(): Promise<void> {
    // A program with gear classification 3 offers the gears of level 3. Without a program or a
    // classification the search still runs, but finds nothing.
    const levelId = this.program()?.gearClassification?.id ?? NO_LEVEL;
    await this.addTo(this.gears, { entityName: 'Gear', levelId }, (gear) => gear);
  }

  protected async addTaxonGroup(): Promise<void> {
    const levelId = this.program()?.taxonGroupType?.id ?? NO_LEVEL;
    // The list holds groups with a priority, so the chosen reference is wrapped before it is
    // added.
    await this.addTo(this.taxonGroups, { entityName: 'TaxonGroup', levelId }, (taxonGroup) =>
      TaxonGroupStrategy.fromObject({
        priorityLevel: PRIORITY_OF_ADDED_TAXA,
        taxonGroup: taxonGroup.asObject(),
      }),
    );
  }

  protected async addTaxonName(): Promise<void> {
    await this.addTo(this.taxonNames, { entityName: 'TaxonName' }, async (name) =>
      TaxonNameStrategy.fromObject({
        priorityLevel: PRIORITY_OF_ADDED_TAXA,
        taxonName: await this.loadTaxonName(name),
      }),
    );
  }

  /**
   * The course that the add methods share: let the user choose, convert each reference, add it.
   * Conversions are awaited one by one, which keeps the order of the choice. The first failure
   * ends the loop: earlier items stay, later ones aren't tried, and the message goes to the list's
   * error line.
   */
  private async addTo<T>(
    { form, error }: FilterList<T>,
    filter: ReferentialRefFilter,
    toItem: (reference: ReferentialRef) => T | Promise<T>,
  ): Promise<void> {
    if (form.disabled) return;
    const references = await selectReferentials(this.modalCtrl, filter);
    // Cleared only after the choice, so an earlier message stays until then.
    error.set(null);
    try {
      for (const reference of references) form.add(await toItem(reference));
    } catch (reason) {
      error.set(messageOf(reason));
    }
  }

  /** What is measured refers to the reference taxon, which the chosen record doesn't know. */
  private async loadTaxonName({ id, name }: ReferentialRef) {
    const filter = { entityName: 'TaxonName', searchText: name, levelIds: [] };
    const { data } = await this.referentialRefs.loadAllTaxonNames(
      0,
      MAX_NAMESAKES,
      null,
      null,
      filter,
    );
    // Several taxa can share a name, so the search only narrows them down and the id decides.
    const found = data.find((taxonName) => taxonName.id === id);
    // Covers both a record that wasn't found and one without a reference taxon. Such an item could
    // neither filter nor limit any row.
    if (isNil(found?.referenceTaxonId)) throw referentialError('LOAD_REFERENTIAL_ERROR');
    return found;
  }

  /** Those at which something is measured. */
  private async showLevels(pmfms: PmfmStrategy[]): Promise<void> {
    const levels = await this.pmfmsTable.loadAcquisitionLevels();
    // The set gives each level once, however many rows share it. Codes for which findLevel returns
    // nothing are left out.
    const codes = new Set(pmfms.map(({ acquisitionLevelLabel }) => acquisitionLevelLabel));
    this.levels.form.setValue(
      [...codes].map((code) => findLevel(code, levels)).filter((level) => !!level),
    );
  }

  /** Without an answer, their numbers are shown. */
  private async loadLimits(pmfms: PmfmStrategy[]): Promise<void> {
    const load = async (entityName: string, ids: number[]) => {
      // Without ids there is nothing to name, and the page size below would be 0.
      if (!ids.length) return [];
      // Asks for each status in the list, so that a limit can be named whatever status its record
      // has.
      const statusIds = StatusList.map(({ id }) => id);
      const filter = { entityName, includedIds: ids, statusIds };
      const { data } = await this.referentialRefs.loadAll(0, ids.length, null, null, filter);
      return data;
    };
    // Rows limited to [7], to nothing and to [7, 9] give [7, 9].
    const idsOf = (field: Restriction) => [...new Set(pmfms.flatMap((item) => item[field] ?? []))];
    try {
      // One after the other: if the gears fail, the groups aren't loaded either. The error is only
      // logged, because the limits can still be shown as numbers.
      this.limitingGears.set(await load('Gear', idsOf('gearIds')));
      this.limitingTaxonGroups.set(await load('TaxonGroup', idsOf('taxonGroupIds')));
    } catch (error) {
      console.error('[strategy-form] Cannot name the limits of what is measured', error);
    }
  }

  private filterTable(): void {
    const filter = this.computeFilter();
    // Confirming a row also leads here, mostly with an unchanged selection, and the same filter
    // needn't be set twice.
    if (!isSameValue(filter, this.pmfmsTable.filter)) void this.pmfmsTable.setFilter(filter);
  }

  /** Always from what the user sees selected. */
  private computeFilter(): PmfmStrategyFilter {
    // An empty selection gives undefined, which means no filter. If the selected items have no id,
    // the result is an empty array instead, so the two cases stay distinct.
    const idsOf = (ids: (number | undefined)[]) => (ids.length ? ids.filter(isNotNil) : undefined);
    return {
      acquisitionLevel: this.levels.selected[0]?.label,
      gearIds: idsOf(this.gears.selected.map(({ id }) => id)),
      taxonGroupIds: idsOf(this.taxonGroups.selected.map(({ taxonGroup }) => taxonGroup?.id)),
      referenceTaxonIds: idsOf(
        this.taxonNames.selected.map(({ taxonName }) => taxonName?.referenceTaxonId),
      ),
    };
  }

  /**
   * Runs while the fields are initialised, when the table isn't known yet. That works because the
   * click handlers use the table only when they are called.
   */
  private createOptions<T>(
    field: Restriction,
    idOf: (item: T) => number | undefined,
  ): ListFormOptions<T> {
    const common = { disabled: this.$isPmfmStrategyEmpty };
    return {
      // Selected, it would hide what is measured with others, and limit the next parameter, which no column shows.
      selectsAdded: false,
      buttons: [
        {
          ...common,
          icon: 'arrow-back-circle-outline',
          title: 'PROGRAM.STRATEGY.BTN_REMOVE_TO_SELECTED_PMFM',
          click: (event, item) => this.removeFromSelectedPmfmRows(event, field, idOf(item)),
        },
        {
          ...common,
          icon: 'arrow-forward-circle-outline',
          title: 'PROGRAM.STRATEGY.BTN_APPLY_TO_SELECTED_PMFM',
          click: (event, item) => this.addToSelectedPmfmRows(event, field, idOf(item)),
        },
      ],
    };
  }

  /**
   * An id that is missing or already present returns the same array, which changeSelectedRows
   * takes as no change.
   */
  private addToSelectedPmfmRows(event: Event, field: Restriction, id: number | undefined): void {
    this.changeSelectedRows(event, field, (ids) =>
      isNil(id) || ids.includes(id) ? ids : [...ids, id],
    );
  }

  private removeFromSelectedPmfmRows(
    event: Event,
    field: Restriction,
    id: number | undefined,
  ): void {
    // Taking 7 from [7, 9] leaves [9]. An id that isn't there leaves the length as it was, so the
    // row is skipped.
    this.changeSelectedRows(event, field, (ids) => ids.filter((other) => other !== id));
  }

  /**
   * Tells a change by the length alone. The function passed in must therefore add or remove ids;
   * replacing one by another would go unnoticed.
   */
  private changeSelectedRows(
    event: Event,
    field: Restriction,
    change: (ids: number[]) => number[],
  ): void {
    // The item itself stays selected, or not, as it was.
    event.preventDefault();
    const { dataSource, selection } = this.pmfmsTable;
    for (const row of selection.selected) {
      const entry = dataSource!.toEntity(row);
      const before = entry[field] ?? [];
      const after = change(before);
      // Rows that already are as wanted are neither written nor marked as dirty.
      if (after.length === before.length) continue;
      entry[field] = after;
      dataSource!.setRecord(row, entry);
      row.validator?.markAsDirty();
    }
    // Needed because getValue saves the table only if it is dirty.
    this.pmfmsTable.markAsDirty();
  }
}

/**
 * Keeps the order of the ids and takes the first reference with the same id. If there is none, or
 * it has no name, 9 becomes "#9"; null gives an empty list.
 */
function nameEach(
  ids: number[] | null | undefined,
  references: readonly ({ id?: number; name?: string } | undefined)[],
): string[] {
  return (ids ?? []).map((id) => references.find((item) => item?.id === id)?.name ?? `#${id}`);
}
