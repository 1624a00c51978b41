import { FormFieldDefinition } from '@core/form/form-field-definition';

/** Without a `label`, its caption stands under the name of the option. */
type Definition = Omit<FormFieldDefinition, 'label'> & { label?: string };

/** A fixed set of option definitions, read by member name; its values are listed in member order. */
export function defineOptions<K extends string>(
  definitions: Record<K, FormFieldDefinition>,
): Readonly<Record<K, FormFieldDefinition>> {
  return Object.freeze(definitions);
}

/** @param texts where the captions stand */
export function defineNamedOptions<K extends string>(
  texts: string,
  definitions: Record<K, Definition>,
): Readonly<Record<K, FormFieldDefinition>> {
  for (const [name, definition] of Object.entries<Definition>(definitions)) {
    definition.label ??= `${texts}.${name}`;
  }
  return defineOptions(definitions as Record<K, FormFieldDefinition>);
}

/** Yes, unless somebody says otherwise. */
export function on(key: string): Definition {
  return { key, type: 'boolean', defaultValue: 'true' };
}

/** No, unless somebody says otherwise. */
export function off(key: string): Definition {
  return { key, type: 'boolean', defaultValue: 'false' };
}
