import {
  ChangeDetectionStrategy,
  Component,
  inject,
  Input,
  OnInit,
  signal,
  viewChild,
} from '@angular/core';
import { ModalController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { AppFormUtils } from '@core/form/app-form-utils';
import { escapeHtmlParameters, messageOf } from '@core/functions';
import { referentialToString } from '@core/model';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { SharedModule } from '@shared/shared.module';
import { Product } from '@trip/model/product';
import { ProductSaleForm } from './product-sale.form';

/** The sales of one product. Its result is the product with its new lines, or nothing. */
@Component({
  selector: 'app-product-sale-modal',
  templateUrl: './product-sale.modal.html',
  imports: [ProductSaleForm, SharedModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProductSaleModal implements OnInit {
  private readonly modalCtrl = inject(ModalController);
  private readonly translate = inject(TranslateService);

  @Input() product!: Product;
  @Input() productSalePmfms?: DenormalizedPmfmStrategy[] | null;
  @Input() canEdit = true;

  protected readonly title = signal('');
  protected readonly loading = signal(false);
  private readonly form = viewChild.required(ProductSaleForm);

  get valid(): boolean {
    return this.form().valid;
  }
  get enabled(): boolean {
    return this.form().enabled;
  }
  get disabled(): boolean {
    return this.form().disabled;
  }

  ngOnInit(): void {
    const form = this.form();
    form.productSalePmfms = this.productSalePmfms;
    form.value = Product.fromObject(this.product);
    if (this.canEdit) this.enable();
    this.updateTitle();
  }

  enable(): void {
    this.form().enable();
  }

  disable(): void {
    this.form().disable();
  }

  updateTitle(): void {
    const taxonGroupLabel = referentialToString(this.product.taxonGroup);
    const params = escapeHtmlParameters({ taxonGroupLabel });
    this.title.set(this.translate.instant('TRIP.PRODUCT.SALE.TITLE', params));
  }

  async onSave(_event?: Event): Promise<void> {
    const form = this.form();
    if (form.disabled || this.loading()) return;
    await AppFormUtils.waitWhilePending(form);
    if (form.invalid) {
      AppFormUtils.logFormErrors(form.form, '[product-sale-modal]');
      form.markAsTouched({ emitEvent: true });
      return;
    }
    this.loading.set(true);
    try {
      const product = form.value;
      this.disable();
      await this.modalCtrl.dismiss(product);
      form.error = null;
    } catch (error) {
      console.error('[product-sale-modal]', error);
      form.error = messageOf(error);
      this.enable();
    } finally {
      this.loading.set(false);
    }
  }

  async cancel(): Promise<void> {
    await this.modalCtrl.dismiss();
  }
}
