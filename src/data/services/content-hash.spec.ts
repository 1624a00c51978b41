import { contentHash } from './content-hash';

const hashOf = (record: object) => contentHash(record, new Set(['packets']));
const sent = {
  observers: [{ id: 3 }, { id: 1 }],
  packets: [
    { rankOrder: 1, ratios: [60, 40], measurementValues: { 2: '12', 3: '0.50' } },
    { rankOrder: 2, ratios: [10, 90] },
  ],
};
const [first, second] = sent.packets;

it.each([
  [
    'lists its records in another order',
    { observers: [{ id: 1 }, { id: 3 }], packets: [second, first] },
  ],
  [
    'writes measured values as numbers',
    { packets: [{ ...first, measurementValues: { 2: '12.0', 3: '0.5' } }, second] },
  ],
])('knows what was sent from a server that %s', (_case, kept) => {
  expect(hashOf({ ...sent, ...kept })).toBe(hashOf(sent));
});

it('tells shares apart that stand in another order', () => {
  const packets = [{ ...first, ratios: [40, 60] }, second];
  expect(hashOf({ ...sent, packets })).not.toBe(hashOf(sent));
});
