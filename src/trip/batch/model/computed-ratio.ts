import { Batch } from '@trip/model/batch';
import { BatchUtils } from '@trip/model/batch-utils';

type Figure = number | null | undefined;

/** 10/2.5 for 2.5 kg of 10, and 5/20 for 5 individuals of 20. A part that was typed has a percentage. */
const COMPUTED = /^([\d.]+)\/([\d.]+)$/;

/** @param isWeighed tells where 5/5 comes from: all was sampled */
export function computedFrom(
  { samplingRatioText }: Batch,
  isWeighed: boolean,
): 'weights' | 'counts' | undefined {
  const [, first, second] = (samplingRatioText?.match(COMPUTED) ?? []).map(Number);
  if (!first || !second) return undefined;
  return first > second || (first === second && isWeighed) ? 'weights' : 'counts';
}

export function setRatioOfWeights(sample: Batch, sampled: Figure, total: Figure): void {
  setRatio(sample, sampled, total, `${total}/${sampled}`);
}

/** Of individuals that nobody has weighed. */
export function setRatioOfCounts(part: Batch): void {
  const sample = BatchUtils.getSamplingChild(part);
  if (!sample) return;
  const [sampled, total] = [sample.individualCount, part.individualCount];
  setRatio(sample, sampled, total, `${sampled}/${total}`);
}

/** What was computed goes with its figures; what was typed stays. */
function setRatio(sample: Batch, sampled: Figure, total: Figure, text: string): void {
  if (sampled && total && sampled <= total) {
    sample.samplingRatio = sampled / total;
    sample.samplingRatioText = text;
  } else if (COMPUTED.test(sample.samplingRatioText ?? '')) {
    sample.samplingRatio = null;
    sample.samplingRatioText = null;
  }
}
