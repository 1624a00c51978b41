import { Component, DestroyRef, inject, Input, OnInit, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { addIcons } from 'ionicons';
import { arrowForward } from 'ionicons/icons';
import { debounceTime, merge } from 'rxjs';
import { AppFormUtils } from '@core/form/app-form-utils';
import { FormUpdateOptions } from '@core/form/child-form';
import { messageOf } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { TaxonGroup } from '@referential/model/taxon';
import { EditModal } from '@shared/modals/edit.modal';
import { SharedModule } from '@shared/shared.module';
import { BatchGroup } from '@trip/model/batch-group';
import { BatchGroupForm } from './batch-group.form';
import { titleOfBatch } from './batch-title';

const TITLE_DELAY = 500;
const PENDING_TIMEOUT = 2000;

/** Edits a species of the catch where its table has no room for it. Gives the `BatchGroup`, or nothing. */
@Component({
  selector: 'app-batch-group-modal',
  templateUrl: './batch-group.modal.html',
  imports: [BatchGroupForm, SharedModule],
})
export class BatchGroupModal extends EditModal implements OnInit {
  private readonly destroyRef = inject(DestroyRef);

  @Input() value?: BatchGroup;
  @Input() isNew?: boolean;
  @Input() disabled = false;
  @Input() acquisitionLevel: string = AcquisitionLevelCodes.SORTING_BATCH;
  @Input() programLabel?: string | null;
  @Input() gearId?: number | null;
  @Input() showTaxonGroup = true;
  @Input() showTaxonName = true;
  @Input() availableTaxonGroups?: TaxonGroup[];
  @Input() taxonGroupsNoWeight?: string[];
  @Input() qvPmfm?: DenormalizedPmfmStrategy;
  /** Edits the individuals of the species. Gives it with their new number, or nothing when the user gives up. */
  @Input() openSubBatchesModal?: (group: BatchGroup) => Promise<BatchGroup | undefined>;
  /** True: deleted, with its individuals. */
  @Input() onDelete?: (event: Event, group: BatchGroup) => Promise<boolean | undefined>;

  data!: BatchGroup;
  readonly $title = signal('');
  protected readonly edited = viewChild.required(BatchGroupForm);
  /** A new species has to be in the table before it can have individuals. */
  private isAddedForMeasures = false;

  constructor() {
    super();
    addIcons({ arrowForward });
  }

  get form(): BatchGroupForm {
    return this.edited();
  }
  get pending(): boolean {
    return this.form.pending;
  }
  get enabled(): boolean {
    return !this.disabled;
  }

  ngOnInit(): void {
    this.isNew ??= !this.value;
    this.data = this.value ?? new BatchGroup();
    if (this.disabled) this.disable();
    this.form.value = this.data;
    this.computeTitle();
    const { taxonGroup, taxonName } = this.form.form.controls;
    merge(taxonGroup.valueChanges, taxonName.valueChanges)
      .pipe(debounceTime(TITLE_DELAY), takeUntilDestroyed(this.destroyRef))
      .subscribe(() => this.computeTitle(this.form.value));
  }

  protected override focusFirstInput(): void {
    if (this.isNew && this.enabled) this.form.focusFirstInput();
  }

  enable(options?: FormUpdateOptions): void {
    this.disabled = false;
    this.form.enable(options);
  }

  disable(options?: FormUpdateOptions): void {
    this.disabled = true;
    this.form.disable(options);
  }

  computeTitle(group = this.data): void {
    this.$title.set(titleOfBatch(this.translate, group, !!this.isNew));
  }

  override async cancel(event?: Event): Promise<void> {
    if (this.loading()) return;
    if (this.enabled && this.dirty) {
      const save = await Alerts.askSaveBeforeLeave(this.alertCtrl, this.translate, event);
      if (save === undefined) return;
      if (save) {
        await this.close(event);
        return;
      }
      if (!(await this.removeAdded())) return;
    }
    await this.modalCtrl.dismiss();
  }

  /** What is missing may be typed later, unless the options say otherwise. Gives nothing while the modal stays open. */
  async close(
    _event?: Event,
    options?: { allowInvalid?: boolean },
  ): Promise<BatchGroup | undefined> {
    if (this.disabled) {
      await this.modalCtrl.dismiss();
      return undefined;
    }
    const group = await this.save(options);
    if (group) await this.modalCtrl.dismiss(this.isNew || this.dirty ? group : undefined);
    return group;
  }

  async save(options?: { allowInvalid?: boolean }): Promise<BatchGroup | undefined> {
    if (this.loading() || this.disabled) return undefined;
    this.loading.set(true);
    const { form } = this;
    try {
      await AppFormUtils.waitWhilePending(form, { timeout: PENDING_TIMEOUT });
      const group = form.value;
      const isAccepted = form.valid || (options?.allowInvalid !== false && !form.hasWrongValue);
      if (!isAccepted || !group.hasTaxonNameOrGroup) {
        form.logFormErrors('[batch-group-modal]');
        form.markAsTouched({ emitEvent: true });
        form.error = 'COMMON.FORM.HAS_ERROR';
        return undefined;
      }
      form.error = null;
      this.data = group;
      return group;
    } finally {
      this.loading.set(false);
    }
  }

  async delete(event: Event): Promise<void> {
    if (this.disabled || !this.onDelete) return;
    const isDeleted = await this.onDelete(event, this.data);
    if (isDeleted && !event.defaultPrevented) await this.modalCtrl.dismiss();
  }

  async onShowSubBatchesButtonClick(_event?: Event): Promise<void> {
    if (!this.openSubBatchesModal) return;
    const group = this.disabled ? this.data : await this.save();
    if (!group) return;
    try {
      this.isAddedForMeasures ||= !!this.isNew;
      const measured = await this.openSubBatchesModal(group);
      if (measured && this.enabled) this.showCount(measured.observedIndividualCount ?? 0);
    } catch (error) {
      console.error('[batch-group-modal]', error);
      this.form.error = messageOf(error);
    }
  }

  private showCount(count: number): void {
    this.data.observedIndividualCount = count;
    this.form.observedIndividualCount = count;
    this.form.hasIndividualMeasure = count > 0;
    this.form.markAsDirty();
  }

  /** False: the user wants to keep the species after all. */
  private async removeAdded(): Promise<boolean> {
    if (!this.isAddedForMeasures || !this.onDelete) return true;
    return (await this.onDelete(new Event('cancel'), this.data)) === true;
  }
}
