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

export interface CatchAnswer {
  pmfmId: number;
  value: unknown;
  dirty: boolean;
}

/** The present answers. Of one that is erased, to be typed anew, the former one counts. */
export function answersOf({ controls }: FormGroup, former: CatchAnswer[] = []): CatchAnswer[] {
  return QUESTIONS.filter((pmfmId) => pmfmId in controls).map((pmfmId) => {
    const { value, dirty } = controls[pmfmId];
    const isErased = dirty && isNilOrBlank(value);
    const erased = isErased && former.find((answer) => answer.pmfmId === pmfmId);
    return erased || { pmfmId, value, dirty };
  });
}

/** As if nobody had given others. */
export function putBack({ controls }: FormGroup, answers: CatchAnswer[]): void {
  for (const { pmfmId, value, dirty } of answers) {
    controls[pmfmId].setValue(value, { emitEvent: false });
    if (!dirty) controls[pmfmId].markAsPristine();
  }
}
