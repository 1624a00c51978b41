import { Injectable } from '@angular/core';
import {
  AbstractControlOptions,
  FormArray,
  FormGroup,
  ValidatorFn,
  Validators,
} from '@angular/forms';
import { SharedFormArrayValidators } from '@core/validators/shared-form-array-validators';
import { SharedFormGroupValidators } from '@core/validators/shared-form-group-validators';
import { SharedValidators } from '@core/validators/shared-validators';
import {
  DataEntityValidatorOptions,
  DataEntityValidatorService,
} from '@data/validators/data-entity-validator.service';
import { FormGroupConfig } from '@shared/table/validator.service';
import { Product } from '@trip/model/product';
import { computeSaleLine, Holder, readSaleLine } from '@trip/model/sale-line';
import { SaleProduct } from '@trip/model/sale-product';
import { SaleProductUtils } from '@trip/model/sale-product-utils';
import { PARENT_RULES } from '../parent-field';

export interface ProductValidatorOptions extends DataEntityValidatorOptions {
  /** With a form for each line of its sale. */
  withSaleProducts?: boolean;
}

const { requiredIfEmpty } = SharedFormGroupValidators;
const { validSumMaxValue } = SharedFormArrayValidators;
/** What a line can gain when its share is rounded. */
const ROUNDING = 0.005;

/** What a product and its sales must have. It is weighed, counted, or both. */
@Injectable({ providedIn: 'root' })
export class ProductValidatorService extends DataEntityValidatorService<
  Product,
  ProductValidatorOptions
> {
  override getFormGroupConfig(
    product?: Product | null,
    options?: ProductValidatorOptions,
  ): FormGroupConfig {
    return {
      ...super.getFormGroupConfig(product, options),
      __typename: [Product.TYPENAME],
      parent: [product?.parent ?? null, PARENT_RULES],
      rankOrder: [product?.rankOrder ?? null],
      taxonGroup: [product?.taxonGroup ?? null, [Validators.required, SharedValidators.entity]],
      weight: [
        product?.weight ?? null,
        // 0 kg is read back as no weight, and could not be saved again.
        [Validators.min(0.01), SharedValidators.double({ maxDecimals: 2 })],
      ],
      individualCount: [
        product?.individualCount ?? null,
        [Validators.min(0), SharedValidators.integer],
      ],
      measurementValues: this.formBuilder.group({}),
      samples: [product?.samples ?? []],
      saleProducts: options?.withSaleProducts
        ? this.getSaleProductsFormArray(product)
        : [product?.saleProducts ?? []],
    };
  }

  override getFormGroupOptions(): AbstractControlOptions {
    return {
      validators: [
        requiredIfEmpty('weight', 'individualCount'),
        requiredIfEmpty('individualCount', 'weight'),
      ],
    };
  }

  /** No more can be sold than was landed. What only follows from counts may be rounded up. */
  override updateFormGroup(form: FormGroup, options?: ProductValidatorOptions): void {
    if (!options?.withSaleProducts) return;
    const { individualCount: count, weight } = form.getRawValue();
    form.controls['saleProducts'].setValidators(this.getSaleValidators({ count, weight }));
    form.controls['saleProducts'].updateValueAndValidity();
  }

  /** As its dialog would say. */
  isOversold(product: Product): boolean {
    const holder = SaleProductUtils.holderOf(product);
    const lines = product.saleProducts.map((line) => computeSaleLine(readSaleLine(line), holder));
    const sales = this.formBuilder.array(lines.map((line) => this.getSaleProductControl(line)));
    return this.getSaleValidators(holder).some((rule) => rule(sales));
  }

  getSaleProductsFormArray(product?: Product | null): FormArray {
    const lines: (Product | undefined)[] = product ? product.saleProducts : [undefined];
    return this.formBuilder.array(
      lines.map(() => this.getSaleProductControl()),
      this.getSaleValidators({}),
    );
  }

  getSaleProductControl(line?: SaleProduct | null): FormGroup {
    const amount = [Validators.min(0), SharedValidators.double({ maxDecimals: 2 })];
    return this.formBuilder.group({
      id: [line?.id ?? null],
      saleType: [line?.saleType ?? null, [Validators.required, SharedValidators.entity]],
      ratio: [line?.ratio ?? null, [...amount, Validators.max(100)]],
      ratioCalculated: [line?.ratioCalculated ?? null],
      weight: [line?.weight ?? null, amount],
      weightCalculated: [line?.weightCalculated ?? null],
      individualCount: [
        line?.individualCount ?? null,
        [Validators.min(0), SharedValidators.integer],
      ],
      averageWeightPrice: [line?.averageWeightPrice ?? null, amount],
      averageWeightPriceCalculated: [line?.averageWeightPriceCalculated ?? null],
      averagePackagingPrice: [line?.averagePackagingPrice ?? null, amount],
      averagePackagingPriceCalculated: [line?.averagePackagingPriceCalculated ?? null],
      totalPrice: [line?.totalPrice ?? null, amount],
      totalPriceCalculated: [line?.totalPriceCalculated ?? null],
    });
  }

  private getSaleValidators({ count, weight }: Holder): ValidatorFn[] {
    if (count) return [validSumMaxValue('individualCount', count)];
    return [sumOfShares('ratio', 100), ...(weight ? [sumOfShares('weight', weight)] : [])];
  }
}

function sumOfShares(name: string, maximum: number): ValidatorFn {
  return (array) => {
    const { length } = array as FormArray;
    return validSumMaxValue(name, maximum + length * ROUNDING)(array);
  };
}
