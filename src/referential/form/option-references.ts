import { optionAsStrings } from '@core/config/option-values';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { isNilOrBlank } from '@core/functions';
import { PropertyMap } from '@core/model';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { optionToReference } from '@shared/forms/option-field-values';

/** A copy that suggests reference data, if the option refers to some: definitions belong to the whole application. */
export function withSuggestions(
  definition: FormFieldDefinition,
  referentialRefs: ReferentialRefService,
): FormFieldDefinition {
  if (!refersToRecords(definition)) return definition;
  return {
    ...definition,
    autocomplete: {
      ...definition.autocomplete,
      suggestFn: (value, filter) => referentialRefs.suggest(value, filter as object),
    },
  };
}

/** A copy of the options that holds the records themselves where a text refers to one, as their fields need them. */
export async function loadReferences(
  properties: PropertyMap,
  definitions: readonly FormFieldDefinition[],
): Promise<PropertyMap> {
  const references = definitions.filter(
    (definition) => refersToRecords(definition) && !isNilOrBlank(properties[definition.key]),
  );
  const records = await Promise.all(
    references.map(async (definition) => {
      const text = String(properties[definition.key]);
      return [definition.key, await loadRecords(text, definition)] as const;
    }),
  );
  return { ...properties, ...Object.fromEntries(records) };
}

function refersToRecords({ type }: FormFieldDefinition): boolean {
  return type === 'entity' || type === 'entities';
}

function loadRecords(text: string, definition: FormFieldDefinition): Promise<object> {
  if (definition.type === 'entity') return optionToReference(text, definition);
  const texts = optionAsStrings(text)!;
  return Promise.all(texts.map((one) => optionToReference(one, definition)));
}
