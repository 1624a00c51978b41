import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  inject,
  Input,
  OnInit,
} from '@angular/core';
import { FormArray, FormGroup } from '@angular/forms';
import { FormArrayHelper } from '@core/form/form-array-helper';
import { selectInputContent } from '@core/functions';
import { PmfmIds } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { ErrorTextPipe } from '@shared/fields/error-text.pipe';
import { NumberInput } from '@shared/fields/number-input';
import { AppForm } from '@shared/forms/app-form';
import { SharedModule } from '@shared/shared.module';
import { ErrorLineComponent } from '@shared/toolbar/error-line.component';
import { Product } from '@trip/model/product';
import { readSaleLine, SaleField, writeSaleLine } from '@trip/model/sale-line';
import { SaleProduct } from '@trip/model/sale-product';
import { SaleProductUtils } from '@trip/model/sale-product-utils';
import { SaleLines } from '../sale-lines';
import { ProductValidatorService } from './product-validator.service';

/** A number of a line, as its product and the program allow it. */
interface NumberField {
  name: Exclude<SaleField, 'saleType' | 'subgroupCount'>;
  label: string;
  readonly?: boolean;
  step?: number;
}

/** How one product was disposed of: a line for each buyer or other end. */
@Component({
  selector: 'app-product-sale-form',
  templateUrl: './product-sale.form.html',
  styleUrl: '../sale-lines.scss',
  imports: [ErrorLineComponent, ErrorTextPipe, NumberInput, SharedModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProductSaleForm extends AppForm<Product> implements OnInit {
  private readonly validator: ProductValidatorService;
  private readonly references = inject(ReferentialRefService);

  @Input({ transform: booleanAttribute }) showError = true;
  /** What the program asks about a sale. */
  @Input() productSalePmfms?: DenormalizedPmfmStrategy[] | null;

  protected readonly selectInputContent = selectInputContent;
  protected fields: NumberField[] = [];
  private readonly lines: SaleLines;
  private readonly helper: FormArrayHelper<SaleProduct>;
  private product = new Product();

  constructor() {
    const validator = inject(ProductValidatorService);
    super(validator.getFormGroup(null, { withSaleProducts: true }));
    this.validator = validator;
    this.lines = new SaleLines(this.saleFormArray);
    this.registerSubscription(this.lines);
    this.helper = new FormArrayHelper(
      this.saleFormArray,
      () => validator.getSaleProductControl(),
      SaleProductUtils.isSaleProductEquals,
      SaleProductUtils.isSaleProductEmpty,
      { allowEmptyArray: true },
    );
  }

  get saleFormArray(): FormArray<FormGroup> {
    return this.form.controls['saleProducts'] as FormArray<FormGroup>;
  }

  /** The product with its new lines. */
  override get value(): Product {
    const saleProducts = this.lines.value.map((line) => writeSaleLine(line, this.product));
    return Product.fromObject({ ...this.product, saleProducts });
  }
  override set value(product: Product) {
    this.setValue(product);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.registerAutocompleteField('saleType', {
      service: this.references,
      filter: { entityName: 'SaleType', searchAttribute: 'name' },
      attributes: ['name'],
    });
  }

  override setValue(product: Product | null | undefined): void {
    if (!product) return;
    this.product = product;
    this.fields = this.listFields();
    const lines = product.saleProducts.length
      ? product.saleProducts.map(readSaleLine)
      : [new SaleProduct()];
    this.helper.resize(lines.length);
    super.setValue(Object.assign(Product.fromObject(product), { saleProducts: lines }));
    this.validator.updateFormGroup(this.form, { withSaleProducts: true });
    this.lines.holder = SaleProductUtils.holderOf(product);
    this.lines.setValue(lines);
    this.markForCheck();
  }

  isProductWithNumber(): boolean {
    return !!this.product.individualCount;
  }

  isProductWithWeight(): boolean {
    return !!this.product.weight;
  }

  /** Only behind a line that says something. */
  addSale(): void {
    this.helper.add();
    this.lines.follow();
    this.markForCheck();
  }

  removeSale(index: number): void {
    this.helper.removeAt(index);
    this.markForCheck();
  }

  protected restore(group: FormGroup): void {
    this.lines.restore(group);
  }

  /** Shares follow from the count of a product that was counted. */
  private listFields(): NumberField[] {
    const isCounted = this.isProductWithNumber();
    const isWeighed = this.isProductWithWeight();
    const lacks = (pmfmId: number) => !this.productSalePmfms?.some(({ id }) => id === pmfmId);
    const price = (name: NumberField['name'], label: string, pmfmId: number) => ({
      name,
      label: `TRIP.PRODUCT.SALE.${label}`,
      // It would be stored nowhere.
      readonly: lacks(pmfmId),
      step: 0.1,
    });
    const averageWeightPrice = price(
      'averageWeightPrice',
      'AVG_WEIGHT_PRICE',
      PmfmIds.AVERAGE_PRICE_WEI,
    );
    return [
      { name: 'ratio', label: 'TRIP.PRODUCT.SALE.RATIO', readonly: isCounted },
      ...(isWeighed
        ? [
            {
              name: 'weight' as const,
              label: 'TRIP.PRODUCT.LIST.WEIGHT',
              readonly: isCounted,
              step: 0.1,
            },
            { ...averageWeightPrice, readonly: isCounted || averageWeightPrice.readonly },
          ]
        : []),
      ...(isCounted
        ? [
            { name: 'individualCount' as const, label: 'TRIP.PRODUCT.LIST.INDIVIDUAL_COUNT' },
            price('averagePackagingPrice', 'AVG_PACKAGING_PRICE', PmfmIds.AVERAGE_PACKAGING_PRICE),
          ]
        : []),
      price('totalPrice', 'TOTAL_PRICE', PmfmIds.TOTAL_PRICE),
    ];
  }
}
