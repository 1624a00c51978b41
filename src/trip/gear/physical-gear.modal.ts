import { Component, inject, Input, OnInit, viewChild } from '@angular/core';
import { AbstractControl } from '@angular/forms';
import { addIcons } from 'ionicons';
import { search } from 'ionicons/icons';
import { AppFormUtils } from '@core/form/app-form-utils';
import { createPromiseEventEmitter, emitPromiseEvent, messageOf } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { EditModal } from '@shared/modals/edit.modal';
import { SharedModule } from '@shared/shared.module';
import { PhysicalGear } from '@trip/model/physical-gear';
import { PhysicalGearForm } from './physical-gear.form';

const USED_GEAR = 'TRIP.PHYSICAL_GEAR.ERROR.CANNOT_CHANGE_USED_GEAR';

/** Adds or edits one gear of a trip. Its result is the `PhysicalGear`, or nothing when there is no change. */
@Component({
  selector: 'app-physical-gear-modal',
  templateUrl: './physical-gear.modal.html',
  imports: [PhysicalGearForm, SharedModule],
})
export class PhysicalGearModal extends EditModal implements OnInit {
  @Input() acquisitionLevel: string = AcquisitionLevelCodes.PHYSICAL_GEAR;
  /** Its label. */
  @Input() program?: string | null;
  @Input() disabled = false;
  @Input() isNew = false;
  @Input() value?: PhysicalGear;
  @Input() mobile = inject(LocalSettingsService).mobile;
  @Input() canEditRankOrder = false;
  /** Whether another gear of the trip has this number. */
  @Input() isRankOrderUsed: (rankOrder: number) => boolean = () => false;
  /** Whether operations use the gear. Their metiers belong to its type. */
  @Input() isUsed: () => Promise<boolean> = async () => false;
  /** Lets the opener answer the modal's questions. */
  @Input() onInit?: (modal: PhysicalGearModal) => void;

  /** Asks for a gear of an earlier trip. */
  readonly onCopyPreviousGearClick = createPromiseEventEmitter<PhysicalGear | null>();
  protected title = '';
  protected readonly edited = viewChild.required(PhysicalGearForm);

  constructor() {
    super();
    addIcons({ search });
  }

  get enabled(): boolean {
    return !this.disabled;
  }

  ngOnInit(): void {
    const form = this.edited();
    if (this.disabled) form.disable();
    if (this.canEditRankOrder) {
      form.form.controls['rankOrder'].addValidators((control) => this.checkRankOrder(control));
    }
    form.value = this.value ?? new PhysicalGear();
    this.title = this.computeTitle();
    this.onInit?.(this);
  }

  protected override focusFirstInput(): void {
    if (this.isNew && !this.mobile && !this.disabled) this.edited().focusFirstInput();
  }

  async copyPreviousGear(_event?: Event): Promise<void> {
    if (!this.onCopyPreviousGearClick.observed) return;
    try {
      const gear = await emitPromiseEvent(this.onCopyPreviousGearClick, 'copyPreviousGear');
      if (gear) this.paste(gear);
    } catch (error) {
      if (error !== 'CANCELLED') this.showError(error);
    }
  }

  /** False: the modal stays open, or had no change to give. */
  async save(_event?: Event): Promise<boolean> {
    const form = this.edited();
    if (form.disabled || this.loading()) return false;
    this.loading.set(true);
    form.error = null;
    try {
      await AppFormUtils.waitWhilePending(form);
      if (!form.valid) {
        form.showErrors();
        return false;
      }
      if (this.hasOtherType && (await this.isUsed())) throw USED_GEAR;
      const isChanged = this.isNew || form.dirty;
      return (await this.modalCtrl.dismiss(isChanged ? form.value : undefined)) && isChanged;
    } catch (error) {
      this.showError(error);
      return false;
    } finally {
      this.loading.set(false);
    }
  }

  override async cancel(event?: Event): Promise<void> {
    if (this.loading() || !(await this.saveIfDirtyAndConfirm(event))) return;
    await this.modalCtrl.dismiss();
  }

  /** True: the modal may close without a result. */
  async saveIfDirtyAndConfirm(event?: Event): Promise<boolean> {
    if (!this.edited().dirty) return true;
    const save = await Alerts.askSaveBeforeLeave(this.alertCtrl, this.translate, event);
    if (save) await this.save(event);
    return save === false;
  }

  private get hasOtherType(): boolean {
    return !this.isNew && this.edited().value.gear?.id !== this.value?.gear?.id;
  }

  private computeTitle(): string {
    return this.isNew || !this.value
      ? this.translate.instant('TRIP.PHYSICAL_GEAR.NEW.TITLE')
      : this.translate.instant('TRIP.PHYSICAL_GEAR.EDIT.TITLE', this.value);
  }

  /** Takes over what the gear is and how it measures. All else belongs to the earlier trip, or was typed here. */
  private paste({ gear, measurementValues, rankOrder }: PhysicalGear): void {
    const form = this.edited();
    const copy = form.value.clone();
    Object.assign(copy, { gear, measurementValues });
    if (this.canEditRankOrder && rankOrder) {
      copy.rankOrder = this.isRankOrderUsed(rankOrder) ? this.value?.rankOrder : rankOrder;
    }
    form.value = copy;
    form.markAsDirty();
  }

  private checkRankOrder({ value }: AbstractControl) {
    return value && this.isRankOrderUsed(value) ? { unique: true } : null;
  }

  private showError(error: unknown): void {
    console.error('[physical-gear-modal]', error);
    this.edited().error = messageOf(error);
  }
}
