import { EntitySource } from '@core/model';
import { Product } from './product';

/** A line of a sale while it is edited: beside what is stored, what follows from it. */
export class SaleProduct extends Product {
  static override fromObject(source: EntitySource<SaleProduct>): SaleProduct {
    return new SaleProduct().fromObject(source);
  }

  /** In percent of what is sold. */
  ratio?: number | null;
  /** Like the other flags of this name: false for a value that somebody has typed. */
  ratioCalculated?: boolean;
  averageWeightPrice?: number | null;
  averageWeightPriceCalculated?: boolean;
  /** For one individual, or one packet. */
  averagePackagingPrice?: number | null;
  averagePackagingPriceCalculated?: boolean;
  totalPrice?: number | null;
  totalPriceCalculated?: boolean;
  /** The stored records of a line sold from packets, one for each species. */
  parts: Product[] = [];

  override fromObject(source: EntitySource<SaleProduct>, options?: unknown): this {
    super.fromObject(source, options);
    this.weight = source.weight;
    this.ratio = source.ratio;
    this.ratioCalculated = source.ratioCalculated;
    this.averageWeightPrice = source.averageWeightPrice;
    this.averageWeightPriceCalculated = source.averageWeightPriceCalculated;
    this.averagePackagingPrice = source.averagePackagingPrice;
    this.averagePackagingPriceCalculated = source.averagePackagingPriceCalculated;
    this.totalPrice = source.totalPrice;
    this.totalPriceCalculated = source.totalPriceCalculated;
    this.saleProducts = [];
    this.parts = (source.parts ?? []).map((part) =>
      Product.fromObject(part as EntitySource<Product>),
    );
    return this;
  }
}
