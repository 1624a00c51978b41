import { booleanAttribute, Component, EventEmitter, Input, OnInit, Output } from '@angular/core';
import { getFromModal } from '@app/open-modal';
import { PromiseEvent } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { InMemoryMeasurementsTable } from '@data/measurement/in-memory-measurements.table';
import { PmfmColumnComponent } from '@data/measurement/pmfm-column.component';
import { InMemoryEntitiesService } from '@shared/table/in-memory-entities.service';
import { ShowsColumn } from '@shared/table/shows-column';
import { TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { PhysicalGear } from '@trip/model/physical-gear';
import { PhysicalGearFilter } from '@trip/model/physical-gear-filter';
import type { PhysicalGearModal } from './physical-gear.modal';

/** The gears of a trip, each edited in a modal. Of what is measured on them, it shows what is mandatory. */
@Component({
  selector: 'app-physicalgears-table',
  templateUrl: './physical-gear.table.html',
  imports: [PmfmColumnComponent, TABLE_IMPORTS],
})
export class PhysicalGearTable
  extends InMemoryMeasurementsTable<PhysicalGear, PhysicalGearFilter>
  implements OnInit
{
  @Input({ transform: booleanAttribute }) canEdit = true;
  /** Whether operations use one of the gears. */
  @Input() areUsed: (gears: readonly PhysicalGear[]) => Promise<boolean> = async () => false;

  /** Asks the host for a gear of an earlier trip, on behalf of the modal. */
  @Output() readonly onSelectPreviousGear = new EventEmitter<PromiseEvent<PhysicalGear | null>>();

  constructor() {
    super(
      PhysicalGear,
      new InMemoryEntitiesService<PhysicalGear, PhysicalGearFilter>(PhysicalGear),
      null,
      {
        reservedStartColumns: ['gear'],
        reservedEndColumns: ['comments'],
        mapPmfms: (pmfms) => pmfms.filter(({ required }) => required),
      },
    );
    this.i18nColumnPrefix = 'TRIP.PHYSICAL_GEAR.LIST.';
    this.acquisitionLevel = AcquisitionLevelCodes.PHYSICAL_GEAR;
    this.setShowColumn('actions', false);
  }

  @Input({ transform: booleanAttribute })
  @ShowsColumn('select')
  declare showSelectColumn: boolean;

  override get sortActive(): string | undefined {
    const column = super.sortActive;
    return column === 'gear' ? 'gear.label' : column;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.disabled = !this.canEdit;
  }

  override async openNewRowDetail(event?: Event): Promise<boolean> {
    if (!this.allowRowDetail || this.onNewRow.observed) return super.openNewRowDetail(event);
    const gear = await this.openDetailModal();
    if (gear) await this.addEntityToTable(gear);
    return true;
  }

  override async openRow(
    id: number | undefined,
    row: TableElement<PhysicalGear>,
  ): Promise<boolean> {
    if (!this.allowRowDetail || this.onOpenRow.observed) return super.openRow(id, row);
    const gear = await this.openDetailModal(row);
    if (gear) await this.updateEntityToTable(gear, row);
    return true;
  }

  /** Gives the gear that was added or changed, if any. */
  async openDetailModal(row?: TableElement<PhysicalGear>): Promise<PhysicalGear | undefined> {
    const value = row ? this.toEntity(row, true) : new PhysicalGear();
    if (!row) await this.onNewEntity(value);
    const componentProps: Partial<PhysicalGearModal> = {
      program: this.programLabel,
      acquisitionLevel: this.acquisitionLevel!,
      disabled: this.disabled,
      value,
      isNew: !row,
      canEditRankOrder: this.canEditRankOrder,
      isRankOrderUsed: (rankOrder) => this.existsRankOrder(rankOrder, row),
      isUsed: () => this.areUsed([value]),
      onInit: (modal) => this.passOnQuestions(modal),
    };
    const data = await getFromModal<unknown>(
      this.modalCtrl,
      () => import('./physical-gear.modal').then((m) => m.PhysicalGearModal),
      { componentProps, backdropDismiss: false },
    );
    return data instanceof PhysicalGear ? data : undefined;
  }

  private passOnQuestions({ onCopyPreviousGearClick }: PhysicalGearModal): void {
    if (!this.onSelectPreviousGear.observed) return;
    onCopyPreviousGearClick.subscribe((question) => this.onSelectPreviousGear.emit(question));
  }
}
