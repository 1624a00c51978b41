import { FormGroup } from '@angular/forms';
import { isNil, isNilOrBlank, toBoolean } from '@core/functions';
import { PlainObject } from '@core/model';
import { PmfmIds, QualitativeLabels } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';

/** How the catch of an operation is recorded; undefined while that is not known, or not answered. */
export type CatchMode = 'batches' | 'samples' | 'none' | undefined;

const QUESTIONS: readonly number[] = [PmfmIds.SURVIVAL_SAMPLING_TYPE, PmfmIds.IS_SAMPLING];

const MODES: Readonly<Record<string, CatchMode>> = {
  [QualitativeLabels.SURVIVAL_SAMPLING_TYPE.SURVIVAL]: 'samples',
  [QualitativeLabels.SURVIVAL_SAMPLING_TYPE.CATCH_HAUL]: 'batches',
  [QualitativeLabels.SURVIVAL_SAMPLING_TYPE.UNSAMPLED]: 'none',
};

/** @param values of the measurement fields, by the identifier of their PMFM */
export function catchModeOf(
  pmfms: DenormalizedPmfmStrategy[] | null | undefined,
  values: PlainObject,
): CatchMode {
  if (!pmfms) return undefined;
  // The program leaves no choice.
  if (!questionsOf(pmfms).length) return 'batches';
  const samplingType = values[PmfmIds.SURVIVAL_SAMPLING_TYPE] as { label?: string } | null;
  // A text has no label: it is half typed, and no answer yet.
  if (!isNilOrBlank(samplingType)) return MODES[samplingType.label ?? ''];
  const isSampling = values[PmfmIds.IS_SAMPLING];
  if (isNil(isSampling) || isSampling === '') return undefined;
  return toBoolean(isSampling) ? 'batches' : 'none';
}

/** Those that the program asks to know how the catch is recorded. */
export function questionsOf(
  pmfms: DenormalizedPmfmStrategy[] | null | undefined,
): DenormalizedPmfmStrategy[] {
  return pmfms?.filter(({ id }) => QUESTIONS.includes(id!)) ?? [];
}

/** A function that puts the present answers back, as if nobody had given others. */
export function keepAnswers({ controls }: FormGroup): () => void {
  const answers = QUESTIONS.filter((id) => id in controls).map((id) => {
    const { value, dirty } = controls[id];
    return { id, value, dirty };
  });
  return () =>
    answers.forEach(({ id, value, dirty }) => {
      controls[id].setValue(value, { emitEvent: false });
      if (!dirty) controls[id].markAsPristine();
    });
}
