import { FormFieldDefinition } from '@core/form/form-field-definition';

/** A fixed set of option definitions, read by member name; its values are listed in member order. */
export function defineOptions<K extends string>(
  definitions: Record<K, FormFieldDefinition>,
): Readonly<Record<K, FormFieldDefinition>> {
  return Object.freeze(definitions);
}
