/*
 * Wraps the vessel form in a modal and closes with the vessel once it has been saved. At the start
 * it picks the default status: the device's without network, else the host's, else the
 * configuration's. On save it hands the form to `NewVesselService` and stays open if nothing comes
 * back.
 */
import { Component, DestroyRef, inject, Input, OnInit, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { DateValue, isNotNil } from '@core/functions';
import { StatusIds } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { EditModal } from '@shared/modals/edit.modal';
import { SharedModule } from '@shared/shared.module';
import { NewVesselService } from './new-vessel.service';
import { VesselForm } from './vessel.form';

/** Creates one vessel, on the device when there is no network. Its result is the saved `Vessel`. */
@Component({
  selector: 'modal-vessel',
  templateUrl: './vessel.modal.html',
  imports: [SharedModule, VesselForm],
})
export class VesselModal extends EditModal implements OnInit {
  private readonly newVessels = inject(NewVesselService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly network = inject(NetworkService);

  @Input() defaultStatus?: number;
  @Input() canEditStatus = true;
  @Input() firstSeen?: DateValue | null;

  protected readonly edited = viewChild.required(VesselForm);

  get disabled(): boolean {
    return this.edited().disabled;
  }
  get enabled(): boolean {
    return this.edited().enabled;
  }

  ngOnInit(): void {
    this.enable();
    if (this.network.offline) {
      // On the device, vessels are temporary until the server has them.
      this.defaultStatus = StatusIds.TEMPORARY;
      this.canEditStatus = false;
    }
    // 0 counts as a status given by the host; only null or undefined falls back to the
    // configuration.
    if (isNotNil(this.defaultStatus)) this.edited().defaultStatus = this.defaultStatus;
    else this.followDefaultStatus();
  }

  async onSave(_event?: Event): Promise<void> {
    // Set before the first `await`, `loading` makes a second call return while the first is still
    // running.
    if (this.loading()) return;
    this.loading.set(true);
    try {
      const saved = await this.newVessels.save(this.edited());
      if (saved) await this.modalCtrl.dismiss(saved);
    } finally {
      this.loading.set(false);
    }
  }

  enable(): void {
    this.edited().enable();
  }

  disable(): void {
    this.edited().disable();
  }

  /**
   * Stays subscribed until the modal is destroyed, so a later configuration value also reaches the
   * form.
   */
  private followDefaultStatus(): void {
    this.newVessels.defaultStatus$
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe((status) => (this.edited().defaultStatus = status));
  }
}
