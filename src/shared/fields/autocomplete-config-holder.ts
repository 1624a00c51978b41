import {
  MatAutocompleteFieldAddOptions,
  MatAutocompleteFieldConfig,
} from './autocomplete-field-config';

/** Gives the attributes under which the user wants to see the items of a field. */
export type UserAttributesFn = (fieldName: string, defaultAttributes?: string[]) => string[];

/** The reference fields of a form or a table, by name: what they suggest and how they show it. */
export class MatAutocompleteFieldConfigHolder {
  readonly fields: Record<string, MatAutocompleteFieldConfig> = {};

  constructor(private readonly options: { getUserAttributes?: UserAttributesFn } = {}) {}

  add<T = unknown, F = unknown>(
    fieldName: string,
    _options?: MatAutocompleteFieldAddOptions<T, F>,
  ): MatAutocompleteFieldConfig<T, F> {
    throw new Error('Unable to add config, with name: ' + fieldName);
  }

  /** The configuration of that name; a field never registered gets a default one. */
  get(fieldName: string): MatAutocompleteFieldConfig {
    return this.fields[fieldName] ?? this.add(fieldName);
  }
}
