import {
  AfterViewInit,
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  inject,
  Input,
  viewChild,
} from '@angular/core';
import { ModalController } from '@ionic/angular';
import { isNotNil } from '@core/functions';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { SharedModule } from '@shared/shared.module';
import { TableElement } from '@shared/table/table-element';
import { Landing } from '@trip/model/landing';
import { LandingFilter } from '@trip/model/landing-filter';
import { LandingsTable } from './landings.table';

/** Asks for the vessel of a new landing. Its result is a list of `VesselSnapshot`, or nothing when the user cancels. */
@Component({
  selector: 'app-select-vessel-modal',
  templateUrl: './select-vessel.modal.html',
  imports: [LandingsTable, SharedModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SelectVesselModal implements AfterViewInit {
  /** Chooses the recent landings whose vessels are offered first. */
  @Input() landingFilter: LandingFilter = {};
  @Input({ transform: booleanAttribute }) allowMultiple = false;
  @Input({ transform: booleanAttribute }) allowAddNewVessel = true;
  @Input({ transform: booleanAttribute }) showVesselTypeColumn = false;

  readonly landingsTable = viewChild.required(LandingsTable);
  private readonly modalCtrl = inject(ModalController);

  ngAfterViewInit(): void {
    void this.landingsTable().setFilter(this.landingFilter, { emitEvent: true });
  }

  async selectRow({ row }: { row?: TableElement<Landing> }): Promise<void> {
    const vessels = [row?.currentData.vesselSnapshot].filter(isNotNil);
    await this.modalCtrl.dismiss(vessels.map((vessel) => VesselSnapshot.fromObject(vessel)));
  }

  async cancel(): Promise<void> {
    await this.modalCtrl.dismiss();
  }
}
