import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { PmfmLike } from '@referential/model/pmfm-utils';
import { Batch } from '@trip/model/batch';
import { BatchGroup } from '@trip/model/batch-group';
import { BatchUtils } from '@trip/model/batch-utils';
import { SubBatch } from '@trip/model/sub-batch';
import { SubBatchUtils } from '@trip/model/sub-batch-utils';

const { SORTING_BATCH, SORTING_BATCH_INDIVIDUAL } = AcquisitionLevelCodes;

/** The catch as its screens hold it: copies, so that nothing typed there changes the tree. */
export interface SplitTree {
  /** The species with their parts and samples, without the individuals. */
  groups: BatchGroup[];
  /** The individuals of all species. */
  subBatches: SubBatch[];
  /** What else hangs under the catch. No table shows it, and it must not get lost. */
  others: Batch[];
}

/** @param qvPmfm by which the species were sorted, into landings and discards for example */
export function splitTree(root: Batch, qvPmfm?: PmfmLike | null): SplitTree {
  const groups = root.children.filter(isSpecies).map(toGroup);
  const subBatches = groups.flatMap((group) => {
    const parentGroup = toParentGroup(group);
    return SubBatchUtils.fromBatchGroups([group], { groupQvPmfm: qvPmfm }).map((subBatch) =>
      Object.assign(subBatch, { parentGroup, parent: null, parentId: null }),
    );
  });
  SubBatchUtils.linkSubBatchesToParent(groups, [], { qvPmfm });
  const others = root.children.filter((child) => !isSpecies(child)).map(toFreeCopy);
  return { groups, subBatches, others };
}

/** A new tree of plain batches, which shares nothing with what is given. Fails rather than lose an individual. */
export function joinTree(
  root: Batch,
  groups: readonly BatchGroup[],
  subBatches: readonly SubBatch[],
  others: readonly Batch[],
  qvPmfm?: PmfmLike | null,
): Batch {
  const tree = Batch.fromObject(root, { withChildren: false });
  const species = groups.map(toFreeCopy);
  SubBatchUtils.linkSubBatchesToParent(species, [], { qvPmfm });
  tree.children = [...species, ...others.map(toFreeCopy)];
  tree.children.forEach((child) => (child.parent = tree));
  const expected = countIndividuals(tree) + subBatches.length;
  SubBatchUtils.linkSubBatchesToParent(species, subBatches, { qvPmfm });
  const found = countIndividuals(tree);
  if (found !== expected) {
    throw new Error(`The catch would have ${found} individuals instead of ${expected}`);
  }
  return tree;
}

/** What an individual knows of its species: enough to find and to name it. */
export function toParentGroup(group: BatchGroup): BatchGroup {
  const { id, rankOrder, label, operationId, taxonGroup, taxonName } = group;
  return Object.assign(new BatchGroup(), {
    id,
    rankOrder,
    label,
    operationId,
    taxonGroup,
    taxonName,
  });
}

function isSpecies(batch: Batch): boolean {
  return BatchUtils.getAcquisitionLevelFromLabel(batch) === SORTING_BATCH;
}

function toGroup(batch: Batch): BatchGroup {
  const group = BatchGroup.fromObject(batch);
  group.parent = null;
  group.observedIndividualCount = BatchUtils.sumObservedIndividualCount(group.children);
  return group;
}

function toFreeCopy(batch: Batch): Batch {
  const copy = Batch.fromObject(batch);
  copy.parent = null;
  return copy;
}

function countIndividuals(batch: Batch): number {
  return BatchUtils.getChildrenByLevel(batch, SORTING_BATCH_INDIVIDUAL).length;
}
