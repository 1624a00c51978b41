import { FormControl, FormGroup, ValidatorFn, Validators } from '@angular/forms';
import { SharedFormGroupValidators } from './shared-form-group-validators';

function formOf(validator: ValidatorFn, a: unknown, b: unknown) {
  const [controlA, controlB] = [new FormControl(a), new FormControl(b)];
  return new FormGroup({ a: controlA, b: controlB }, validator);
}

const {
  dateRange,
  dateMaxDuration,
  dateMinDuration,
  numberRange,
  requiredIf,
  requiredIfTrue,
  requiredIfEmpty,
} = SharedFormGroupValidators;
const day = '2021-03-01T08:00:00Z';

it.each<[string, ValidatorFn, unknown, unknown, string | null]>([
  ['end before start', dateRange('a', 'b'), day, '2021-03-01T07:59:00Z', 'dateRange'],
  ['end at the start', dateRange('a', 'b'), day, day, null],
  [
    '100 days and 23 hours',
    dateMaxDuration('a', 'b', 100, 'day'),
    day,
    '2021-06-10T07:00:00Z',
    null,
  ],
  [
    '101 days',
    dateMaxDuration('a', 'b', 100, 'day'),
    day,
    '2021-06-10T08:00:00Z',
    'dateMaxDuration',
  ],
  [
    '59 minutes',
    dateMinDuration('a', 'b', 1, 'hour'),
    day,
    '2021-03-01T08:59:00Z',
    'dateMinDuration',
  ],
  ['a maximum above the minimum', numberRange('a', 'b'), 9, 10, null],
  ['a maximum below the minimum', numberRange('a', 'b'), '10', 9, 'numberRange'],
  ['no maximum', numberRange('a', 'b'), 9, null, null],
  ['missing beside a value', requiredIf('b', 'a'), 0, ' ', 'required'],
  ['missing beside one of two values', requiredIf('b', 'a', new FormControl()), 0, '', 'required'],
  ['missing beside nothing', requiredIf('b', 'a'), ' ', null, null],
  ['missing beside "false"', requiredIfTrue('b', 'a'), 'false', null, null],
  ['missing beside true', requiredIfTrue('b', 'a'), true, null, 'required'],
  ['both missing', requiredIfEmpty('b', 'a'), null, null, 'required'],
])('checks %s', (_name, validator, a, b, error) => {
  const form = formOf(validator, a, b);
  const errors = error && { [error]: true };
  expect(form.errors).toEqual(errors);
  expect(form.controls.b.errors).toEqual(errors);
  expect(form.valid).toBe(!error);
});

it('calls no default too short before somebody has changed a date', () => {
  const form = formOf(dateMinDuration('a', 'b', 1, 'hour'), day, day);
  expect([form.valid, form.controls.b.touched]).toEqual([false, false]);
  form.controls.a.markAsDirty();
  form.updateValueAndValidity();
  expect(form.controls.b.touched).toBe(true);
});

it('leaves the own errors of the control, and changes nothing when it checks again', () => {
  const form = formOf(dateRange('a', 'b'), day, '2021-02-01');
  form.controls.b.setValidators(Validators.maxLength(1));
  form.controls.b.updateValueAndValidity();
  expect(Object.keys(form.controls.b.errors!)).toEqual(['maxlength', 'dateRange']);

  const statuses: string[] = [];
  form.controls.b.statusChanges.subscribe((status) => statuses.push(status));
  form.updateValueAndValidity();
  expect(statuses).toEqual([]);

  form.controls.a.setValue('2021-01-01');
  expect(Object.keys(form.controls.b.errors!)).toEqual(['maxlength']);
});

it('raises an error for an unknown control', () => {
  expect(() => formOf(requiredIf('a', 'c'), 1, 2)).toThrow('Unable to find field to check!');
});

it('gives the target a value once the control has been edited', () => {
  const form = formOf(SharedFormGroupValidators.propagateIfDirty('a', 'b', false), 1, true);
  expect(form.value.b).toBe(true);
  form.controls.a.markAsDirty();
  form.controls.a.setValue(2);
  expect(form.value.b).toBe(false);
});
