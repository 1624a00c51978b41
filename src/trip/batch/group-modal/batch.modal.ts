import { Component, inject, Input, OnInit, signal, viewChild } from '@angular/core';
import { ModalController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { AppFormUtils } from '@core/form/app-form-utils';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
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
export class BatchModal implements OnInit {
  private readonly modalCtrl = inject(ModalController);
  private readonly translate = inject(TranslateService);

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

  readonly loading = signal(false);
  protected readonly title = signal('');
  private readonly form = viewChild.required(BatchForm);

  get dirty(): boolean {
    return this.form().dirty;
  }
  get valid(): boolean {
    return this.form().valid;
  }
  get invalid(): boolean {
    return this.form().invalid;
  }

  ngOnInit(): void {
    const form = this.form();
    this.canEdit ??= !this.disabled;
    this.disabled = !this.canEdit || (this.disabled ?? true);
    if (this.disabled) form.disable();
    form.value = this.value ?? new Batch();
    this.computeTitle();
  }

  computeTitle(batch = this.value): void {
    this.title.set(titleOfBatch(this.translate, batch ?? new Batch(), this.isNew || !batch));
  }

  async cancel(): Promise<void> {
    await this.modalCtrl.dismiss();
  }

  async close(_event?: Event): Promise<void> {
    if (this.disabled) return this.cancel();
    if (this.loading()) return;
    const form = this.form();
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
