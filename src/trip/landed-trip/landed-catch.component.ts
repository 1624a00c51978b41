import { ChangeDetectionStrategy, Component, Input, OnInit, ViewChild } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';
import { BehaviorSubject } from 'rxjs';
import { Entity } from '@core/model';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { AppTabEditor } from '@shared/editor/tab-editor';
import { MatAutocompleteFieldConfigHolder } from '@shared/fields/autocomplete-config-holder';
import { MatAutocompleteField } from '@shared/fields/autocomplete.field';
import { giveCatch, takeCatch } from '@trip/model/group-catch';
import { isSameParent, parentOf } from '@trip/model/group-parent';
import { OperationGroup } from '@trip/model/operation-group';
import { Packet } from '@trip/model/packet';
import { Product } from '@trip/model/product';
import { ProductFilter } from '@trip/model/product-utils';
import { ProductsTable } from './products/products.table';

/**
 * What the operation groups of a trip have landed: all of them, or a chosen one. Its owner sets `value`, and after `save()`
 * gets the groups back with their catch by `giveTo`.
 */
@Component({
  selector: 'app-landed-catch',
  templateUrl: './landed-catch.component.html',
  styles: `
    .labelled {
      padding: 8px 16px 0;
    }
  `,
  imports: [MatAutocompleteField, ProductsTable, ReactiveFormsModule, TranslatePipe],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LandedCatchComponent extends AppTabEditor implements OnInit {
  @Input() programLabel?: string | null;
  @Input() productSalePmfms?: DenormalizedPmfmStrategy[] | null;

  @ViewChild('productsTable', { static: true }) readonly productsTable!: ProductsTable;

  readonly $operationGroups = new BehaviorSubject<OperationGroup[]>([]);
  readonly operationGroupAttributes = ['metier.label', 'metier.name'];
  readonly catchFilterForm = new FormGroup({
    operationGroup: new FormControl<OperationGroup | null>(null),
  });
  protected readonly filterField = new MatAutocompleteFieldConfigHolder().add(
    'operationGroupFilter',
    {
      items: this.$operationGroups,
      attributes: this.operationGroupAttributes,
      columnNames: ['REFERENTIAL.LABEL', 'REFERENTIAL.NAME'],
      compareWith: isSameParent as (a: unknown, b: unknown) => boolean,
      showAllOnFocus: true,
    },
  );
  private packets: Packet[] = [];

  constructor() {
    super({ tabCount: 1 });
    this.queryTabIndexParamName = 'subtab';
  }

  set value(groups: OperationGroup[]) {
    const { products, packets } = takeCatch(groups);
    this.productsTable.value = products;
    this.packets = packets;
    this.offerGroups(groups);
    this.markAsLoaded();
  }

  get isNewData(): boolean {
    return false;
  }

  private get catchTables() {
    return [this.productsTable];
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.addChildForms(this.catchTables);
    this.registerSubscription(
      this.catchFilterForm.controls.operationGroup.valueChanges.subscribe((group) => {
        // What is being typed is no group yet.
        if (typeof group !== 'string') this.showGroup(group);
      }),
    );
  }

  async load(): Promise<void> {}

  async reload(): Promise<void> {}

  /** Fails when a row is invalid. */
  async save(): Promise<boolean> {
    for (const table of this.catchTables) if (table.dirty) await table.save();
    return true;
  }

  addRow(event?: Event): void {
    this.catchTables[this.selectedTabIndex].addRow(event);
  }

  /** The groups with their catch. Fails when something belongs to none of them. */
  giveTo(groups: readonly OperationGroup[]): OperationGroup[] {
    return giveCatch(groups, { products: this.productsTable.value ?? [], packets: this.packets });
  }

  /** To choose from. What belongs to a group shows it as it is now. */
  offerGroups(groups: readonly OperationGroup[]): void {
    const parents = groups.map(parentOf);
    const find = (parent: unknown) =>
      parents.find((group) => isSameParent(group, parent as Entity));
    this.$operationGroups.next(parents);
    for (const table of this.catchTables) {
      table.value?.forEach((record) => (record.parent = find(record.parent) ?? record.parent));
      for (const { validator } of table.dataSource!.rows) {
        const control = validator!.controls['parent'];
        control.setValue(find(control.value) ?? control.value, { emitEvent: false });
      }
      table.markForCheck();
    }
    const { operationGroup } = this.catchFilterForm.controls;
    const shown = find(operationGroup.value) ?? null;
    if (!shown === !operationGroup.value) {
      operationGroup.setValue(shown, { emitEvent: false });
      this.productsTable.applyFilter(new ProductFilter(shown), { emitEvent: false });
    } else {
      operationGroup.setValue(shown);
    }
  }

  /** How many products and packets the groups have. */
  countOf(groups: readonly OperationGroup[]): { products: number; packets: number } {
    const isOwn = isOfOneOf(groups);
    return {
      products: (this.productsTable.value ?? []).filter(isOwn).length,
      packets: this.packets.filter(isOwn).length,
    };
  }

  async deleteOf(groups: readonly OperationGroup[]): Promise<void> {
    const isOwn = isOfOneOf(groups);
    const products = (this.productsTable.value ?? []).filter(isOwn);
    await this.productsTable.dataSource!.dataService.deleteAll(products);
    this.packets = this.packets.filter((packet) => !isOwn(packet));
  }

  private showGroup(group: OperationGroup | null): void {
    this.productsTable.parentFilter = new ProductFilter(group);
  }
}

function isOfOneOf(groups: readonly OperationGroup[]): (record: Product | Packet) => boolean {
  return ({ parent }) => groups.some((group) => isSameParent(group, parent));
}
