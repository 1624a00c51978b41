/*
 * Shows batches held in memory as rows and hands their editing to a modal. The base class calls
 * openDetailModal with the batch of a row, or with none for a new one. The modal receives that
 * batch along with the table's current settings, and what it returns goes back to the base class.
 */
import { Component } from '@angular/core';
import { askInModal, openModal } from '@app/open-modal';
import { PmfmColumnComponent } from '@data/measurement/pmfm-column.component';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { PmfmUtils } from '@referential/model/pmfm-utils';
import { InMemoryEntitiesService } from '@shared/table/in-memory-entities.service';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { Batch } from '@trip/model/batch';
import type { BatchModal } from '../group-modal/batch.modal';
import { BaseBatchesTable } from './base-batches.table';

/** The species of a catch that is not sorted: a row each, edited in a modal. */
@Component({
  selector: 'app-batches-table',
  templateUrl: './batches.table.html',
  imports: [PmfmColumnComponent, TABLE_IMPORTS],
})
export class BatchesTable extends BaseBatchesTable<Batch> {
  constructor() {
    // Weight columns are removed through mapPmfms, while the values themselves stay in the
    // batches.
    super(Batch, new InMemoryEntitiesService<Batch>(Batch, { equals: Batch.equals }), null, {
      reservedStartColumns: ['taxonGroup', 'taxonName'],
      reservedEndColumns: ['comments'],
      mapPmfms: withoutWeights,
    });
    this.i18nColumnPrefix = 'TRIP.BATCH.TABLE.';
    this.showCommentsColumn = false;
    // The modal numbers a new species before it has a row.
    this.canEditRankOrder = true;
  }

  protected prepareEntityToSave(batch: Batch): Batch {
    return batch;
  }

  protected override async openDetailModal(batch?: Batch): Promise<Batch | undefined> {
    const data = await askInModal(() => this.openModalFor(batch));
    // Anything other than a Batch, such as no data after a cancel, counts as no change.
    return data instanceof Batch ? data : undefined;
  }

  private async openModalFor(batch: Batch | undefined): Promise<HTMLIonModalElement> {
    const value = batch ?? new Batch();
    // Has to finish before the modal is given the value, so that it opens with the label and rank
    // already set.
    if (!batch) await this.onNewEntity(value);
    const componentProps: Partial<BatchModal> = {
      value,
      isNew: !batch,
      disabled: this.disabled,
      acquisitionLevel: this.acquisitionLevel!,
      programLabel: this.programLabel,
      showTaxonGroup: this.showTaxonGroupColumn,
      showTaxonName: this.showTaxonNameColumn,
    };
    // The class is imported on demand, and only its type at the top, so the modal's code loads at
    // the first opening. A click on the backdrop doesn't close it, which protects what was typed.
    return openModal(
      this.modalCtrl,
      () => import('../group-modal/batch.modal').then((m) => m.BatchModal),
      { componentProps, backdropDismiss: false, cssClass: 'modal-large' },
    );
  }
}

/** They are in the modal, which knows how a batch was weighed. */
function withoutWeights(pmfms: DenormalizedPmfmStrategy[]): DenormalizedPmfmStrategy[] {
  // Of a measured weight and a size, only the size keeps a column.
  return pmfms.filter((pmfm) => !PmfmUtils.isWeight(pmfm));
}
