import { equalsOrNil, isNil, isNotNil } from '@core/functions';
import { EntitySource, EntityUtils } from '@core/model';
import { SaleTypeIds } from '@core/model/model-constants';
import { Measurement } from '@data/model/measurement';
import { equalDates, sameReference } from './record-equality';
import { parentOf } from './group-parent';
import { Product } from './product';
import { Sale } from './sale';
import { SaleProductUtils } from './sale-product-utils';
import { Sample } from './sample';
import { takeIds } from './take-ids';
import { Trip } from './trip';

/*
 * In memory and on the device, what was sold and sampled of a product or packet is kept there. The server has all lines of
 * a trip in its sale, and all samples in their operation group.
 */

/** Hands out the samples of the groups and the lines of the sale. What fits nothing stays, and is sent back as it came. */
export function spreadCatch(trip: Trip): void {
  for (const group of trip.operationGroups) {
    const parent = parentOf(group);
    for (const holder of [...group.products, ...group.packets]) holder.parent = parent;
    group.samples = group.samples.filter((sample) => {
      const alike = productsLike(group.products, sample);
      const isNamed = ({ rankOrder }: Product) => sample.label?.includes(`#${rankOrder}.`);
      const product = alike.find(isNamed) ?? mostLikely(alike);
      product?.samples.push(sample);
      return !product;
    });
  }
  if (!trip.sale) return;
  const products = productsOf(trip);
  const packets = packetsOf(trip);
  trip.sale.products = trip.sale.products.filter((line) => {
    const holder = isNil(line.batchId)
      ? findProduct(products, line)
      : packets.find((packet) => SaleProductUtils.isSaleOfPacket(packet, line));
    holder?.saleProducts.push(line);
    return !holder;
  });
}

/**
 * The server knows no more than the species of a sample. Of several products of that, the label tells which was sampled,
 * unless that is found without: SAMPLE#3.1 is the first one of the third product.
 */
