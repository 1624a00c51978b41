import { booleanAttribute, Component, inject, Input, OnInit } from '@angular/core';
import { TypedNumberPipe } from '@core/pipes/number.pipes';
import { Platform } from '@ionic/angular';
import dayjs from 'dayjs';
import { getFromModal } from '@app/open-modal';
import { escapeHtmlParameters, selectOnClick } from '@core/functions';
import { referentialToString } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { InMemoryMeasurementsTable } from '@data/measurement/in-memory-measurements.table';
import { PmfmColumnComponent } from '@data/measurement/pmfm-column.component';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { TaxonGroup } from '@referential/model/taxon';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { InMemoryEntitiesService } from '@shared/table/in-memory-entities.service';
import { isSameValue } from '@shared/table/same-value';
import { NEW_ROW_ID, TableElement } from '@shared/table/table-element';
import { TABLE_IMPORTS } from '@shared/table/table.imports';
import { isSameParent } from '@trip/model/group-parent';
import { Product } from '@trip/model/product';
import { ProductFilter } from '@trip/model/product-utils';
import { SaleProductUtils } from '@trip/model/sale-product-utils';
import { ConfirmOutsideDirective } from '../confirm-outside.directive';
import { fillParent, isComplete, parentField, Parents, shorten } from '../parent-field';
import { ProductSaleModal } from './product-sale.modal';
import { ProductValidatorService } from './product-validator.service';
import type { SamplesModal } from './samples.modal';

type Row = TableElement<Product>;
type TaxonGroupSearch = { searchAttribute?: string } | null;

/** What a trip has landed, by species and effort. How each product was sold, and what was sampled of it, has modals. */
@Component({
  selector: 'app-products-table',
  templateUrl: './products.table.html',
  imports: [ConfirmOutsideDirective, PmfmColumnComponent, TABLE_IMPORTS, TypedNumberPipe],
})
export class ProductsTable
  extends InMemoryMeasurementsTable<Product, ProductFilter>
  implements OnInit
{
  /** Those that a product can come from. */
  @Input() $parents?: Parents;
  /** How they are shown. */
  @Input({ required: true }) parentAttributes!: string[];
  /** What the program asks about sales, which can't be edited before that is known. */
  @Input() productSalePmfms?: DenormalizedPmfmStrategy[] | null;

  protected readonly newRowId = NEW_ROW_ID;
  protected readonly isComplete = isComplete;
  protected readonly selectInputContent = selectOnClick;
  protected readonly isSameParent = isSameParent as (a: unknown, b: unknown) => boolean;
  private readonly programs = inject(ProgramRefService);

  constructor() {
    const mobile = inject(Platform).is('mobile');
    super(
      Product,
      new InMemoryEntitiesService<Product, ProductFilter>(Product, {
        equals: Product.equals,
        filterFnFactory: ProductFilter.searchFilter,
      }),
      inject(ProductValidatorService),
      {
        reservedStartColumns: ['parent', 'taxonGroup', 'weight', 'individualCount'],
        // There is no room for them on a phone; their values stay.
        mapPmfms: (pmfms) => (mobile ? [] : pmfms),
        onRowCreated: (row) => fillParent(row, this.filter, this.$parents),
      },
    );
    this.i18nColumnPrefix = 'TRIP.PRODUCT.LIST.';
    this.inlineEdition = true;
    this.confirmBeforeDelete = true;
    this.acquisitionLevel = AcquisitionLevelCodes.PRODUCT;
  }

  @Input()
  set parentFilter(filter: ProductFilter | null | undefined) {
    void this.setFilter(filter);
  }

  @Input({ transform: booleanAttribute })
  set showParent(show: boolean) {
    this.setShowColumn('parent', show);
  }
  get showParent(): boolean {
    return this.getShowColumn('parent');
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const field = parentField(this.$parents, this.parentAttributes);
    const parent = this.registerAutocompleteField('parent', field);
    if (this.mobile) shorten(parent);
    this.registerAutocompleteField('taxonGroup', {
      suggestFn: (value, options?: TaxonGroupSearch) => this.suggestTaxonGroups(value, options),
      class: 'min-width-large',
    });
  }

  suggestTaxonGroups(
    value: unknown,
    options?: TaxonGroupSearch,
  ): ReturnType<ProgramRefService['suggestTaxonGroups']> {
    return this.programs.suggestTaxonGroups(value, { ...options, program: this.programLabel! });
  }

  /** Its sales follow a corrected product; what was typed of them stays. */
  override confirmEditCreate(event?: Event, row: Row | undefined = this.editedRow): boolean {
    const isChanged = !!row?.editing && !!row.validator?.dirty;
    const isConfirmed = super.confirmEditCreate(event, row);
    if (isConfirmed && isChanged) {
      const product = this.toEntity(row);
      if (product.saleProducts.length) {
        this.setLists(row, { saleProducts: SaleProductUtils.updateSaleProducts(product) });
      }
    }
    return isConfirmed;
  }

  async openProductSale(event: Event, row: Row): Promise<void> {
    event.stopPropagation();
    if (!this.confirmEditCreate(undefined, row)) return;
    const componentProps: Partial<ProductSaleModal> = {
      product: this.toEntity(row),
      productSalePmfms: this.productSalePmfms,
      canEdit: this.enabled,
    };
    const data = await getFromModal<Product>(
      this.modalCtrl,
      () => import('./product-sale.modal').then((m) => m.ProductSaleModal),
      { componentProps, backdropDismiss: false, cssClass: 'modal-large' },
    );
    if (data) this.setLists(row, { saleProducts: data.saleProducts });
  }

  async openSampling(event: Event, row: Row): Promise<void> {
    event.stopPropagation();
    const { samples, taxonGroup } = this.toEntity(row);
    const label = referentialToString(taxonGroup);
    const componentProps: Partial<SamplesModal> = {
      programLabel: this.programLabel,
      disabled: this.disabled,
      value: samples,
      defaultSampleDate: dayjs(),
      defaultTaxonGroup: TaxonGroup.fromObject(taxonGroup),
      showLabel: false,
      showTaxonGroup: false,
      showTaxonName: false,
      title: this.translate.instant('TRIP.SAMPLE.EDIT.TITLE', escapeHtmlParameters({ label })),
    };
    const data = await getFromModal<Product['samples']>(
      this.modalCtrl,
      () => import('./samples.modal').then((m) => m.SamplesModal),
      { componentProps, backdropDismiss: false, cssClass: 'modal-large' },
    );
    if (data) this.setLists(row, { samples: data });
  }

  /** A text is still being typed: the next field must not take the focus yet. */
  protected hasParent(row: Row): boolean {
    const parent: unknown = this.fieldOf(row, 'parent');
    return !!parent && typeof parent === 'object';
  }

  /** `row.currentData` would build the value of the whole form again for each cell. */
  protected fieldOf<K extends keyof Product>({ validator }: Row, field: K): Product[K] {
    return validator?.controls[field]?.value;
  }

  protected parentToString(row: Row): string {
    // A new effort has no number yet.
    const parent = this.fieldOf(row, 'parent');
    return parent
      ? this.autocompleteFields['parent'].displayWith!(parent)
      : this.translate.instant('TRIP.LANDED_CATCH.NO_OPERATION_GROUP');
  }

  private setLists(row: Row, lists: Partial<Pick<Product, 'saleProducts' | 'samples'>>): void {
    const before = this.toEntity(row);
    // They were only looked at.
    if (isSameValue({ ...before, ...lists }, { ...before })) return;
    row.validator?.patchValue(lists);
    row.validator?.markAsDirty();
    this.markAsDirty();
    this.markForCheck();
  }
}
