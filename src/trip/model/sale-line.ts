import { isNil, isNilOrBlank, isNotNil, roundTwoDecimals } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { PmfmIds } from '@core/model/model-constants';
import { MeasurementValues } from '@data/model/measurement-values-utils';
import { Product } from './product';
import { SaleProduct } from './sale-product';

/** What a line sells a part of: a product, or the packets, whose `number` is the count. A count of 0 is none. */
export interface Holder {
  count?: number | null;
  weight?: number | null;
}

export type SaleShare = 'ratio' | 'weight';
export type SalePrice = 'averageWeightPrice' | 'averagePackagingPrice' | 'totalPrice';
export type SaleCount = 'individualCount' | 'subgroupCount';
export type SaleField = SaleShare | SalePrice | SaleCount | 'saleType';

export const SALE_PRICES = ['averagePackagingPrice', 'averageWeightPrice', 'totalPrice'] as const;
const SHARES = ['ratio', 'weight'] as const;

/** The application's own identifiers, which a server's configuration may replace. */
const pmfmOf = (field: SalePrice) =>
  ({
    averageWeightPrice: PmfmIds.AVERAGE_PRICE_WEI,
    averagePackagingPrice: PmfmIds.AVERAGE_PACKAGING_PRICE,
    totalPrice: PmfmIds.TOTAL_PRICE,
  })[field];

/** A stored line of a product. Only typed prices are stored; of the share, both values are. */
export function readSaleLine(line: Product): SaleProduct {
  const result = SaleProduct.fromObject(line);
  for (const price of SALE_PRICES) {
    setField(result, price, readNumber(line.measurementValues, pmfmOf(price)), false);
  }
  const ratio = readNumber(line.measurementValues, PmfmIds.SALE_ESTIMATED_RATIO);
  const isWeighed = isNotNil(line.weight) && !(line.weightCalculated && isNotNil(ratio));
  setField(result, 'ratio', ratio, isWeighed);
  setField(result, 'weight', line.weight, !isWeighed);
  return result;
}

/** The record to store, which keeps all that the line has measured beside its sale. A new one is of the product's species. */
export function writeSaleLine(line: SaleProduct, product: Product): Product {
  const measurementValues = { ...line.measurementValues };
  writeNumber(measurementValues, PmfmIds.SALE_ESTIMATED_RATIO, line.ratio);
  for (const price of SALE_PRICES) {
    writeNumber(measurementValues, pmfmOf(price), typedValue(line, price));
  }
  const record = Product.fromObject({ ...line, measurementValues });
  record.taxonGroup ??= product.taxonGroup;
  return record;
}

/** The user has typed or emptied a value: it counts, and what contradicts it is computed from then on. */
export function changeSaleLine(
  line: SaleProduct,
  holder: Holder,
  field: SaleField,
  value: unknown,
): SaleProduct {
  if (field === 'saleType') {
    return copyOf(line, { saleType: value as ReferentialRef | null });
  }
  const number = isNilOrBlank(value) || Number.isNaN(Number(value)) ? null : Number(value);
  if (field === 'individualCount' || field === 'subgroupCount') {
    return computeSaleLine(copyOf(line, { [field]: number }), holder);
  }
  const result = copyOf(line);
  if (isNotNil(number)) {
    const isShare = field === 'ratio' || field === 'weight';
    if (isShare) forgetCount(result, holder);
    for (const rival of isShare ? SHARES : SALE_PRICES) setField(result, rival, null, true);
  }
  setField(result, field, number, false);
  return computeSaleLine(result, holder);
}

