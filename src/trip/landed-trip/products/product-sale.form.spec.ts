import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { EntitySource } from '@core/model';
import { PmfmIds } from '@core/model/model-constants';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { Product } from '@trip/model/product';
import { ProductSaleForm } from './product-sale.form';

const AUCTION = { id: 1, name: 'Auction' };

describe('The form of the sales of a product', () => {
  let fixture: ComponentFixture<ProductSaleForm>;
  let form: ProductSaleForm;

  async function open(product: object): Promise<void> {
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: PlatformService, useValue: {} },
        { provide: ReferentialRefService, useValue: { suggest: async () => [AUCTION] } },
        {
          provide: LocalSettingsService,
          useValue: {
            getFieldDisplayAttributes: (_name: string, attributes: string[]) => attributes,
            isOnFieldMode: () => false,
          },
        },
      ],
    });
    fixture = TestBed.createComponent(ProductSaleForm);
    form = fixture.componentInstance;
    form.productSalePmfms = [PmfmIds.TOTAL_PRICE, PmfmIds.AVERAGE_PACKAGING_PRICE].map((id) =>
      DenormalizedPmfmStrategy.fromObject({ id }),
    );
    form.value = Product.fromObject({
      parent: {},
      taxonGroup: { id: 3 },
      ...product,
    } as EntitySource<Product>);
    form.enable();
    await fixture.whenStable();
  }

  const line = (index: number) => form.saleFormArray.at(index).controls;
  const sell = (index: number, field: string, value: number | null) => {
    line(index)['saleType'].setValue(AUCTION);
    line(index)[field].setValue(value);
  };

  it('sells all of a product by counts or by weights, whatever their shares are rounded to', async () => {
    await open({ weight: 3000, individualCount: 32 });
    sell(0, 'individualCount', 1);
    form.addSale();
    sell(1, 'individualCount', 31);
    expect([line(0)['ratio'].value, line(1)['ratio'].value]).toEqual([3.13, 96.88]);
    expect(form.valid).toBe(true);
    line(1)['individualCount'].setValue(32);
    expect(line(0)['individualCount'].errors).toEqual({ sumMaxValue: true });

    TestBed.resetTestingModule();
    await open({ weight: 10.01 });
    sell(0, 'ratio', 50);
    form.addSale();
    sell(1, 'ratio', 50);
    expect([line(0)['weight'].value, form.valid]).toEqual([5.01, true]);
    line(1)['ratio'].setValue(51);
    expect(form.valid).toBe(false);
  });

  it('leaves a type of sale that is still being looked up in its field', async () => {
    await open({ individualCount: 10 });
    line(0)['saleType'].setValue('Auc');
    line(0)['individualCount'].setValue(4);
    expect([line(0)['saleType'].value, line(0)['ratio'].value]).toEqual(['Auc', 40]);
  });

  it('takes nothing for typed that it only shows', async () => {
    const measurementValues = { [PmfmIds.SALE_ESTIMATED_RATIO]: '25', [PmfmIds.TOTAL_PRICE]: '0' };
    const stored = { id: 1, saleType: AUCTION, weight: 10, weightCalculated: true };
    await open({ weight: 40, saleProducts: [{ ...stored, measurementValues }] });
    expect(line(0)['averageWeightPrice'].value).toBe(0);
    expect(form.value.saleProducts).toMatchObject([{ ...stored, measurementValues }]);
  });

  it('shows a computed value again that was emptied, once its line is left', async () => {
    await open({ individualCount: 10 });
    sell(0, 'individualCount', 4);
    line(0)['totalPrice'].setValue(100);
    line(0)['averagePackagingPrice'].setValue(null);
    expect(line(0)['averagePackagingPrice'].value).toBeNull();
    fixture.nativeElement.querySelector('.line').dispatchEvent(new Event('focusout'));
    expect(line(0)['averagePackagingPrice'].value).toBe(25);
    const [sold] = form.value.saleProducts;
    expect(sold).toMatchObject({ saleType: AUCTION, taxonGroup: { id: 3 }, individualCount: 4 });
    expect(sold.measurementValues).toEqual({
      [PmfmIds.SALE_ESTIMATED_RATIO]: 40,
      [PmfmIds.TOTAL_PRICE]: 100,
    });
    form.removeSale(0);
    expect([form.valid, form.value.saleProducts]).toEqual([true, []]);
  });
});
