import { EntitySource } from '@core/model';
import { Packet } from './packet';
import { readPacketSales, speciesShares, writePacketSales } from './packet-sales';
import { changeSaleLine } from './sale-line';
import { SaleProduct } from './sale-product';

const packetOf = (...ratios: (number | null)[][]) =>
  Packet.fromObject({
    number: 10,
    weight: 20,
    sampledWeights: [2, 2],
    composition: ratios.map((list, index) => ({ taxonGroup: { id: index + 1 }, ratios: list })),
  } as unknown as EntitySource<Packet>);

it('gives each species its share of the same packets, an empty field being none', () => {
  expect(speciesShares(packetOf([50, null], [50, 100]))).toEqual([0.25, 0.75]);
  expect(speciesShares(packetOf([null], [null]))).toEqual([0, 0]);
});

it('keeps the money of a sale, however often it is stored and whichever species it is of', () => {
  const holder = { count: 10, weight: 20 };
  const sold = changeSaleLine(new SaleProduct(), holder, 'subgroupCount', 4);
  const lines = [100, 0, 0.01].map((price) => changeSaleLine(sold, holder, 'totalPrice', price));
  let packet = packetOf([45, 45], [0, 0], [45, 45]);
  packet.saleProducts = writePacketSales(packet, lines);
  for (const composition of [packet.composition, packetOf([0, 0], [0, 0]).composition]) {
    packet = Packet.fromObject({ ...packet, composition } as EntitySource<Packet>);
    packet.saleProducts = writePacketSales(packet, readPacketSales(packet));
    const read = readPacketSales(packet);
    expect(read.map(({ totalPrice }) => totalPrice)).toEqual([100, 0, 0.01]);
    expect(read.map(({ subgroupCount }) => subgroupCount)).toEqual([4, 4, 4]);
    expect(read[0].parts).toHaveLength(composition.length);
  }
});

it('refuses to join what was not sold together', () => {
  const packet = packetOf([50], [50]);
  const [first, second] = writePacketSales(packet, [new SaleProduct()]);
  first.subgroupCount = 3;
  packet.saleProducts = [first, second];
  expect(() => readPacketSales(packet)).toThrow('different packet count found: 3 != ');
});
