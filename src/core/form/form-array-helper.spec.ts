/*
 * Runs the array helper on real Angular controls and checks the rows, return values, and dirty and
 * error states it leaves. The tests on rows share one setup function, which returns the array, the
 * helper and a reader of the row ids. Since ids tell rows apart, the list of ids shows what was
 * filled, appended or removed.
 */
import { FormArray, FormBuilder, FormControl, FormGroup } from '@angular/forms';
import { FormArrayHelper } from './form-array-helper';

interface Item {
  id?: number | null;
  label?: string | null;
}

/**
 * The nested list starts with one control, so that a cleared row differs from one whose lists were
 * left alone.
 */
const createRow = (value?: Item | null) =>
  new FormGroup({
    id: new FormControl(value?.id),
    label: new FormControl(value?.label),
    children: new FormArray([new FormControl(1)]),
  });

function helperOf(items: Item[], allowEmptyArray?: boolean) {
  const array = new FormArray(items.map(createRow));
  const helper = new FormArrayHelper<Item>(
    array,
    createRow,
    (a, b) => a.id === b.id,
    (value) => !value?.id,
    { allowEmptyArray },
  );
  // Reads the controls at each call, so it shows the array as it is after a change.
  const ids = () => array.controls.map(({ value }) => value.id ?? null);
  return { array, helper, ids };
}

it('updates an equal item, then fills an empty last one, then appends', () => {
  const { array, helper, ids } = helperOf([{ id: 1 }, {}]);
  expect(helper.add({ id: 1, label: 'A' })).toBe(true);
  expect([ids(), array.at(0).value.label]).toEqual([[1, null], 'A']);
  // Row 1 is still empty and takes id 2; no empty row is left for id 3, which is appended.
  helper.add({ id: 2 });
  helper.add({ id: 3 });
  expect(ids()).toEqual([1, 2, 3]);
  expect(array.dirty).toBe(true);
});

it('adds one empty item without making the form dirty', () => {
  const { array, helper, ids } = helperOf([{ id: 1 }]);
  expect([helper.add(), helper.add()]).toEqual([true, false]);
  expect([ids(), array.dirty]).toEqual([[1, null], false]);
});

it('clears the last item, lists within included, unless the array may be empty', () => {
  const kept = helperOf([{ id: 1, label: 'A' }]);
  expect(kept.helper.removeAt(0)).toBe(true);
  expect(kept.array.value).toEqual([{ id: null, label: null, children: [] }]);
  expect(kept.array.dirty).toBe(true);

  const emptied = helperOf([{ id: 1 }], true);
  emptied.helper.removeAt(0);
  expect(emptied.array.length).toBe(0);
});

it('removes empty items but the one that must stay', () => {
  const { helper, ids } = helperOf([{}, { id: 1 }, {}]);
  helper.removeAllEmpty();
  expect(ids()).toEqual([1]);
  const single = helperOf([{}, {}]);
  // Of two empty rows the first goes; the loop then stops, since one row must stay.
  single.helper.removeAllEmpty();
  expect(single.ids()).toEqual([null]);
});

it('reports an array that may not be empty, until it may', () => {
  const { array, helper } = helperOf([{ id: 1 }]);
  helper.resize(0);
  expect(array.errors).toEqual({ required: true });
  // Only swaps the validators: the old error stays until the array is checked again.
  helper.allowEmptyArray = true;
  array.updateValueAndValidity();
  expect(array.valid).toBe(true);
});

it('creates the array of a form once', () => {
  const form = new FormGroup({});
  const array = FormArrayHelper.getOrCreateArray(new FormBuilder(), form, 'rows');
  expect(FormArrayHelper.getOrCreateArray(new FormBuilder(), form, 'rows')).toBe(array);
});
