import { FormArray, FormControl, FormGroup, ValidatorFn } from '@angular/forms';
import { SharedFormArrayValidators } from './shared-form-array-validators';

function arrayOf(validator: ValidatorFn, ...values: unknown[]) {
  return new FormArray(
    values.map((value) => new FormGroup({ item: new FormControl(value) })),
    validator,
  );
}

const wrongRows = (array: ReturnType<typeof arrayOf>) =>
  array.controls.map((row) => row.controls.item.invalid);

it('shows every repeated entity, as long as it is repeated', () => {
  const ids = [1, 1, 2, 2, null].map((id) => id && { id });
  const array = arrayOf(SharedFormArrayValidators.uniqueEntity('item'), ...ids, null);
  expect(wrongRows(array)).toEqual([true, true, true, true, false, false]);
  array.at(3).setValue({ item: { id: 5 } });
  expect(wrongRows(array)).toEqual([true, true, false, false, false, false]);
  expect(array.errors).toEqual({ uniqueEntity: true });
});

it('refuses a sum above the maximum, not one that is only imprecise', () => {
  const validator = SharedFormArrayValidators.validSumMaxValue('item', 100);
  const percentages = [48.71, 30.53, 20.76];
  expect(percentages.reduce((a, b) => a + b)).toBeGreaterThan(100);
  expect(arrayOf(validator, ...percentages).valid).toBe(true);
  const array = arrayOf(validator, 60, null, 41);
  expect(wrongRows(array)).toEqual([true, false, true]);
  array.at(2).setValue({ item: 40 });
  expect(array.valid).toBe(true);
});

it('asks for at least one row', () => {
  const validator = SharedFormArrayValidators.requiredArrayMinLength();
  expect(arrayOf(validator).errors).toEqual({ required: true });
  expect(arrayOf(validator, 1).errors).toBeNull();
});