export function labelSamples(trip: Trip): void {
  for (const { products } of trip.operationGroups) {
    for (const product of products) {
      const isFound = product === mostLikely(productsLike(products, product));
      const start = isFound ? '#' : `#${product.rankOrder}.`;
      for (const sample of product.samples) {
        sample.label = sample.label?.replace(/#(\d+\.)?(?=\d+$)/, start);
      }
    }
  }
}

/** All lines as the server takes them. Those of a packet that it has not numbered yet have to wait for its next save. */
export function collectSale(trip: Trip): Product[] {
  return linesOf(trip).map(({ sent }) => sent);
}

/** Lines have to wait for the number of their packet, which its first save brings. */
export function hasUnsentSales(trip: Trip): boolean {
  return packetsOf(trip).some(({ saleProducts }) => !saleProducts.every(isNumbered));
}

/** A copy of the trip with its catch as the server takes it. */
export function collectCatch(trip: Trip): Trip {
  const copy = trip.clone();
  const { sale } = copy;
  if (sale) sale.products = collectSale(copy);
  for (const group of copy.operationGroups) {
    const ofProducts = group.products.flatMap(({ samples, taxonGroup }) =>
      samples.map((sample) => Sample.fromObject({ ...sample, taxonGroup } as EntitySource<Sample>)),
    );
    group.samples = [...ofProducts, ...group.samples];
  }
  return copy;
}

/** Lines belong to a sale, which begins where the trip ends. */
export function startSale(trip: Trip): void {
  const hasLines = [...productsOf(trip), ...packetsOf(trip)].some(
    ({ saleProducts }) => saleProducts.length,
  );
  if (trip.sale || !hasLines) return;
  trip.sale = Sale.fromObject({
    startDateTime: endOf(trip),
    saleType: { id: SaleTypeIds.OTHER },
  } as EntitySource<Sale>);
  trip.sale.saleLocation = null;
}

/** One that began where its trip ended follows a corrected trip: no form shows the date of a landed catch's sale. */
export function saleOf(
  corrected: EntitySource<Trip>,
  { sale, ...before }: Trip,
): EntitySource<Sale> | null | undefined {
  if (!sale || !equalDates(sale.startDateTime, endOf(before))) return sale;
  return { ...sale, startDateTime: endOf(corrected) };
}

/** Gives the lines the numbers of their saved copies, and leaves them where they are. */
export function takeSaleIds(trip: Trip, saved: readonly Product[]): void {
  const lines = linesOf(trip);
  takeIds(
    lines.map(({ sent }) => sent),
    saved,
    (copy, line) => Product.equals(copy, line) && equalsOrNil(copy.batchId, line.batchId),
  );
  lines.forEach(({ line, sent }) => EntityUtils.copyIdAndUpdateDate(sent, line));
}

/**
 * The measurements of a record that several forms share: of each form its own, of a PMFM that two forms show that of the
 * first, and the stored ones that no form shows.
 */
export function joinMeasurements(
  stored: readonly Measurement[],
  forms: readonly { pmfmIds: readonly number[]; values: readonly Measurement[] }[],
): Measurement[] {
  const owned = new Set<number | undefined>();
  const edited = forms.flatMap(({ pmfmIds, values }) => {
    const own = new Set<number | undefined>(pmfmIds.filter((id) => !owned.has(id)));
    own.forEach((id) => owned.add(id));
    return values.filter(({ pmfmId }) => own.has(pmfmId));
  });
  return [...edited, ...stored.filter(({ pmfmId }) => !owned.has(pmfmId))];
}

function productsLike(products: Product[], { taxonGroup }: Product | Sample): Product[] {
  return products.filter((product) => sameReference(product.taxonGroup, taxonGroup));
}

/** Only individuals that were counted can be sampled. */
function mostLikely(alike: Product[]): Product | undefined {
  return alike.find(({ individualCount }) => individualCount) ?? alike[0];
}

function findProduct(products: Product[], line: Product): Product | undefined {
  const alike = products.filter((product) => SaleProductUtils.isSaleOfProduct(product, line));
  const sameRank = alike.filter(
    ({ rankOrder }) => isNotNil(rankOrder) && rankOrder === line.rankOrder,
  );
  const sameGroup = sameRank.find(({ operationId }) => equalsOrNil(operationId, line.operationId));
  return sameGroup ?? sameRank[0] ?? alike[0];
}

/** Each line beside the copy that is sent. */
function linesOf(trip: Trip): { line: Product; sent: Product }[] {
  const ofGroups = trip.operationGroups.flatMap(({ id: operationId, products, packets }) => [
    ...products.flatMap((product) =>
      product.saleProducts.map((line) => ({
        line,
        sent: Object.assign(lineOfProduct(line, product), { operationId }),
      })),
    ),
    ...packets.filter(isNumbered).flatMap(({ id: batchId, saleProducts }) =>
      saleProducts.map((line) => ({
        line,
        sent: Object.assign(Product.fromObject(line), { batchId, operationId }),
      })),
    ),
  ]);
  const others = trip.sale?.products ?? [];
  return [...ofGroups, ...others.map((line) => ({ line, sent: Product.fromObject(line) }))];
}

/** By these the server's record is known as the product's again. */
function lineOfProduct(line: Product, product: Product): Product {
  const { taxonGroup, rankOrder } = product;
  const sorted = SaleProductUtils.sortLike(product, line);
  return Object.assign(sorted, { taxonGroup, rankOrder, batchId: undefined });
}

const endOf = ({ returnDateTime, departureDateTime }: Partial<EntitySource<Trip>>) =>
  returnDateTime ?? departureDateTime;
const productsOf = (trip: Trip) => trip.operationGroups.flatMap(({ products }) => products);
const packetsOf = (trip: Trip) => trip.operationGroups.flatMap(({ packets }) => packets);

/** By the server. */
const isNumbered = ({ id }: { id?: number | null }) => isNotNil(id) && id >= 0;
