import { isNil, isNilOrBlank, isNotNil } from '@core/functions';
import { MethodIds, PmfmLabelPatterns } from '@core/model/model-constants';
import { MeasurementValues } from '@data/model/measurement-values-utils';
import { PmfmLike } from '@referential/model/pmfm-utils';
import { Batch, BatchWeight } from '@trip/model/batch';
import { BatchUtils } from '@trip/model/batch-utils';

/**
 * The quantities under which the weight of a batch can be stored: one for each way to know it. A batch has one weight, so
 * only one of them holds a value.
 */
export class BatchWeights {
  readonly pmfms: readonly PmfmLike[];
  /** For weights that were measured. */
  readonly defaultPmfm?: PmfmLike;
  /** For weights that the observer has estimated, where the program tells them apart. */
  readonly estimatedPmfm?: PmfmLike;
  private readonly calculatedPmfm?: PmfmLike;

  /** @param others for other gears: a weight that was stored under them is read, and gives way to a new one */
  constructor(pmfms: readonly PmfmLike[], others: readonly PmfmLike[] = []) {
    const own = pmfms.filter(isBatchWeight);
    const ofMethod = (id: number) => own.findLast(({ methodId }) => methodId === id);
    this.pmfms = [...own, ...others.filter(isBatchWeight)];
    this.defaultPmfm = own[0];
    this.estimatedPmfm = ofMethod(MethodIds.ESTIMATED_BY_OBSERVER);
    this.calculatedPmfm = ofMethod(MethodIds.CALCULATED);
  }

  get(values: MeasurementValues): BatchWeight | undefined {
    const pmfm = [this.defaultPmfm, this.estimatedPmfm, this.calculatedPmfm, ...this.pmfms].find(
      (item) => item && !isNilOrBlank(values[item.id!]),
    );
    return (
      pmfm && {
        methodId: pmfm.methodId,
        estimated: pmfm.methodId === MethodIds.ESTIMATED_BY_OBSERVER,
        computed: pmfm.methodId === MethodIds.CALCULATED,
        value: Number(values[pmfm.id!]),
      }
    );
  }

  /** The weight that is there already stays as it is stored. Without a value, the batch has no weight any more. */
  set(values: MeasurementValues, weight: BatchWeight | null | undefined): void {
    if (isSameWeight(this.get(values), weight)) return;
    this.pmfms.forEach(({ id }) => delete values[id!]);
    const pmfm = weight && this.pmfmOf(weight);
    if (pmfm && isNotNil(weight.value)) values[pmfm.id!] = String(weight.value);
  }

  private pmfmOf({ computed, estimated }: BatchWeight): PmfmLike | undefined {
    // It must not pass for a measured one.
    if (computed) return this.calculatedPmfm;
    return (estimated && this.estimatedPmfm) || this.defaultPmfm;
  }
}

/** Of a part of a species and its sample, with the ratio that they gave. */
export function removeWeights(part: Batch, pmfms: readonly PmfmLike[]): void {
  const weights = new BatchWeights(pmfms);
  const sample = BatchUtils.getSamplingChild(part);
  weights.set(part.measurementValues, null);
  if (!sample) return;
  weights.set(sample.measurementValues, null);
  Object.assign(sample, { samplingRatio: null, samplingRatioText: null });
}

function isBatchWeight({ label }: PmfmLike): boolean {
  return PmfmLabelPatterns.BATCH_WEIGHT.test(label ?? '');
}

function isSameWeight(
  a: BatchWeight | null | undefined,
  b: BatchWeight | null | undefined,
): boolean {
  if (isNil(a?.value) || isNil(b?.value)) return isNil(a?.value) && isNil(b?.value);
  return a.value === b.value && !a.estimated === !b.estimated && !a.computed === !b.computed;
}
