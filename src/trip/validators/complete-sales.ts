import { inject, Injectable } from '@angular/core';
import { ValidationErrors } from '@angular/forms';
import { TranslateService } from '@ngx-translate/core';
import { referentialToString } from '@core/model';
import { PacketValidatorService } from '@trip/landed-trip/packets/packet-validator.service';
import { ProductValidatorService } from '@trip/landed-trip/products/product-validator.service';
import { Trip } from '@trip/model/trip';

/** Tells of which catch more is sold than there is: what was typed of a sale stays when its catch is corrected. */
@Injectable({ providedIn: 'root' })
export class CompleteSales {
  private readonly products = inject(ProductValidatorService);
  private readonly packets = inject(PacketValidatorService);
  private readonly translate = inject(TranslateService);

  /** By the titles of the dialogs in which the sales can be corrected. */
  findErrors({ operationGroups }: Trip): Record<string, ValidationErrors> {
    const products = operationGroups
      .flatMap((group) => group.products)
      .filter((product) => this.products.isOversold(product))
      .map(({ taxonGroup }) => ({ taxonGroupLabel: referentialToString(taxonGroup) }))
      .map((params) => this.translate.instant('TRIP.PRODUCT.SALE.TITLE', params));
    const packets = operationGroups
      .flatMap((group) => group.packets)
      .filter((packet) => this.packets.isOversold(packet))
      .map(({ rankOrder }) => this.translate.instant('PACKET.SALE.TITLE', { rankOrder }));
    return Object.fromEntries([...products, ...packets].map((name) => [name, OVERSOLD]));
  }
}

const OVERSOLD = { sumMaxValue: true };
