import { EntitySource, SAVE_LOCALLY_AS_OBJECT_OPTIONS } from '@core/model';
import { PmfmIds } from '@core/model/model-constants';
import { Measurement } from '@data/model/measurement';
import {
  collectCatch,
  hasUnsentSales,
  joinMeasurements,
  labelSamples,
  spreadCatch,
} from './landed-trip';
import { Trip } from './trip';

let seed = 11;
const random = (count: number) => (seed = (seed * 48271) % 2147483647) % count;
const list = <T>(count: number, make: (index: number) => T) =>
  Array.from({ length: count }, (_, i) => make(i));

/** Species, sizes and groups repeat; each line and sample carries the name of its place. */
function randomTrip(): Trip {
  let rankOrder = 0;
  const linesOf = (place: string) => list(random(4), () => ({ comments: place }));
  const product = (group: number) => {
    const place = `product ${++rankOrder} of ${group}`;
    const size = random(3);
    return {
      id: rankOrder,
      rankOrder,
      taxonGroup: { id: 1 + random(3) },
      measurementValues: size ? { [PmfmIds.SIZE_CATEGORY]: String(size) } : {},
      saleProducts: linesOf(place),
      comments: place,
    };
  };
  const packet = (id: number) => ({
    id,
    comments: `packet ${id}`,
    saleProducts: linesOf(`packet ${id}`).map((line) => ({ ...line, taxonGroup: { id: 1 } })),
  });
  return Trip.fromObject({
    sale: { products: [{ comments: 'sale', taxonGroup: { id: 9 } }] },
    operationGroups: list(3, (group) => ({
      id: group + 1,
      products: list(random(4), () => product(group)),
      packets: list(random(3), (index) => packet(10 * group + index)),
    })),
  } as unknown as EntitySource<Trip>);
}

const placesOf = (trip: Trip) =>
  [
    ...trip.operationGroups.flatMap(({ products, packets }) => [...products, ...packets]),
    { comments: 'sale', saleProducts: trip.sale!.products },
  ].flatMap(({ comments, saleProducts }) => saleProducts.map((line) => [comments, line.comments]));

it('finds the product and packet of each line again, after the server and after the device', () => {
  for (let round = 0; round < 50; round++) {
    const trip = randomTrip();
    const before = JSON.stringify(trip.asObject());
    const received = [
      collectCatch(trip).asObject({ minify: true }),
      trip.asObject(SAVE_LOCALLY_AS_OBJECT_OPTIONS),
    ];
    expect(JSON.stringify(trip.asObject())).toBe(before);
    for (const record of received) {
      const again = Trip.fromObject(JSON.parse(JSON.stringify(record)));
      spreadCatch(again);
      expect(placesOf(again)).toHaveLength(placesOf(trip).length);
      for (const [place, line] of placesOf(again)) expect(line).toBe(place);
    }
  }
});

it('hands each sample to one product, in which individuals were counted', () => {
  const sole = { taxonGroup: { id: 1 } };
  const trip = Trip.fromObject({
    operationGroups: [
      {
        products: [sole, { ...sole, individualCount: 3 }],
        samples: [
          { ...sole, label: 'A' },
          { taxonGroup: { id: 2 }, label: 'B' },
        ],
      },
    ],
  } as unknown as EntitySource<Trip>);
  spreadCatch(trip);
  const [{ products, samples }] = trip.operationGroups;
  const labels = [...products.map((product) => product.samples), samples].map((part) =>
    part.map(({ label }) => label),
  );
  expect(labels).toEqual([[], ['A'], ['B']]);
  products[1].taxonGroup!.id = 3;
  const [group] = collectCatch(trip).operationGroups;
  expect(group.samples.map(({ label, taxonGroup }) => [label, taxonGroup!.id])).toEqual([
    ['A', 3],
    ['B', 2],
  ]);
});

it('leaves samples with the product of which they were taken, also beside another one of its species', () => {
  const sole = (rankOrder: number, ...comments: string[]) => ({
    rankOrder,
    taxonGroup: { id: 1 },
    individualCount: 9,
    samples: comments.map((text, index) => ({ label: `SAMPLE#${index + 1}`, comments: text })),
  });
  let trip = Trip.fromObject({
    operationGroups: [{ products: [sole(1, 'a'), sole(2), sole(3, 'b', 'c')] }],
  } as unknown as EntitySource<Trip>);
  for (const individualCount of [9, null, 9]) {
    trip.operationGroups[0].products[0].individualCount = individualCount;
    labelSamples(trip);
    const received = JSON.stringify(collectCatch(trip).asObject({ minify: true }));
    trip = Trip.fromObject(JSON.parse(received));
    spreadCatch(trip);
    const places = trip.operationGroups[0].products.map(({ samples }) =>
      samples.map(({ comments }) => comments),
    );
    expect(places).toEqual([['a'], [], ['b', 'c']]);
  }
  expect(trip.operationGroups[0].products.flatMap(({ samples }) => samples)).toMatchObject([
    { label: 'SAMPLE#1' },
    { label: 'SAMPLE#3.1' },
    { label: 'SAMPLE#3.2' },
  ]);
});

it('holds back what was sold from a packet until the packet has its number', () => {
  const sole = { taxonGroup: { id: 1 } };
  const trip = Trip.fromObject({
    sale: {},
    operationGroups: [{ packets: [{ saleProducts: [sole] }], products: [sole] }],
  } as unknown as EntitySource<Trip>);
  expect([collectCatch(trip).sale!.products, hasUnsentSales(trip)]).toEqual([[], true]);
  trip.operationGroups[0].packets[0].id = 5;
  expect(collectCatch(trip).sale!.products[0].batchId).toBe(5);
  trip.operationGroups[0].packets[0].saleProducts[0].id = 6;
  expect(hasUnsentSales(trip)).toBe(false);
});

it('joins the measurements of several forms without doubling or losing one', () => {
  const of = (pmfmId: number, numericalValue: number) =>
    Measurement.fromObject({ pmfmId, numericalValue });
  const stored = [of(1, 1), of(2, 1), of(3, 1)];
  const joined = joinMeasurements(stored, [
    { pmfmIds: [], values: stored },
    { pmfmIds: [1], values: [of(1, 2)] },
    { pmfmIds: [1, 2], values: [of(1, 3), of(2, 3), of(2, 4)] },
  ]);
  expect(joined.map(({ pmfmId, numericalValue }) => [pmfmId, numericalValue])).toEqual([
    [1, 2],
    [2, 3],
    [2, 4],
    [3, 1],
  ]);
});
