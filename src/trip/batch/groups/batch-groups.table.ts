import { BreakpointObserver } from '@angular/cdk/layout';
import {
  booleanAttribute,
  Component,
  EventEmitter,
  inject,
  Input,
  OnInit,
  Output,
} from '@angular/core';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { firstValueFrom, isObservable, map, Observable, startWith } from 'rxjs';
import { askInModal, openModal } from '@app/open-modal';
import { FormUpdateOptions } from '@core/form/child-form';
import { equalsOrNil, firstFalsePromise, isNil, isNotNil, Turns } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { MeasurementValues } from '@data/model/measurement-values-utils';
import { PmfmColumnComponent } from '@data/measurement/pmfm-column.component';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { TaxonGroup, TaxonName } from '@referential/model/taxon';
import { InMemoryEntitiesService } from '@shared/table/in-memory-entities.service';
import { ColumnItem } from '@shared/table/table-columns';
import { NEW_ROW_ID, TableElement } from '@shared/table/table-element';
import { GroupHeaderDirective } from '@shared/table/group-header.directive';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { Batch } from '@trip/model/batch';
import { BatchGroup } from '@trip/model/batch-group';
import { SubBatch } from '@trip/model/sub-batch';
import { BatchGroupValidatorService } from '@trip/validators/batch-group-validator.service';
import { toParentGroup } from '../model/catch-tree';
import { QvCells } from '../model/qv-cells';
import type { BatchGroupModal } from '../group-modal/batch-group.modal';
import { renameIndividuals } from '../individuals/former-names';
import type { SubBatchesModal } from '../individuals/sub-batches.modal';
import { BaseBatchesTable } from './base-batches.table';
import { Block, CellColumn, CellLayout, listBlocks } from './cell-layout';
import { checkWeights } from './check-weights';
import { countIndividuals } from './count-individuals';
import { selectTaxonGroups, withoutPresent } from './missing-species';
import { WeightMethods } from './weight-methods';

type PmfmList = DenormalizedPmfmStrategy[];

export interface AutoFillOptions {
  /** Beginnings of the labels of the species to fill in; all species of the program by default. */
  defaultTaxonGroups?: string[] | null;
}

/** With `showParent`, the user can go on to another species. */
type SubBatchesModalOptions = { showParent?: boolean };

const START_COLUMNS = ['select', 'id', 'taxonGroup', 'taxonName'];
const END_COLUMNS = ['comments', 'actions'];
const CHOICES = ['weight', 'individualCount'];
const NARROW = '(width < 576px)';

/**
 * The species of the catch, each with the weights and counts of its parts in one row: typed in place at a desk, and shown
 * as text on a phone.
 *
 * Inside the rows, `measurementValues` holds the cells by their number. `value` and events have what was measured on the
 * species itself, and its parts as children.
 */
@Component({
  selector: 'app-batch-groups-table',
  templateUrl: './batch-groups.table.html',
  styleUrl: './batch-groups.table.scss',
  imports: [GroupHeaderDirective, PmfmColumnComponent, TABLE_IMPORTS],
})
export class BatchGroupsTable extends BaseBatchesTable<BatchGroup> implements OnInit {
  /** Rows are read here, and edited elsewhere. */
  @Input({ transform: booleanAttribute }) override mobile = this.platform.is('mobile');
  /** The individuals of all species, read anew each time. */
  @Input() availableSubBatches?: SubBatch[] | Observable<SubBatch[]>;
  @Input() availableTaxonGroups?: TaxonGroup[];
  /** Labels of species that nobody weighs. */
  @Input() taxonGroupsNoWeight?: string[];

  /** All individuals, after the user has changed some in their modal. */
  @Output() readonly onSubBatchesChanges = new EventEmitter<SubBatch[]>();
  /** By the user: their individuals go with them. */
  @Output() readonly onDeletedGroups = new EventEmitter<BatchGroup[]>();

  /** The species as individuals know them, after each change of a row. */
  readonly parents$: Observable<BatchGroup[]>;

