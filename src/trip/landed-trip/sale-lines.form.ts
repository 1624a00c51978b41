import { booleanAttribute, Directive, inject, Input, OnInit } from '@angular/core';
import { FormArray, FormGroup } from '@angular/forms';
import { addIcons } from 'ionicons';
import { card } from 'ionicons/icons';
import { FormArrayHelper } from '@core/form/form-array-helper';
import { selectOnClick } from '@core/functions';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { AppForm } from '@shared/forms/app-form';
import { Packet } from '@trip/model/packet';
import { Product } from '@trip/model/product';
import { SaleField } from '@trip/model/sale-line';
import { SaleProduct } from '@trip/model/sale-product';
import { SaleProductUtils } from '@trip/model/sale-product-utils';
import { SaleLines } from './sale-lines';

/** A number of a line, as what is sold and the program allow it. */
export interface SaleNumberField {
  name: Exclude<SaleField, 'saleType'>;
  label: string;
  integer?: boolean;
  readonly?: boolean;
  step?: number;
}

/** How much there is to sell. */
export interface SaleTotal {
  label: string;
  value?: number | null;
}

interface SaleValidator<T> {
  getFormGroup(data: T | null, options: { withSaleProducts: boolean }): FormGroup;
  updateFormGroup(form: FormGroup, options: { withSaleProducts: boolean }): void;
  getSaleProductControl(): FormGroup;
}

/** Base of the forms that say how something was disposed of: a line for each buyer or other end. */
@Directive()
export abstract class SaleLinesForm<T extends Packet | Product>
  extends AppForm<T>
  implements OnInit
{
  @Input({ transform: booleanAttribute }) showError = true;

  protected abstract readonly saleTypeLabel: string;
  protected readonly selectInputContent = selectOnClick;
  protected fields: SaleNumberField[] = [];
  protected totals: SaleTotal[] = [];
  private readonly references = inject(ReferentialRefService);
  private readonly lines: SaleLines;
  private readonly helper: FormArrayHelper<SaleProduct>;

  constructor(
    protected sold: T,
    private readonly validator: SaleValidator<T>,
  ) {
    super(validator.getFormGroup(null, { withSaleProducts: true }));
    addIcons({ card });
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

  /** What is sold, with its new lines. */
  override get value(): T {
    return withLines(this.sold, this.writeLines(this.lines.value));
  }
  override set value(sold: T) {
    this.setValue(sold);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.registerAutocompleteField('saleType', {
      service: this.references,
      filter: { entityName: 'SaleType', searchAttribute: 'name' },
      attributes: ['name'],
    });
  }

  override setValue(sold: T | null | undefined): void {
    if (!sold) return;
    const stored = this.readLines(sold);
    const lines = stored.length ? stored : [new SaleProduct()];
    this.sold = sold;
    this.fields = this.listFields();
    this.totals = this.listTotals();
    this.helper.resize(lines.length);
    super.setValue(withLines(sold, lines));
    this.validator.updateFormGroup(this.form, { withSaleProducts: true });
    this.lines.holder = SaleProductUtils.holderOf(sold);
    this.lines.setValue(lines);
    this.markForCheck();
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

  /** Fails when the stored lines can't be edited. */
  protected abstract readLines(sold: T): SaleProduct[];
  protected abstract writeLines(lines: SaleProduct[]): Product[];
  protected abstract listFields(): SaleNumberField[];
  protected abstract listTotals(): SaleTotal[];

  protected restore(group: FormGroup): void {
    this.lines.restore(group);
  }

  /** A price that the program doesn't ask for is only shown: it would be stored nowhere. */
  protected priceField(
    name: SaleNumberField['name'],
    label: string,
    pmfmId: number,
    pmfms: DenormalizedPmfmStrategy[] | null | undefined,
  ): SaleNumberField {
    const readonly = !pmfms?.some(({ id }) => id === pmfmId);
    return { name, label: `TRIP.PRODUCT.SALE.${label}`, readonly, step: 0.1 };
  }
}

function withLines<T extends Packet | Product>(sold: T, lines: Product[]): T {
  const copy = sold.clone() as T;
  copy.saleProducts = lines;
  return copy;
}
