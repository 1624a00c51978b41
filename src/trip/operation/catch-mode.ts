import { isNil, isNilOrBlank, toBoolean } from '@core/functions';
import { PlainObject } from '@core/model';
import { PmfmIds, QualitativeLabels } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';

/** How the catch of an operation is recorded; undefined while that is not known, or not answered. */
export type CatchMode = 'batches' | 'samples' | 'none' | undefined;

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
  if (!asksForCatchMode(pmfms)) return 'batches';
  const samplingType = values[PmfmIds.SURVIVAL_SAMPLING_TYPE] as { label?: string } | null;
  if (!isNilOrBlank(samplingType?.label)) return MODES[samplingType!.label!];
  const isSampling = values[PmfmIds.IS_SAMPLING];
  if (isNil(isSampling) || isSampling === '') return undefined;
  return toBoolean(isSampling) ? 'batches' : 'none';
}

/** Otherwise the program leaves no choice, and no answer can drop what is stored. */
export function asksForCatchMode(pmfms: DenormalizedPmfmStrategy[] | null | undefined): boolean {
  const questions = [PmfmIds.SURVIVAL_SAMPLING_TYPE, PmfmIds.IS_SAMPLING];
  return !!pmfms?.some(({ id }) => questions.includes(id!));
}