  /** The titles above the cells. */
  protected blocks: Block[] = [];
  protected isNarrow = false;
  /** Of each list of columns. */
  private readonly layouts = new WeakMap<PmfmList, CellLayout>();
  /** What was measured on the species themselves, by their labels: no cell shows it. */
  private readonly ownValues = new Map<string, MeasurementValues>();
  private weightMethods?: WeightMethods;
  private firstLabels?: string[];
  private readonly breakpoints = inject(BreakpointObserver);
  private readonly fillings = new Turns();

  constructor() {
    super(
      BatchGroup,
      new InMemoryEntitiesService<BatchGroup>(BatchGroup, {
        equals: Batch.equals,
        onLoad: (groups) => this.onLoad(groups),
        onSave: (groups) => this.onSave(groups),
      }),
      inject(BatchGroupValidatorService),
      {
        reservedStartColumns: ['taxonGroup', 'taxonName'],
        reservedEndColumns: ['comments'],
        mapPmfms: (pmfms) => this.mapPmfms(pmfms),
      },
    );
    this.i18nColumnPrefix = 'TRIP.BATCH.TABLE.';
    this.showCommentsColumn = false;
    this.parents$ = this.dataSource!.datasourceSubject.pipe(map(() => this.listParents()));
  }

  /** Beginnings of the labels of those that the trip looks at. */
  @Input()
  set defaultTaxonGroups(labels: string[] | null | undefined) {
    this.firstLabels = labels?.length ? labels : undefined;
    this.availableTaxonGroups = undefined;
  }
  get defaultTaxonGroups(): string[] | undefined {
    return this.firstLabels;
  }

  get weightMethodForm(): FormGroup<Record<string, FormControl<boolean>>> | undefined {
    return this.weightMethods?.form;
  }

  /** By which the species are sorted. Nothing while they can't be shown: the tree then keeps what is stored. */
  get qvPmfm(): DenormalizedPmfmStrategy | undefined {
    return this.layout?.qvPmfm;
  }

  /** Nothing when the species can't be shown: `error` says why. */
  protected get layout(): CellLayout | undefined {
    return this.layouts.get(this.measurementsDataService.pmfms);
  }

  protected get blockNames(): string[] {
    return this.blocks.map(({ name }) => name);
  }

  override classOf({ currentData }: TableElement<BatchGroup>): string {
    return this.inlineEdition || currentData.id ? '' : 'dirty';
  }

  protected cellClassOf({ definition, qvIndex }: CellColumn): string {
    const isTotal = definition.cell.startsWith('total');
    return ['figure', isTotal && 'total', qvIndex % 2 === 0 && 'odd'].filter(Boolean).join(' ');
  }

  /** Of the individuals that nobody has weighed: a phone has no column for it. */
  protected countInstead(column: CellColumn, row: TableElement<BatchGroup>): unknown {
    if (!this.mobile || column.definition.cell !== 'totalWeight') return undefined;
    return this.cellBeside(column, row, 'totalCount');
  }

  /** Individuals were sampled, and it is not known out of how many. */
  protected lacksSampleWeight(column: CellColumn, row: TableElement<BatchGroup>): boolean {
    return (
      this.mobile &&
      column.definition.cell === 'samplingWeight' &&
      isNil(this.cellBeside(column, row, 'samplingPercent')) &&
      isNotNil(this.cellBeside(column, row, 'samplingCount'))
    );
  }

  override ngOnInit(): void {
    if (this.initialized) return;
    this.inlineEdition = !this.mobile;
    this.confirmBeforeDelete = this.mobile;
    // Its modal numbers a new species before it has a row.
    this.canEditRankOrder = this.mobile;
    super.ngOnInit();
    this.follow(this.$pmfms, () => this.followLayout());
    this.follow(this.breakpoints.observe(NARROW), ({ matches }) => {
      this.isNarrow = matches;
      this.updateColumns();
    });
    this.follow(this.registerCellValueChanges('taxonGroup'), () =>
      this.editedRow?.validator?.get('measurementValues')!.updateValueAndValidity(),
    );
    this.follow(this.onConfirmEditCreateRow, (row) => this.showComputedRatios(row));
    this.follow(this.onAfterDeletedRows, (rows) => this.tellDeleted(rows));
    this.follow(this.onCancelOrDeleteRow, (row) => {
      if (!this.dataSource!.rows.includes(row)) this.tellDeleted([row]);
    });
  }

