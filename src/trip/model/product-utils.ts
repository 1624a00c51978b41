import { isNil } from '@core/functions';
import { Entity } from '@core/model';
import { sameReference } from './record-equality';
import { isSameParent } from './group-parent';
import { Product } from './product';
import { Sample } from './sample';

/** Chooses the products of one operation group or sale. */
export class ProductFilter {
  constructor(public parent?: Entity | null) {}

  static isEmpty(filter: ProductFilter | null | undefined): boolean {
    return isNil(filter?.parent);
  }

  static searchFilter(
    filter: ProductFilter | null | undefined,
  ): ((product: Product) => boolean) | undefined {
    const parent = filter?.parent;
    return parent ? (product) => isSameParent(parent, product.parent) : undefined;
  }
}

export class ProductUtils {
  static isSampleOfProduct(
    product: Product | null | undefined,
    sample: Sample | null | undefined,
  ): boolean {
    if (!product || !sample) return false;
    return (
      (product.operationId ?? undefined) === (sample.operationId ?? undefined) &&
      sameReference(product.taxonGroup, sample.taxonGroup)
    );
  }
}
