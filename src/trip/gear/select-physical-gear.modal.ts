import { booleanAttribute, Component, inject, Input, viewChild } from '@angular/core';
import { ModalController } from '@ionic/angular';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { SharedModule } from '@shared/shared.module';
import { TableElement } from '@shared/table/table-element';
import { PhysicalGear } from '@trip/model/physical-gear';
import { PhysicalGearFilter } from '@trip/model/physical-gear-filter';
import { PhysicalGearService } from '@trip/services/physical-gear.service';
import { PhysicalGearTable } from './physical-gear.table';

/** Picks gears of a vessel's earlier trips. Its result is their list, or nothing when the user cancels. */
@Component({
  selector: 'app-select-physical-gear-modal',
  templateUrl: './select-physical-gear.modal.html',
  imports: [PhysicalGearTable, SharedModule],
})
export class SelectPhysicalGearModal {
  protected readonly gears = inject(PhysicalGearService);
  private readonly modalCtrl = inject(ModalController);

  /** Nothing is found without a vessel. */
  @Input() filter: PhysicalGearFilter = {};
  @Input() acquisitionLevel: string = AcquisitionLevelCodes.PHYSICAL_GEAR;
  /** Its label. */
  @Input() program?: string | null;
  @Input({ transform: booleanAttribute }) allowMultiple = false;

  readonly table = viewChild.required(PhysicalGearTable);

  async selectRow({ row }: { row?: TableElement<PhysicalGear> }): Promise<void> {
    if (!row) return;
    const { selection } = this.table();
    if (!this.allowMultiple) selection.clear();
    selection.select(row);
    if (!this.allowMultiple) await this.close();
  }

  hasSelection(): boolean {
    const count = this.table().selection.selected.length;
    return this.allowMultiple ? count > 0 : count === 1;
  }

  /** Stays open without a choice. */
  async close(_event?: Event): Promise<void> {
    if (!this.hasSelection()) return;
    const table = this.table();
    await this.modalCtrl.dismiss(table.selection.selected.map((row) => table.toEntity(row, true)));
  }

  async cancel(): Promise<void> {
    await this.modalCtrl.dismiss();
  }
}
