/*
 * Checks how stored sampling strategies become answers of the form and how changed answers are
 * merged back. One stored strategy serves as the base, and the `merge` helper reads it, lays a few
 * changed answers over the result and merges them. The expectations then compare ids, ranks and
 * periods, because these show whether a stored part was kept, replaced or dropped. The first group
 * covers the strategy with its measures, departments and code; the second covers the sample
 * numbers by quarter. The fixtures are shared by the tests, so changing an id, rank or date in
 * them shifts many expected lists.
 */
import { EntitySource } from '@core/model';
import { PmfmIds, ProgramPrivilegeIds } from '@core/model/model-constants';
import { AppliedStrategy, StrategyDepartment } from '@referential/model/applied-strategy';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { Strategy } from '@referential/model/strategy';
import { SamplingChoices } from './sampling-choices';
import { mergeSampling, readSampling } from './sampling-strategy.merge';

const SAMPLE = { strategyId: 7, acquisitionLevel: 'SAMPLE', acquisitionNumber: 1 };
const weight = { id: 2, parameter: { id: 1, label: 'WEIGHT' } };
const maturity = { id: 40, parameter: { id: 3, label: 'MATURITY' } };
const otolith = { id: 50, label: 'OTO', name: 'Otolith' };

/**
 * Ranks start at 1 and leave out 2. That gap shows whether a merge kept the stored ranks or
 * numbered the entries anew.
 */
const pmfms: EntitySource<PmfmStrategy>[] = [
  { id: 1, strategyId: 7, acquisitionLevel: 'LANDING', pmfm: { id: PmfmIds.STRATEGY_LABEL } },
  { ...SAMPLE, id: 2, rankOrder: 1, pmfm: { id: PmfmIds.TAG_ID }, isMandatory: true },
  { ...SAMPLE, id: 3, rankOrder: 3, pmfm: weight, minValue: 5, maxValue: 90, gearIds: [4] },
  { ...SAMPLE, id: 4, rankOrder: 4, parameter: { id: 9, label: 'TOTAL_LENGTH' }, defaultValue: 1 },
  { ...SAMPLE, id: 5, rankOrder: 5, pmfm: { id: PmfmIds.SEX }, isMandatory: true },
  { ...SAMPLE, id: 6, rankOrder: 6, pmfm: maturity },
  { ...SAMPLE, id: 7, rankOrder: 7, fraction: otolith },
  { ...SAMPLE, id: 8, rankOrder: 8, pmfm: { id: PmfmIds.MORSE_CODE } },
];
const period = (startDate: string, endDate: string, acquisitionNumber: number) => ({
  appliedStrategyId: 72,
  startDate,
  endDate,
  acquisitionNumber,
});
/**
 * The first place has no periods. The second has one for a whole year, one in the first quarter of
 * 2027, two in the second quarter and one in 2026, so a merge must pick out those it may touch.
 */
const places: EntitySource<AppliedStrategy>[] = [
  { id: 71, strategyId: 7, location: { id: 1, label: 'XBR' } },
  {
    id: 72,
    strategyId: 7,
    location: { id: 2, label: 'XNS' },
    appliedPeriods: [
      period('2027-01-01', '2027-12-31', 100),
      period('2027-02-01', '2027-03-15', 10),
      period('2027-04-01', '2027-04-30', 5),
      period('2027-05-01', '2027-05-31', 6),
      period('2026-10-01', '2026-12-31', 20),
    ],
  },
];
/**
 * The name equals the code but the description does not, so a new code should change the one and
 * leave the other.
 */
const source: EntitySource<Strategy> = {
  id: 7,
  label: 'AUCTION-2027',
  name: 'AUCTION-2027',
  description: 'Soles of the bay',
  programId: 1,
  gears: [{ id: 4 }],
  taxonGroups: [{ strategyId: 7, priorityLevel: 1, taxonGroup: { id: 5 } }],
  taxonNames: [{ strategyId: 7, priorityLevel: 2, taxonName: { id: 6, name: 'Solea solea' } }],
  departments: [
    { id: 8, strategyId: 7, department: { id: 1 }, privilege: { id: ProgramPrivilegeIds.MANAGER } },
  ],
  appliedStrategies: places,
  pmfms,
};

/**
 * `other` replaces whole properties of the stored strategy, while `change` replaces single
 * answers. Whatever a test leaves out is merged back just as it was read.
 */
