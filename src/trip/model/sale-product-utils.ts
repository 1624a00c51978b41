import { isNil, isNotNil } from '@core/functions';
import { EntitySource, ReferentialUtils } from '@core/model';
import { PmfmIds } from '@core/model/model-constants';
import { sameReference } from './record-equality';
import { Packet } from './packet';
import { readPacketSales, writePacketSales } from './packet-sales';
import { Product } from './product';
import { computeSaleLine, Holder, readSaleLine, writeSaleLine } from './sale-line';

type MaybeLine = EntitySource<Product> | null | undefined;

/** What forms, tables and services ask about the lines of a sale. */
export class SaleProductUtils {
  /** A line without a type of sale says nothing. */
  static isSaleProductEmpty(line: MaybeLine): boolean {
    return isNil(line?.saleType);
  }

  static isSaleProductEquals(a: MaybeLine, b: MaybeLine): boolean {
    if (a === b || (isNil(a) && isNil(b))) return true;
    return (
      !!a && !!b && ReferentialUtils.equals(a.saleType, b.saleType) && a.rankOrder === b.rankOrder
    );
  }

  /** Of the same species, packaging and size, as far as the line names the last two. */
  static isSaleOfProduct(product: Product, line: Product): boolean {
    return (
      sameReference(product.taxonGroup, line.taxonGroup) &&
      SaleProductUtils.sortingPmfmIds().every((pmfmId) => {
        const value = textOf(line, pmfmId);
        return !value || value === textOf(product, pmfmId);
      })
    );
  }

  static isSaleOfPacket(packet: Packet, line: Product): boolean {
    return isNotNil(packet.id) && packet.id === line.batchId;
  }

  /** The lines of a product that was corrected: what was typed stays. */
  static updateSaleProducts(product: Product): Product[] {
    const holder = SaleProductUtils.holderOf(product);
    return product.saleProducts.map((line) =>
      writeSaleLine(computeSaleLine(readSaleLine(line), holder), product),
    );
  }

  /** The same of a packet. Fails when its lines can't be grouped into sales. */
  static updateAggregatedSaleProducts(packet: Packet): Product[] {
    const holder = SaleProductUtils.holderOf(packet);
    const lines = readPacketSales(packet).map((line) => computeSaleLine(line, holder));
    return writePacketSales(packet, lines);
  }

  static holderOf(holder: Product | Packet): Holder {
    const count = 'number' in holder ? holder.number : (holder as Product).individualCount;
    return { count, weight: holder.weight };
  }

  /** By these, products of one species are told apart. */
  static sortingPmfmIds(): number[] {
    return [PmfmIds.PACKAGING, PmfmIds.SIZE_CATEGORY];
  }

  /** A line that is sorted like its product. */
  static sortLike(product: Product, line: Product): Product {
    const sorted = Product.fromObject(line);
    for (const pmfmId of SaleProductUtils.sortingPmfmIds()) {
      const value = textOf(product, pmfmId);
      if (value) sorted.measurementValues[pmfmId] = value;
      else delete sorted.measurementValues[pmfmId];
    }
    return sorted;
  }
}

/** Of a qualitative value, its number, whether it comes from a form or from the store. */
function textOf({ measurementValues }: Product, pmfmId: number): string {
  const value = measurementValues[pmfmId] as { id?: number } | string | null | undefined;
  return String((typeof value === 'object' ? value?.id : value) ?? '');
}
