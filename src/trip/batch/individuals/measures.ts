import { FormGroup, Validators } from '@angular/forms';
import { isNil, isNotEmptyArray } from '@core/functions';
import { PmfmIds, QualitativeLabels } from '@core/model/model-constants';
import { QualitativeValue } from '@referential/model/pmfm-utils';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { SubBatch } from '@trip/model/sub-batch';

type PmfmList = DenormalizedPmfmStrategy[];

/**
 * What is measured on individuals. They are not weighed, and each tells into which part of its species it was sorted, also
 * where the program forgets to ask: it would find no place in the catch.
 */
export function listMeasures(pmfms: PmfmList, qvPmfm?: DenormalizedPmfmStrategy): PmfmList {
  const measures = pmfms.filter(({ isWeight }) => !isWeight);
  if (!qvPmfm) return measures;
  const own = Object.assign(qvPmfm.clone(), { hidden: false, required: true });
  const isListed = measures.some(({ id }) => id === own.id);
  return isListed ? measures.map((pmfm) => (pmfm.id === own.id ? own : pmfm)) : [own, ...measures];
}

/** Without a species, everything may be measured. */
export function isMeasuredOn(
  { taxonGroupIds }: DenormalizedPmfmStrategy,
  species: SubBatch['parentGroup'],
): boolean {
  const id = species?.taxonGroup?.id;
  return isNil(id) || !isNotEmptyArray(taxonGroupIds) || taxonGroupIds.includes(id);
}

/**
 * Opens the controls of what is measured on an individual of this species and, once it is discarded, the one of the
 * reason. The others are closed; they keep their values unless the user has made them pointless.
 */
export function openMeasures(
  measures: FormGroup,
  individual: Pick<SubBatch, 'parentGroup' | 'measurementValues'>,
  pmfms: readonly DenormalizedPmfmStrategy[],
  options?: { clear?: boolean },
): void {
  const fate = individual.measurementValues[PmfmIds.DISCARD_OR_LANDING] as QualitativeValue | null;
  const isDiscarded = fate?.label === QualitativeLabels.DISCARD_OR_LANDING.DISCARD;
  const hasFate = pmfms.some(({ id }) => id === PmfmIds.DISCARD_OR_LANDING);
  for (const pmfm of pmfms) {
    const control = measures.get(String(pmfm.id));
    if (!control) continue;
    const isReason = hasFate && pmfm.id === PmfmIds.DISCARD_REASON;
    const isOpen = isMeasuredOn(pmfm, individual.parentGroup) && (!isReason || isDiscarded);
    if (isReason && isOpen) control.addValidators(Validators.required);
    else if (isReason) control.removeValidators(Validators.required);
    if (!isOpen && options?.clear) control.reset(null, { emitEvent: false });
    // An input that is disabled, though for a moment, closes a phone's keyboard.
    if (isOpen && control.disabled) control.enable({ emitEvent: false });
    else if (!isOpen && control.enabled) control.disable({ emitEvent: false });
    else control.updateValueAndValidity({ emitEvent: false });
  }
}