  override setValue(value: BatchGroup[] | null | undefined): void {
    this.ownValues.clear();
    this.followLayout();
    super.setValue(value);
  }

  override getRowValidator(): FormGroup | null {
    const form = this.mobile ? null : super.getRowValidator();
    for (const name of ['taxonGroup', 'taxonName']) {
      // The program may hide a column after its rows were made.
      form
        ?.get(name)!
        .addValidators((control) =>
          this.getShowColumn(name) ? Validators.required(control) : null,
        );
    }
    const { layout } = this;
    if (layout) {
      const isWeighed = () => !this.isOnlyCounted(form?.get('taxonGroup')!.value);
      form?.get('measurementValues')!.addValidators(checkWeights(layout, isWeighed));
    }
    return form;
  }

  /** At a desk, only what was recorded on many fish is worth a question. */
  override async canDeleteRows(rows: TableElement<BatchGroup>[]): Promise<boolean> {
    const { confirmBeforeDelete } = this;
    this.confirmBeforeDelete ||= rows.some((row) => !!this.toEntity(row).observedIndividualCount);
    try {
      return await super.canDeleteRows(rows);
    } finally {
      this.confirmBeforeDelete = confirmBeforeDelete;
    }
  }

  override normalizeEntityToRow(group: BatchGroup, row: TableElement<BatchGroup>): void {
    this.showCells(group);
    super.normalizeEntityToRow(group, row);
  }

  protected override async openDetailModal(group?: BatchGroup): Promise<BatchGroup | undefined> {
    let measured: SubBatch[] | undefined;
    const data = await askInModal(() =>
      this.openGroupModal(group, (subBatches) => (measured = subBatches)),
    );
    if (!(data instanceof BatchGroup)) return undefined;
    await this.renameIndividuals(data);
    const { weightMethods } = this;
    if (weightMethods) {
      this.layout?.markEstimates(data, group, (index) => weightMethods.optionsOf(index));
    }
    return measured ? this.withIndividualCounts(data, measured) : data;
  }

  /** Those that wait without a table, where nobody would see the names of the former species. */
  private async renameIndividuals(group: BatchGroup): Promise<void> {
    const { availableSubBatches: given = [] } = this;
    const subBatches = isObservable(given) ? await firstValueFrom(given) : given;
    const { programs, programLabel } = this;
    const renamed = await renameIndividuals(subBatches, group, programs, programLabel);
    if (renamed) this.onSubBatchesChanges.emit(renamed);
  }

  private async openGroupModal(
    group: BatchGroup | undefined,
    onMeasured: (subBatches: SubBatch[]) => void,
  ): Promise<HTMLIonModalElement> {
    const value = group ?? new BatchGroup();
    if (!group) await this.onNewEntity(value);
    const componentProps: Partial<BatchGroupModal> = {
      value,
      isNew: !group,
      disabled: this.disabled,
      acquisitionLevel: this.acquisitionLevel!,
      programLabel: this.programLabel,
      gearId: this.gearId,
      qvPmfm: this.qvPmfm,
      showTaxonGroup: this.showTaxonGroupColumn,
      showTaxonName: this.showTaxonNameColumn,
      availableTaxonGroups: await this.findAvailableTaxonGroups(),
      taxonGroupsNoWeight: this.taxonGroupsNoWeight,
      openSubBatchesModal: async (edited) => {
        const subBatches = await this.openSubBatchesModal(edited, { showParent: false });
        if (!subBatches) return undefined;
        onMeasured(subBatches);
        return this.withIndividualCounts(edited, subBatches);
      },
      onDelete: (_event, edited) => this.deleteBatchGroup(edited),
    };
    return openModal(
      this.modalCtrl,
      () => import('../group-modal/batch-group.modal').then((m) => m.BatchGroupModal),
      { componentProps, backdropDismiss: false, cssClass: 'modal-large' },
    );
  }

