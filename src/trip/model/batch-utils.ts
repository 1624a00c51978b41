import { equalsOrNil, isNilOrBlank, isNotNil } from '@core/functions';
import { referentialToString, ReferentialUtils } from '@core/model';
import { AcquisitionLevelCodes, QualityFlagIds } from '@core/model/model-constants';
import { MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { PmfmLike } from '@referential/model/pmfm-utils';
import { PmfmValueUtils } from '@referential/model/pmfm-value-utils';
import { Batch } from './batch';
import { logBatchTree } from './log-batch-tree';
import type { SubBatch } from './sub-batch';

const { SORTING_BATCH, SORTING_BATCH_INDIVIDUAL } = AcquisitionLevelCodes;

export interface BatchToStringOptions {
  /** Tells the batch from its siblings. */
  pmfm?: PmfmLike | null;
  taxonGroupAttributes?: string[];
  taxonNameAttributes?: string[];
}

/** What services and screens do with the catch tree. */
export class BatchUtils {
  static readonly logTree = logBatchTree;

  /** How a batch is offered as the parent of an individual. */
  static parentToString(
    batch: Batch | null | undefined,
    options?: BatchToStringOptions,
  ): string | null {
    if (!batch) return null;
    const { pmfm, taxonGroupAttributes, taxonNameAttributes } = options ?? {};
    const value = pmfm && batch.measurementValues[pmfm.id!];
    if (isNotNil(value)) return `${PmfmValueUtils.valueToString(value, { pmfm }) ?? ''}`;
    const { taxonGroup, taxonName } = batch;
    const hasName = isNotNil(taxonName?.id);
    const hasOwnGroup =
      isNotNil(taxonGroup?.id) && !(hasName && taxonGroup.label === taxonName.label);
    const texts = [
      hasOwnGroup && referentialToString(taxonGroup, taxonGroupAttributes),
      hasName && referentialToString(taxonName, taxonNameAttributes),
    ].filter((text) => text !== false);
    return texts.length ? texts.join(' / ') : `#${batch.rankOrder}`;
  }

  static isSampleBatch(batch: Batch | null | undefined): boolean {
    return !!batch?.label?.endsWith(Batch.SAMPLING_BATCH_SUFFIX);
  }

  static isSampleNotEmpty(batch: Batch): boolean {
    return (
      isNotNil(batch.individualCount) ||
      isNotNil(batch.samplingRatio) ||
      !MeasurementValuesUtils.isEmpty(batch.measurementValues)
    );
  }

  /** Two individuals that only their number would tell apart. */
  static canMergeSubBatch(a: SubBatch, b: SubBatch, pmfms: readonly PmfmLike[]): boolean {
    const [parentA, parentB] = [a, b].map(({ parentGroup, parent }) => parentGroup ?? parent);
    return (
      (equalsOrNil(parentA, parentB) || (!!parentA?.label && parentA.label === parentB?.label)) &&
      ReferentialUtils.equals(a.taxonName, b.taxonName) &&
      MeasurementValuesUtils.equalsPmfms(a.measurementValues, b.measurementValues, pmfms)
    );
  }

  static getAcquisitionLevelFromLabel(batch: Batch | null | undefined): string | undefined {
    return batch?.label?.split('#', 1)[0] || undefined;
  }

  /** A new one takes over all children. */
  static getOrCreateSamplingChild(batch: Batch): Batch {
    const existing = BatchUtils.getSamplingChild(batch);
    if (existing) return existing;
    const child = new Batch();
    child.label = samplingLabelOf(batch);
    child.rankOrder = 1;
    child.parent = batch;
    child.children = batch.children;
    child.children.forEach((grandchild) => {
      grandchild.parent = child;
      grandchild.parentId = null;
    });
    batch.children = [child];
    return child;
  }

  static getSamplingChild(batch: Batch): Batch | undefined {
    return batch.children.find(({ label }) => label === samplingLabelOf(batch));
  }

  /** The individuals of the groups; each names its group as parent and has the value that its group was sorted by. */
  static prepareSubBatchesForTable(
    batchGroups: readonly Batch[],
    acquisitionLevel: string,
    qvPmfm?: PmfmLike | null,
  ): Batch[] {
    return batchGroups.flatMap((group) => {
      const parts = qvPmfm ? group.children : [group];
      return parts.flatMap((part) =>
        BatchUtils.getChildrenByLevel(part, acquisitionLevel).map((batch) => {
          batch.parentId = group.id;
          if (qvPmfm) {
            const value = part.measurementValues[qvPmfm.id!];
            batch.measurementValues = { ...batch.measurementValues, [qvPmfm.id!]: value };
          }
          return batch;
        }),
      );
    });
  }

  /** Not those below one that was found. */
  static getChildrenByLevel(batch: Batch, acquisitionLevel: string): Batch[] {
    return batch.children.flatMap((child) =>
      child.label?.startsWith(`${acquisitionLevel}#`)
        ? [child]
        : BatchUtils.getChildrenByLevel(child, acquisitionLevel),
    );
  }

  static hasChildrenWithLevel(batch: Batch | null | undefined, acquisitionLevel: string): boolean {
    return !!batch && BatchUtils.getChildrenByLevel(batch, acquisitionLevel).length > 0;
  }

  /**
   * Counts the measured individuals. Where the count of their batch says that there were more, they become its sample;
   * where it says that there were fewer, one of both is wrong.
   */
  static computeIndividualCount(batch: Batch): void {
    if (isNilOrBlank(batch.label)) return;
    batch.children.forEach((child) => BatchUtils.computeIndividualCount(child));
    const measured = sumIndividuals(batch.children.filter(isIndividual));
    if (BatchUtils.isSampleBatch(batch)) {
      // Without individuals, the count was typed.
      batch.individualCount = measured || batch.individualCount;
    } else if (BatchUtils.getAcquisitionLevelFromLabel(batch) === SORTING_BATCH) {
      compareCounts(batch, measured);
    }
  }

  /** Numbers the children anew: those that the server knows in their order there, the others behind them. */
  static computeRankOrder(batch: Batch): void {
    if (isNilOrBlank(batch.label)) return;
    batch.children.sort(byServerNumberAndRank).forEach((child, index) => {
      child.rankOrder = index + 1;
      if (BatchUtils.isSampleBatch(child)) child.label = samplingLabelOf(batch);
      else if (isIndividual(child)) child.label = `${SORTING_BATCH_INDIVIDUAL}#${child.rankOrder}`;
      BatchUtils.computeRankOrder(child);
    });
  }

  static sumObservedIndividualCount(batches: readonly Batch[] | null | undefined): number {
    return (batches ?? []).reduce((sum, batch) => {
      if (batch.children.length) {
        return sum + BatchUtils.sumObservedIndividualCount(batch.children);
      }
      return isIndividual(batch) ? sum + (batch.individualCount ?? 1) : sum;
    }, 0);
  }
}

function samplingLabelOf({ label }: Batch): string {
  return `${label}${Batch.SAMPLING_BATCH_SUFFIX}`;
}

function isIndividual({ label }: Batch): boolean {
  return !!label?.startsWith(SORTING_BATCH_INDIVIDUAL);
}

function sumIndividuals(individuals: readonly Batch[]): number {
  return individuals.reduce((sum, { individualCount }) => sum + (individualCount ?? 1), 0);
}

function compareCounts(batch: Batch, measured: number): void {
  const { individualCount } = batch;
  if (isNotNil(individualCount) && individualCount < measured) {
    console.warn(
      `[batch-utils] ${batch.label} has a count of ${individualCount}, but ${measured} individuals`,
    );
    batch.qualityFlagId = QualityFlagIds.BAD;
    return;
  }
  if (batch.qualityFlagId === QualityFlagIds.BAD) {
    batch.qualityFlagId = QualityFlagIds.NOT_QUALIFIED;
  }
  if (measured && individualCount !== measured) {
    const sample = BatchUtils.getOrCreateSamplingChild(batch);
    sample.individualCount ??= measured;
  }
}

function byServerNumberAndRank(a: Batch, b: Batch): number {
  const [numberA, numberB] = [a, b].map(({ id }) => (isNotNil(id) && id >= 0 ? id : Infinity));
  if (numberA !== numberB) return numberA < numberB ? -1 : 1;
  return (a.rankOrder ?? 0) - (b.rankOrder ?? 0);
}
