import { changeTriple, CostField, CostTriple, showTriple } from './cost-triple';

const FUEL: CostTriple = { quantity: 100, unitPrice: 1.5 };

it.each<[string, CostTriple, [CostField, number | null][], CostTriple]>([
  ['the third value', FUEL, [], { ...FUEL, total: 150, computed: 'total' }],
  ['nothing of a discount', { quantity: 333, unitPrice: 1.45, total: 480 }, [], { total: 480 }],
  ['nothing of one value', { total: 0 }, [], { total: 0 }],
  ['the total after the quantity', FUEL, [['quantity', 120]], { total: 180 }],
  [
    'another value than the one that is typed',
    { quantity: 100, total: 150 },
    [['unitPrice', 2]],
    { quantity: 100, total: 200, computed: 'total' },
  ],
  ['no price of nothing', { total: 150, quantity: 100 }, [['quantity', 0]], { total: 150 }],
  [
    'what was emptied, from what was typed',
    { quantity: 100, total: 150 },
    [['unitPrice', null]],
    { total: 150, unitPrice: 1.5 },
  ],
  [
    'nothing of what is typed last',
    FUEL,
    [
      ['quantity', null],
      ['unitPrice', null],
      ['total', 200],
    ],
    { total: 200 },
  ],
])('computes %s', (_name, stored, changes, expected) => {
  const result = changes.reduce(
    (triple, [field, value]) => changeTriple(triple, field, value),
    showTriple(stored),
  );
  expect(result).toMatchObject(expected);
  if (!expected.computed && !changes.length) expect(result).toEqual(stored);
});
