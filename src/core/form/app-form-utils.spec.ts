/*
 * Checks the form helpers on real Angular controls: copying to and from entities, errors,
 * validation, waiting and computed values. Warnings are part of the tested behaviour, so the
 * console is replaced by a spy whose calls the tests read.
 */
import { FormArray, FormControl, FormGroup, Validators } from '@angular/forms';
import dayjs from 'dayjs';
import { AppFormUtils } from './app-form-utils';

let warn: ReturnType<typeof vi.spyOn>;
beforeEach(() => {
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
});
// Runs even after a failed test, so that fake timers and the silenced console don't leak into the
// next one.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const control = (value?: unknown) => new FormControl(value);
const row = (id?: number) => new FormGroup({ id: control(id) });

describe('the form value of an entity', () => {
  const form = new FormGroup({
    date: control(),
    name: control(),
    gear: new FormGroup({ label: control() }),
    rows: new FormArray([row(), row()]),
    values: new FormArray([control(), control()]),
    none: new FormArray([]),
  });

  it('has the shape of the form', () => {
    const source = {
      date: dayjs('2021-03-04T08:05:00Z'),
      extra: 1,
      rows: [{ id: 1, other: 2 }, null, { id: 3 }],
      values: ['a'],
      none: [1],
    };
    // The first row is the model for all three source rows, so the null row becomes an empty one
    // and "other" is dropped. The single value is padded to the two controls of its array. The
    // list "none" is left out, since its form array has no item to serve as a model.
    expect(AppFormUtils.getFormValueFromEntity(source, form)).toEqual({
      date: '2021-03-04T08:05:00.000Z',
      name: null,
      gear: { label: null },
      rows: [{ id: 1 }, { id: null }, { id: 3 }],
      values: ['a', null],
    });
    expect(warn).toHaveBeenCalledWith(expect.stringContaining("resize the form array 'rows'"));
  });

  // An absent property gives an empty list, while null leaves the key out altogether.
  it('tells an absent list from a null one', () => {
    const value = AppFormUtils.getFormValueFromEntity({ rows: null }, form);
    expect(value).not.toHaveProperty('rows');
    expect(value).toMatchObject({ values: [], none: [] });
  });
});

it('copies a form, nested groups included, into an entity', () => {
  const form = new FormGroup({
    gear: new FormGroup({ id: control(1) }),
    rows: new FormArray([row(2)]),
  });
  // The id of the target and the label of its gear have no control in the form, and must survive
  // the copy.
  const target = { id: 9, gear: { label: 'A' } };
  expect(AppFormUtils.copyForm2Entity(form, target)).toEqual({
    id: 9,
    gear: { label: 'A', id: 1 },
    rows: [{ id: 2 }],
  });
});

it('finds and disables controls by path', () => {
  const form = new FormGroup({ name: control(), values: new FormGroup({ 12: control() }) });
  // Unknown names at the end of a path are passed over in silence; only a step through something
  // other than a group throws, as in 'name.id' below.
  AppFormUtils.disableControls(form, ['values.12', 'values.13', 'other']);
  expect(form.controls.values.controls[12].disabled).toBe(true);
  expect(() => AppFormUtils.getControlFromPath(form, 'name.id')).toThrow(
    "Invalid form path: 'name' should be a form group.",
  );
});

it('gives and logs all errors with their paths', () => {
  const required = () => new FormControl(null, Validators.required);
  const form = new FormGroup({
    name: required(),
    ok: control(1),
    rows: new FormArray([new FormGroup({ id: required() })]),
  });
  // An error on the form itself has an empty path: the collected errors put it under the given
  // name, and the log shows nothing between the arrow and the bracket.
  form.setErrors({ dateRange: true });
  expect(AppFormUtils.getFormErrors(form, 'trip')).toEqual({
    trip: { trip: { dateRange: true }, name: { required: true }, 'rows.0.id': { required: true } },
  });
  AppFormUtils.logFormErrors(form, '[trip]');
  expect(warn.mock.calls.flat()).toEqual([
    '[trip] Form errors:',
    '[trip] ->  (dateRange)',
    '[trip] -> name (required)',
    '[trip] -> rows#0/id (required)',
  ]);
});

it('is invalid after a check that finds a field invalid, and leaves its errors when untouched', () => {
  const name = control();
  const form = new FormGroup({ group: new FormGroup({ name }) });
  // Setting a validator doesn't run it, so the form stays valid until the explicit check.
  name.setValidators(Validators.required);
  AppFormUtils.updateValueAndValidity(form);
  expect(form.invalid).toBe(true);
  AppFormUtils.markAsTouched(form);
  expect(name.touched).toBe(true);
  AppFormUtils.markAsUntouched(form);
  expect([name.touched, form.invalid, name.invalid]).toEqual([false, true, true]);
});

it('waits while asynchronous checks run, at most until the check after the time-out', async () => {
  vi.useFakeTimers();
  expect(AppFormUtils.waitWhilePending({ pending: false })).toBeUndefined();
  const done = vi.fn();
  const form = { pending: true };
  AppFormUtils.waitWhilePending(form)?.then(done);
  // Checks run at 300 and 600 ms. The control settles at 350, which only the second one notices.
  await vi.advanceTimersByTimeAsync(350);
  form.pending = false;
  expect(done).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(250);
  expect(done).toHaveBeenCalledTimes(1);

  // The time-out at 2000 only warns; the promise resolves at the next check, at 2100.
  AppFormUtils.waitWhilePending({ pending: true }, { timeout: 2000 })?.then(done);
  await vi.advanceTimersByTimeAsync(2050);
  expect(warn).toHaveBeenCalledWith('Waiting async validator: timeout reached (after 2000ms)');
  expect(done).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(50);
  expect(done).toHaveBeenCalledTimes(2);
});

it('tells typed values from computed ones', () => {
  const controls = {
    weight: control(2),
    weightCalculated: control(),
    price: control(),
    priceCalculated: control(),
  };
  expect(AppFormUtils.isControlHasInput(controls, 'weight')).toBe(true);
  AppFormUtils.resetCalculatedValue(controls, 'weight');
  expect(controls.weight.value).toBe(2);
  // Multiplying 1.005 by 100 gives slightly less than 100.5 in floating point, so plain rounding
  // would yield 1 here.
  AppFormUtils.setCalculatedValue(controls, 'price', 1.005);
  expect([controls.price.value, controls.priceCalculated.value]).toEqual([1.01, true]);
  AppFormUtils.resetCalculatedValue(controls, 'price');
  // The reset empties the price but leaves its flag at true, so the next computed value may still
  // replace it.
  expect([controls.price.value, controls.priceCalculated.value]).toEqual([null, true]);
});
