import { Injector } from '@angular/core';
import { isNil, isString } from '@core/functions';
import { getFieldValues } from '@shared/fields/form-field';
import { FormFieldDefinition } from '@core/form/form-field-definition';

/** Whether a value given for another option is one for this option too. */
export function canHoldOption(
  definition: FormFieldDefinition | undefined,
  value: unknown,
  injector: Injector,
): boolean {
  const text = String(value);
  switch (definition?.type) {
    case 'boolean':
      return text === 'true' || text === 'false';
    case 'integer':
      return /^-?\d+$/.test(text);
    case 'double':
      return /^-?\d+([.,]\d+)?$/.test(text);
    case 'enum':
      return getFieldValues(definition, injector).some(({ key }) => key === value);
    case 'date':
    case 'dateTime':
      return /^\d{4}-\d\d-\d\dT/.test(text);
    case 'color':
      return /^#[\da-f]{6}$/i.test(text);
    case 'entity':
    case 'entities':
      // Of which kind the reference is can't be told.
      return false;
    default:
      return isString(value);
  }
}

/** Options are stored as text; a reference as the attribute that its definition names, by default its identifier. */
export function optionToText(value: unknown, definition?: FormFieldDefinition): string | null {
  if (isNil(value)) return null;
  if (Array.isArray(value)) return value.map((item) => optionToText(item, definition)).join(',');
  if (typeof value !== 'object') return String(value);
  const filter = definition?.autocomplete?.filter as { joinAttribute?: string } | undefined;
  const reference = value as Record<string, unknown>;
  return optionToText(reference[filter?.joinAttribute ?? 'id']);
}

/** The record that the text of an option stands for; one named "??" when there is none, which keeps the text. */
export async function optionToReference(
  text: string,
  definition: FormFieldDefinition,
): Promise<object> {
  const { filter, suggestFn } = definition.autocomplete ?? {};
  const joinAttribute = (filter as { joinAttribute?: string } | undefined)?.joinAttribute ?? 'id';
  try {
    const byId = joinAttribute === 'id';
    if (!byId || /^-?\d+$/.test(text)) {
      const found = byId
        ? await suggestFn?.('*', { ...(filter as object), id: Number(text) })
        : await suggestFn?.(text, { ...(filter as object), searchAttribute: joinAttribute });
      const items = (Array.isArray(found) ? found : found?.data) ?? [];
      // A search finds texts that begin alike, too.
      const item = (items as Record<string, unknown>[]).find(
        (candidate) => String(candidate[joinAttribute]) === text,
      );
      if (item) return item;
    }
  } catch (error) {
    console.error(`Cannot fetch entity, from option: ${definition.key}=${text}`, error);
  }
  return { id: text, label: '??', [joinAttribute]: text };
}
