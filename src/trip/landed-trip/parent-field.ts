import { Validators } from '@angular/forms';
import { Observable, take } from 'rxjs';
import {
  MatAutocompleteFieldAddOptions,
  MatAutocompleteFieldConfig,
} from '@core/form/autocomplete-field-config';
import { joinPropertiesPath } from '@core/functions';
import { Entity } from '@core/model';
import { SharedValidators } from '@core/validators/shared-validators';
import { NEW_ROW_ID, TableElement } from '@shared/table/table-element';
import { isSameParent } from '@trip/model/group-parent';
import { OperationGroup } from '@trip/model/operation-group';

/** An effort that was not saved yet has no number. A text is none. */
export const PARENT_RULES = [Validators.required, SharedValidators.object];

export type Parents = Observable<OperationGroup[] | null | undefined>;

const COLUMN_SIZES: Record<string, number | undefined> = {
  rankOrderOnPeriod: 1,
  'metier.label': 3,
};

/** The field of a row for the effort that its catch comes from. */
export function parentField(
  parents: Parents | undefined,
  attributes: string[],
): MatAutocompleteFieldAddOptions {
  return {
    items: parents as Observable<OperationGroup[]>,
    attributes,
    columnNames: ['REFERENTIAL.RANK_ORDER', 'REFERENTIAL.LABEL', 'REFERENTIAL.NAME'],
    columnSizes: attributes.map((path) => COLUMN_SIZES[path]),
    compareWith: isSameParent as (a: unknown, b: unknown) => boolean,
    class: 'min-width-large',
  };
}

/** On a phone, the number and the code leave room for the figures. */
export function shorten(field: MatAutocompleteFieldConfig): void {
  const attributes = field.attributes.slice(0, 2);
  field.displayWith = (parent) => (parent ? joinPropertiesPath(parent, attributes) : '');
}

/** A new row gets the effort on show, or the only one that there is. */
export function fillParent<T>(
  { validator }: TableElement<T>,
  filter: { parent?: Entity | null } | null | undefined,
  parents: Parents | undefined,
): void {
  const control = validator?.controls['parent'];
  if (filter?.parent) control?.setValue(filter.parent);
  else {
    parents?.pipe(take(1)).subscribe((groups) => {
      if (groups?.length === 1) control?.setValue(groups[0]);
    });
  }
}

/** Whether its sales can be opened. An open row is closed by that, and has to be whole. */
export function isComplete({ id, editing, validator }: TableElement<unknown>): boolean {
  return editing ? !!validator?.valid : id !== NEW_ROW_ID;
}
