import { Component, Input, OnInit, signal, viewChild } from '@angular/core';
import { AppFormUtils } from '@core/form/app-form-utils';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { EditModal } from '@shared/modals/edit.modal';
import { SharedModule } from '@shared/shared.module';
import { Batch } from '@trip/model/batch';
import { BatchForm } from './batch.form';
import { titleOfBatch } from './batch-title';

/** Edits one species of a catch that is not sorted. Gives the `Batch`, or nothing. */
@Component({
  selector: 'app-batch-modal',
  templateUrl: './batch.modal.html',
  imports: [BatchForm, SharedModule],
})
export class BatchModal extends EditModal implements OnInit {
  @Input() value?: Batch;
  @Input() isNew = false;
  @Input() acquisitionLevel: string = AcquisitionLevelCodes.SORTING_BATCH;
  @Input() programLabel?: string | null;
  /** By default, the opposite of `disabled`. */
  @Input() canEdit?: boolean;
  /** Unless given, nothing can be changed. */
  @Input() disabled?: boolean;
  @Input() showTaxonGroup = true;
  @Input() showTaxonName = true;
  @Input() showIndividualCount = false;
  @Input() showTotalIndividualCount = false;
  @Input() showSampleBatch = false;

  protected readonly title = signal('');
  protected readonly edited = viewChild.required(BatchForm);

  ngOnInit(): void {
    const form = this.edited();
    this.canEdit ??= !this.disabled;
    this.disabled = !this.canEdit || (this.disabled ?? true);
    if (this.disabled) form.disable();
    form.value = this.value ?? new Batch();
    this.computeTitle();
  }

  computeTitle(batch = this.value): void {
    this.title.set(titleOfBatch(this.translate, batch ?? new Batch(), this.isNew || !batch));
  }

  async close(_event?: Event): Promise<void> {
    if (this.disabled) return this.cancel();
    if (this.loading()) return;
    const form = this.edited();
    if (form.invalid) {
      AppFormUtils.logFormErrors(form.form, '[batch-modal]');
      form.showErrors();
      form.error = 'COMMON.FORM.HAS_ERROR';
      return;
    }
    this.loading.set(true);
    await this.modalCtrl.dismiss(form.value);
  }
}
