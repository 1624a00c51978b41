import { PmfmIds, QualitativeLabels } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { QualitativeValue } from '@referential/model/pmfm-utils';
import { isMeasuredOn } from '@referential/model/quantity-limits';
import { SubBatch } from '@trip/model/sub-batch';

type PmfmList = DenormalizedPmfmStrategy[];

/**
 * What is measured on individuals. They are not weighed, and each tells into which part of its species it was sorted, also
 * where the program forgets to ask: it would find no place in the catch.
 */
export function listMeasures(pmfms: PmfmList, qvPmfm?: DenormalizedPmfmStrategy): PmfmList {
  const own = qvPmfm && Object.assign(qvPmfm.clone(), { hidden: false, required: true });
  const measures = pmfms
    .filter(({ isWeight }) => !isWeight)
    .map((pmfm) => (pmfm.id === own?.id ? own! : pmfm));
  if (own && !measures.includes(own)) measures.unshift(own);
  if (measures.some(({ id }) => id === PmfmIds.DISCARD_OR_LANDING)) {
    const reason = measures.find(({ id }) => id === PmfmIds.DISCARD_REASON);
    if (reason) reason.required = true;
  }
  return measures;
}

/** On the species alone. */
export function isMeasuredOnSpecies(
  pmfm: DenormalizedPmfmStrategy,
  { parentGroup, taxonName }: Pick<SubBatch, 'parentGroup' | 'taxonName'>,
): boolean {
  return isMeasuredOn(pmfm, {
    taxonGroup: parentGroup?.taxonGroup,
    taxonName: taxonName ?? parentGroup?.taxonName,
  });
}

/** The reason of a discard is asked once the individual is discarded. */
export function isAskedOf(pmfm: DenormalizedPmfmStrategy, individual: SubBatch): boolean {
  if (!isMeasuredOnSpecies(pmfm, individual)) return false;
  const { [PmfmIds.DISCARD_OR_LANDING]: fate } = individual.measurementValues;
  const isDiscarded =
    (fate as QualitativeValue | null)?.label === QualitativeLabels.DISCARD_OR_LANDING.DISCARD;
  return pmfm.id !== PmfmIds.DISCARD_REASON || fate === undefined || isDiscarded;
}
