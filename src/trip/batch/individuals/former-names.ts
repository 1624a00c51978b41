import { isNil } from '@core/functions';
import { TaxonName } from '@referential/model/taxon';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Batch } from '@trip/model/batch';
import { BatchGroup } from '@trip/model/batch-group';
import { SubBatch } from '@trip/model/sub-batch';
import { toParentGroup } from '../model/catch-tree';

/** The species of the individual was corrected, and its scientific name is still one of the former species. */
export function hasFormerName(
  { parentGroup, taxonName }: Pick<SubBatch, 'parentGroup' | 'taxonName'>,
  { taxonGroup }: BatchGroup,
): boolean {
  const formerId = parentGroup?.taxonGroup?.id;
  if (isNil(taxonName?.id) || isNil(formerId) || isNil(taxonGroup?.id)) return false;
  return taxonGroup.id !== formerId;
}

/** The scientific name of a species that has no other: where there is a choice, nothing. */
export async function findOnlyName(
  programs: ProgramRefService,
  programLabel: string | null | undefined,
  { taxonGroup }: Pick<BatchGroup, 'taxonGroup'>,
): Promise<TaxonName | null> {
  const filter = { programLabel: programLabel ?? undefined, taxonGroupId: taxonGroup?.id };
  try {
    const { data } = await programs.suggestTaxonNames(null, filter);
    return TaxonName.onlyOneOf(data) ?? null;
  } catch (error) {
    console.warn('[sub-batches] Could not tell the names of a species', error);
    return null;
  }
}

/** All individuals, those of a corrected species under its name. Nothing when none of them has a former one. */
export async function renameIndividuals(
  subBatches: SubBatch[],
  group: BatchGroup,
  programs: ProgramRefService,
  programLabel: string | null | undefined,
): Promise<SubBatch[] | undefined> {
  const isRenamed = (subBatch: SubBatch) =>
    Batch.equals(group, subBatch.parentGroup) && hasFormerName(subBatch, group);
  if (!subBatches.some(isRenamed)) return undefined;
  const taxonName = await findOnlyName(programs, programLabel, group);
  const parentGroup = toParentGroup(group);
  return subBatches.map((subBatch) =>
    isRenamed(subBatch)
      ? Object.assign(new SubBatch(), subBatch, { parentGroup, taxonName })
      : subBatch,
  );
}
