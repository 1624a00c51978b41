import { Component, Input, viewChild } from '@angular/core';
import { SharedModule } from '@shared/shared.module';
import { Packet } from '@trip/model/packet';
import { FormModal } from '../form.modal';
import { PacketForm } from './packet.form';

/** What one record of packets holds. Its result is the packet with its new values, or nothing. */
@Component({
  selector: 'app-packet-modal',
  templateUrl: './packet.modal.html',
  imports: [PacketForm, SharedModule],
})
export class PacketModal extends FormModal<Packet> {
  @Input() packet!: Packet;

  protected readonly edited = viewChild.required(PacketForm);

  updateTitle(): void {
    const { rankOrder } = this.packet;
    this.title.set(this.translate.instant('PACKET.COMPOSITION.TITLE', { rankOrder }));
  }

  protected fillForm(): void {
    this.edited().value = Packet.fromObject(this.packet);
  }
}