function merge(change: Partial<SamplingChoices>, other?: EntitySource<Strategy>): Strategy {
  const loaded = Strategy.fromObject({ ...source, ...other });
  return mergeSampling(loaded, { ...readSampling(loaded), ...change });
}
/**
 * An undefined id marks an entry that the merge has created; a number marks a stored one that was
 * kept.
 */
const idsOf = (strategy: Strategy) => strategy.pmfms?.map(({ id }) => id);
/**
 * Dates are cut to their UTC day, as in '2027-02-01', so that the expected lists can be written as
 * plain text.
 */
const periodsOf = (place: AppliedStrategy) =>
  place.appliedPeriods?.map(({ startDate, endDate, acquisitionNumber }) => [
    ...[startDate, endDate].map((day) => day?.toISOString().slice(0, 10)),
    acquisitionNumber,
  ]);

describe('A sampling strategy', () => {
  it('changes in nothing but what was typed', () => {
    const loaded = Strategy.fromObject(source);
    const before = loaded.asObject();
    const choices = readSampling(loaded);
    choices.comments = 'Closed in May';
    expect(mergeSampling(loaded, choices).asObject()).toEqual({
      ...before,
      comments: 'Closed in May',
    });
    // The merge must work on a copy: the loaded strategy still equals the snapshot taken before.
    expect(loaded.asObject()).toEqual(before);
  });

  it('gets what every one measures, if it lacks it', () => {
    // The slice takes away the first and the last entry, the strategy label of the landing and the
    // Morse code. Both must come back at the end, while the others keep their ranks, including the
    // gap at 2.
    const { pmfms: merged } = merge({}, { pmfms: pmfms.slice(1, -1) });
    expect(merged?.slice(0, -2).map(({ id, rankOrder }) => [id, rankOrder])).toEqual(
      pmfms.slice(1, -1).map(({ id, rankOrder }) => [id, rankOrder]),
    );
    expect(merged?.slice(-2)).toMatchObject([
      { pmfm: { id: PmfmIds.MORSE_CODE }, acquisitionLevel: 'SAMPLE', rankOrder: 8 },
      { pmfm: { id: PmfmIds.STRATEGY_LABEL }, acquisitionLevel: 'LANDING', isMandatory: true },
    ]);
  });

  it('measures what is chosen, first and in the order of the form', () => {
    const [first] = readSampling(Strategy.fromObject(source)).weights;
    const other = PmfmStrategy.fromObject({ pmfm: { id: 21 } });
    // The blank row in the middle must leave no entry behind. The new weight comes before stored
    // entry 3, the tag moves from first to last, and the sample entries are numbered anew from 1
    // to 8.
    const merged = merge({ weights: [other, new PmfmStrategy(), first] });
    expect(idsOf(merged)).toEqual([1, undefined, 3, 4, 5, 6, 7, 8, 2]);
    expect(merged.pmfms?.slice(1).map(({ rankOrder }) => rankOrder)).toEqual([
      1, 2, 3, 4, 5, 6, 7, 8,
    ]);
    expect(merged.pmfms?.[1]).toMatchObject({ ...SAMPLE, pmfm: { id: 21 }, isMandatory: false });
    expect(merged.pmfms?.[2]).toMatchObject({ minValue: 5, maxValue: 90, gearIds: [4] });
  });

  it('gives another quantity in the same row none of the bounds', () => {
    // The row still carries id 3 and the bounds 5 to 90 but now points to pmfm 21. Expected is a
    // new entry without them, as bounds belong to the quantity they were set for.
    const row = PmfmStrategy.fromObject({ ...pmfms[2], pmfm: { id: 21 }, pmfmId: 21 });
    const [, replaced] = merge({ weights: [row] }).pmfms!;
    expect(replaced).toMatchObject({ id: undefined, pmfm: { id: 21 }, minValue: undefined });
  });

  const withoutSex = pmfms.filter(({ id }) => id !== 5);
  // Answering no to sex also removes maturity, entry 6, but only if sex was measured before:
  // without entry 5, the same answer leaves the list and its order alone. In the last case, a new
  // entry takes the place of the calcified part, entry 7.
  it.each<[string, Partial<SamplingChoices>, EntitySource<PmfmStrategy>[], (number | undefined)[]]>(
    [
      ['sex is no more measured', { sex: false }, pmfms, [1, 3, 4, 7, 8, 2]],
      ['sex never was measured', { sex: false }, withoutSex, [1, 2, 3, 4, 6, 7, 8]],
      ['sex is measured now', { sex: true }, withoutSex, [1, 3, 4, undefined, 6, 7, 8, 2]],
      [
        'a calcified part is taken away',
        { age: true, fractions: [] },
        pmfms,
        [1, 3, 4, 5, 6, undefined, 8, 2],
      ],
    ],
  )('keeps what belongs to the answers: %s', (_case, change, stored, ids) =>
    expect(idsOf(merge(change, { pmfms: stored }))).toEqual(ids),
  );

  it('keeps the rights of its departments, and lets new ones observe', () => {
    // Neither row has an id or a privilege. The listed department must get back its stored entry 8
    // with the manager's rights, the added one becomes an observer, and the blank row disappears.
    const added = StrategyDepartment.fromObject({ department: { id: 2 } });
    const listed = StrategyDepartment.fromObject({ department: { id: 1 } });
    expect(
      merge({ departments: [added, new StrategyDepartment(), listed] }).departments,
    ).toMatchObject([
      { department: { id: 2 }, privilege: { id: ProgramPrivilegeIds.OBSERVER } },
      { id: 8, department: { id: 1 }, privilege: { id: ProgramPrivilegeIds.MANAGER } },
    ]);
  });

  it('is named by its code until someone names it', () =>
    expect(merge({ label: '2027-BIO-0001' })).toMatchObject({
      label: '2027-BIO-0001',
      name: '2027-BIO-0001',
      description: 'Soles of the bay',
    }));
});

