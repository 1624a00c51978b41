/*
 * Counts the individuals of a species from its sub-batches, one sorting value at a time, and puts
 * the results in the cells that CellLayout numbers. The group is changed in place, and the
 * returned flag tells whether anything differs.
 */
import { equalsOrNil } from '@core/functions';
import { BatchGroup } from '@trip/model/batch-group';
import { BatchUtils } from '@trip/model/batch-utils';
import { SubBatch } from '@trip/model/sub-batch';
import { QvCells } from '../model/qv-cells';
import { sortingValueOf } from '../model/sorted-parts';
import { CellLayout } from './cell-layout';

/** Writes into the record of a row how many individuals its species has. False when it shows these counts already. */
export function countIndividuals(
  group: BatchGroup,
  subBatches: readonly SubBatch[],
  layout: CellLayout,
): boolean {
  const cells = group.measurementValues;
  // Copied before the cells change. The comparison goes by position, so it relies on the count
  // cells being there already, as CellLayout.read leaves them.
  const before = [group.observedIndividualCount, ...Object.values(cells)];
  group.observedIndividualCount = 0;
  layout.values.forEach(({ id }, qvIndex) => {
    const count = BatchUtils.sumObservedIndividualCount(
      subBatches.filter((subBatch) => sortingValueOf(subBatch, layout.qvPmfm) === id),
    );
    const numberOf = (cell: keyof QvCells) => layout.columnOf(qvIndex, cell).pmfm.id!;
    const isSampled = cells[numberOf('samplingPercent')] || cells[numberOf('samplingWeight')];
    // With no individuals, a sampled part shows 0 and an unsampled one stays empty.
    cells[numberOf('samplingCount')] = isSampled ? count : count || null;
    group.observedIndividualCount! += count;
  });
  const after = [group.observedIndividualCount, ...Object.values(cells)];
  return after.some((value, index) => !equalsOrNil(value, before[index]));
}
