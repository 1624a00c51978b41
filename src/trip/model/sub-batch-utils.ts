import { AppError, ErrorCodes, isNotNil, removeAll } from '@core/functions';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { PmfmLike } from '@referential/model/pmfm-utils';
import { Batch } from './batch';
import { BatchGroup } from './batch-group';
import { BatchUtils } from './batch-utils';
import { SubBatch } from './sub-batch';

const { SORTING_BATCH_INDIVIDUAL } = AcquisitionLevelCodes;

type Groups = readonly BatchGroup[] | null | undefined;

/** Takes the individuals out of the catch tree for their table, and puts them back. */
export class SubBatchUtils {
  /** With a quantity by which the species were sorted, each individual has the value of the part it was found in. */
  static fromBatchGroups(
    groups: readonly BatchGroup[],
    options?: { groupQvPmfm?: PmfmLike | null },
  ): SubBatch[] {
    const pmfm = options?.groupQvPmfm;
    return groups.flatMap((group) =>
      (pmfm ? sortedParts(group, pmfm) : [group]).flatMap((part) =>
        BatchUtils.getChildrenByLevel(part, SORTING_BATCH_INDIVIDUAL).map((batch) => {
          const subBatch = SubBatch.fromBatch(batch, group);
          if (pmfm) subBatch.measurementValues[pmfm.id!] = part.measurementValues[pmfm.id!];
          return subBatch;
        }),
      ),
    );
  }

  /** Replaces the species of each individual by the object that stands for it in the list. */
  static linkSubBatchesToGroup(
    groups: Groups,
    subBatches: readonly SubBatch[] | null | undefined,
  ): void {
    if (!groups || !subBatches) return;
    for (const subBatch of subBatches) {
      const { parentGroup, label } = subBatch;
      subBatch.parentGroup = groups.find((group) => Batch.equals(group, parentGroup)) ?? null;
      if (!subBatch.parentGroup) console.warn(`[batch-utils] ${label} has no group any more`);
    }
  }

  /**
   * The tree gets plain copies, which leave the species behind that each individual knows. They replace the individuals
   * that are there, and nothing else. Fails when one of them has no place: it would be lost.
   */
  static linkSubBatchesToParent<G extends readonly BatchGroup[]>(
    groups: G,
    subBatches: readonly SubBatch[] | null | undefined,
    options?: { qvPmfm?: PmfmLike | null },
  ): G {
    const remaining = [...(subBatches ?? [])];
    const pmfm = options?.qvPmfm;
    const places = groups.flatMap((group) => {
      const own = removeAll(remaining, ({ parentGroup }) => Batch.equals(group, parentGroup));
      if (!pmfm) return [{ part: group as Batch, own }];
      const parts = sortedParts(group, pmfm).map((part) => ({
        part,
        own: removeAll(own, (subBatch) => haveSameValue(subBatch, part, pmfm)),
      }));
      remaining.push(...own);
      return parts;
    });
    if (remaining.length) throw withoutPlace(remaining);
    places.forEach(({ part, own }) => replaceIndividuals(part, own));
    return groups;
  }
}

/** What was never sorted keeps its individuals: they have no value to find their way back. */
function sortedParts(group: Batch, { id }: PmfmLike): Batch[] {
  return group.children.filter(
    (child) => isNoIndividual(child) && isNotNil(child.measurementValues[id!]),
  );
}

function haveSameValue(a: Batch, b: Batch, { id }: PmfmLike): boolean {
  const [valueA, valueB] = [a, b].map(
    ({ measurementValues }) =>
      MeasurementValuesUtils.asObject({ value: measurementValues[id!] })['value'],
  );
  return isNotNil(valueA) && valueA === valueB;
}

function replaceIndividuals(part: Batch, subBatches: SubBatch[]): void {
  removeIndividuals(part);
  const target = part.children.find(BatchUtils.isSampleBatch) ?? part;
  const individuals = subBatches.map((subBatch) => {
    const batch = Batch.fromObject(subBatch);
    batch.parent = target;
    batch.parentId = target.id;
    return batch;
  });
  target.children = [...target.children, ...individuals];
}

function removeIndividuals(batch: Batch): void {
  batch.children = batch.children.filter(isNoIndividual);
  batch.children.forEach(removeIndividuals);
}

function isNoIndividual(batch: Batch): boolean {
  return BatchUtils.getAcquisitionLevelFromLabel(batch) !== SORTING_BATCH_INDIVIDUAL;
}

function withoutPlace(subBatches: SubBatch[]): AppError {
  const labels = subBatches.map(({ rankOrder, label }) => (rankOrder ? `#${rankOrder}` : label));
  return {
    code: ErrorCodes.TABLE_INVALID_ROW_ERROR,
    message: 'TRIP.SUB_BATCH.ERROR.WITHOUT_PARENT',
    messageParams: { labels: labels.join(', ') },
  };
}
