import { AbstractControl, FormArray, FormGroup, ValidationErrors } from '@angular/forms';
import { isNil, isNilOrBlank, roundTwoDecimals } from '@core/functions';
import { MethodIds } from '@core/model/model-constants';
import { addError, clearError } from '@core/validators/control-errors';
import { Batch, BatchWeight } from '@trip/model/batch';
import { toPercent } from '@trip/model/sampling-ratio';

export interface SamplingOptions {
  /** A sample without ratio must be weighed. */
  requiredSampleWeight?: boolean;
}

interface SamplingControls {
  total: FormGroup;
  /** The part of the batch that was sampled. */
  child: FormGroup;
  sample: FormGroup;
  ratio: AbstractControl;
}

/** What the user has typed, and which value follows from it: that one can't be typed. */
interface Entered {
  total?: number;
  sample?: number;
  percent?: number;
  computed?: 'total' | 'sample' | 'ratio';
}

/** The text of a ratio that was computed: 10/2.5 for 2.5 kg of 10 kg. */
const RATIO_OF_WEIGHTS = /^[\d.]+\/[\d.]+$/;
/** The validators run all the same. */
const SILENT = { emitEvent: false };

/**
 * Keeps the weight of a batch, the weight of its sample and the ratio of both consistent. It must not run again within its
 * own changes.
 */
export function computeSampling(
  form: FormGroup,
  options?: SamplingOptions,
): ValidationErrors | null {
  const controls = findControls(form);
  if (!controls) return null;
  const entered = readEntered(controls);
  const sampleWeight = controls.sample.get('value')!;
  if (entered.computed === 'ratio' && entered.sample! > entered.total!) {
    return refuseSample(sampleWeight, entered.total!);
  }
  clearError(sampleWeight, 'max');
  releaseOthers(controls, entered);
  compute(controls, entered);
  if (isNil(entered.sample) && !entered.computed && controls.child.enabled) {
    if (options?.requiredSampleWeight) addError(sampleWeight, 'required');
  }
  // What was measured in it could not stand for the rest.
  if (entered.sample === 0 && entered.total! > 0) addError(sampleWeight, 'numberRange');
  else clearError(sampleWeight, 'numberRange');
  return null;
}

/** The ratio to store. That of two weights is exact, though the form shows two decimals. */
export function readSamplingRatio(form: FormGroup): number | undefined {
  const controls = findControls(form);
  const { total, sample, computed } = controls ? readEntered(controls) : {};
  if (computed === 'ratio') return sample! / total!;
  const percent = toWeight(controls?.ratio.value);
  return isNil(percent) ? undefined : percent / 100;
}

function findControls(form: FormGroup): SamplingControls | undefined {
  const total = form.get('weight');
  const label = `${form.get('label')?.value}${Batch.SAMPLING_BATCH_SUFFIX}`;
  const children = (form.get('children') as FormArray | null)?.controls ?? [];
  const child = children.find((control) => control.get('label')?.value === label) as
    FormGroup | undefined;
  const sample = child?.get('weight');
  if (!total?.enabled || !child || !sample) return undefined;
  return {
    total: total as FormGroup,
    child,
    sample: sample as FormGroup,
    ratio: child.get('samplingRatio')!,
  };
}

function readEntered({ total, child, sample, ratio }: SamplingControls): Entered {
  const entered: Entered = { total: enteredWeight(total) };
  if (child.disabled) return entered;
  entered.sample = enteredWeight(sample);
  if (!isComputedRatio(child)) entered.percent = toWeight(ratio.value);
  return { ...entered, computed: whatFollows(entered) };
}

function whatFollows({ total, sample, percent }: Entered): Entered['computed'] {
  if (total! > 0 && sample! > 0) return 'ratio';
  if (isNil(percent) || percent <= 0 || percent > 100) return undefined;
  if (total! >= 0 && isNil(sample)) return 'sample';
  if (sample! >= 0 && isNil(total)) return 'total';
  return undefined;
}

function enteredWeight(group: FormGroup): number | undefined {
  const { value, computed } = group.getRawValue() as BatchWeight;
  return computed && !isTypedOver(group) ? undefined : toWeight(value);
}

/** A computed weight of the stored batch can be replaced, unless it follows from what the form holds. */
function isTypedOver(group: FormGroup): boolean {
  const { enabled, dirty } = group.get('value')!;
  return enabled && dirty;
}

function isComputedRatio(child: FormGroup): boolean {
  return child.get('samplingRatio')!.disabled && RATIO_OF_WEIGHTS.test(textOf(child));
}

function textOf(child: FormGroup): string {
  return child.get('samplingRatioText')!.value ?? '';
}

/** Fields may hold a text, with a decimal comma. */
function toWeight(value: unknown): number | undefined {
  const number = isNilOrBlank(value) ? NaN : Number(String(value).replace(',', '.'));
  return Number.isNaN(number) ? undefined : number;
}

function refuseSample(sampleWeight: AbstractControl, total: number): ValidationErrors {
  const error = { max: { max: total } };
  sampleWeight.markAsTouched();
  if (sampleWeight.getError('max')?.max !== total) {
    sampleWeight.setErrors({ ...sampleWeight.errors, ...error });
  }
  return error;
}

/** What no longer follows from the rest is emptied, and can be typed. */
function releaseOthers({ total, child, sample, ratio }: SamplingControls, entered: Entered): void {
  const { computed } = entered;
  if (computed !== 'total') releaseWeight(total);
  if (child.disabled) return;
  if (computed !== 'sample') releaseWeight(sample);
  if (computed === 'ratio' || ratio.enabled) return;
  if (isComputedRatio(child)) {
    child.patchValue({ samplingRatio: null, samplingRatioText: null }, SILENT);
  }
  ratio.enable(SILENT);
}

function releaseWeight(group: FormGroup): void {
  const value = group.get('value')!;
  const { computed } = group.getRawValue() as BatchWeight;
  const typed: BatchWeight = { computed: false, estimated: false, methodId: null };
  if (computed && value.disabled) group.patchValue({ ...typed, value: null }, SILENT);
  else if (computed && value.dirty) group.patchValue(typed, SILENT);
  if (value.disabled) value.enable(SILENT);
}

function compute(controls: SamplingControls, { total, sample, percent, computed }: Entered): void {
  switch (computed) {
    case 'ratio':
      return computeRatio(controls, total!, sample!);
    case 'sample': {
      const isChanged = computeWeight(controls.sample, (total! * percent!) / 100);
      if (isChanged) controls.child.patchValue({ samplingRatioText: `${percent}%` }, SILENT);
      return;
    }
    case 'total':
      computeWeight(controls.total, (sample! * 100) / percent!);
  }
}

function computeRatio({ child, ratio }: SamplingControls, total: number, sample: number): void {
  const samplingRatio = toPercent(sample / total);
  const samplingRatioText = `${total}/${sample}`;
  if (ratio.value !== samplingRatio || textOf(child) !== samplingRatioText) {
    child.patchValue({ samplingRatio, samplingRatioText }, SILENT);
  }
  if (ratio.enabled) ratio.disable(SILENT);
}

function computeWeight(group: FormGroup, exactWeight: number): boolean {
  const value = roundTwoDecimals(exactWeight);
  const control = group.get('value')!;
  const isChanged = control.value !== value;
  if (isChanged) {
    const weight: BatchWeight = {
      value,
      computed: true,
      estimated: false,
      methodId: MethodIds.CALCULATED,
    };
    group.patchValue(weight, SILENT);
  }
  control.markAsPristine({ onlySelf: true });
  if (control.enabled) control.disable(SILENT);
  return isChanged;
}
