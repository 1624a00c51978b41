/*
 * Checks the rules that PMFMs put on values, first on single controls and then on whole groups.
 * The first suite runs a table of values through the validator factory and compares the error
 * keys. The second builds groups with the service and looks at defaults, and at what survives a
 * change of the list.
 */
import { FormControl } from '@angular/forms';
import { TestBed } from '@angular/core/testing';
import { PmfmLike } from '@referential/model/pmfm-utils';
import { MeasurementsValidatorService } from './measurements-validator.service';
import { PmfmValidators } from './pmfm-validators';

/**
 * The identifier is 1 unless `others`, spread last, brings its own; lists of several PMFMs need
 * that to get separate controls.
 */
const pmfm = (type: string, others: Partial<PmfmLike> = {}): PmfmLike => ({
  id: 1,
  type,
  ...others,
});

describe('PmfmValidators', () => {
  // Each row has a name, the rules, the value and the exact error keys, where an empty list means
  // valid. A third of an hour, 0.3333, passes despite its limit of one decimal, since durations
  // skip the check of digits. The weight of -1 reports only `min`, because a pattern accepts the
  // minus sign once a minimum is set.
  it.each<[string, PmfmLike, unknown, string[]]>([
    ['a whole number', pmfm('integer', { minValue: 0, maxValue: 100 }), 50, []],
    ['one above the maximum', pmfm('integer', { maxValue: 100 }), 101, ['max']],
    ['one that is not whole', pmfm('integer'), 12.5, ['integer']],
    ['half a gram', pmfm('double', { maximumNumberDecimals: 0 }), 312.5, ['integer']],
    ['a temperature below zero', pmfm('double', { minValue: -2 }), -1.5, []],
    ['a weight below zero', pmfm('double', { minValue: 0 }), -1, ['min']],
    ['too many decimals', pmfm('double', { maximumNumberDecimals: 2 }), 1.255, ['maxDecimals']],
    ['a western longitude', pmfm('double', { label: 'LONGITUDE' }), -4.4861234, []],
    ['20 minutes', pmfm('double', { unitLabel: 'hours', maximumNumberDecimals: 1 }), 0.3333, []],
    ['a long text', pmfm('string'), 'x'.repeat(41), ['maxlength']],
    ['a text that was not chosen', pmfm('qualitative_value'), 'LAN', ['entity']],
    [
      'nothing, where something is required',
      pmfm('boolean', { required: true }),
      null,
      ['required'],
    ],
  ])('says of %s what is wrong', (_name, rules, value, errors) => {
    const control = new FormControl(value, PmfmValidators.create(rules));
    expect(Object.keys(control.errors ?? {})).toEqual(errors);
  });
});

describe('MeasurementsValidatorService', () => {
  const service = () => TestBed.inject(MeasurementsValidatorService);

  it('counts a default as measured only where a form begins with it', () => {
    const pmfms = [pmfm('integer', { required: true, defaultValue: 4 })];
    // Leaves the key out unless it is false: an explicit undefined would overwrite the service's
    // default of true.
    const isValid = (withDefaults?: boolean) =>
      service().getFormGroup([], { pmfms, ...(withDefaults === false && { withDefaults }) }).valid;
    // With the default, the control begins with 4 and satisfies `required`; without it, it is null
    // and fails.
    expect([isValid(), isValid(false)]).toEqual([true, false]);
  });

  it('gives a group the controls and rules of another list, and keeps what was typed', () => {
    const form = service().getFormGroup(null, {
      pmfms: [pmfm('integer', { id: 3, required: true }), pmfm('integer', { id: 5 })],
    });
    // Belongs to no PMFM, but its name is among the attributes protected by default.
    form.addControl('comments', new FormControl('calm sea'));
    form.patchValue({ 3: 7 });
    service().updateFormGroup(form, {
      pmfms: [
        pmfm('integer', { id: 3, required: true, maxValue: 5 }),
        pmfm('qualitative_value', { id: 4, defaultValue: 190, qualitativeValues: [{ id: 190 }] }),
        pmfm('integer', { id: 6, defaultValue: 0 }),
      ],
      forceOptional: true,
    });
    // Control 3 keeps its 7, 5 is gone, and 4 and 6 begin with their defaults. The 190 became the
    // item from the list, and 0 was not taken for a missing default.
    expect(form.value).toEqual({ 3: 7, 4: { id: 190 }, 6: 0, comments: 'calm sea' });
    // The value stayed while the rules changed: 7 now exceeds the new maximum of 5.
    expect(form.get('3')!.errors).toHaveProperty('max');
    form.patchValue({ 3: null });
    // PMFM 3 is still marked required, but `forceOptional` leaves that rule out.
    expect(form.valid).toBe(true);
  });
});
