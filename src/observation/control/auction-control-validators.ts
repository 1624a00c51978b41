import { FormControl, FormGroup, ValidationErrors } from '@angular/forms';
import { Subscription } from 'rxjs';
import { isNil, isNilOrBlank, isNotNil } from '@core/functions';
import { PmfmIds } from '@core/model/model-constants';
import { MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Sample } from '@trip/model/sample';

export interface CheckpointRuleOptions {
  markForCheck?: () => void;
}

type Pmfms = readonly DenormalizedPmfmStrategy[];

/** Checkpoints are numbered; those saved without a number got one with a "#". */
const NUMBER = /^#?\d+$/;
const ALONE = { emitEvent: false, onlySelf: true };
const {
  DIRTY_INDIV_COUNT,
  DIRTY_INDIV_PCT,
  OUT_OF_SIZE_INDIV_COUNT,
  OUT_OF_SIZE_PCT,
  OUT_OF_SIZE_WEIGHT,
  PARASITIZED_INDIV_COUNT,
  PARASITIZED_INDIV_PCT,
  SAMPLE_INDIV_COUNT,
} = PmfmIds;
const PERCENTAGES = [OUT_OF_SIZE_PCT, PARASITIZED_INDIV_PCT, DIRTY_INDIV_PCT];

/** Rules for the form of one checkpoint, in its row or in a modal. */
export class AuctionControlValidators {
  /** The percentages follow what is typed until the result is unsubscribed. */
  static addSampleValidators(
    form: FormGroup,
    pmfms: Pmfms,
    options?: CheckpointRuleOptions,
  ): Subscription {
    const { label } = form.controls;
    label.setValidators(({ value }) => (!value || NUMBER.test(value) ? null : { digits: true }));
    label.updateValueAndValidity({ emitEvent: false });
    const measured = measuredFormOf(form);
    for (const { id } of pmfms.filter(({ isComputed }) => isComputed)) {
      measured.get(String(id))?.disable({ emitEvent: false });
    }
    const rule = () => AuctionControlValidators.computeAndValidate(form, pmfms, options);
    form.addValidators(rule);
    form.updateValueAndValidity({ emitEvent: false });
    return new Subscription(() => {
      form.removeValidators(rule);
      options?.markForCheck?.();
    });
  }

  /** Computes the percentages. No part may exceed its whole: gives the last one that does. */
  static computeAndValidate(
    form: FormGroup,
    pmfms: Pmfms,
    options?: CheckpointRuleOptions,
  ): ValidationErrors | null {
    const measured = measuredFormOf(form);
    const weightId = findTotalWeight(pmfms);
    const weight = readWhole(measured, weightId);
    const count = readWhole(measured, SAMPLE_INDIV_COUNT);

    writePercentage(measured, OUT_OF_SIZE_PCT, [
      [OUT_OF_SIZE_WEIGHT, weightId],
      [OUT_OF_SIZE_INDIV_COUNT, SAMPLE_INDIV_COUNT],
    ]);
    writePercentage(measured, PARASITIZED_INDIV_PCT, [
      [PARASITIZED_INDIV_COUNT, SAMPLE_INDIV_COUNT],
    ]);
    writePercentage(measured, DIRTY_INDIV_PCT, [[DIRTY_INDIV_COUNT, SAMPLE_INDIV_COUNT]]);
    const excesses = [
      limit(measured, OUT_OF_SIZE_WEIGHT, weight),
      limit(measured, OUT_OF_SIZE_INDIV_COUNT, count),
      limit(measured, PARASITIZED_INDIV_COUNT, count),
      limit(measured, DIRTY_INDIV_COUNT, count),
    ].filter(isNotNil);
    options?.markForCheck?.();
    return excesses.length ? { max: excesses.at(-1) } : null;
  }

  /** A stored checkpoint with the percentages that it gets when it is opened. */
  static withPercentages(sample: Sample, pmfms: Pmfms): Sample {
    const { measurementValues: stored } = sample;
    const ids = [...Object.keys(stored), ...pmfms.map(({ id }) => String(id))];
    const measured = new FormGroup(
      Object.fromEntries(ids.map((id) => [id, new FormControl(stored[id])])),
    );
    AuctionControlValidators.computeAndValidate(
      new FormGroup({ measurementValues: measured }),
      pmfms,
    );
    const copy = sample.clone();
    copy.measurementValues = MeasurementValuesUtils.applyFormValues(
      stored,
      measured.getRawValue(),
      PERCENTAGES.map((id) => ({ id, type: 'double' })),
    );
    return copy;
  }
}

function measuredFormOf(form: FormGroup): FormGroup {
  return form.controls['measurementValues'] as FormGroup;
}

function findTotalWeight(pmfms: Pmfms): number | undefined {
  return pmfms.find(({ id, label }) => id !== OUT_OF_SIZE_WEIGHT && label?.endsWith('_WEIGHT'))?.id;
}

/** Nothing when nobody has measured it. */
function readPart(measured: FormGroup, id: number): number | undefined {
  const value = measured.get(String(id))?.value;
  return isNilOrBlank(value) ? undefined : Number(value) || 0;
}

/** Nothing when it isn't measured here; of an empty field nothing can be a part. */
function readWhole(measured: FormGroup, id: number | undefined): number | undefined {
  const control = measured.get(String(id));
  return control ? Number(control.value) || 0 : undefined;
}

/** With two decimals, not rounded: a lot must not exceed a limit by its rounding. */
function percentageOf(part: number | undefined, whole: number | undefined): number | undefined {
  if (isNil(part) || !whole || part > whole) return undefined;
  return Math.trunc((10_000 * part) / whole) / 100;
}

/** By the first part that is known with its whole. Without any, a stored percentage stays until one of them is changed. */
function writePercentage(measured: FormGroup, id: number, shares: [number, number?][]): void {
  const percentage = shares
    .map(([part, whole]) => percentageOf(readPart(measured, part), readWhole(measured, whole)))
    .find(isNotNil);
  const isChanged = shares.flat().some((source) => measured.get(String(source))?.dirty);
  if (isNil(percentage) && !isChanged) return;
  measured.get(String(id))?.setValue(percentage ?? null, ALONE);
}

function limit(
  measured: FormGroup,
  id: number,
  whole: number | undefined,
): { actual: number; max: number } | undefined {
  const control = measured.get(String(id));
  // Its own rules alone, without what an earlier whole has said.
  control?.updateValueAndValidity(ALONE);
  const actual = readPart(measured, id);
  if (!control || isNil(actual) || isNil(whole) || actual <= whole) return undefined;
  const excess = { actual, max: whole };
  control.setErrors({ ...control.errors, max: excess }, { emitEvent: false });
  return excess;
}
