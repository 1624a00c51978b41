import { AbstractControl, FormArray, FormGroup } from '@angular/forms';
import { isNil } from '@core/functions';

type PlainRecord = Record<string, unknown>;

/** Given by the server, and never typed: a control that misses them must not wipe them. */
const IDENTITY_KEYS = ['id', 'updateDate'];

/** The fields of a record with those of its form over them. What the form has no control for is kept. */
export function overlayForm(record: object | null | undefined, form: FormGroup): PlainRecord {
  const result: PlainRecord = { ...record };
  for (const [key, control] of Object.entries(form.controls)) {
    const value = valueOf(control, result[key]);
    // What was never read stays absent while nobody fills it in, or its save would empty it on the server.
    if (isNil(value) && (result[key] === undefined || IDENTITY_KEYS.includes(key))) continue;
    result[key] = value;
  }
  return result;
}

function valueOf(control: AbstractControl, before: unknown): unknown {
  if (control instanceof FormGroup) {
    return isSameRecord(before, control) ? overlayForm(before, control) : control.getRawValue();
  }
  if (control instanceof FormArray) {
    // An array without the controls for its items never showed them.
    const unseen = control.pristine && Array.isArray(before) && before.length > control.length;
    return unseen ? before : control.getRawValue();
  }
  return control.value;
}

/** False when the form holds another record than before, whose other fields must not mix in. */
function isSameRecord(before: unknown, form: FormGroup): before is object {
  if (typeof before !== 'object' || before === null) return false;
  const id = form.controls['id']?.value;
  return isNil(id) || id === (before as PlainRecord)['id'];
}
