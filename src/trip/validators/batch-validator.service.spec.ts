import { TestBed } from '@angular/core/testing';
import { FormArray, FormGroup } from '@angular/forms';
import { MethodIds } from '@core/model/model-constants';
import { BatchValidatorService } from './batch-validator.service';

describe('The sampling of a batch', () => {
  let form: FormGroup;
  let child: FormGroup;

  /** As a field does it. */
  function type(path: string, value: number | null): void {
    const control = form.get(path)!;
    expect(control.disabled, `${path} can't be typed`).toBe(false);
    control.markAsDirty();
    control.setValue(value);
  }

  const TOTAL = 'weight.value';
  const SAMPLE = 'children.0.weight.value';
  const RATIO = 'children.0.samplingRatio';
  const valuesOf = () => [TOTAL, SAMPLE, RATIO].map((path) => form.get(path)!.value);
  const locked = () => [TOTAL, SAMPLE, RATIO].filter((path) => form.get(path)!.disabled);

  beforeEach(() => {
    const validators = TestBed.inject(BatchValidatorService);
    form = validators.getFormGroup(null, {
      withWeight: true,
      rankOrderRequired: false,
      labelRequired: false,
    });
    child = validators.getFormGroup(null, { withWeight: true, rankOrderRequired: false });
    child.patchValue({ label: 'SORTING_BATCH#1.%' });
    form.patchValue({ label: 'SORTING_BATCH#1' });
    (form.get('children') as FormArray).push(child);
    validators.addSamplingFormValidators(form);
  });

  it.each([
    { typed: { [TOTAL]: 10, [SAMPLE]: 2.5 }, result: [10, 2.5, 25], computed: RATIO },
    { typed: { [TOTAL]: 2000, [SAMPLE]: 5 }, result: [2000, 5, 0.25], computed: RATIO },
    { typed: { [TOTAL]: 10, [RATIO]: 33 }, result: [10, 3.3, 33], computed: SAMPLE },
    { typed: { [SAMPLE]: 2, [RATIO]: 40 }, result: [5, 2, 40], computed: TOTAL },
  ])('gives the third value: $result', ({ typed, result, computed }) => {
    for (const [path, value] of Object.entries(typed)) type(path, value);
    expect(valuesOf()).toEqual(result);
    expect(locked()).toEqual([computed]);
    expect(form.valid).toBe(true);
  });

  it('lets each erased value be typed anew', () => {
    type(TOTAL, 10);
    type(RATIO, 50);
    type(RATIO, null);
    expect(valuesOf()).toEqual([10, null, null]);
    type(SAMPLE, 2);
    expect(valuesOf()).toEqual([10, 2, 20]);
    type(SAMPLE, null);
    expect(locked()).toEqual([]);
    type(SAMPLE, 4);
    type(TOTAL, null);
    expect(valuesOf()).toEqual([null, 4, null]);
  });

  it('refuses a sample that weighs more than all, until one of both is corrected', () => {
    type(TOTAL, 10);
    type(SAMPLE, 12);
    expect(form.errors).toEqual({ max: { max: 10 } });
    expect(form.get(SAMPLE)!.errors).toEqual({ max: { max: 10 } });
    type(TOTAL, 24);
    expect(form.valid).toBe(true);
    expect(valuesOf()).toEqual([24, 12, 50]);
  });

  it('refuses a sample without weight beside a total', () => {
    type(SAMPLE, 0);
    expect(form.valid).toBe(true);
    type(TOTAL, 10);
    expect(form.get(SAMPLE)!.errors).toEqual({ numberRange: true });
    type(SAMPLE, 2);
    expect(form.valid).toBe(true);
  });

  it('stores the exact ratio of two weights', () => {
    type(TOTAL, 7);
    type(SAMPLE, 5);
    expect(form.get(RATIO)!.value).toBe(71.43);
    expect(BatchValidatorService.readSamplingRatio(form)).toBe(5 / 7);
  });

  it('shows a stored batch as it is, and a calculated weight until another is typed', () => {
    const weight = { value: 8, computed: true, methodId: MethodIds.CALCULATED };
    form.patchValue({ weight });
    expect(valuesOf()).toEqual([8, null, null]);
    type(TOTAL, 9);
    expect(form.value.weight).toMatchObject({ value: 9, computed: false, methodId: null });
    type(SAMPLE, 3);
    // The form then shows the next batch.
    form.patchValue({
      weight: { value: 10 },
      children: [{ samplingRatio: 50, samplingRatioText: '50%', weight: { value: null } }],
    });
    expect(valuesOf()).toEqual([10, 5, 50]);
  });

  it('frees the total when nothing was sampled', () => {
    type(SAMPLE, 2);
    type(RATIO, 40);
    form.get('children')!.disable();
    expect(form.get(TOTAL)!.enabled).toBe(true);
    expect(form.get(TOTAL)!.value).toBeNull();
  });

  it('follows whatever is typed, erased and typed again, key by key', () => {
    const random = randomNumbers(7);
    const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)];
    const history: string[] = [];
    let expected: Shown = { values: [null, null, null] };
    for (let step = 0; step < 3000; step++) {
      const index = pick([0, 1, 2].filter((field) => field !== expected.locked));
      const text = pick(['', '5', '20', '100', '0', '2.5']);
      for (const part of text ? [...text].map((_, end) => text.slice(0, end + 1)) : ['']) {
        const value = part ? Number(part) : null;
        history.push(`${[TOTAL, SAMPLE, RATIO][index]}=${value}`);
        type([TOTAL, SAMPLE, RATIO][index], value);
        expected = showAfter(expected, index, value);
        expect([valuesOf(), locked()], history.slice(-8).join(' ')).toEqual([
          expected.values,
          [TOTAL, SAMPLE, RATIO].filter((_, field) => field === expected.locked),
        ]);
      }
    }
  });
});

type Weights = (number | null)[];

/** Total, sample and percentage, of which one may follow from the others. */
interface Shown {
  values: Weights;
  locked?: number;
}

function showAfter({ values, locked }: Shown, index: number, value: number | null): Shown {
  const typed = values.map((before, field) =>
    field === index ? value : field === locked ? null : before,
  );
  const [total, sample, percent] = typed;
  const give = (field: number, result: number): Shown => ({
    values: typed.with(field, Math.round(result * 100) / 100),
    locked: field,
  });
  if (total && sample) {
    // Refused: all else stays as it was.
    if (sample > total) return { values: values.with(index, value), locked };
    return give(2, (sample / total) * 100);
  }
  if (!percent || (total === null) === (sample === null)) return { values: typed };
  return total === null ? give(0, (sample! / percent) * 100) : give(1, (total * percent) / 100);
}

function randomNumbers(seed: number): () => number {
  let state = seed;
  return () => (state = (state * 16807) % 2147483647) / 2147483647;
}
