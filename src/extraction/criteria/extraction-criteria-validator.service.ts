import { Injectable } from '@angular/core';
import { FormControl, FormGroup, ValidatorFn, Validators } from '@angular/forms';
import { isNil } from '@core/functions';
import { addError, clearError } from '@core/validators/control-errors';
import { Criterion, CriterionOperator } from '@extraction/model/extraction-filter';
import { findMissing } from './criteria';

/** Its sheet is that of its list. All values are texts, as the address and the server have them. */
export type CriterionRow = FormGroup<{
  name: FormControl<string | null>;
  operator: FormControl<CriterionOperator | null>;
  value: FormControl<string | null>;
  endValue: FormControl<string | null>;
}>;

/** Makes the rows of the criteria form. */
@Injectable({ providedIn: 'root' })
export class ExtractionCriteriaValidatorService {
  getCriterionFormGroup(criterion?: Criterion): CriterionRow {
    const { name, operator, value, endValue } = criterion ?? {};
    return new FormGroup(
      {
        name: new FormControl(name ?? null),
        operator: new FormControl<CriterionOperator | null>(operator ?? '=', Validators.required),
        value: new FormControl(toText(value)),
        endValue: new FormControl(toText(endValue)),
      },
      requireStarted,
    );
  }
}

function toText(value: unknown): string | null {
  return isNil(value) ? null : String(value);
}

/** Left out in silence, half a criterion would look applied. */
const requireStarted: ValidatorFn = (row) => {
  const missing = findMissing(row.value);
  for (const name of ['name', 'value', 'endValue'] as const) {
    if (missing.includes(name)) addError(row.get(name), 'required');
    else clearError(row.get(name), 'required');
  }
  return missing.length ? { required: true } : null;
};