  /** Edits the individuals of a species. Gives those of all species, or nothing when the user gives up. */
  async openSubBatchesModal(
    group: BatchGroup,
    options?: SubBatchesModalOptions,
  ): Promise<SubBatch[] | undefined> {
    const data = await askInModal(() => this.openIndividualsModal(group, options));
    if (!data) return undefined;
    const subBatches = data as SubBatch[];
    this.updateIndividualCounts(subBatches);
    this.onSubBatchesChanges.emit(subBatches);
    return subBatches;
  }

  private async openIndividualsModal(
    group: BatchGroup,
    { showParent = true }: SubBatchesModalOptions = {},
  ): Promise<HTMLIonModalElement> {
    // A new species comes into the table first: its individuals belong to a row.
    if (!this.findRowByBatchGroup(group)) {
      await this.addEntityToTable(group, { confirmCreate: false });
    }
    const parentGroup = toParentGroup(group);
    const componentProps: Partial<SubBatchesModal> = {
      parentGroup,
      showParentGroup: showParent,
      onNewParentClick: showParent ? () => this.addParent() : undefined,
      disabled: this.disabled,
      usageMode: this.usageMode,
      programLabel: this.programLabel,
      gearId: this.gearId,
      acquisitionLevel: AcquisitionLevelCodes.SORTING_BATCH_INDIVIDUAL,
      qvPmfm: this.qvPmfm,
      showTaxonNameColumn: !this.showTaxonNameColumn,
      showIndividualCount: !this.settings.isOnFieldMode(this.usageMode),
      availableParents: this.parents$.pipe(
        startWith(this.listParents()),
        // The row still has the species that was just corrected in the modal.
        map((parents) =>
          parents.map((parent) => (Batch.equals(parent, parentGroup) ? parentGroup : parent)),
        ),
      ),
      availableSubBatches: this.availableSubBatches,
    };
    return openModal(
      this.modalCtrl,
      () => import('../individuals/sub-batches.modal').then((m) => m.SubBatchesModal),
      { componentProps, backdropDismiss: false, cssClass: 'modal-large' },
    );
  }

