/*
 * Registers an autocomplete field that suggests records of the kind `Program`, then sets the size
 * of its label column.
 */
import {
  MatAutocompleteFieldAddOptions,
  MatAutocompleteFieldConfig,
} from '@core/form/autocomplete-field-config';
import { ReferentialRefService } from '@referential/services/referential-ref.service';

interface FieldRegister {
  registerAutocompleteField(
    name: string,
    options: MatAutocompleteFieldAddOptions,
  ): MatAutocompleteFieldConfig;
}

/** For a field `program`. Its codes are long. */
export function registerProgramField(
  form: FieldRegister,
  service: ReferentialRefService,
  mobile: boolean,
): void {
  const field = form.registerAutocompleteField('program', {
    service: service as MatAutocompleteFieldAddOptions['service'],
    filter: { entityName: 'Program' },
    mobile,
  });
  // No attributes are passed above, so they are read from the registered field: `['label',
  // 'name']` would give the sizes `[4, undefined]`.
  field.columnSizes = field.attributes.map((name) => (name === 'label' ? 4 : undefined));
}
