import { Component, inject, Input } from '@angular/core';
import { PmfmIds } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { SharedModule } from '@shared/shared.module';
import { Packet } from '@trip/model/packet';
import { readPacketSales, writePacketSales } from '@trip/model/packet-sales';
import { Product } from '@trip/model/product';
import { SaleProduct } from '@trip/model/sale-product';
import { SaleLinesForm, SaleNumberField, SaleTotal } from '../sale-lines.form';
import { PacketValidatorService } from './packet-validator.service';

/** How packets were sold, whatever species they hold. */
@Component({
  selector: 'app-packet-sale-form',
  templateUrl: '../sale-lines.form.html',
  styleUrl: '../sale-lines.form.scss',
  imports: [SharedModule],
})
export class PacketSaleForm extends SaleLinesForm<Packet> {
  /** What the program asks about a sale. */
  @Input() packetSalePmfms?: DenormalizedPmfmStrategy[] | null;

  protected readonly saleTypeLabel = 'PACKET.SALE.SALE_TYPE';

  constructor() {
    super(new Packet(), inject(PacketValidatorService));
  }

  protected readLines(packet: Packet): SaleProduct[] {
    return readPacketSales(packet);
  }

  protected writeLines(lines: SaleProduct[]): Product[] {
    return writePacketSales(this.sold, lines);
  }

  protected listTotals(): SaleTotal[] {
    const { number, weight } = this.sold;
    return [
      { label: 'PACKET.NUMBER', value: number },
      { label: 'PACKET.WEIGHT', value: weight },
    ];
  }

  protected listFields(): SaleNumberField[] {
    const { packetSalePmfms: pmfms } = this;
    const { AVERAGE_PRICE_WEI, TOTAL_PRICE } = PmfmIds;
    return [
      { name: 'subgroupCount', label: 'PACKET.NUMBER', integer: true },
      { name: 'weight', label: 'PACKET.LIST.WEIGHT', readonly: true },
      this.priceField('averagePackagingPrice', 'AVG_PACKAGING_PRICE', AVERAGE_PRICE_WEI, pmfms),
      this.priceField('totalPrice', 'TOTAL_PRICE', TOTAL_PRICE, pmfms),
    ];
  }
}
