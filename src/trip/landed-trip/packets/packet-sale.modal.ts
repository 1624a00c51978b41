import { Component, Input, viewChild } from '@angular/core';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { SharedModule } from '@shared/shared.module';
import { Packet } from '@trip/model/packet';
import { FormModal } from '../form.modal';
import { PacketSaleForm } from './packet-sale.form';

/** The sales of one record of packets. Its result is the packet with its new lines, or nothing. */
@Component({
  selector: 'app-packet-sale-modal',
  templateUrl: './packet-sale.modal.html',
  imports: [PacketSaleForm, SharedModule],
})
export class PacketSaleModal extends FormModal<Packet> {
  @Input() packet!: Packet;
  @Input() packetSalePmfms?: DenormalizedPmfmStrategy[] | null;

  protected readonly edited = viewChild.required(PacketSaleForm);

  updateTitle(): void {
    const { rankOrder } = this.packet;
    this.title.set(this.translate.instant('PACKET.SALE.TITLE', { rankOrder }));
  }

  protected fillForm(): void {
    const form = this.edited();
    form.packetSalePmfms = this.packetSalePmfms;
    form.value = Packet.fromObject(this.packet);
  }
}
