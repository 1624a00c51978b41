import { booleanAttribute, Component, Input, OnInit, viewChild } from '@angular/core';
import { Dayjs } from 'dayjs';
import { Observable } from 'rxjs';
import { messageOf } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { TaxonGroup } from '@referential/model/taxon';
import { EditModal } from '@shared/modals/edit.modal';
import { SharedModule } from '@shared/shared.module';
import { Sample } from '@trip/model/sample';
import { SamplesTable } from '@trip/sample/samples.table';

/** The samples of one product, or of anything else. Its result is their list, or nothing. */
@Component({
  selector: 'app-samples-modal',
  templateUrl: './samples.modal.html',
  imports: [SamplesTable, SharedModule],
})
export class SamplesModal extends EditModal implements OnInit {
  @Input() acquisitionLevel: string = AcquisitionLevelCodes.SAMPLE;
  @Input() programLabel?: string | null;
  @Input() canEdit?: boolean;
  @Input() disabled?: boolean;
  @Input({ transform: booleanAttribute }) isNew = false;
  @Input() defaultSampleDate?: Dayjs;
  @Input() defaultTaxonGroup?: TaxonGroup | null;
  @Input() showTaxonGroup = true;
  @Input() showTaxonName = true;
  @Input() showLabel = false;
  /** Markup. */
  @Input() title = '';
  @Input() value?: Sample[] | null;
  /** It is known what is measured. */
  @Input() onReady?: (modal: SamplesModal) => void;

  protected readonly edited = viewChild.required(SamplesTable);

  get $pmfms(): Observable<DenormalizedPmfmStrategy[] | undefined> {
    return this.edited().$pmfms;
  }

  ngOnInit(): void {
    this.canEdit ??= !this.disabled;
    this.disabled = !this.canEdit || !!this.disabled;
    void this.show();
  }

  ready(): Promise<void> {
    return this.edited().ready();
  }

  async onSubmit(_event?: Event): Promise<void> {
    if (this.loading() || this.disabled) return;
    const table = this.edited();
    if (table.invalid) {
      table.error = 'COMMON.FORM.HAS_ERROR';
      table.editedRow?.validator?.markAllAsTouched();
      return;
    }
    this.loading.set(true);
    try {
      await table.save();
      await this.modalCtrl.dismiss(table.value ?? []);
    } catch (error) {
      console.error('[samples-modal]', error);
      table.error = messageOf(error);
    } finally {
      this.loading.set(false);
    }
  }

  private async show(): Promise<void> {
    this.edited().value = this.value ?? [];
    await this.ready();
    this.onReady?.(this);
  }
}
