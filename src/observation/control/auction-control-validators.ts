import { FormControl, FormGroup, ValidationErrors, Validators } from '@angular/forms';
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
    label.setValidators(Validators.pattern(NUMBER));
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
    const weight = readQuantity(measured, findTotalWeight(pmfms));
    const count = readQuantity(measured, SAMPLE_INDIV_COUNT);
    const shareOf = (id: number) => percentageOf(readQuantity(measured, id), count);

    writePercentage(measured, OUT_OF_SIZE_PCT, computeOutOfSize(measured, weight, count));
    writePercentage(measured, PARASITIZED_INDIV_PCT, shareOf(PARASITIZED_INDIV_COUNT));
    writePercentage(measured, DIRTY_INDIV_PCT, shareOf(DIRTY_INDIV_COUNT));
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

/** Nothing when it isn't measured here; an empty field is 0. */
function readQuantity(measured: FormGroup, id: number | undefined): number | undefined {
  const control = measured.get(String(id));
  return control ? Number(control.value) || 0 : undefined;
}

/** By weight, unless only the individuals were counted. */
function computeOutOfSize(
  measured: FormGroup,
  weight: number | undefined,
  count: number | undefined,
): number | undefined {
  const byWeight = percentageOf(readQuantity(measured, OUT_OF_SIZE_WEIGHT), weight);
  const byCount = percentageOf(readQuantity(measured, OUT_OF_SIZE_INDIV_COUNT), count);
  const isWeighed = !isNilOrBlank(measured.get(String(OUT_OF_SIZE_WEIGHT))?.value);
  return isWeighed ? (byWeight ?? byCount) : (byCount ?? byWeight);
}

/** With two decimals, not rounded: a lot must not exceed a limit by its rounding. */
function percentageOf(part: number | undefined, whole: number | undefined): number | undefined {
  if (isNil(part) || !whole || part > whole) return undefined;
  return Math.trunc((10_000 * part) / whole) / 100;
}

function writePercentage(measured: FormGroup, id: number, percentage: number | undefined): void {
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
  const actual = readQuantity(measured, id);
  if (!control || isNil(actual) || isNil(whole) || actual <= whole) return undefined;
  const excess = { actual, max: whole };
  control.setErrors({ ...control.errors, max: excess }, { emitEvent: false });
  return excess;
}
