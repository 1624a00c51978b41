import { EntitySource } from '@core/model';
import { PmfmIds } from '@core/model/model-constants';
import { Product } from './product';
import {
  changeSaleLine,
  computeSaleLine,
  Holder,
  readSaleLine,
  SaleField,
  splitAmount,
  typedValue,
  writeSaleLine,
} from './sale-line';
import { SaleProduct } from './sale-product';

type Edits = Partial<Record<SaleField, number | null>>;
const COUNTED = { count: 10, weight: 50 };
const WEIGHED = { count: null, weight: 40 };

const edit = (holder: Holder, edits: Edits, line = new SaleProduct()) =>
  Object.entries(edits).reduce(
    (current, [field, value]) => changeSaleLine(current, holder, field as SaleField, value),
    line,
  );

/** As after a save; a line is computed when it is shown. */
const reload = (line: SaleProduct, holder: Holder) => {
  const stored = writeSaleLine(line, new Product());
  const received = JSON.parse(JSON.stringify(stored.asObject())) as EntitySource<Product>;
  return computeSaleLine(readSaleLine(Product.fromObject(received)), holder);
};

it.each<[string, Holder, Edits, Partial<SaleProduct>]>([
  [
    'by individual',
    COUNTED,
    { individualCount: 4, averagePackagingPrice: 3 },
    { ratio: 40, weight: 20, totalPrice: 12, averageWeightPrice: 0.6 },
  ],
  [
    'by weight',
    WEIGHED,
    { ratio: 25, weight: 8, averageWeightPrice: 2 },
    { ratio: 20, totalPrice: 16 },
  ],
  ['a third, unrounded', { count: 3, weight: 3000 }, { individualCount: 1 }, { weight: 1000 }],
  ['for nothing', WEIGHED, { ratio: 50, totalPrice: 0 }, { averageWeightPrice: 0 }],
  [
    'by the last price',
    COUNTED,
    { individualCount: 4, totalPrice: 100, averagePackagingPrice: 20 },
    { totalPrice: 80 },
  ],
  ['without count any more', COUNTED, { totalPrice: 100, individualCount: 0 }, { totalPrice: 100 }],
  [
    'with computed values emptied',
    WEIGHED,
    { weight: 8, totalPrice: 100, ratio: null, averageWeightPrice: null },
    { weight: 8, ratio: 20, totalPrice: 100, averageWeightPrice: 12.5 },
  ],
])('computes a line sold %s', (_name, holder, edits, expected) => {
  const line = edit(holder, edits);
  expect(line).toMatchObject(expected);
  expect(reload(line, holder)).toMatchObject(expected);
});

it('keeps what was typed, however the line and its product change', () => {
  let seed = 7;
  const random = (count: number) => (seed = (seed * 48271) % 2147483647) % count;
  const fields = ['ratio', 'weight', 'averageWeightPrice', 'totalPrice'] as const;
  for (let round = 0; round < 300; round++) {
    let line = new SaleProduct();
    const last: Edits = {};
    for (let step = 0; step < 8; step++) {
      const holder = { count: null, weight: [null, 1, 40, 2999.99][random(4)] };
      const field = fields[random(4)];
      const value = random(5) ? random(10_000) / 100 : null;
      const wasTyped = typedValue(line, field) !== null;
      line = changeSaleLine(line, holder, field, value);
      if (value !== null) {
        const rivals = fields.indexOf(field) < 2 ? fields.slice(0, 2) : fields.slice(2);
        rivals.forEach((rival) => delete last[rival]);
      }
      if (value !== null) last[field] = value;
      else if (wasTyped) delete last[field];
      line = reload(line, { count: null, weight: random(3) ? 40 : 7 });
      expect(line).toMatchObject(last);
    }
  }
});

it('stores what it has read, and what else the line has measured', () => {
  const measurementValues = {
    [PmfmIds.TOTAL_PRICE]: '0',
    [PmfmIds.AVERAGE_PRICE_WEI]: '2.50',
    [PmfmIds.SALE_ESTIMATED_RATIO]: '25',
    900: 'own',
  };
  const own = { id: 5, comments: 'own', weight: 10, taxonGroup: { id: 1 } };
  const stored = Product.fromObject({ ...own, measurementValues } as EntitySource<Product>);
  const written = writeSaleLine(computeSaleLine(readSaleLine(stored), WEIGHED), new Product());
  expect(written).toEqual(stored);
});

it.each([
  [100, [0.9], [100]],
  [1, [0, 0, 0], [0.34, 0.33, 0.33]],
  [0.05, [0.5, 0.25, 0.25], [0.03, 0.01, 0.01]],
  [10, [0, 0.4, 0.5], [0, 4.44, 5.56]],
])('splits %d by %j to the cent', (amount, shares, parts) => {
  expect(splitAmount(amount, shares)).toEqual(parts);
});
