import { Component, DestroyRef, inject, Input, OnInit, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ModalController } from '@ionic/angular/modal-controller';
import { DateValue, isNotNil } from '@core/functions';
import { StatusIds } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { SharedModule } from '@shared/shared.module';
import { NewVesselService } from './new-vessel.service';
import { VesselForm } from './vessel.form';

/** Creates one vessel, on the device when there is no network. Its result is the saved `Vessel`. */
@Component({
  selector: 'modal-vessel',
  templateUrl: './vessel.modal.html',
  imports: [SharedModule, VesselForm],
})
export class VesselModal implements OnInit {
  private readonly newVessels = inject(NewVesselService);
  private readonly modalCtrl = inject(ModalController);
  private readonly destroyRef = inject(DestroyRef);
  private readonly network = inject(NetworkService);

  @Input() defaultStatus?: number;
  @Input() canEditStatus = true;
  @Input() firstSeen?: DateValue | null;

  readonly loading = signal(false);
  private readonly form = viewChild.required(VesselForm);

  get disabled(): boolean {
    return this.form().disabled;
  }
  get enabled(): boolean {
    return this.form().enabled;
  }

  ngOnInit(): void {
    this.enable();
    if (this.network.offline) {
      // On the device, vessels are temporary until the server has them.
      this.defaultStatus = StatusIds.TEMPORARY;
      this.canEditStatus = false;
    }
    if (isNotNil(this.defaultStatus)) this.form().defaultStatus = this.defaultStatus;
    else this.followDefaultStatus();
  }

  async onSave(_event?: Event): Promise<void> {
    if (this.loading()) return;
    this.loading.set(true);
    try {
      const saved = await this.newVessels.save(this.form());
      if (saved) await this.modalCtrl.dismiss(saved);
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

  private followDefaultStatus(): void {
    this.newVessels.defaultStatus$
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe((status) => (this.form().defaultStatus = status));
  }
}