  protected async onSubBatchesClick(event: Event, row: TableElement<BatchGroup>): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    this.markAsLoading();
    try {
      await this.openSubBatchesModal(this.toEntity(row), { showParent: false });
    } finally {
      this.markAsLoaded();
    }
  }

  private async addParent(): Promise<BatchGroup | undefined> {
    const group = await this.openDetailModal();
    if (group) await this.addEntityToTable(group, { confirmCreate: false });
    return group;
  }

  /** False: the user keeps it. */
  private async deleteBatchGroup(group: BatchGroup): Promise<boolean> {
    const row = this.findRowByBatchGroup(group);
    if (!row) return true;
    const isBlank = row.id === NEW_ROW_ID && !this.toEntity(row).observedIndividualCount;
    if (!isBlank && !(await this.canDeleteRows([row]))) return false;
    await this.cancelOrDelete(undefined, row, true);
    return !this.dataSource!.rows.includes(row);
  }

  /** The species of a row as it would be saved. */
  toGroup(row: TableElement<BatchGroup>): BatchGroup {
    return this.prepareEntityToSave(this.toEntity(row, true));
  }

  updateIndividualCounts(subBatches: readonly SubBatch[]): void {
    if (!this.layout) return;
    for (const row of this.dataSource!.rows) {
      const group = this.toEntity(row, true);
      if (!this.countIndividuals(group, subBatches)) continue;
      this.dataSource!.setRecord(row, group);
      row.validator?.markAsDirty();
      this.markAsDirty();
    }
  }

  /** Adds the species of the program that the table doesn't have. One run waits for the other. */
  autoFillTable(options?: AutoFillOptions): Promise<void> {
    return this.fillings.take(() => this.fill(options));
  }

  async loadAvailableTaxonGroups(options?: AutoFillOptions): Promise<TaxonGroup[]> {
    const loaded = this.programLabel ? await this.programs.loadTaxonGroups(this.programLabel) : [];
    const prefixes = options?.defaultTaxonGroups ?? this.defaultTaxonGroups;
    const { attributes } = this.autocompleteFields['taxonGroup'];
    const selected = selectTaxonGroups(loaded, prefixes, attributes ?? ['label', 'name']);
    this.availableTaxonGroups = selected.length ? selected : undefined;
    return selected;
  }

  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    this.weightMethods?.form.enable({ emitEvent: false });
  }

  override disable(options?: FormUpdateOptions): void {
    super.disable(options);
    this.weightMethods?.form.disable({ emitEvent: false });
  }

  /** The order of weights and counts is the user's only choice. */
  override getUserColumns(): string[] {
    const chosen = super.getUserColumns()?.filter((column) => CHOICES.includes(column)) ?? [];
    return chosen.length === CHOICES.length ? chosen : [...CHOICES];
  }

  override getCurrentColumns(): ColumnItem[] {
    return this.getUserColumns().map((name) => ({
      name,
      label: this.getI18nColumnName(name),
      visible: true,
      canHide: false,
    }));
  }

  override getDisplayColumns(): string[] {
    const [start, end] = [START_COLUMNS, END_COLUMNS].map((columns) =>
      columns.filter((column) => this.getShowColumn(column)),
    );
    const cells = this.shownCells;
    this.blocks = listBlocks(this.layout, start.length, cells, end.length);
    return [...start, ...cells.map(({ pmfm }) => String(pmfm.id)), ...end];
  }

  private cellBeside(
    { qvIndex }: CellColumn,
    { currentData }: TableElement<BatchGroup>,
    cell: keyof QvCells,
  ): unknown {
    return currentData.measurementValues[this.layout!.columnOf(qvIndex, cell).pmfm.id!];
  }

  /** A phone has room for weights, and a narrow one for their totals. */
  private get shownCells(): CellColumn[] {
    const countsFirst = this.getUserColumns()[0] === 'individualCount';
    const columns = (countsFirst ? this.layout?.columnsByCount : this.layout?.columns) ?? [];
    return columns.filter(({ definition: { cell, isWeight } }) =>
      this.isNarrow ? cell === 'totalWeight' : this.inlineEdition || isWeight,
    );
  }

  private onLoad(groups: BatchGroup[]): BatchGroup[] {
    const { layout } = this;
    if (!layout) return groups;
    this.weightMethods?.show((index) => layout.hasOnlyEstimates(groups, index));
    return groups.map((group) => this.showCells(group.clone()));
  }

  private onSave(groups: BatchGroup[]): BatchGroup[] {
    return groups.map((group) => this.prepareEntityToSave(group.clone()));
  }

  private showCells(group: BatchGroup): BatchGroup {
    const measured = Object.entries(group.measurementValues).filter(([, value]) => isNotNil(value));
    this.ownValues.set(group.label!, Object.fromEntries(measured));
    group.measurementValues = this.layout?.read(group) ?? {};
    return group;
  }

  protected override prepareEntityToSave(group: BatchGroup): BatchGroup {
    const cells = group.measurementValues;
    group.measurementValues = { ...this.ownValues.get(group.label!) };
    const onlyCounted = this.mobile && this.isOnlyCounted(group.taxonGroup);
    this.layout?.write(group, cells, (index) => ({
      ...this.weightMethods?.optionsOf(index),
      onlyCounted,
    }));
    return group;
  }

  /** Those that follow from what was just corrected in the row. */
  private showComputedRatios(row: TableElement<BatchGroup>): void {
    const { layout } = this;
    if (!layout) return;
    const cells = this.toEntity(row).measurementValues;
    const group = this.showCells(this.toGroup(row));
    const isCorrected = layout.values.some((_, qvIndex) => {
      const { id } = layout.columnOf(qvIndex, 'samplingPercent').pmfm;
      return !equalsOrNil(group.measurementValues[id!], cells[id!]);
    });
    if (isCorrected) this.dataSource!.setRecord(row, group);
  }

  private isOnlyCounted(species: ReferentialRef | null | undefined): boolean {
    const label = species?.label?.toUpperCase();
    return !!label && this.taxonGroupsNoWeight?.includes(label) === true;
  }

  /** Nothing: all species of the program. */
  private async findAvailableTaxonGroups(): Promise<TaxonGroup[] | undefined> {
    try {
      if (this.firstLabels && !this.availableTaxonGroups) await this.loadAvailableTaxonGroups();
    } catch (error) {
      console.warn('[batch-group-table] Could not tell which species to offer', error);
    }
    return this.availableTaxonGroups;
  }

  private listParents(): BatchGroup[] {
    return this.dataSource!.rows.map((row) => toParentGroup(this.toEntity(row)));
  }

  /** A species as it is stored, with the counts that its row would show. */
  private withIndividualCounts(group: BatchGroup, subBatches: readonly SubBatch[]): BatchGroup {
    const shown = this.showCells(group.clone());
    this.countIndividuals(shown, subBatches);
    return this.prepareEntityToSave(shown);
  }

  /** Only where there are or were individuals. False when the record of a row has these counts already. */
  private countIndividuals(group: BatchGroup, subBatches: readonly SubBatch[]): boolean {
    const own = subBatches.filter(({ parentGroup }) => Batch.equals(group, parentGroup));
    const isMeasured = own.length > 0 || !!group.observedIndividualCount;
    return isMeasured && countIndividuals(group, own, this.layout!);
  }

  private async fill(options?: AutoFillOptions): Promise<void> {
    await this.ready();
    await firstFalsePromise(this.loadingSubject);
    if (this.disabled || !this.confirmEditCreate()) {
      console.warn(
        '[batch-group-table] Skipping autofill, as table is disabled or still editing a row',
      );
      return;
    }
    this.markAsLoading();
    try {
      await this.addMissing(await this.loadAvailableTaxonGroups(options));
    } catch (error) {
      console.error('[batch-group-table] Error while adding species', error);
      this.setError(error);
    } finally {
      this.markAsLoaded();
    }
  }

  /** All at once, into the list: a row that must be weighed could not be confirmed yet. */
  private async addMissing(taxonGroups: TaxonGroup[]): Promise<void> {
    if (this.hasUnsavedRows) await this.save();
    const groups = this.value ?? [];
    const missing = withoutPresent(taxonGroups, groups).map((taxonGroup) => {
      // As when the species is chosen by hand.
      const onlyName = this.showTaxonNameColumn && TaxonName.onlyOneOf(taxonGroup.taxonNames);
      return BatchGroup.fromObject({
        taxonGroup: ReferentialRef.fromObject(taxonGroup),
        taxonName: onlyName || undefined,
      });
    });
    if (!missing.length) return;
    for (const group of missing) {
      await this.onNewEntity(group);
      this.keepNumber(group);
    }
    this.memoryDataService.value = [...groups, ...missing];
    this.markAsDirty();
  }

  private tellDeleted(rows: TableElement<BatchGroup>[]): void {
    this.onDeletedGroups.emit(rows.map((row) => this.toGroup(row)));
  }

  private followLayout(): void {
    const { layout } = this;
    this.weightMethods =
      layout?.weights.estimatedPmfm &&
      new WeightMethods(layout.values.length, () => this.markAsDirty());
    if (this.disabled) this.weightMethods?.form.disable({ emitEvent: false });
  }

  private async mapPmfms(pmfms: PmfmList): Promise<PmfmList> {
    const ofAnyGear = pmfms.length ? await this.pmfmsSource.loadOfAnyGear() : [];
    const layout = CellLayout.of(pmfms, ofAnyGear);
    const columns = layout.columns.map(({ pmfm }) => pmfm);
    this.layouts.set(columns, layout);
    return columns;
  }
}
