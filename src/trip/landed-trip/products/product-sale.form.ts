import { Component, inject, Input } from '@angular/core';
import { PmfmIds } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { SharedModule } from '@shared/shared.module';
import { Product } from '@trip/model/product';
import { readSaleLine, writeSaleLine } from '@trip/model/sale-line';
import { SaleProduct } from '@trip/model/sale-product';
import { SaleLinesForm, SaleNumberField, SaleTotal } from '../sale-lines.form';
import { ProductValidatorService } from './product-validator.service';

/** How one product was sold. */
@Component({
  selector: 'app-product-sale-form',
  templateUrl: '../sale-lines.form.html',
  styleUrl: '../sale-lines.form.scss',
  imports: [SharedModule],
})
export class ProductSaleForm extends SaleLinesForm<Product> {
  /** What the program asks about a sale. */
  @Input() productSalePmfms?: DenormalizedPmfmStrategy[] | null;

  protected readonly saleTypeLabel = 'TRIP.PRODUCT.SALE.SALE_TYPE';

  constructor() {
    super(new Product(), inject(ProductValidatorService));
  }

  isProductWithNumber(): boolean {
    return !!this.sold.individualCount;
  }

  isProductWithWeight(): boolean {
    return !!this.sold.weight;
  }

  protected readLines({ saleProducts }: Product): SaleProduct[] {
    return saleProducts.map(readSaleLine);
  }

  protected writeLines(lines: SaleProduct[]): Product[] {
    return lines.map((line) => writeSaleLine(line, this.sold));
  }

  protected listTotals(): SaleTotal[] {
    const { weight, individualCount } = this.sold;
    return [
      { label: 'TRIP.PRODUCT.LIST.WEIGHT', value: weight },
      { label: 'TRIP.PRODUCT.LIST.INDIVIDUAL_COUNT', value: individualCount },
    ].filter(({ value }) => value);
  }

  /** Shares follow from the count of a product that was counted. */
  protected listFields(): SaleNumberField[] {
    const isCounted = this.isProductWithNumber();
    const fields: SaleNumberField[] = [
      { name: 'ratio', label: 'TRIP.PRODUCT.SALE.RATIO', readonly: isCounted },
    ];
    if (this.isProductWithWeight()) {
      const price = this.price('averageWeightPrice', 'AVG_WEIGHT_PRICE', PmfmIds.AVERAGE_PRICE_WEI);
      fields.push(
        { name: 'weight', label: 'TRIP.PRODUCT.LIST.WEIGHT', readonly: isCounted, step: 0.1 },
        { ...price, readonly: isCounted || price.readonly },
      );
    }
    if (isCounted) {
      fields.push(
        { name: 'individualCount', label: 'TRIP.PRODUCT.LIST.INDIVIDUAL_COUNT', integer: true },
        this.price('averagePackagingPrice', 'AVG_PACKAGING_PRICE', PmfmIds.AVERAGE_PACKAGING_PRICE),
      );
    }
    return [...fields, this.price('totalPrice', 'TOTAL_PRICE', PmfmIds.TOTAL_PRICE)];
  }

  private price(name: SaleNumberField['name'], label: string, pmfmId: number): SaleNumberField {
    return this.priceField(name, label, pmfmId, this.productSalePmfms);
  }
}