/** Computes all that nobody has typed. */
export function computeSaleLine(line: SaleProduct, holder: Holder): SaleProduct {
  const result = copyOf(line);
  const count = countOf(line);
  const share =
    (holder.count && count ? count / holder.count : undefined) ?? typedShare(line, holder);
  if (holder.count && count) {
    setField(result, 'ratio', null, true);
    setField(result, 'weight', null, true);
  }
  compute(result, 'ratio', times(share, 100));
  compute(result, 'weight', times(share, holder.weight));

  const typed = {
    averagePackagingPrice: times(typedValue(line, 'averagePackagingPrice'), count),
    averageWeightPrice: times(typedValue(line, 'averageWeightPrice'), result.weight),
    totalPrice: typedValue(line, 'totalPrice'),
  };
  const total = typed.totalPrice ?? typed.averagePackagingPrice ?? typed.averageWeightPrice;
  compute(result, 'totalPrice', total);
  compute(result, 'averagePackagingPrice', divided(result.totalPrice, count));
  compute(result, 'averageWeightPrice', divided(result.totalPrice, result.weight));
  return result;
}

/** Whole cents that add up to the amount: each part gets its share, and the cents left over go to the largest remainders. */
export function splitAmount(amount: number, shares: readonly number[]): number[] {
  const sum = shares.reduce((all, share) => all + share, 0);
  const cents = Math.round(roundTwoDecimals(amount) * 100);
  const exact = shares.map((share) => (sum ? (cents * share) / sum : cents / shares.length));
  const parts = exact.map(Math.floor);
  const rest = cents - parts.reduce((all, part) => all + part, 0);
  exact
    .map((value, index) => ({ index, remainder: value - parts[index] }))
    .sort((a, b) => b.remainder - a.remainder || a.index - b.index)
    .slice(0, rest)
    .forEach(({ index }) => parts[index]++);
  return parts.map((part) => part / 100);
}

/** A number under its PMFM; 0 is one. */
export function readNumber(values: MeasurementValues, pmfmId: number): number | null {
  const value = values[pmfmId];
  return isNilOrBlank(value) || Number.isNaN(Number(value)) ? null : Number(value);
}

/** A stored text that says the same stays. */
export function writeNumber(
  values: MeasurementValues,
  pmfmId: number,
  value: number | null | undefined,
): void {
  if (isNil(value)) delete values[pmfmId];
  else if (readNumber(values, pmfmId) !== value) values[pmfmId] = value;
}

/** Nothing for a value that is computed. */
export function typedValue(line: SaleProduct, field: SaleShare | SalePrice): number | null {
  return line[`${field}Calculated`] === false ? (line[field] ?? null) : null;
}

export function setField(
  line: SaleProduct,
  field: SaleShare | SalePrice,
  value: number | null | undefined,
  isCalculated: boolean,
): void {
  line[field] = value ?? null;
  line[`${field}Calculated`] = isCalculated || isNil(value);
}

function compute(
  line: SaleProduct,
  field: SaleShare | SalePrice,
  value: number | null | undefined,
): void {
  if (isNil(typedValue(line, field))) setField(line, field, roundTwoDecimals(value), true);
}

/** Typed while its holder is not counted, a share replaces a count of earlier; the money stays as it is. */
function forgetCount(line: SaleProduct, holder: Holder): void {
  if (holder.count || !countOf(line)) return;
  if (isNotNil(typedValue(line, 'averagePackagingPrice'))) {
    setField(line, 'averagePackagingPrice', null, true);
    setField(line, 'totalPrice', line.totalPrice, false);
  }
  Object.assign(line, { individualCount: null, subgroupCount: null });
}

function typedShare(line: SaleProduct, holder: Holder): number | null | undefined {
  const weight = typedValue(line, 'weight');
  return isNil(weight) ? divided(typedValue(line, 'ratio'), 100) : divided(weight, holder.weight);
}

const copyOf = (line: SaleProduct, changes?: Partial<SaleProduct>): SaleProduct =>
  Object.assign(SaleProduct.fromObject(line), changes);

const countOf = (line: SaleProduct): number | null | undefined =>
  line.individualCount || line.subgroupCount;

type MaybeNumber = number | null | undefined;

function times(a: MaybeNumber, b: MaybeNumber): number | null {
  return isNil(a) || isNil(b) ? null : a * b;
}

function divided(a: MaybeNumber, b: MaybeNumber): number | null {
  return isNil(a) || !b ? null : a / b;
}
