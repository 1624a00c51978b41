import { inject, Injectable } from '@angular/core';
import { FormArray, FormGroup, ValidatorFn, Validators } from '@angular/forms';
import { SharedFormArrayValidators } from '@core/validators/shared-form-array-validators';
import { SharedValidators } from '@core/validators/shared-validators';
import {
  DataEntityValidatorOptions,
  DataEntityValidatorService,
} from '@data/validators/data-entity-validator.service';
import { FormGroupConfig } from '@shared/table/validator.service';
import { Packet } from '@trip/model/packet';
import { PACKET_INDEXES, PacketComposition } from '@trip/model/packet-composition';
import { readPacketSales } from '@trip/model/packet-sales';
import { SaleProduct } from '@trip/model/sale-product';
import { PARENT_RULES } from '../parent-field';
import { PacketCompositionValidatorService } from './packet-composition-validator.service';

export interface PacketValidatorOptions extends DataEntityValidatorOptions {
  /** With a form for each species, and the sums of their shares. */
  withComposition?: boolean;
  /** With a form for each sale. */
  withSaleProducts?: boolean;
}

const AMOUNT = [Validators.min(0), SharedValidators.double({ maxDecimals: 2 })];
const COUNT = [Validators.min(0), SharedValidators.integer];

/** What packets must have: in the table, in the form of what they hold, and in that of their sales. */
@Injectable({ providedIn: 'root' })
export class PacketValidatorService extends DataEntityValidatorService<
  Packet,
  PacketValidatorOptions
> {
  private readonly compositionValidator = inject(PacketCompositionValidatorService);

  override getFormGroupConfig(
    packet?: Packet | null,
    options?: PacketValidatorOptions,
  ): FormGroupConfig {
    const { withComposition, withSaleProducts } = options ?? {};
    // Only the table has a field for it: a dialog could never be closed for want of one.
    const parentRules = withComposition || withSaleProducts ? [] : PARENT_RULES;
    return {
      ...super.getFormGroupConfig(packet, options),
      __typename: [Packet.TYPENAME],
      parent: [packet?.parent ?? null, parentRules],
      rankOrder: [packet?.rankOrder ?? null],
      number: [packet?.number ?? null, [Validators.required, ...COUNT]],
      weight: [
        packet?.weight ?? null,
        [Validators.required, SharedValidators.double({ maxDecimals: 2 })],
      ],
      ...this.forEachSampled('Weight', (name) => [packet?.[name as keyof Packet] ?? null, AMOUNT]),
      composition: withComposition
        ? this.getCompositionFormArray(packet)
        : [packet?.composition ?? [], Validators.required],
      ...(withComposition && this.forEachSampled('Ratio', () => [null, Validators.max(100)])),
      saleProducts: withSaleProducts
        ? this.getSaleProductsFormArray(packet)
        : [packet?.saleProducts ?? []],
    };
  }

  /** No more packets can be sold than there are. */
  override updateFormGroup(form: FormGroup, options?: PacketValidatorOptions): void {
    const { number } = form.getRawValue();
    if (!options?.withSaleProducts || !number) return;
    const sales = form.controls['saleProducts'];
    sales.setValidators(noMoreThan(number));
    sales.updateValueAndValidity();
  }

  /** As its dialog would say. That does not open on stored lines which can't be grouped into sales. */
  isOversold(packet: Packet): boolean {
    if (!packet.number) return false;
    try {
      return !!noMoreThan(packet.number)(this.getSaleProductsFormArray(packet));
    } catch {
      return false;
    }
  }

  getCompositionFormArray(packet?: Packet | null): FormArray {
    const lines = packet?.composition.length ? packet.composition : [null];
    return this.formBuilder.array(
      lines.map((line) => this.getCompositionControl(line)),
      this.getDefaultCompositionValidators(),
    );
  }

  getDefaultCompositionValidators(): ValidatorFn[] {
    return [SharedFormArrayValidators.uniqueEntity('taxonGroup')];
  }

  getCompositionControl(line?: PacketComposition | null): FormGroup {
    return this.compositionValidator.getFormGroup(line);
  }

  getSaleProductsFormArray(packet?: Packet | null): FormArray {
    const lines = packet?.saleProducts.length ? readPacketSales(packet) : [null];
    return this.formBuilder.array(lines.map((line) => this.getSaleProductControl(line)));
  }

  getSaleProductControl(line?: SaleProduct | null): FormGroup {
    return this.formBuilder.group({
      saleType: [line?.saleType ?? null, [Validators.required, SharedValidators.entity]],
      rankOrder: [line?.rankOrder ?? null],
      subgroupCount: [line?.subgroupCount ?? null, COUNT],
      weight: [line?.weight ?? null],
      weightCalculated: [true],
      averagePackagingPrice: [line?.averagePackagingPrice ?? null, AMOUNT],
      averagePackagingPriceCalculated: [line?.averagePackagingPriceCalculated ?? null],
      totalPrice: [line?.totalPrice ?? null, AMOUNT],
      totalPriceCalculated: [line?.totalPriceCalculated ?? null],
    });
  }

  private forEachSampled(
    suffix: 'Ratio' | 'Weight',
    getConfig: (name: string) => unknown,
  ): FormGroupConfig {
    const names = PACKET_INDEXES.map((index) => `sampled${suffix}${index}`);
    return Object.fromEntries(names.map((name) => [name, getConfig(name)]));
  }
}

function noMoreThan(packets: number): ValidatorFn {
  return SharedFormArrayValidators.validSumMaxValue('subgroupCount', packets);
}
