/*
 * Checks that the cells of a species can be read from a batch and written back without losing or
 * altering anything the user did not touch. A small helper builds a batch in memory, with or
 * without a sample below it. Most tests then lay a correction over the cells that are read, write
 * them, and compare what the batch holds. They depend on the rule that an unchanged cell is not
 * written, so stored weights, ratios and ratio texts have to survive exactly.
 */
import { MethodIds } from '@core/model/model-constants';
import { Batch } from '@trip/model/batch';
import { BatchWeights } from './batch-weights';
import { QvCells, readCells, writeCells, WriteCellsOptions } from './qv-cells';

/**
 * The key under which a weight is stored tells how it is known, so the tests compare keys as well
 * as values: moving '10' from 91 to 92 turns a measured weight into an estimate.
 */
const [MEASURED, ESTIMATED, CALCULATED] = [91, 92, 93];
const weights = new BatchWeights([
  { id: MEASURED, label: 'BATCH_MEASURED_WEIGHT', methodId: MethodIds.MEASURED_BY_OBSERVER },
  { id: ESTIMATED, label: 'BATCH_ESTIMATED_WEIGHT', methodId: MethodIds.ESTIMATED_BY_OBSERVER },
  { id: CALCULATED, label: 'BATCH_CALCULATED_WEIGHT', methodId: MethodIds.CALCULATED },
]);

/**
 * The value under 3 is no weight and has no cell; comparisons of the whole object thus also show
 * that a write leaves it alone. The sample has the same label that a newly added one gets.
 */
function landings(values: object, sample?: object): Batch {
  return Batch.fromObject({
    label: 'SORTING_BATCH#1.LAN',
    measurementValues: { 3: '190', ...values },
    children: (sample ? [{ label: 'SORTING_BATCH#1.LAN.%', ...sample }] : []) as Batch[],
  });
}

