/*
 * Reads the text of an option as a record and writes that record back, which must give the same
 * text, whether the record was found, is missing, or its search failed.
 */
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { optionToReference, optionToText } from './option-field-values';

describe('optionToReference', () => {
  const levels = [
    { id: 12, label: 'PORT_OLD' },
    { id: 1, label: 'PORT' },
  ];
  // Filters by id alone. A search by label therefore gets both levels, PORT_OLD first, and only
  // the exact comparison picks PORT. The id 7 leaves none, hence "??".
  const suggestFn = async (value: unknown, filter: unknown) => {
    if (value === 'unreachable') throw new Error('no network');
    const { id } = filter as { id?: number };
    return { data: levels.filter((level) => !id || level.id === id) };
  };

  it.each([
    { text: '1', label: 'PORT' },
    { text: '7', label: '??' },
    { text: 'unreadable', label: '??' },
    { text: 'PORT', joinAttribute: 'label', label: 'PORT', id: 1 },
    { text: 'unreachable', joinAttribute: 'code', label: '??' },
  ])('reads "$text" as $label, and writes it unchanged', async (option) => {
    vi.spyOn(console, 'error').mockReturnValue();
    const { text, joinAttribute, ...expected } = option;
    const filter = { entityName: 'LocationLevel', joinAttribute };
    const definition: FormFieldDefinition = {
      key: 'level',
      label: 'Level',
      type: 'entity',
      autocomplete: { filter, suggestFn },
    };
    const reference = await optionToReference(text, definition);
    expect(reference).toMatchObject(expected);
    expect(optionToText(reference, definition)).toBe(text);
  });
});
