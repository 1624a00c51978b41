import { booleanAttribute, Component, Input, OnInit, signal, viewChild } from '@angular/core';
import { escapeHtmlParameters } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { EditModal } from '@shared/modals/edit.modal';
import { SharedModule } from '@shared/shared.module';
import { BatchGroup } from '@trip/model/batch-group';
import { BatchUtils } from '@trip/model/batch-utils';
import { SubBatch } from '@trip/model/sub-batch';
import { SubBatchForm } from './sub-batch.form';

/** Adds or edits one individual. Its result is the `SubBatch`, or nothing when there is no change. */
@Component({
  selector: 'app-sub-batch-modal',
  templateUrl: './sub-batch.modal.html',
  imports: [SharedModule, SubBatchForm],
})
export class SubBatchModal extends EditModal implements OnInit {
  @Input() value = new SubBatch();
  @Input({ transform: booleanAttribute }) isNew = false;
  @Input({ transform: booleanAttribute }) disabled = false;
  @Input() programLabel?: string | null;
  @Input() gearId?: number | null;
  @Input() acquisitionLevel: string = AcquisitionLevelCodes.SORTING_BATCH_INDIVIDUAL;
  @Input() availableParents: BatchGroup[] = [];
  @Input() qvPmfm?: DenormalizedPmfmStrategy;
  @Input({ transform: booleanAttribute }) showParent = true;
  @Input({ transform: booleanAttribute }) showTaxonName = true;
  @Input({ transform: booleanAttribute }) showIndividualCount = false;

  protected readonly title = signal('');
  protected readonly edited = viewChild.required(SubBatchForm);

  ngOnInit(): void {
    const form = this.edited();
    form.availableParents = this.availableParents;
    form.value = this.value;
    if (!this.disabled) form.enable();
    this.showTitle(this.value);
  }

  protected showTitle(subBatch: SubBatch): void {
    const params = escapeHtmlParameters({ label: BatchUtils.parentToString(subBatch) });
    this.title.set(
      this.isNew
        ? this.translate.instant('TRIP.SUB_BATCH.NEW.TITLE')
        : this.translate.instant('TRIP.SUB_BATCH.EDIT.TITLE', params),
    );
  }

  async close(_event?: Event): Promise<void> {
    const form = this.edited();
    if (this.loading() || form.loading) return;
    if (!this.disabled && form.invalid) {
      form.error = 'COMMON.FORM.HAS_ERROR';
      form.markAsTouched({ emitEvent: true });
      return;
    }
    this.loading.set(true);
    const isChanged = !this.disabled && (this.isNew || form.dirty);
    await this.modalCtrl.dismiss(isChanged ? form.value : undefined);
  }
}
