import { Component, Input, viewChild } from '@angular/core';
import { escapeHtmlParameters } from '@core/functions';
import { referentialToString } from '@core/model';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { SharedModule } from '@shared/shared.module';
import { Product } from '@trip/model/product';
import { FormModal } from '../form.modal';
import { ProductSaleForm } from './product-sale.form';

/** The sales of one product. Its result is the product with its new lines, or nothing. */
@Component({
  selector: 'app-product-sale-modal',
  templateUrl: './product-sale.modal.html',
  imports: [ProductSaleForm, SharedModule],
})
export class ProductSaleModal extends FormModal<Product> {
  @Input() product!: Product;
  @Input() productSalePmfms?: DenormalizedPmfmStrategy[] | null;

  protected readonly edited = viewChild.required(ProductSaleForm);

  updateTitle(): void {
    const taxonGroupLabel = referentialToString(this.product.taxonGroup);
    const params = escapeHtmlParameters({ taxonGroupLabel });
    this.title.set(this.translate.instant('TRIP.PRODUCT.SALE.TITLE', params));
  }

  protected fillForm(): void {
    const form = this.edited();
    form.productSalePmfms = this.productSalePmfms;
    form.value = Product.fromObject(this.product);
  }
}
