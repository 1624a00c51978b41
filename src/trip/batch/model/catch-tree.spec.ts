/*
 * Checks that a catch can be split into its tables and joined again without loss. Pseudo-random
 * trees go through splitTree and joinTree, then both the result and the source are compared with a
 * description taken beforehand. A small fixed tree shows that edits to the split copies do not
 * reach the source.
 */
import { PmfmIds, QualitativeValueIds } from '@core/model/model-constants';
import { Batch, BatchSource } from '@trip/model/batch';
import { joinTree, splitTree } from './catch-tree';

const SORTING = { id: PmfmIds.DISCARD_OR_LANDING, type: 'qualitative_value' };
const { LANDING, DISCARD } = QualitativeValueIds.DISCARD_OR_LANDING;

/** Always the same numbers for the same seed, so that a failure can be repeated. */
function randomOf(seed: number): (limit: number) => number {
  let state = seed;
  return (limit) => {
    // A state of 0 would stay 0 for good, so randomTree passes seed + 1. The product stays below
    // 2^53 and is therefore exact.
    state = (state * 48271) % 2147483647;
    return state % limit;
  };
}

/** Some batches come from the server, some from the device, and some were never saved. */
function randomTree(seed: number, isSorted: boolean): Batch {
  const random = randomOf(seed + 1);
  let number = 0;
  const batch = (label: string, children: BatchSource[] = [], values = {}): BatchSource => {
    // Children are built as arguments, before their parent, so the catch gets the highest number.
    // It also goes into the comments, which tell batches apart where the id is undefined.
    number++;
    return {
      id: [number, -number, undefined][random(3)],
      label,
      rankOrder: Number(label.split('#')[1]) || 1,
      comments: `${number}`,
      samplingRatio: random(2) ? random(100) / 100 : null,
      individualCount: random(2) ? random(9) + 1 : null,
      measurementValues: { ...values, 91: `${random(500) / 10}` },
      children: children as Batch[],
    };
  };
  const individuals = () =>
    Array.from({ length: random(4) }, (_, index) => batch(`SORTING_BATCH_INDIVIDUAL#${index + 1}`));
  const withSample = (label: string) => [
    ...(random(2) ? [batch(`${label}.%`, individuals())] : individuals()),
    ...(random(4) ? [] : [batch(`${label}.OTHER`)]),
  ];
  const species = (label: string) => {
    if (!isSorted) return batch(label, withSample(label));
    const parts = [
      batch(`${label}.LAN`, withSample(`${label}.LAN`), { [SORTING.id]: `${LANDING}` }),
      batch(`${label}.DIS`, withSample(`${label}.DIS`), { [SORTING.id]: `${DISCARD}` }),
      batch(`${label}.UNSORTED`, individuals()),
    ];
    // 0 keeps all three parts, 1 drops the landings, and 2 leaves only the unsorted part.
    return batch(label, parts.slice(random(3)));
  };
  const groups = Array.from({ length: random(5) }, (_, index) =>
    species(`SORTING_BATCH#${index + 1}`),
  );
  // Neither is a species: splitTree has to carry both in others, and this individual stays out of
  // subBatches.
  const others = random(2) ? [batch('SORTING_BATCH_INDIVIDUAL#1'), batch('ICE#1')] : [];
  return Batch.fromObject(batch('CATCH_BATCH', [...groups, ...others]));
}

/** Each batch with its place. Individuals have learnt how their species was sorted. */
function describeTree(batch: Batch, place = ''): string[] {
  const { id, label, comments, rankOrder, samplingRatio, individualCount } = batch;
  const weight = batch.measurementValues[91];
  const path = `${place}/${label}`;
  const fields = [path, id, rankOrder, comments, samplingRatio, individualCount, weight];
  // Sorting makes the order of siblings irrelevant, but a batch under another parent gets another
  // path and no longer matches. Null and undefined are both joined as empty text, while a ratio of
  // 0 still shows.
  return [fields.join(' '), ...batch.children.flatMap((child) => describeTree(child, path))].sort();
}

describe('The catch', () => {
  it.each([true, false])('comes back whole from its tables, sorted: %s', (isSorted) => {
    const qvPmfm = isSorted ? SORTING : undefined;
    for (let seed = 0; seed < 100; seed++) {
      const root = randomTree(seed, isSorted);
      const before = describeTree(root);
      const { groups, subBatches, others } = splitTree(root, qvPmfm);
      // Reversed, so that finding the right parent cannot depend on the order of the individuals.
      const joined = joinTree(root, groups, subBatches.toReversed(), others, qvPmfm);
      expect(describeTree(joined)).toEqual(before);
      expect(describeTree(root)).toEqual(before);
    }
  });

  it('shows copies, and individuals that know only the name of their species', () => {
    const root = Batch.fromObject({
      label: 'CATCH_BATCH',
      children: [
        {
          label: 'SORTING_BATCH#1',
          taxonGroup: { id: 7 },
          measurementValues: { 91: '5' },
          children: [{ label: 'SORTING_BATCH_INDIVIDUAL#1', measurementValues: { 81: '30' } }],
        },
      ] as unknown as Batch[],
    });
    const { groups, subBatches } = splitTree(root);
    groups[0].measurementValues[91] = '6';
    subBatches[0].measurementValues[81] = '31';
    expect(root.children[0].measurementValues[91]).toBe('5');
    expect(root.children[0].children[0].measurementValues[81]).toBe('30');
    // toGroup counts before splitTree takes the individuals out of the groups, so the count
    // outlives them.
    expect(groups[0].observedIndividualCount).toBe(1);
    expect(subBatches[0].parentGroup).toMatchObject({
      taxonGroup: { id: 7 },
      measurementValues: {},
      children: [],
    });
  });
});