describe('Planned samples', () => {
  it('are those of one place and year, quarter by quarter', () => {
    // The second quarter adds up its two periods, 5 + 6 = 11. The period of the whole year with
    // its 100 and the one of 2026 count in no quarter, and a quarter without periods is null, not
    // 0.
    const { year, efforts } = readSampling(Strategy.fromObject(source));
    expect([year, efforts]).toEqual([2027, [10, 11, null, null]]);
  });

  // The first date is still in 2025 by UTC, yet 2026 is expected. In the second label, the digits
  // 12345 must not be taken for a year, which leaves that of the creation date.
  it.each([
    ['AUCTION-2026', '2025-12-31T23:00:00Z', 2026],
    ['SEA-OBS-12345', '2025-01-01T00:00:00Z', 2025],
  ])('of %s without periods are for %s → %s', (label, creationDate, year) => {
    const strategy = Strategy.fromObject({ label, creationDate });
    expect(readSampling(strategy)).toMatchObject({ year, efforts: [null, null, null, null] });
  });

  const yearly = ['2027-01-01', '2027-12-31', 100];
  const before = ['2026-10-01', '2026-12-31', 20];
  // Null removes the periods of a quarter, while 0 is a number and gets one. A changed number
  // keeps the dates of a single period, but 12 in place of 5 + 6 yields one period over the full
  // quarter. Another year moves the shown periods with their days and months and leaves the split
  // of 5 and 6 alone.
  it.each<[string, Partial<SamplingChoices>, unknown[]]>([
    [
      'one changes, one goes, one comes',
      { efforts: [12, null, 0, null] },
      [before, yearly, ['2027-02-01', '2027-03-15', 12], ['2027-07-01', '2027-09-30', 0]],
    ],
    [
      'one number replaces two',
      { efforts: [10, 12, null, null] },
      [before, yearly, ['2027-02-01', '2027-03-15', 10], ['2027-04-01', '2027-06-30', 12]],
    ],
    [
      'another year',
      { year: 2028 },
      [
        before,
        yearly,
        ['2028-02-01', '2028-03-15', 10],
        ['2028-04-01', '2028-04-30', 5],
        ['2028-05-01', '2028-05-31', 6],
      ],
    ],
  ])('are written back where they were: %s', (_case, change, periods) => {
    const [first, second] = merge(change).appliedStrategies;
    expect(periodsOf(first)).toEqual([]);
    expect(periodsOf(second)).toEqual(periods);
  });

  it('go to the first place when theirs is taken away', () => {
    const [first] = readSampling(Strategy.fromObject(source)).locations;
    // Place 72 goes, and its year-long and 2026 periods go with it. The shown period moves to
    // place 71 with its dates, and its `appliedStrategyId` must follow.
    const { appliedStrategies } = merge({ locations: [first], efforts: [10, null, null, null] });
    expect(appliedStrategies).toMatchObject([
      { id: 71, appliedPeriods: [{ appliedStrategyId: 71 }] },
    ]);
    expect(periodsOf(appliedStrategies[0])).toEqual([['2027-02-01', '2027-03-15', 10]]);
  });
});
