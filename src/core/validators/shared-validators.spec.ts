/*
 * Checks which values the validators let pass and which they refuse. A table drives those that
 * judge one value alone, by way of a bare control. The others need a group around the control,
 * since they read its parent, and one test calls the helper that takes an error away.
 */
import { FormControl, FormGroup, ValidatorFn, Validators } from '@angular/forms';
import dayjs from 'dayjs';
import { SharedValidators } from './shared-validators';

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

const {
  validDate,
  integer,
  double,
  entity,
  object,
  empty,
  latitude,
  longitude,
  pubkey,
  dateIsAfter,
} = SharedValidators;

// The first list of a row must pass, the second must fail. For `integer`, '1.0' passes because it
// reads as 1, and 3000000000 fails because it exceeds 2147483647.
it.each<[string, ValidatorFn, unknown[], unknown[]]>([
  [
    'validDate',
    validDate,
    ['', null, '1970-01-01', '2021-03-04T08:05:00.000Z'],
    ['1969-12-31', 'abc', dayjs(NaN)],
  ],
  ['integer', integer, ['12', '-3', '1.0', ' ', 0], ['1.5', 'abc', '12abc', 3_000_000_000]],
  [
    'double with 2 decimals',
    double({ maxDecimals: 2 }),
    ['3.14', '3,14', '3', NaN, ''],
    ['3.141', '+3', '.5', '1e5'],
  ],
  ['double with 0 decimals', double({ maxDecimals: 0 }), ['3.1'], ['3.14']],
  ['double', double(), ['12.', '-3.14159'], ['a', '+3']],
  ['entity', entity, [null, { id: 0 }], ['OTB', {}]],
  ['object', object, [null, '', {}], ['OTB']],
  ['empty', empty, [null, ' '], ['a', 0]],
  ['latitude', latitude, [null, -90, 90], [-90.1, 91]],
  ['longitude', longitude, [180], [-180.1]],
  [
    'pubkey',
    pubkey,
    [null, 'G2CBgZBPLe6FSFUgpx2Jf1Aqsgta6iib3vmDRA1yLiqU'],
    ['G2CB', 'O'.repeat(44), 12],
  ],
  [
    'dateIsAfter',
    dateIsAfter(dayjs('2021-03-04T12:00Z'), '04/03/2021'),
    [null, '2021-03-05'],
    ['2021-03-04T18:00:00Z', '2021-03-04', '2021-03-03'],
  ],
])('%s accepts and refuses', (_name, validator, accepted, refused) => {
  const isAccepted = (value: unknown) => !validator(new FormControl(value));
  expect(accepted.filter(isAccepted)).toEqual(accepted);
  expect(refused.filter(isAccepted)).toEqual([]);
});

it('refuses an end at the time of its start', () => {
  const end = new FormControl('2021-03-04T08:00:00Z', SharedValidators.dateRange('start'));
  // Angular has already validated `end` on construction, without a parent and so without a start
  // to compare. The group sets the parent but does not validate `end` again, hence the next line.
  new FormGroup({ start: new FormControl(dayjs('2021-03-04T08:00:00Z')), end });
  end.updateValueAndValidity();
  expect(end.errors).toEqual({ dateRange: true });
  end.setValue('2021-03-04T08:01:00Z');
  expect(end.errors).toBeNull();
});

it("keeps showing the group's error on a control without errors of its own", () => {
  const control = new FormControl('a', [
    Validators.required,
    SharedValidators.copyParentErrors(['tooLong']),
  ]);
  const group = new FormGroup({ control });
  group.setErrors({ tooLong: true, other: true });
  for (let times = 0; times < 3; times++) {
    // Without `onlySelf` the group would be validated too and lose the errors set by hand. From
    // the second round on, the control already holds the copied error, which must not count as its
    // own.
    control.updateValueAndValidity({ onlySelf: true });
    expect(control.errors).toEqual({ tooLong: true });
  }
  group.setErrors(null);
  control.updateValueAndValidity({ onlySelf: true });
  expect(control.errors).toBeNull();
});

it('clears one error and leaves the others', () => {
  const control = new FormControl();
  control.setErrors({ a: true, b: true });
  SharedValidators.clearError(control, 'a');
  expect(control.errors).toEqual({ b: true });
  SharedValidators.clearError(control, 'b');
  expect(control.valid).toBe(true);
});
