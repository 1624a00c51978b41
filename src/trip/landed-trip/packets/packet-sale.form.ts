import { Component, inject, Input } from '@angular/core';
import { PmfmIds } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Packet } from '@trip/model/packet';
import { readPacketSales, writePacketSales } from '@trip/model/packet-sales';
import { Product } from '@trip/model/product';
import { SaleProduct } from '@trip/model/sale-product';
import { SALE_FORM_IMPORTS, SaleForm, SaleNumberField, SaleTotal } from '../sale.form';
import { PacketValidatorService } from './packet-validator.service';

/** How packets were sold, whatever species they hold. */
@Component({
  selector: 'app-packet-sale-form',
  templateUrl: '../sale.form.html',
  styleUrl: '../sale.form.scss',
  imports: SALE_FORM_IMPORTS,
})
export class PacketSaleForm extends SaleForm<Packet> {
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
