import { booleanAttribute, Directive, inject, Input, OnInit } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { MatSortable } from '@angular/material/sort';
import { isNil } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { TaxonName } from '@referential/model/taxon';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { TableElement } from '@shared/table/table-element';
import { Batch } from '@trip/model/batch';
import { findOnlyName } from '../individuals/former-names';
import { SampledTaxaTable } from '../../sample/sampled-taxa.table';

/** Base of tables with a row for each species of the catch. */
@Directive()
export abstract class BaseBatchesTable<T extends Batch>
  extends SampledTaxaTable<T>
  implements OnInit
{
  @Input({ transform: booleanAttribute }) canAddSpecies = true;
  /** For new rows. */
  @Input() defaultTaxonGroup?: ReferentialRef;
  @Input() defaultTaxonName?: TaxonName;

  protected readonly programs = inject(ProgramRefService);
  /** Also of rows that were deleted: what was recorded under them must not come under another species. */
  private highestNumber = 0;
  /** In the row that is edited. */
  private chosenGroup?: { row: TableElement<T>; id: number };

  /**
   * Edits a species, or a new one, where rows are not edited in place. Gives nothing when the user gives up. Without it,
   * rows are only read there.
   */
  protected openDetailModal?(batch?: T): Promise<T | undefined>;

  /** A species as it is stored, from a record of a row. */
  protected abstract prepareEntityToSave(batch: T): T;

  /** In place, or in a modal. */
  get canAddRows(): boolean {
    return this.canAddSpecies && (this.inlineEdition || this.allowRowDetail);
  }

  override ngOnInit(): void {
    if (this.initialized) return;
    this.allowRowDetail = !this.inlineEdition && !!this.openDetailModal;
    this.acquisitionLevel ??= AcquisitionLevelCodes.SORTING_BATCH;
    super.ngOnInit();
    const { mobile } = this;
    this.registerAutocompleteField('taxonGroup', { ...this.taxaFields.taxonGroup, mobile });
    this.registerAutocompleteField('taxonName', { ...this.taxaFields.taxonName, mobile });
    this.follow(this.registerCellValueChanges('taxonGroup'), (group) =>
      this.onTaxonGroupChange(group as ReferentialRef | null),
    );
    this.follow(this.onConfirmEditCreateRow, (row) => this.keepNumber(this.toEntity(row)));
  }

  override setValue(value: T[] | null | undefined): void {
    this.highestNumber = Math.max(0, ...(value ?? []).map(numberOf));
    super.setValue(value);
    // It holds for any list.
    if (this.pmfmsSource.error) this.setError(this.pmfmsSource.error);
  }

  override getMaxRankOrder(): number {
    return Math.max(this.highestNumber, super.getMaxRankOrder());
  }

  override async onNewEntity(batch: T): Promise<void> {
    await super.onNewEntity(batch);
    batch.label = `${this.acquisitionLevel}#${batch.rankOrder}`;
    if (isNil(batch.taxonGroup?.id)) batch.taxonGroup = this.defaultTaxonGroup;
    if (isNil(batch.taxonName?.id)) batch.taxonName = this.defaultTaxonName;
  }

  override async openNewRowDetail(event?: Event): Promise<boolean> {
    if (!this.allowRowDetail || this.onNewRow.observed) return super.openNewRowDetail(event);
    const batch = await this.openDetailModal?.();
    if (!batch) return true;
    // Its measures may have brought it into the table already.
    const row = this.findRowByBatchGroup(batch);
    if (row) await this.updateEntityToTable(batch, row);
    else await this.addEntityToTable(batch);
    return true;
  }

  override async openRow(id: number | undefined, row: TableElement<T>): Promise<boolean> {
    if (!this.allowRowDetail || this.onOpenRow.observed) return super.openRow(id, row);
    const batch = await this.openDetailModal?.(this.prepareEntityToSave(this.toEntity(row, true)));
    if (batch) await this.updateEntityToTable(batch, row);
    return true;
  }

  /** No other species gets it. One that is given up again without a row gives its number back. */
  protected keepNumber(batch: T): void {
    this.highestNumber = Math.max(this.highestNumber, numberOf(batch));
  }

  findRowByBatchGroup(batch: T): TableElement<T> | undefined {
    return this.dataSource!.rows.find((row) => Batch.equals(this.toEntity(row), batch));
  }

  /** In the order in which they were added, whatever the user has sorted them by before. */
  override getSortedColumn(): MatSortable {
    return { id: 'id', start: 'asc', disableClear: true };
  }

  /** The scientific name was one of the former species. */
  private onTaxonGroupChange(group: ReferentialRef | null): void {
    const row = this.editedRow;
    if (!row || isNil(group?.id)) return;
    const former = this.chosenGroup?.row === row ? this.chosenGroup.id : group.id;
    this.chosenGroup = { row, id: group.id };
    if (group.id !== former) row.validator?.get('taxonName')?.reset();
    if (this.showTaxonNameColumn && row.validator?.get('taxonGroup')?.dirty) {
      void this.chooseOnlyName(row.validator, group);
    }
  }

  private async chooseOnlyName({ controls }: FormGroup, taxonGroup: ReferentialRef): Promise<void> {
    const onlyName = await findOnlyName(this.programs, this.programLabel, { taxonGroup });
    const isStillOpen = controls['taxonGroup'].value === taxonGroup && !controls['taxonName'].value;
    if (!onlyName || !isStillOpen) return;
    controls['taxonName'].setValue(onlyName);
    this.markForCheck();
  }
}

function numberOf({ rankOrder, label }: Batch): number {
  return Math.max(rankOrder ?? 0, Number(label?.split('#')[1]) || 0);
}
