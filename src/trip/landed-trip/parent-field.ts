import { Observable } from 'rxjs';
import { MatAutocompleteFieldAddOptions } from '@core/form/autocomplete-field-config';
import { Entity } from '@core/model';
import { TableElement } from '@shared/table/table-element';
import { isSameParent } from '@trip/model/group-parent';
import { OperationGroup } from '@trip/model/operation-group';

export type Parents = Observable<OperationGroup[] | null | undefined>;

/** The field of a row for the effort that its catch comes from. */
export function parentField(
  parents: Parents | undefined,
  attributes: string[],
): MatAutocompleteFieldAddOptions {
  return {
    items: parents as Observable<OperationGroup[]>,
    attributes,
    columnNames: ['REFERENTIAL.LABEL', 'REFERENTIAL.NAME'],
    columnSizes: attributes.map((path) => (path === 'metier.label' ? 3 : undefined)),
    compareWith: isSameParent as (a: unknown, b: unknown) => boolean,
    class: 'min-width-large',
  };
}

/** A row that is opened without one gets the effort on show. */
export function fillParent<T>(
  { validator }: TableElement<T>,
  filter: { parent?: Entity | null } | null | undefined,
): void {
  const control = validator?.controls['parent'];
  if (filter?.parent && control && !control.value) control.setValue(filter.parent);
}
