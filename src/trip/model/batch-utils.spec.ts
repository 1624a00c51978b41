import { QualityFlagIds } from '@core/model/model-constants';
import { Batch, BatchSource } from './batch';
import { BatchGroup } from './batch-group';
import { BatchUtils } from './batch-utils';
import { SubBatchUtils } from './sub-batch-utils';

const SORTING = { id: 3, type: 'qualitative_value' };

function individuals(...counts: (number | undefined)[]): BatchSource[] {
  return counts.map((individualCount, index) => ({
    label: `SORTING_BATCH_INDIVIDUAL#${index + 1}`,
    rankOrder: index + 1,
    individualCount,
  }));
}

describe('Counts of measured individuals', () => {
  beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => undefined));

  it.each([
    { typed: 10, count: 10, sampled: 4, flag: undefined },
    { typed: undefined, count: null, sampled: 4, flag: undefined },
    { typed: 4, count: 4, sampled: undefined, flag: undefined },
    { typed: 3, count: 3, sampled: undefined, flag: QualityFlagIds.BAD },
  ])('with 4 measured and $typed typed', ({ typed, count, sampled, flag }) => {
    const batch = Batch.fromObject({
      label: 'SORTING_BATCH#1',
      individualCount: typed,
      children: individuals(3, undefined) as Batch[],
    });
    BatchUtils.computeIndividualCount(batch);
    BatchUtils.computeIndividualCount(batch);
    expect(batch.individualCount).toBe(count);
    expect(batch.qualityFlagId).toBe(flag);
    expect(BatchUtils.getSamplingChild(batch)?.individualCount).toBe(sampled);
    expect(BatchUtils.sumObservedIndividualCount([batch])).toBe(4);
  });

  it('keep what was typed for a sample without individuals, and forgive a corrected count', () => {
    const batch = Batch.fromObject({
      label: 'SORTING_BATCH#1',
      individualCount: 9,
      qualityFlagId: QualityFlagIds.BAD,
      children: [{ label: 'SORTING_BATCH#1.%', individualCount: 5 }],
    });
    BatchUtils.computeIndividualCount(batch);
    expect(batch.children[0].individualCount).toBe(5);
    expect(batch.qualityFlagId).toBe(QualityFlagIds.NOT_QUALIFIED);
  });
});

it('New individuals are numbered behind those that the server knows', () => {
  const ids = [-2, 12, -1, undefined, 11];
  const children = ids.map((id, index) => ({
    id,
    rankOrder: index + 1,
    label: `SORTING_BATCH_INDIVIDUAL#${index + 1}`,
  }));
  const batch = Batch.fromObject({ label: 'SORTING_BATCH#1.%', children: children as Batch[] });
  BatchUtils.computeRankOrder(batch);
  expect(batch.children.map(({ id, label }) => `${id} ${label!.split('#')[1]}`)).toEqual([
    '11 1',
    '12 2',
    '-2 3',
    '-1 4',
    'undefined 5',
  ]);
});

it.each([
  [{ taxonGroup: { id: 1, label: 'MNZ' }, taxonName: { id: 2, label: 'MON' } }, 'MNZ / MON'],
  [
    { taxonGroup: { id: 1, label: 'MON' }, taxonName: { id: 2, label: 'MON', name: 'Lophius' } },
    'MON - Lophius',
  ],
  [{ taxonGroup: { id: 1, label: 'MNZ' } }, 'MNZ'],
  [{ rankOrder: 4 }, '#4'],
])('A parent is offered as its species: %#', (source, text) => {
  expect(BatchUtils.parentToString(Batch.fromObject(source as BatchSource))).toBe(text);
});

describe('The individuals of sorted species', () => {
  const group = () =>
    BatchGroup.fromBatch(
      Batch.fromObject({
        id: 1,
        label: 'SORTING_BATCH#1',
        rankOrder: 1,
        children: [
          {
            id: 2,
            label: 'SORTING_BATCH#1.LAN',
            measurementValues: { 3: '190' },
            children: [
              { id: 5, label: 'SORTING_BATCH#1.LAN.%', children: individuals(1, 2) },
              { id: 6, label: 'OTHER#1' },
            ],
          },
          { id: 3, label: 'SORTING_BATCH#1.DIS', measurementValues: { 3: '191' } },
        ] as unknown as Batch[],
      }),
    );

  it('move to the part that they were sorted into, and leave the rest of the tree alone', () => {
    const groups = [group()];
    const rows = SubBatchUtils.fromBatchGroups(groups, { groupQvPmfm: SORTING });
    expect(rows.map(({ measurementValues }) => measurementValues[3])).toEqual(['190', '190']);
    rows[1].measurementValues[3] = { id: 191, label: 'DIS' };
    SubBatchUtils.linkSubBatchesToParent(groups, rows, { qvPmfm: SORTING });
    const [landed, discarded] = groups[0].children;
    expect(landed.children.map(({ label }) => label)).toEqual(['SORTING_BATCH#1.LAN.%', 'OTHER#1']);
    expect(landed.children[0].children.map(({ rankOrder }) => rankOrder)).toEqual([1]);
    expect(discarded.children.map(({ rankOrder }) => rankOrder)).toEqual([2]);
    expect(discarded.children[0]).not.toHaveProperty('parentGroup');
  });

  it('are never dropped: one without a place is named, and the tree stays as it was', () => {
    const groups = [group()];
    const rows = SubBatchUtils.fromBatchGroups(groups, { groupQvPmfm: SORTING });
    rows[1].measurementValues = {};
    expect(() => SubBatchUtils.linkSubBatchesToParent(groups, rows, { qvPmfm: SORTING })).toThrow(
      expect.objectContaining({ messageParams: { labels: '#2' } }),
    );
    expect(groups[0].children[0].children[0].children).toHaveLength(2);
  });
});
