import { isNotNilOrNaN, roundTwoDecimals } from '@core/functions';
import { ReferentialUtils } from '@core/model';
import { PmfmIds } from '@core/model/model-constants';
import { fillRankOrder } from '@data/model/rank-order';
import { Packet } from './packet';
import { PACKET_INDEXES } from './packet-composition';
import { Product } from './product';
import { readNumber, setField, splitAmount, typedValue, writeNumber } from './sale-line';
import { SaleProduct } from './sale-product';

/** Where the parts of a packet's sale keep their prices: those of a packet have no quantity of their own. */
const PRICES = {
  averagePackagingPrice: () => PmfmIds.AVERAGE_PRICE_WEI,
  totalPrice: () => PmfmIds.TOTAL_PRICE,
};
type PacketPrice = keyof typeof PRICES;
const PRICE_NAMES = Object.keys(PRICES) as PacketPrice[];

/**
 * The share of each composition line in the packets, from 0 to 1: the mean over all packets that were weighed or hold
 * something, where an empty field is none of the species.
 */
export function speciesShares(packet: Packet): number[] {
  const { composition } = packet;
  const opened = PACKET_INDEXES.filter(
    (index) => packet[`sampledWeight${index}`] || composition.some((line) => line[`ratio${index}`]),
  );
  return composition.map((line) => {
    const sum = opened.reduce((all, index) => all + (line[`ratio${index}`] || 0), 0);
    return opened.length ? sum / opened.length / 100 : 0;
  });
}

/** One line for each sale. Its stored parts are records of one species each. */
export function readPacketSales(packet: Packet): SaleProduct[] {
  const sales = new Map<number | null | undefined, Product[]>();
  for (const part of packet.saleProducts) {
    const rank = saleOf(part);
    sales.set(rank, [...(sales.get(rank) ?? []), part]);
  }
  return [...sales].map(([rankOrder, parts]) => join(parts, rankOrder));
}

export function countPacketSales(parts: readonly Product[]): number {
  return new Set(parts.map(saleOf)).size;
}

/** The records to store: of each line one for each species, among which its money is shared out to the cent. */
export function writePacketSales(packet: Packet, lines: readonly SaleProduct[]): Product[] {
  // Without species nobody could say whose money it is.
  if (!packet.composition.length) return packet.saleProducts;
  const shares = speciesShares(packet);
  const sales = lines.map((line) => SaleProduct.fromObject(line));
  fillRankOrder(sales);
  return sales.flatMap((sale) => {
    const prices = PRICE_NAMES.map((name) => {
      const price = typedValue(sale, name);
      return { name, amounts: price === null ? undefined : splitAmount(price, shares) };
    });
    return packet.composition.map(({ taxonGroup }, index) => {
      const stored = sale.parts.find((part) =>
        ReferentialUtils.equals(part.taxonGroup, taxonGroup),
      );
      const part = Product.fromObject({ ...stored, taxonGroup });
      part.rankOrder = sale.rankOrder;
      part.subgroupCount = sale.subgroupCount;
      part.saleType = sale.saleType;
      part.weight = roundTwoDecimals(shares[index] * (sale.weight ?? 0)) || undefined;
      part.weightCalculated = true;
      writeNumber(part.measurementValues, PmfmIds.SALE_RANK_ORDER, sale.rankOrder);
      for (const { name, amounts } of prices) {
        writeNumber(part.measurementValues, PRICES[name](), amounts?.[index]);
      }
      return part;
    });
  });
}

function saleOf({ measurementValues, rankOrder }: Product): number | null | undefined {
  return readNumber(measurementValues, PmfmIds.SALE_RANK_ORDER) || rankOrder;
}

function join(parts: Product[], rankOrder: number | null | undefined): SaleProduct {
  const [{ subgroupCount, saleType }] = parts;
  requireAlike(parts);
  const line = SaleProduct.fromObject({ rankOrder, subgroupCount, saleType, parts } as SaleProduct);
  setField(line, 'weight', sumOf(parts.map(({ weight }) => weight)), true);
  for (const name of PRICE_NAMES) {
    const amounts = parts.map((part) => readNumber(part.measurementValues, PRICES[name]()));
    setField(line, name, sumOf(amounts), false);
  }
  return line;
}

function requireAlike(parts: Product[]): void {
  const [first] = parts;
  const species = new Set<number>();
  for (const { taxonGroup, subgroupCount, saleType } of parts) {
    if (!taxonGroup?.id) throw new Error('this saleProduct has no taxonGroup');
    if ((subgroupCount ?? null) !== (first.subgroupCount ?? null)) {
      throw new Error(
        `Invalid packet sale: different packet count found: ${first.subgroupCount} != ${subgroupCount}`,
      );
    }
    if (!ReferentialUtils.equals(saleType, first.saleType)) {
      const names = [first.saleType, saleType].map((type) => type?.name ?? 'null');
      throw new Error(`Invalid packet sale: different sale type found: ${names.join(' != ')}`);
    }
    if (species.has(taxonGroup.id)) {
      throw new Error(
        `The taxonGroup id:${taxonGroup.id} already present in this aggregated sale product`,
      );
    }
    species.add(taxonGroup.id);
  }
}

/** Nothing when none is there. */
function sumOf(values: (number | null | undefined)[]): number | null {
  const present = values.filter(isNotNilOrNaN);
  return present.length ? roundTwoDecimals(present.reduce((sum, value) => sum + value, 0)) : null;
}
