import { FormGroup } from '@angular/forms';
import { FieldErrors } from '@data/editor/field-error-list';

/** Where a program, a strategy or the page around gives the value, its field may be hidden. */
const TAXA = ['taxonGroup', 'taxonName'];
const FIELDS = ['label', 'sampleDate', ...TAXA];

/** What is wrong with a sample in fields that the user doesn't see. */
export function hiddenFieldErrors(
  form: FormGroup,
  isShown: (field: string) => boolean,
): FieldErrors {
  // One of both is enough, and the shown one tells what it lacks.
  const showsTaxon = TAXA.some(isShown);
  const hidden = FIELDS.filter((field) => !isShown(field) && !(TAXA.includes(field) && showsTaxon));
  const errors = hidden.map((field) => [field, form.controls[field]?.errors] as const);
  return Object.fromEntries(errors.filter(([, error]) => !!error)) as FieldErrors;
}
