import {
  afterNextRender,
  booleanAttribute,
  Component,
  inject,
  Inject,
  InjectionToken,
  Input,
  OnInit,
  Optional,
  ViewChild,
} from '@angular/core';
import { FormGroup } from '@angular/forms';
import { isObservable, Observable, Subscription } from 'rxjs';
import { askInModal, openModal } from '@app/open-modal';
import { AppFormUtils } from '@core/form/app-form-utils';
import { FormUpdateOptions } from '@core/form/child-form';
import { isNil, isNilOrBlank, LoadResult, messageOf } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { UsageMode } from '@core/settings/local-settings';
import {
  MeasurementsTableOptions,
  SetRecordOptions,
} from '@data/measurement/base-measurements.table';
import { InMemoryMeasurementsTable } from '@data/measurement/in-memory-measurements.table';
import { PmfmColumnComponent } from '@data/measurement/pmfm-column.component';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { isMeasuredOn } from '@referential/model/quantity-limits';
import { TaxonName } from '@referential/model/taxon';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { InMemoryEntitiesService } from '@shared/table/in-memory-entities.service';
import { TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { Batch } from '@trip/model/batch';
import { BatchGroup } from '@trip/model/batch-group';
import { BatchUtils } from '@trip/model/batch-utils';
import { SubBatch } from '@trip/model/sub-batch';
import { SubBatchValidatorService } from '@trip/validators/sub-batch-validator.service';
import { findOnlyName, hasFormerName } from './former-names';
import { isAskedOf, listMeasures } from './measures';
import { parentGroupField } from './parent-group-field';
import { SubBatchForm } from './sub-batch.form';
import type { SubBatchModal } from './sub-batch.modal';

export type SubBatchesTableOptions = MeasurementsTableOptions<SubBatch>;

/** Tables that extend this one give their options to its constructor; nobody provides them. */
const SUB_BATCHES_TABLE_OPTIONS = new InjectionToken<SubBatchesTableOptions>(
  'SubBatchesTableOptions',
);

export interface ResetFormOptions {
  focusFirstEmpty?: boolean;
}

/** The individuals of all species, with a form beside them to enter one after the other. */
@Component({
  selector: 'app-sub-batches-table',
  templateUrl: './sub-batches.table.html',
  styleUrl: './sub-batches.table.scss',
  imports: [PmfmColumnComponent, SubBatchForm, TABLE_IMPORTS],
})
export class SubBatchesTable extends InMemoryMeasurementsTable<SubBatch> implements OnInit {
  @Input() usageMode?: UsageMode;
  @Input({ transform: booleanAttribute }) showForm = false;
  @ViewChild(SubBatchForm) form?: SubBatchForm;

  protected readonly programs = inject(ProgramRefService);
  protected parents: BatchGroup[] = [];
  private parentsSubscription?: Subscription;
  private sortingPmfm?: DenormalizedPmfmStrategy;
  /** Of all individuals that the list has had, so that no number is used twice. */
  private highestRankOrder = 0;
  /** Of the row that is edited. */
  private chosenSpeciesId?: number;

  constructor(
    @Optional() @Inject(SUB_BATCHES_TABLE_OPTIONS) options?: SubBatchesTableOptions | null,
  ) {
    super(
      SubBatch,
      new InMemoryEntitiesService<SubBatch>(SubBatch, {
        equals: Batch.equals,
        onSort: (list, sortBy, direction) =>
          this.memoryDataService.sort(list, sortBy ?? 'parentGroup.rankOrder', direction),
        onLoad: (list) => this.onLoad(list),
        filterFnFactory: () => (subBatch) => this.isShown(subBatch),
      }),
      inject(SubBatchValidatorService),
      {
        reservedStartColumns: ['parentGroup', 'taxonName'],
        reservedEndColumns: ['individualCount', 'comments'],
        withDefaults: false,
        mapPmfms: (pmfms) => listMeasures(pmfms, this.qvPmfm),
        ...options,
      },
    );
    this.i18nColumnPrefix = 'TRIP.BATCH.TABLE.';
    this.inlineEdition = !this.mobile;
    this.defaultSortBy = 'rankOrder';
    this.defaultSortDirection = 'asc';
    this.acquisitionLevel = AcquisitionLevelCodes.SORTING_BATCH_INDIVIDUAL;
  }

  /** By which the species were sorted, into landings and discards for example. */
  @Input()
  set qvPmfm(qvPmfm: DenormalizedPmfmStrategy | undefined) {
    if (qvPmfm === this.sortingPmfm) return;
    this.sortingPmfm = qvPmfm;
    this.pmfmsSource.remap();
  }
  get qvPmfm(): DenormalizedPmfmStrategy | undefined {
    return this.sortingPmfm;
  }

  @Input()
  set availableParents(parents: BatchGroup[] | Observable<BatchGroup[]> | null | undefined) {
    if (!parents || parents === this.parents) return;
    this.parentsSubscription?.unsubscribe();
    if (isObservable(parents)) {
      this.parentsSubscription = this.registerSubscription(
        parents.subscribe((list) => void this.setAvailableParents(list)),
      );
    } else void this.setAvailableParents(parents);
  }
  @Input({ transform: booleanAttribute })
  set showTaxonNameColumn(show: boolean) {
    this.setShowColumn('taxonName', show);
    this.registerParentField();
  }
  get showTaxonNameColumn(): boolean {
    return this.getShowColumn('taxonName');
  }

  /** Equal individuals are counted in one row. */
  @Input({ transform: booleanAttribute })
  set showIndividualCount(show: boolean) {
    this.setShowColumn('individualCount', show);
  }
  get showIndividualCount(): boolean {
    return (
      this.getShowColumn('individualCount') && this.displayedColumns.includes('individualCount')
    );
  }

  get individualTotal(): number {
    return BatchUtils.sumObservedIndividualCount(
      this.dataSource!.rows.map((row) => this.toEntity(row)),
    );
  }

  override get dirty(): boolean {
    return super.dirty || this.hasTypedEntry;
  }
  override get invalid(): boolean {
    return super.invalid || this.hasInvalidEntry || this.hasLostRow;
  }
  override get valid(): boolean {
    return super.valid && !this.hasInvalidEntry && !this.hasLostRow;
  }

  override ngOnInit(): void {
    if (this.initialized) return;
    super.ngOnInit();
    this.registerParentField();
    this.registerAutocompleteField('taxonName', {
      suggestFn: (value, filter?: object) => this.suggestTaxonNames(value, filter),
      mobile: this.mobile,
    });
    this.follow(this.onStartEditingRow, (row) => {
      this.chosenSpeciesId = this.parentOf(row)?.taxonGroup?.id;
    });
    this.follow(this.registerCellValueChanges('parentGroup', 'parentGroup', false), () => {
      if (this.editedRow?.validator) this.forgetFormerName(this.editedRow);
    });
  }

  override setValue(value: SubBatch[] | null | undefined): void {
    const ranks = (value ?? []).map(({ rankOrder }) => rankOrder ?? 0);
    this.highestRankOrder = Math.max(0, ...ranks);
    super.setValue(value);
  }

  /** Links the rows to these species in place: none is loaded again, and none removed. */
  async setAvailableParents(parents: BatchGroup[]): Promise<void> {
    this.parents = parents.toSorted((a, b) => (a.rankOrder ?? 0) - (b.rankOrder ?? 0));
    const renamed = this.dataSource!.rows.filter((row) => this.linkToParent(row));
    this.updateColumns();
    this.markForCheck();
    await Promise.all(renamed.map((row) => this.nameAnew(row)));
  }

  /** A row of another species stays open, however far it is typed. */
  async deleteIndividualsOf(groups: readonly BatchGroup[]): Promise<void> {
    const rows = this.dataSource!.rows.filter((row) => {
      const parent = this.parentOf(row)?.label ? this.parentOf(row) : row.originalData?.parentGroup;
      return groups.some((group) => Batch.equals(group, parent));
    });
    if (!rows.length) return;
    if (this.editedRow && rows.includes(this.editedRow)) this.editedRow = undefined;
    await this.dataSource!.deleteAll(rows);
    this.updateRowCount();
    this.markAsDirty();
  }

  /** Without those that are measured on other species only. */
  override getShowColumn(column: string): boolean {
    if (!super.getShowColumn(column)) return false;
    const pmfm = this.shownPmfms.find(({ id }) => String(id) === column);
    const species = this.shownParents;
    return !pmfm || !species.length || species.some((parent) => isMeasuredOn(pmfm, parent));
  }

  protected override isAsked(pmfm: DenormalizedPmfmStrategy, subBatch: SubBatch): boolean {
    return isAskedOf(pmfm, subBatch);
  }

  override getRowValidator(): FormGroup | null {
    return this.mobile ? null : super.getRowValidator();
  }

  override getMaxRankOrder(): number {
    return Math.max(this.highestRankOrder, super.getMaxRankOrder());
  }

  override async onNewEntity(subBatch: SubBatch): Promise<void> {
    await super.onNewEntity(subBatch);
    this.highestRankOrder = Math.max(this.highestRankOrder, subBatch.rankOrder!);
    subBatch.label = `${this.acquisitionLevel}#${subBatch.rankOrder}`;
    subBatch.individualCount ??= 1;
  }

  override normalizeEntityToRow(subBatch: SubBatch, row: TableElement<SubBatch>): void {
    super.normalizeEntityToRow(subBatch, row);
    // What was erased in the form must not stay in the row.
    for (const { id } of this.measurementsDataService.pmfms) {
      subBatch.measurementValues[id!] ??= null;
    }
  }

  override enable(options?: FormUpdateOptions): void {
    super.enable(options);
    if (this.form?.disabled) this.form.enable(options);
  }

  override disable(options?: FormUpdateOptions): void {
    super.disable(options);
    if (this.form?.enabled) this.form.disable(options);
  }

  override async openNewRowDetail(event?: Event): Promise<boolean> {
    if (!this.allowRowDetail || this.onNewRow.observed) return super.openNewRowDetail(event);
    const subBatch = await this.openDetailModal();
    if (subBatch) await this.addEntityToTable(subBatch);
    return true;
  }

  override async openRow(id: number | undefined, row: TableElement<SubBatch>): Promise<boolean> {
    if (!this.allowRowDetail || this.onOpenRow.observed) return super.openRow(id, row);
    const subBatch = await this.openDetailModal(row);
    if (subBatch) await this.updateEntityToTable(subBatch, row);
    return true;
  }

  /** Gives the individual that was added or changed, if any. */
  async openDetailModal(row?: TableElement<SubBatch>): Promise<SubBatch | undefined> {
    const componentProps: Partial<SubBatchModal> = {
      value: row ? this.toEntity(row, true) : Object.assign(new SubBatch(), { individualCount: 1 }),
      isNew: !row,
      disabled: this.disabled,
      programLabel: this.programLabel,
      gearId: this.gearId,
      acquisitionLevel: this.acquisitionLevel!,
      availableParents: this.parents,
      qvPmfm: this.qvPmfm,
      showTaxonName: this.showTaxonNameColumn,
      showIndividualCount: this.showIndividualCount,
    };
    const data = await askInModal(() =>
      openModal(this.modalCtrl, () => import('./sub-batch.modal').then((m) => m.SubBatchModal), {
        componentProps,
        backdropDismiss: false,
      }),
    );
    return data instanceof SubBatch ? data : undefined;
  }

  toggleForm(): void {
    this.showForm = !this.showForm;
    if (!this.showForm) return;
    this.markForCheck();
    // Only what is shown can take the focus.
    this.cd.detectChanges();
    this.resetForm(undefined, { focusFirstEmpty: true });
  }

  /** Makes room for the next individual, which takes over what is frozen of the given one. */
  resetForm(previous?: SubBatch, options?: ResetFormOptions): void {
    const { form } = this;
    if (!form) throw new Error('Form not exists');
    form.error = null;
    form.reset(form.createNext(previous));
    if (form.disabled && this.enabled) form.enable();
    if (options?.focusFirstEmpty) form.focusFirstEmptyInput();
    form.markAsUntouched();
  }

  /**
   * Puts the individual of the form into the table, or into the row that it was taken from. The form is free for the next
   * one at once. False: it was refused, and stands in the form.
   */
  async doSubmitForm(_event?: Event, row?: TableElement<SubBatch>): Promise<boolean> {
    const form = this.form!;
    if (this.disabled || form.loading) return false;
    if (form.invalid) {
      this.onInvalidForm();
      return false;
    }
    if (!this.confirmEditCreate()) this.takeBackEditedRow();
    const subBatch = form.value;
    this.resetForm(subBatch, { focusFirstEmpty: true });
    try {
      if (row) await this.updateEntityToTable(subBatch, row);
      else this.showRow(await this.addEntityToTable(subBatch));
      return true;
    } catch (error) {
      console.error('[sub-batches-table] Could not take an individual', error);
      form.value = subBatch;
      form.form.markAllAsDirty();
      form.error = messageOf(error);
      this.onInvalidForm();
      return false;
    }
  }

  /** Adds what stands in the entry form, if a measure was typed there. False when that is invalid. */
  async submitEntry(): Promise<boolean> {
    return !this.hasTypedEntry || (this.confirmEditCreate() && this.doSubmitForm());
  }

  override markAsPristine(options?: FormUpdateOptions): void {
    super.markAsPristine(options);
    // What is being typed is no part of what was saved.
    if (!this.hasTypedEntry) this.form?.markAsPristine(options);
  }

  override markAsTouched(options?: FormUpdateOptions): void {
    super.markAsTouched(options);
    if (this.hasTypedEntry) this.form?.markAsTouched(options);
  }

  protected onInvalidForm(): void {
    this.form!.markAsTouched({ emitEvent: true });
    if (this.debug) AppFormUtils.logFormErrors(this.form!.form, '[sub-batch-table]');
  }

  /** The others are kept, and saved with the rows. */
  protected isShown(_subBatch: SubBatch): boolean {
    return true;
  }

  protected get shownParents(): BatchGroup[] {
    return this.parents;
  }

  protected get hasTypedEntry(): boolean {
    return this.showForm && this.form?.hasTypedMeasure === true;
  }

  protected parentOf(row: TableElement<SubBatch>): BatchGroup | null | undefined {
    const control = row.validator?.controls['parentGroup'];
    return control ? control.value : row.currentData.parentGroup;
  }

  /** It would find no place in the catch. */
  protected isLost(row: TableElement<SubBatch>): boolean {
    return !row.editing && this.parents.length > 0 && !this.findParent(this.parentOf(row));
  }

  protected parentToString(parent: BatchGroup | null | undefined): string | null {
    return BatchUtils.parentToString(parent);
  }

  /** An individual that only its number would tell from another one is counted there. */
  protected override async addRecord(
    subBatch: SubBatch,
    options?: SetRecordOptions,
  ): Promise<TableElement<SubBatch>> {
    await this.ready();
    const twin = this.showIndividualCount && this.findTwin(subBatch);
    if (!twin) return super.addRecord(subBatch, options);
    const counted = this.toEntity(twin, true);
    counted.individualCount = (counted.individualCount ?? 1) + (subBatch.individualCount ?? 1);
    this.dataSource!.setRecord(twin, counted);
    twin.validator?.markAsDirty();
    this.markAsDirty();
    return twin;
  }

  /** The list follows who types beside it. On a phone it stands below the form. */
  private showRow(row: TableElement<SubBatch>): void {
    if (this.mobile) return;
    const place = this.dataSource!.rows.indexOf(row) + 1;
    const show = () =>
      this.element
        .querySelector(`tbody > tr:nth-child(${place})`)
        ?.scrollIntoView({ block: 'nearest' });
    afterNextRender(show, { injector: this.injector });
  }

  /** Who types one fish after the other does not look at the rows: a refused one would keep all of them out. */
  private takeBackEditedRow(): void {
    const row = this.editedRow!;
    const messageParams = { label: `#${row.currentData.rankOrder}` };
    void this.cancelOrDelete(undefined, row, true);
    void this.showToast({
      type: 'warning',
      message: 'TRIP.SUB_BATCH.INFO.ROW_TAKEN_BACK',
      messageParams,
    });
  }

  private get hasInvalidEntry(): boolean {
    return this.hasTypedEntry && this.form!.invalid;
  }

  private get hasLostRow(): boolean {
    return this.dataSource!.rows.some((row) => this.isLost(row));
  }

  private findTwin(subBatch: SubBatch): TableElement<SubBatch> | undefined {
    const { pmfms } = this.measurementsDataService;
    const shown = subBatch.clone();
    this.measurementsDataService.normalizeToRow(shown);
    return this.dataSource!.rows.find(
      (row) => !row.editing && BatchUtils.canMergeSubBatch(row.currentData, shown, pmfms),
    );
  }

  private findParent(parent: BatchGroup | null | undefined): BatchGroup | undefined {
    return this.parents.find((available) => Batch.equals(available, parent));
  }

  /** Their species may have been corrected since. One that is missing stays: only the user removes individuals. */
  private onLoad(list: SubBatch[]): Promise<SubBatch[]> {
    return Promise.all(
      list.map(async (subBatch) => {
        const parentGroup = this.findParent(subBatch.parentGroup) ?? subBatch.parentGroup;
        if (!parentGroup || parentGroup === subBatch.parentGroup) return subBatch;
        const taxonName = hasFormerName(subBatch, parentGroup)
          ? await findOnlyName(this.programs, this.programLabel, parentGroup)
          : subBatch.taxonName;
        return Object.assign(new SubBatch(), subBatch, { parentGroup, taxonName });
      }),
    );
  }

  /** True: its scientific name was one of the species before it was corrected. */
  private linkToParent(row: TableElement<SubBatch>): boolean {
    const parentGroup = this.parentOf(row);
    const parent = this.findParent(parentGroup);
    if (!parent || parent === parentGroup) return false;
    this.patchRow(row, { parentGroup: parent });
    return hasFormerName({ parentGroup, taxonName: row.currentData.taxonName }, parent);
  }

  private async nameAnew(row: TableElement<SubBatch>): Promise<void> {
    const species = this.parentOf(row)!;
    this.patchRow(row, { taxonName: null });
    row.validator?.markAsDirty();
    this.markAsDirty();
    const taxonName = await findOnlyName(this.programs, this.programLabel, species);
    const isSameSpecies = this.parentOf(row)?.taxonGroup?.id === species.taxonGroup?.id;
    if (isSameSpecies && isNil(row.currentData.taxonName)) this.patchRow(row, { taxonName });
    this.markForCheck();
  }

  private patchRow(row: TableElement<SubBatch>, values: Partial<SubBatch>): void {
    if (row.validator) row.validator.patchValue(values, { emitEvent: false });
    else Object.assign(row.currentData, values);
  }

  /** The scientific name was one of the former species. */
  private forgetFormerName(row: TableElement<SubBatch>): void {
    const id = this.parentOf(row)?.taxonGroup?.id;
    if (isNil(id)) return;
    if (id !== (this.chosenSpeciesId ?? id)) void this.nameAnew(row);
    this.chosenSpeciesId = id;
  }

  private registerParentField(): void {
    const { settings, mobile, showTaxonNameColumn: hasOwnTaxonName } = this;
    this.registerAutocompleteField('parentGroup', {
      ...parentGroupField(() => this.parents, { settings, mobile, hasOwnTaxonName }),
      displayWith: (parent) => this.parentToString(parent as BatchGroup | null) ?? '',
    });
  }

  private async suggestTaxonNames(value: unknown, filter?: object): Promise<LoadResult<TaxonName>> {
    const taxonGroupId = this.editedRow && this.parentOf(this.editedRow)?.taxonGroup?.id;
    if (isNil(taxonGroupId) && (isNilOrBlank(value) || value === '*')) return { data: [] };
    const programLabel = this.programLabel ?? undefined;
    return this.programs.suggestTaxonNames(value, { ...filter, programLabel, taxonGroupId });
  }
}
