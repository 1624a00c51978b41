/*
 * Opens the form of one checkpoint with typed values, attaches the sample rules and reads back the
 * percentages and errors that they leave. The helper open derives the quantities from the keys of
 * the values and adds the three percentages, so a case lists just what matters to it. The rules
 * run as a validator of the form: setting a control computes again at once, and the tests wait for
 * nothing.
 */
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { MethodIds, PmfmIds } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { AuctionControlValidators } from './auction-control-validators';

const WEIGHT = 500;
const {
  DIRTY_INDIV_COUNT: DIRTY,
  DIRTY_INDIV_PCT: DIRTY_PCT,
  OUT_OF_SIZE_INDIV_COUNT: SMALL,
  OUT_OF_SIZE_PCT: SMALL_PCT,
  OUT_OF_SIZE_WEIGHT: SMALL_WEIGHT,
  PARASITIZED_INDIV_COUNT: PARASITIZED,
  PARASITIZED_INDIV_PCT: PARASITIZED_PCT,
  SAMPLE_INDIV_COUNT: COUNT,
} = PmfmIds;
const PERCENTAGES = [SMALL_PCT, PARASITIZED_PCT, DIRTY_PCT];

type Values = Record<number, number | null>;

/** The weight of the small ones comes first, as a program may have it. */
function open(values: Values, label: string | null = null) {
  // The label of this weight ends with _WEIGHT too, so in first place it would be taken for the
  // total if the rules did not pass over its id.
  const ids = [SMALL_WEIGHT, ...Object.keys(values).map(Number), ...PERCENTAGES];
  const pmfms = [...new Set(ids)]
    .filter((id) => id in values || PERCENTAGES.includes(id))
    .map((id) =>
      DenormalizedPmfmStrategy.fromObject({
        id,
        type: 'double',
        label: { [WEIGHT]: 'LOT_WEIGHT', [SMALL_WEIGHT]: 'OUT_OF_SIZE_WEIGHT' }[id],
        methodId: PERCENTAGES.includes(id) ? MethodIds.CALCULATED : undefined,
      } as never),
    );
  const controls = pmfms.map(({ id }) => [id, new FormControl(values[id!] ?? null)]);
  const measured = new FormGroup<Record<string, FormControl>>(Object.fromEntries(controls));
  const form = new FormGroup({
    label: new FormControl(label, Validators.required),
    measurementValues: measured,
  });
  // Attaching the rules runs them once, so the percentages are there before a test changes
  // anything.
  const rules = AuctionControlValidators.addSampleValidators(form, pmfms);
  // Raw values, because a group leaves disabled controls out of its value, and the rules disable
  // what is computed.
  return { form, rules, controls: measured.controls, values: () => measured.getRawValue() };
}

describe('A checkpoint', () => {
  // Two decimals are kept by cutting: 2 of 3 is 6666.67 hundredths, cut to 66.66 where rounding
  // would give 66.67.
  it.each<[string, Values, Values]>([
    ['cuts percentages', { [WEIGHT]: 3, [SMALL_WEIGHT]: 1 }, { [SMALL_PCT]: 33.33 }],
    ['counts parasites', { [COUNT]: 3, [PARASITIZED]: 2 }, { [PARASITIZED_PCT]: 66.66 }],
    ['knows no share of nothing', { [COUNT]: 0, [DIRTY]: null }, { [DIRTY_PCT]: null }],
    ['has nothing small', { [WEIGHT]: 10, [SMALL_WEIGHT]: 0 }, { [SMALL_PCT]: 0 }],
    [
      'tells nothing of what nobody has counted',
      { [WEIGHT]: 10, [SMALL_WEIGHT]: null, [COUNT]: 10, [PARASITIZED]: null },
      { [SMALL_PCT]: null, [PARASITIZED_PCT]: null },
    ],
    ['divides no kilos by a count', { [COUNT]: 4, [SMALL_WEIGHT]: 2 }, { [SMALL_PCT]: null }],
    [
      'takes the count where nothing small was weighed',
      { [WEIGHT]: 10, [SMALL_WEIGHT]: null, [COUNT]: 10, [SMALL]: 2 },
      { [SMALL_PCT]: 20 },
    ],
  ])('%s', (_, typed, expected) => {
    const { form, values } = open(typed);
    expect([values(), form.valid]).toEqual([expect.objectContaining(expected), true]);
  });

  it('refuses what exceeds its whole, until either is corrected', () => {
    const { form, controls, values } = open({
      [WEIGHT]: 4,
      [SMALL_WEIGHT]: 5,
      [COUNT]: 10,
      [SMALL]: 2,
      [DIRTY]: 11,
    });
    // Weight (5 of 4) and dirty count (11 of 10) both exceed; the form reports the last one
    // checked, the dirty count.
    expect(form.errors).toEqual({ max: { actual: 11, max: 10 } });
    expect(controls[SMALL_WEIGHT].errors).toEqual({ max: { actual: 5, max: 4 } });
    // The weights give no share while 5 exceeds 4, so the count steps in: 2 of 10 is 20.
    expect(values()).toMatchObject({ [SMALL_PCT]: 20, [DIRTY_PCT]: null });
    controls[WEIGHT].setValue(10);
    expect([controls[SMALL_WEIGHT].valid, form.valid]).toEqual([true, false]);
    controls[DIRTY].setValue(1);
    expect([controls[DIRTY].errors, form.valid]).toEqual([null, true]);
    expect(values()).toMatchObject({ [SMALL_PCT]: 50, [DIRTY_PCT]: 10 });
  });

  it('keeps a percentage whose counts are not stored, until one of them is changed', () => {
    const { controls, values } = open({ [COUNT]: 10, [DIRTY]: null, [DIRTY_PCT]: 30 });
    expect(values()).toMatchObject({ [DIRTY_PCT]: 30 });
    const typed = [1, null].map((count) => {
      // Dirty comes before the value, since the rules look at that flag while setValue is still
      // running.
      controls[DIRTY].markAsDirty();
      controls[DIRTY].setValue(count);
      return values()[DIRTY_PCT];
    });
    expect(typed).toEqual([10, null]);
  });

  // An empty label passes because the digits rule replaces the required rule with which open
  // creates the control.
  it.each([
    [null, true],
    ['12', true],
    ['#1', true],
    ['A12', false],
  ])('labelled %s: %s', (label, isValid) => {
    expect(open({ [COUNT]: 1 }, label).form.valid).toBe(isValid);
  });

  it('is computed no more once another one is edited', () => {
    const { rules, controls, values } = open({ [COUNT]: 10, [DIRTY]: 1 });
    rules.unsubscribe();
    controls[DIRTY].setValue(5);
    // With the rules still attached, 5 of 10 would have made it 50.
    expect(values()).toMatchObject({ [DIRTY_PCT]: 10 });
  });
});
