import { isNil, isNilOrBlank, joinPropertiesPath } from '@core/functions';
import {
  hasSameId,
  MatAutocompleteFieldAddOptions,
  MatAutocompleteFieldConfig,
} from '@core/form/autocomplete-field-config';

const DEFAULT_ATTRIBUTES = ['label', 'name'];

/** Gives the attributes under which the user wants to see the items of a field. */
export type UserAttributesFn = (fieldName: string, defaultAttributes?: string[]) => string[];

/** The reference fields of a form or a table, by name: what they suggest and how they show it. */
export class MatAutocompleteFieldConfigHolder {
  readonly fields: Record<string, MatAutocompleteFieldConfig> = {};
  private readonly getUserAttributes: UserAttributesFn;

  constructor(options?: { getUserAttributes?: UserAttributesFn }) {
    this.getUserAttributes =
      options?.getUserAttributes ??
      ((_fieldName, defaultAttributes) => defaultAttributes ?? DEFAULT_ATTRIBUTES);
  }

  /** Replaces an earlier configuration of that name. */
  add<T = unknown, F = unknown>(
    fieldName: string,
    options: MatAutocompleteFieldAddOptions<T, F> = {},
  ): MatAutocompleteFieldConfig<T, F> {
    if (isNilOrBlank(fieldName)) {
      throw new Error('Unable to add config, with name: ' + fieldName);
    }
    const { service, ...others } = options;
    const attributes = this.getUserAttributes(fieldName, options.attributes) ?? DEFAULT_ATTRIBUTES;
    const config: MatAutocompleteFieldConfig<T, F> = {
      ...others,
      attributes,
      suggestFn:
        options.suggestFn ?? (service && ((value, filter) => service.suggest(value, filter))),
      filter: { ...searchedAttributes(attributes), ...options.filter } as F,
      displayWith:
        options.displayWith ??
        ((value) => (isNil(value) ? '' : joinPropertiesPath(value, attributes))),
      compareWith: options.compareWith ?? hasSameId,
    };
    this.fields[fieldName] = config as MatAutocompleteFieldConfig;
    return config;
  }

  /** The configuration of that name; a field never registered gets a default one. */
  get(fieldName: string): MatAutocompleteFieldConfig {
    return this.fields[fieldName] ?? this.add(fieldName);
  }
}

function searchedAttributes(attributes: string[]): object {
  return attributes.length === 1
    ? { searchAttribute: attributes[0] }
    : { searchAttributes: attributes };
}
