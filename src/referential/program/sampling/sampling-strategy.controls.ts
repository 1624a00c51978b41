import { FormArray, FormControl, FormGroup, ValidationErrors, Validators } from '@angular/forms';
import { FormArrayHelper } from '@core/form/form-array-helper';
import { COMMENTS_MAX_LENGTH } from '@core/form/text-lengths';
import { fromDateISOString } from '@core/functions';
import { ReferentialRef, ReferentialUtils } from '@core/model';
import { SharedValidators } from '@core/validators/shared-validators';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { yearOf } from './quarterly-efforts';

/** The controls of a sampling strategy. Lists of references have a group for each row, which keeps what it doesn't show. */
export interface SamplingControls {
  label: FormControl<string | null>;
  /** A text is taken as it was typed. */
  analyticReference: FormControl<ReferentialRef | string | null>;
  comments: FormControl<string | null>;
  /** Its first day, as ISO text. */
  year: FormControl<string | null>;
  departments: FormArray<FormGroup>;
  appliedStrategies: FormArray<FormGroup>;
  taxonNames: FormArray<FormGroup>;
  /** Planned samples of the four quarters. */
  efforts: FormArray<FormControl<number | null>>;
  /** Weights, lengths and maturities. */
  pmfms: FormArray<FormControl<PmfmStrategy[] | null>>;
  /** Calcified parts. */
  pmfmsFraction: FormArray<FormControl<ReferentialRef | null>>;
  sex: FormControl<boolean | null>;
  age: FormControl<boolean | null>;
}

const ANALYTIC_REFERENCE_MAX_LENGTH = 255;
const MIN_PARAMETERS = 2;
const MIN_EFFORT = 1;

const { required, maxLength, min } = Validators;
const { entity, integer } = SharedValidators;

export function createSamplingForm(): FormGroup<SamplingControls> {
  const list = <T>(length: number, create: () => FormControl<T>) =>
    new FormArray(Array.from({ length }, create));
  const pmfms = list(3, () => new FormControl<PmfmStrategy[] | null>(null));
  pmfms.setValidators(() => requireWeightOrLength(pmfms));
  const efforts = list(4, () => new FormControl<number | null>(null, [integer, min(0)]));
  const form = new FormGroup<SamplingControls>({
    label: new FormControl(null, required),
    analyticReference: new FormControl(null, maxLength(ANALYTIC_REFERENCE_MAX_LENGTH)),
    comments: new FormControl(null, maxLength(COMMENTS_MAX_LENGTH)),
    year: new FormControl(null, required),
    departments: new FormArray<FormGroup>([]),
    appliedStrategies: new FormArray<FormGroup>([]),
    taxonNames: new FormArray<FormGroup>([]),
    efforts,
    pmfms,
    pmfmsFraction: new FormArray<FormControl<ReferentialRef | null>>([]),
    sex: new FormControl(null, required),
    age: new FormControl(null, required),
  });
  efforts.setValidators(() => requireEffort(efforts));
  form.setValidators(() => requireParameters(form));
  return form;
}

/** The year that is chosen, unless it is being typed. */
export function yearIn({ year }: SamplingControls): number | undefined {
  return yearOf(fromDateISOString(year.value));
}

function requireWeightOrLength(pmfms: SamplingControls['pmfms']): ValidationErrors | null {
  const [weights, lengths] = pmfms.getRawValue();
  return weights?.length || lengths?.length ? null : { weightOrSize: true };
}

function requireParameters({ controls }: FormGroup<SamplingControls>): ValidationErrors | null {
  const { sex, age, pmfms } = controls;
  // Nobody could add one.
  if (pmfms.disabled) return null;
  const [weights, lengths, maturities] = pmfms.getRawValue().map((entries) => entries?.length ?? 0);
  const answers = (sex.value ? 1 + maturities : 0) + (age.value ? 1 : 0);
  const isEnough = weights + lengths + answers >= MIN_PARAMETERS;
  return isEnough ? null : { minLength: { minLength: MIN_PARAMETERS } };
}

function requireEffort({ value }: SamplingControls['efforts']): ValidationErrors | null {
  const isPlanned = value.some((effort) => Number(effort) >= MIN_EFFORT);
  return isPlanned ? null : { minLength: { minLength: MIN_EFFORT } };
}

/** For a list of records that each hold a reference. The group of a row also keeps what it doesn't show. */
export function createRowsHelper<T extends object>(
  rows: FormArray<FormGroup>,
  reference: keyof T & string,
  kept: (keyof T & string)[],
): FormArrayHelper<T> {
  const referenceOf = (row: T | null | undefined) => row?.[reference] as ReferentialRef | undefined;
  return new FormArrayHelper<T>(
    rows,
    (record) =>
      new FormGroup({
        ...Object.fromEntries(kept.map((name) => [name, new FormControl(record?.[name] ?? null)])),
        [reference]: new FormControl(record?.[reference] ?? null, [required, entity]),
      }),
    (a, b) => ReferentialUtils.equals(referenceOf(a), referenceOf(b)),
    (row) => ReferentialUtils.isEmpty(referenceOf(row)),
  );
}
