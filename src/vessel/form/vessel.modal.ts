import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  inject,
  Input,
  OnInit,
  signal,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ModalController } from '@ionic/angular/modal-controller';
import { ConfigService } from '@core/config/config.service';
import { CoreConfigOptions } from '@core/config/core-config-options';
import { AppFormUtils } from '@core/form/app-form-utils';
import { isNotNil, isNotNilOrBlank, messageOf } from '@core/functions';
import { SharedModule } from '@shared/shared.module';
import { Vessel } from '@vessel/model/vessel';
import { VesselService } from '@vessel/services/vessel.service';
import { VesselForm } from './vessel.form';

/** Creates one vessel, on the device when there is no network. Its result is the saved `Vessel`. */
@Component({
  selector: 'modal-vessel',
  templateUrl: './vessel.modal.html',
  imports: [SharedModule, VesselForm],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class VesselModal implements OnInit {
  private readonly vesselService = inject(VesselService);
  private readonly configService = inject(ConfigService);
  private readonly modalCtrl = inject(ModalController);
  private readonly destroyRef = inject(DestroyRef);

  @Input() defaultStatus?: number;
  @Input() canEditStatus = true;

  readonly loading = signal(false);
  private readonly form = viewChild.required(VesselForm);

  get disabled(): boolean {
    return this.form().disabled;
  }
  get enabled(): boolean {
    return this.form().enabled;
  }
  get valid(): boolean {
    return this.form().valid;
  }

  ngOnInit(): void {
    this.enable();
    if (isNotNil(this.defaultStatus)) this.form().defaultStatus = this.defaultStatus;
    else this.followDefaultStatus();
  }

  async onSave(_event?: Event): Promise<void> {
    console.debug('[vessel-modal] Saving new vessel...');
    const form = this.form();
    if (form.disabled || this.loading()) return;
    this.loading.set(true);
    try {
      await AppFormUtils.waitWhilePending(form);
      if (!form.valid) {
        form.markAsTouched({ emitEvent: true });
        AppFormUtils.logFormErrors(form.form, '[vessel-modal] ');
        return;
      }
      await this.save(form);
    } finally {
      this.loading.set(false);
    }
  }

  cancel(): void {
    if (!this.loading()) void this.modalCtrl.dismiss();
  }

  enable(): void {
    this.form().enable();
  }

  disable(): void {
    this.form().disable();
  }

  private async save(form: VesselForm): Promise<void> {
    const vessel = Vessel.fromObject({ ...form.value });
    form.disable();
    try {
      const saved = await this.vesselService.save(vessel);
      await this.modalCtrl.dismiss(saved);
      form.error = null;
    } catch (error) {
      form.error = messageOf(error);
      form.enable();
    }
  }

  private followDefaultStatus(): void {
    this.configService.config.pipe(takeUntilDestroyed(this.destroyRef)).subscribe((config) => {
      const status = config.properties[CoreConfigOptions.VESSEL_DEFAULT_STATUS.key];
      if (isNotNilOrBlank(status)) this.form().defaultStatus = Number(status);
    });
  }
}
