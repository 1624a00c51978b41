import { Component, EventEmitter, Input, OnInit, Output, ViewChild } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { MatTabChangeEvent, MatTabGroup } from '@angular/material/tabs';
import { BehaviorSubject } from 'rxjs';
import { Entity } from '@core/model';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { CompositeForm } from '@shared/editor/composite-form';
import { TabLabelComponent } from '@shared/editor/tab-label.component';
import { MatAutocompleteFieldConfigHolder } from '@shared/fields/autocomplete-config-holder';
import { SharedModule } from '@shared/shared.module';
import { giveCatch, LandedCatch, takeCatch } from '@trip/model/group-catch';
import { isSameParent, parentOf } from '@trip/model/group-parent';
import { OperationGroup } from '@trip/model/operation-group';
import { Packet } from '@trip/model/packet';
import { Product } from '@trip/model/product';
import { PacketFilter } from '@trip/model/packet-utils';
import { ProductFilter } from '@trip/model/product-utils';
import { PacketsTable } from './packets/packets.table';
import { parentField } from './parent-field';
import { ProductsTable } from './products/products.table';

/**
 * What the operation groups of a trip have landed: all of them, or a chosen one. Its owner sets `value`, and after `save()`
 * gets the groups back with their catch by `giveTo`.
 */
@Component({
  selector: 'app-landed-catch',
  templateUrl: './landed-catch.component.html',
  styles: `
    form {
      max-width: 480px;
      padding: 8px 16px 0;
    }
  `,
  imports: [PacketsTable, ProductsTable, SharedModule, TabLabelComponent],
})
export class LandedCatchComponent extends CompositeForm implements OnInit {
  @Input() programLabel?: string | null;
  @Input() productSalePmfms?: DenormalizedPmfmStrategy[] | null;
  @Input() packetSalePmfms?: DenormalizedPmfmStrategy[] | null;
  @Output() readonly selectedTabChange = new EventEmitter<MatTabChangeEvent>();

  @ViewChild(MatTabGroup, { static: true }) private readonly tabGroup!: MatTabGroup;
  @ViewChild('productsTable', { static: true }) readonly productsTable!: ProductsTable;
  @ViewChild('packetsTable', { static: true }) readonly packetsTable!: PacketsTable;

  selectedTabIndex = 0;
  readonly $operationGroups = new BehaviorSubject<OperationGroup[]>([]);
  /** Two efforts can have one metier. */
  readonly operationGroupAttributes = ['rankOrderOnPeriod', 'metier.label', 'metier.name'];
  readonly catchFilterForm = new FormGroup({
    operationGroup: new FormControl<OperationGroup | null>(null),
  });
  protected readonly filterField = new MatAutocompleteFieldConfigHolder().add(
    'operationGroupFilter',
    {
      ...parentField(this.$operationGroups, this.operationGroupAttributes),
      showAllOnFocus: true,
    },
  );

  set value(groups: OperationGroup[]) {
    const { products, packets } = takeCatch(groups);
    this.productsTable.value = products;
    this.packetsTable.value = packets;
    this.offerGroups(groups);
  }

  private get catchTables() {
    return [this.productsTable, this.packetsTable];
  }

  ngOnInit(): void {
    this.addChildForms(this.catchTables);
    this.follow(this.catchFilterForm.controls.operationGroup.valueChanges, (group) => {
      // What is being typed is no group yet.
      if (typeof group !== 'string') this.showGroup(group);
    });
  }

  /** Fails when a row is invalid. */
  async save(): Promise<void> {
    for (const table of this.catchTables) if (table.dirty) await table.save();
  }

  addRow(event?: Event): void {
    this.catchTables[this.selectedTabIndex].addRow(event);
  }

  /** The groups with their catch. Fails when something belongs to none of them. */
  giveTo(groups: readonly OperationGroup[]): OperationGroup[] {
    return giveCatch(groups, this.landed);
  }

  /** To choose from. What belongs to a group shows it as it is now, or that there is none any more. */
  offerGroups(groups: readonly OperationGroup[]): void {
    const parents = groups.map(parentOf);
    const find = (parent: unknown) =>
      parents.find((group) => isSameParent(group, parent as Entity)) ?? null;
    this.$operationGroups.next(parents);
    for (const table of this.catchTables) {
      table.value?.forEach((record) => (record.parent = find(record.parent)));
      for (const { validator } of table.dataSource!.rows) {
        const control = validator!.controls['parent'];
        // What is being typed is no group yet.
        if (typeof control.value === 'string') continue;
        control.setValue(find(control.value), { emitEvent: false });
      }
      table.markForCheck();
    }
    this.renewFilter(find(this.catchFilterForm.value.operationGroup));
  }

  /** Also by what is still being typed. */
  hasAnyOf(groups: readonly OperationGroup[]): boolean {
    const isOwn = isOfOneOf(groups);
    return this.catchTables.some(
      ({ value, dataSource }) =>
        value?.some(isOwn) ||
        dataSource!.rows.some(({ validator }) =>
          isOwn({ parent: validator!.controls['parent'].value }),
        ),
    );
  }

  /** How many products and packets the groups have. */
  countOf(groups: readonly OperationGroup[]): { products: number; packets: number } {
    const isOwn = isOfOneOf(groups);
    const { products, packets } = this.landed;
    return { products: products.filter(isOwn).length, packets: packets.filter(isOwn).length };
  }

  /** Replaces the lists: a table with a row that was opened would not follow a deletion from them. */
  deleteOf(groups: readonly OperationGroup[]): void {
    const isOwn = isOfOneOf(groups);
    const { products, packets } = this.landed;
    if (products.some(isOwn)) this.productsTable.value = products.filter((item) => !isOwn(item));
    if (packets.some(isOwn)) this.packetsTable.value = packets.filter((item) => !isOwn(item));
  }

  /** Leads to what is wrong, unless the user is already there. */
  selectInvalidTab(): void {
    const isInvalid = this.catchTables.map(({ invalid }) => invalid);
    if (!isInvalid[this.selectedTabIndex] && isInvalid.includes(true)) {
      this.selectedTabIndex = isInvalid.indexOf(true);
    }
    this.markForCheck();
  }

  /** Hidden tabs had no width. */
  realignInkBar(): void {
    this.tabGroup.realignInkBar();
  }

  override markAsTouched(): void {
    this.submitted = true;
    super.markAsTouched();
  }

  private get landed(): LandedCatch {
    return { products: this.productsTable.value ?? [], packets: this.packetsTable.value ?? [] };
  }

  /** Without a reload, as long as it is the same group. */
  private renewFilter(group: OperationGroup | null): void {
    const { operationGroup } = this.catchFilterForm.controls;
    const emitEvent = !group !== !operationGroup.value;
    operationGroup.setValue(group, { emitEvent });
    if (emitEvent) return;
    this.productsTable.applyFilter(new ProductFilter(group), { emitEvent });
    this.packetsTable.applyFilter(new PacketFilter(group), { emitEvent });
  }

  private showGroup(group: OperationGroup | null): void {
    this.productsTable.parentFilter = new ProductFilter(group);
    this.packetsTable.parentFilter = new PacketFilter(group);
  }
}

function isOfOneOf(
  groups: readonly OperationGroup[],
): (record: Pick<Product | Packet, 'parent'>) => boolean {
  return ({ parent }) => groups.some((group) => isSameParent(group, parent));
}
