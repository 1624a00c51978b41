import { Component, inject, Input, OnInit } from '@angular/core';
import { TypedNumberPipe } from '@core/pipes/number.pipes';
import { getFromModal } from '@app/open-modal';
import { getMaxRankOrder } from '@data/model/rank-order';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { AppInMemoryTable } from '@shared/table/app-in-memory-table';
import { RESERVED_END_COLUMNS, RESERVED_START_COLUMNS } from '@shared/table/app-table';
import { InMemoryEntitiesService } from '@shared/table/in-memory-entities.service';
import { isSameValue } from '@shared/table/same-value';
import { NEW_ROW_ID, TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { isSameParent } from '@trip/model/group-parent';
import { Packet } from '@trip/model/packet';
import { countPacketSales } from '@trip/model/packet-sales';
import { PacketFilter, PacketUtils } from '@trip/model/packet-utils';
import { SaleProductUtils } from '@trip/model/sale-product-utils';
import { ConfirmOutsideDirective } from '../confirm-outside.directive';
import { fillParent, isComplete, parentField, Parents, shorten } from '../parent-field';
import type { PacketSaleModal } from './packet-sale.modal';
import { PacketValidatorService } from './packet-validator.service';
import type { PacketModal } from './packet.modal';

type Row = TableElement<Packet>;

/** The packets that a trip has landed, by effort. What they hold and how they were sold has modals. */
@Component({
  selector: 'app-packets-table',
  templateUrl: './packets.table.html',
  styles: '.missing { color: var(--app-error-color); }',
  imports: [ConfirmOutsideDirective, TABLE_IMPORTS, TypedNumberPipe],
})
export class PacketsTable extends AppInMemoryTable<Packet, PacketFilter> implements OnInit {
  /** Those that packets can come from. */
  @Input() $parents?: Parents;
  /** How they are shown. */
  @Input({ required: true }) parentAttributes!: string[];
  /** What the program asks about sales, which can't be edited before that is known. */
  @Input() packetSalePmfms?: DenormalizedPmfmStrategy[] | null;

  protected readonly newRowId = NEW_ROW_ID;
  protected readonly isComplete = isComplete;
  protected readonly isSameParent = isSameParent as (a: unknown, b: unknown) => boolean;
  protected readonly countPacketSales = countPacketSales;

  constructor() {
    super(
      [
        ...RESERVED_START_COLUMNS,
        'parent',
        'rankOrder',
        'number',
        'weight',
        ...RESERVED_END_COLUMNS,
      ],
      Packet,
      new InMemoryEntitiesService<Packet, PacketFilter>(Packet, {
        filterFnFactory: PacketFilter.searchFilter,
      }),
      inject(PacketValidatorService),
      { suppressErrors: true, onRowCreated: (row) => this.onRowCreated(row) },
    );
    this.i18nColumnPrefix = 'PACKET.LIST.';
    this.inlineEdition = true;
    this.confirmBeforeDelete = true;
    this.defaultPageSize = -1;
  }

  @Input()
  set parentFilter(filter: PacketFilter | null | undefined) {
    void this.setFilter(filter);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const field = parentField(this.$parents, this.parentAttributes);
    const parent = this.registerAutocompleteField('parent', field);
    if (this.mobile) shorten(parent);
  }

  getComposition(row: Row): string {
    return PacketUtils.getComposition({ composition: this.fieldOf(row, 'composition') });
  }

  async onCompositionClick(event: Event, row: Row): Promise<void> {
    event.stopPropagation();
    const componentProps: Partial<PacketModal> = {
      packet: this.dataSource!.toEntity(row),
      canEdit: this.enabled,
    };
    const data = await getFromModal<Packet>(
      this.modalCtrl,
      () => import('./packet.modal').then((m) => m.PacketModal),
      { componentProps, backdropDismiss: false, cssClass: 'modal-large' },
    );
    if (data && this.patchRow(row, data)) this.updateSaleProducts(row);
  }

  async openPacketSale(event: Event, row: Row): Promise<void> {
    event.stopPropagation();
    if (!this.confirmEditCreate(undefined, row)) return;
    const componentProps: Partial<PacketSaleModal> = {
      packet: this.dataSource!.toEntity(row),
      packetSalePmfms: this.packetSalePmfms,
      canEdit: this.enabled,
    };
    const data = await getFromModal<Packet>(
      this.modalCtrl,
      () => import('./packet-sale.modal').then((m) => m.PacketSaleModal),
      { componentProps, backdropDismiss: false, cssClass: 'modal-large' },
    );
    if (data) this.patchRow(row, { saleProducts: data.saleProducts });
  }

  /** `row.currentData` would build the value of the whole form again for each cell. */
  protected fieldOf<K extends keyof Packet>({ validator }: Row, field: K): Packet[K] {
    return validator?.controls[field]?.value;
  }

  protected parentToString(row: Row): string {
    // A new effort has no number yet.
    const parent = this.fieldOf(row, 'parent');
    return parent
      ? this.autocompleteFields['parent'].displayWith!(parent)
      : this.translate.instant('TRIP.LANDED_CATCH.NO_OPERATION_GROUP');
  }

  /** Behind the packets of other efforts, too. */
  private onRowCreated(row: Row): void {
    fillParent(row, this.filter, this.$parents);
    const shown = this.dataSource!.rows.map(({ currentData }) => currentData);
    const rankOrder = getMaxRankOrder([...shown, ...(this.value ?? [])]) + 1;
    row.validator?.patchValue({ rankOrder });
  }

  /** Its sales follow what packets hold now; what was typed of them stays. */
  private updateSaleProducts(row: Row): void {
    const packet = this.dataSource!.toEntity(row);
    if (!packet.saleProducts.length) return;
    try {
      const saleProducts = SaleProductUtils.updateAggregatedSaleProducts(packet);
      this.patchRow(row, { saleProducts });
    } catch (error) {
      // They stay as they are stored.
      this.setError(error);
    }
  }

  /** False: they were only looked at. */
  private patchRow(row: Row, values: Partial<Packet>): boolean {
    const before = this.dataSource!.toEntity(row);
    const after = Packet.fromObject({ ...before, ...values });
    // Dialogs compute more than is stored.
    if (isSameValue(after.asObject(), before.asObject())) return false;
    const { validator } = row;
    validator?.patchValue(values);
    validator?.markAsDirty();
    this.markAsDirty();
    this.markForCheck();
    return true;
  }
}