describe('The cells of a species', () => {
  // The ratios are chosen to suffer from a detour through percent: 0.29 * 100 gives
  // 28.999999999999996 in floating point, and 5/7 has no finite decimal form. The last batch has
  // an empty sample, which has to stay because no cell of it was filled before.
  it.each([
    landings({}),
    landings({ [MEASURED]: '3.25', 50: 'discard reason' }, { samplingRatio: 0.29 }),
    landings({ [ESTIMATED]: '10' }, { samplingRatio: 5 / 7, samplingRatioText: '7/5' }),
    landings({ [CALCULATED]: '4' }, { samplingRatio: 0.002, measurementValues: { 60: '1' } }),
    landings({ [MEASURED]: '0' }, { individualCount: 0 }),
    landings({}, {}),
  ])('write nothing that the user has not changed: %#', (batch) => {
    // The deep copy shares nothing with the batch, so later writes can't alter it. Saving three
    // times also catches a drift that shows only from the second save on.
    const before = structuredClone(batch.asObject());
    for (let save = 0; save < 3; save++) writeCells(batch, readCells(batch, weights), weights);
    expect(batch.asObject()).toEqual(before);
  });

  // A calculated weight is not shown, so typing 5 over a calculated 4 counts as a new weight and
  // is stored as measured. With no option given, a corrected weight keeps its former kind, hence
  // 11 stays an estimate.
  it.each<[string, object, QvCells, WriteCellsOptions | undefined, object]>([
    ['a corrected estimate', { [ESTIMATED]: '10' }, { totalWeight: 11 }, {}, { [ESTIMATED]: '11' }],
    ['a typed weight', { [CALCULATED]: '4' }, { totalWeight: 5 }, {}, { [MEASURED]: '5' }],
    [
      'a weight typed where the box is ticked',
      {},
      { totalWeight: 5 },
      { typedEstimated: true },
      { [ESTIMATED]: '5' },
    ],
    [
      'a column that was estimated after all',
      { [MEASURED]: '10' },
      { totalWeight: 10 },
      { estimated: true },
      { [ESTIMATED]: '10' },
    ],
    [
      'a calculated weight in such a column',
      { [CALCULATED]: '4' },
      {},
      { estimated: true },
      { [CALCULATED]: '4' },
    ],
    ['an emptied weight', { [MEASURED]: '10' }, { totalWeight: null }, {}, {}],
  ])('keep each weight as it is known: %s', (_, stored, cells, options, expected) => {
    const batch = landings(stored);
    writeCells(batch, cells, weights, options);
    expect(batch.measurementValues).toEqual({ 3: '190', ...expected });
  });

  // The batch starts with 5 kg sampled at 50%, which gives 10. A sample of 6 kg gives 100 * 6 / 50
  // = 12, and a part of 40% gives 100 * 5 / 40 = 12.5. Without a sample weight nothing can be
  // computed, so the stored total goes; a count has no influence on it.
  it.each<[string, QvCells, string | undefined]>([
    ['weighed again', { samplingWeight: 6 }, '12'],
    ['another part', { samplingPercent: 40 }, '12.5'],
    ['not weighed after all', { samplingWeight: null }, undefined],
    ['counted again', { samplingCount: 9 }, '10'],
  ])('let a calculated weight follow a sample that was %s', (_, corrected, total) => {
    const sample = { samplingRatio: 0.5, measurementValues: { [MEASURED]: '5' } };
    const batch = landings({ [CALCULATED]: '10' }, { ...sample, samplingRatioText: '50%' });
    writeCells(batch, { ...readCells(batch, weights), ...corrected }, weights);
    expect(batch.measurementValues[CALCULATED]).toBe(total);
  });

  it('add a sample for what was sampled, and remove it once nothing is left of it', () => {
    const batch = landings({});
    writeCells(batch, { samplingPercent: 12.5, samplingWeight: 2 }, weights);
    expect(batch.children).toHaveLength(1);
    expect(batch.children[0]).toMatchObject({
      label: 'SORTING_BATCH#1.LAN.%',
      samplingRatio: 0.125,
      samplingRatioText: '12.5%',
      measurementValues: { [MEASURED]: '2' },
    });
    // This measurement has no cell. It keeps the sample in place although every cell of it is
    // emptied.
    batch.children[0].measurementValues[60] = '1';
    writeCells(batch, {}, weights);
    expect(batch.children[0].measurementValues).toEqual({ 60: '1' });
    batch.children[0].measurementValues = {};
    // A sample is removed only by a write that empties cells which were filled before. The count
    // of 0 provides that, since zero is a figure and not an empty cell.
    writeCells(batch, { samplingCount: 0 }, weights);
    writeCells(batch, {}, weights);
    expect(batch.children).toEqual([]);
  });

  // The text names the figures behind a ratio. With '10/2.5', a total of 20 gives 2.5 / 20 =
  // 0.125; with '5/20', a count of 40 gives 5 / 40 = 0.125. A total of 2 is less than the 2.5
  // sampled, so both ratio and text become null.
  it.each<[string, string, string, QvCells, [number | null, string | null]]>([
    ['a corrected total weight', '10', '10/2.5', { totalWeight: 20 }, [0.125, '20/2.5']],
    ['a corrected weight of the sample', '10', '10/2.5', { samplingWeight: 5 }, [0.5, '10/5']],
    ['a corrected total count', '10', '5/20', { totalCount: 40 }, [0.125, '5/40']],
    ['a corrected count of what was weighed', '10', '10/2.5', { totalCount: 40 }, [0.25, '10/2.5']],
    ['a lost total weight', '10', '10/2.5', { totalWeight: null }, [null, null]],
    ['a total below its sample', '10', '10/2.5', { totalWeight: 2 }, [null, null]],
    ['weights beside a typed part', '10', '25%', { totalWeight: 20 }, [0.25, '25%']],
    ['a part that is typed itself', '10', '10/2.5', { samplingPercent: 30 }, [0.3, '30%']],
    ['a sample that was all', '2.5', '2.5/2.5', { totalWeight: 5 }, [0.5, '5/2.5']],
  ])('compute the sampled part anew from figures, and from nothing else: %s', (...args) => {
    const [, total, samplingRatioText, corrected, expected] = args;
    const samplingRatio = samplingRatioText === '2.5/2.5' ? 1 : 0.25;
    const batch = landings(
      { [MEASURED]: total },
      {
        samplingRatio,
        samplingRatioText,
        individualCount: 5,
        measurementValues: { [MEASURED]: '2.5' },
      },
    );
    // With 5 of 20 individuals the counts give 0.25 too, just as 2.5 of 10 kg do. The ratio alone
    // therefore can't tell its source in those rows.
    batch.individualCount = 20;
    writeCells(batch, { ...readCells(batch, weights), ...corrected }, weights);
    const [sample] = batch.children;
    expect([sample.samplingRatio, sample.samplingRatioText]).toEqual(expected);
  });

  it('are read as they were typed, erased and typed again, in whatever order', () => {
    const names = ['totalWeight', 'samplingPercent', 'samplingWeight'] as const;
    const edits = names.flatMap((name) => [null, 5, 20].map((value) => ({ [name]: value })));
    const batch = landings({});
    let cells: QvCells = {};
    // Nine edits, each followed by each of the nine, make 162 writes to one and the same batch, so
    // that leftovers of an earlier state would show up in a later one.
    for (const edit of edits.flatMap((first) => edits.flatMap((next) => [first, next]))) {
      cells = { ...cells, ...edit };
      writeCells(batch, cells, weights);
      const shown = readCells(batch, weights);
      expect(names.map((name) => shown[name] ?? null)).toEqual(
        names.map((name) => cells[name] ?? null),
      );
    }
  });
});
