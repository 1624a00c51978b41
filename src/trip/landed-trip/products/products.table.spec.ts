import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { of } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { EntitySource } from '@core/model';
import { PmfmIds } from '@core/model/model-constants';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { OperationGroup } from '@trip/model/operation-group';
import { Product } from '@trip/model/product';
import { ProductFilter } from '@trip/model/product-utils';
import { ProductsTable } from './products.table';

const [TRAWL, NET] = [1, 2].map((rankOrderOnPeriod) =>
  OperationGroup.fromObject({ rankOrderOnPeriod, metier: { id: 7, label: 'M' } }),
);
const SOLE = { id: 3, label: 'SOL' };

describe('The table of products', () => {
  let fixture: ComponentFixture<ProductsTable>;
  let table: ProductsTable;

  beforeEach(async () => {
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: ModalController, useValue: {} },
        { provide: AccountService, useValue: {} },
        { provide: PlatformService, useValue: {} },
        {
          provide: LocalSettingsService,
          useValue: {
            getPageSettings: () => undefined,
            savePageSetting: async () => undefined,
            getFieldDisplayAttributes: (_name: string, attributes: string[]) => attributes,
            isOnFieldMode: () => false,
          },
        },
        {
          provide: ProgramRefService,
          useValue: { loadProgramPmfms: async () => [], suggestTaxonGroups: async () => [SOLE] },
        },
      ],
    });
    fixture = TestBed.createComponent(ProductsTable);
    table = fixture.componentInstance;
    fixture.componentRef.setInput('programLabel', 'LANDED');
    fixture.componentRef.setInput('$parents', of([TRAWL, NET]));
    fixture.componentRef.setInput('parentAttributes', ['metier.label']);
  });

  const show = async (...products: object[]) => {
    table.value = products.map((product) => Product.fromObject(product as EntitySource<Product>));
    await fixture.whenStable();
    await vi.waitFor(() => expect(table.dataSource!.rows).toHaveLength(products.length));
  };

  it('numbers a new product behind those of other efforts, and gives it the effort on show', async () => {
    await show(
      { parent: TRAWL, rankOrder: 1, taxonGroup: SOLE, weight: 1 },
      { parent: NET, rankOrder: 2, taxonGroup: SOLE, weight: 2 },
    );
    fixture.componentRef.setInput('parentFilter', new ProductFilter(TRAWL));
    await vi.waitFor(() => expect(table.dataSource!.rows).toHaveLength(1));
    table.addRow();
    await fixture.whenStable();
    const form = table.editedRow!.validator!;
    expect(form.value).toMatchObject({ parent: TRAWL, rankOrder: 3 });
    form.patchValue({ taxonGroup: SOLE, weight: 0 });
    await expect(table.save()).rejects.toMatchObject({ message: 'ERROR.TABLE_INVALID_ROW_ERROR' });
    form.patchValue({ weight: 3, parent: 'trammel' });
    await expect(table.save()).rejects.toMatchObject({ message: 'ERROR.TABLE_INVALID_ROW_ERROR' });
    form.patchValue({ parent: TRAWL });
    await table.save();
    expect(table.value!.map(({ weight }) => weight).sort()).toEqual([1, 2, 3]);
  });

  it('is sorted by what a column shows, and not by the identifiers behind it', async () => {
    const labels = ['WHG', 'COD', 'HKE'];
    await show(
      ...labels.map((label, id) => ({ parent: TRAWL, taxonGroup: { id: id + 1, label } })),
    );
    const header = 'th.mat-column-taxonGroup .mat-sort-header-container';
    (fixture.nativeElement as Element).querySelector<HTMLElement>(header)!.click();
    const shown = () =>
      table.dataSource!.rows.map(({ currentData }) => currentData.taxonGroup?.label);
    await vi.waitFor(() => expect(shown()).toEqual(['COD', 'HKE', 'WHG']));
  });

  it.each([
    ['the only effort', [TRAWL], 1],
    ['none of several efforts', [TRAWL, NET], undefined],
  ])('gives a new product %s', async (_, parents, expected) => {
    fixture.componentRef.setInput('$parents', of(parents));
    await show();
    table.addRow();
    await fixture.whenStable();
    const { parent } = table.editedRow!.validator!.value;
    expect(parent?.rankOrderOnPeriod).toBe(expected);
  });

  it('leaves the focus in the effort of a new product while it is typed', async () => {
    await show();
    table.addRow();
    await fixture.whenStable();
    const effort = (fixture.nativeElement as Element).querySelector<HTMLInputElement>(
      'mat-autocomplete-field input',
    )!;
    await vi.waitFor(() => expect(document.activeElement).toBe(effort));
    effort.value = 'O';
    effort.dispatchEvent(new Event('input'));
    await fixture.whenStable();
    await new Promise((resolve) => setTimeout(resolve, 200));
    expect(document.activeElement).toBe(effort);
  });

  it('keeps what was typed of its sales when a product is corrected', async () => {
    const { SALE_ESTIMATED_RATIO: ratio, TOTAL_PRICE: price } = PmfmIds;
    const saleProducts = [
      {
        id: 1,
        measurementValues: { [ratio]: '25', [price]: '100' },
        weight: 10,
        weightCalculated: true,
      },
      { id: 2, measurementValues: { [ratio]: '50' }, weight: 20 },
    ];
    const samples = [{ label: 'SAMPLE#1' }];
    await show({
      parent: TRAWL,
      rankOrder: 1,
      taxonGroup: SOLE,
      weight: 40,
      saleProducts,
      samples,
    });
    await vi.waitFor(() => expect(table.clickRow(undefined, table.dataSource!.rows[0])).toBe(true));
    await fixture.whenStable();
    const { weight } = table.editedRow!.validator!.controls;
    weight.setValue(80);
    weight.markAsDirty();
    await table.save();
    expect(table.value).toMatchObject([
      {
        weight: 80,
        samples,
        saleProducts: [
          { id: 1, weight: 20, measurementValues: { [ratio]: '25', [price]: '100' } },
          { id: 2, weight: 20, measurementValues: { [ratio]: 25 } },
        ],
      },
    ]);
  });
});
