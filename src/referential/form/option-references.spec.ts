/*
 * Sends definitions through `withSuggestions` and then `loadReferences`, with a stub that answers
 * each request with a record holding the id it was asked for.
 */
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { loadReferences, withSuggestions } from './option-references';

it('shows each record that an option names, and leaves others as they are', async () => {
  const suggest = async (_: unknown, { id }: { id: number }) => ({ data: [{ id }] });
  const define = (key: string, type: 'entity' | 'entities'): FormFieldDefinition =>
    withSuggestions({ key, label: key, type }, { suggest } as never);
  const definitions = [define('level', 'entity'), define('levels', 'entities')];
  // '2, 3' leads to two lookups; no definition names `other`, so it stays text.
  const options = { level: '2', levels: '2, 3', other: '4' };
  expect(await loadReferences(options, definitions)).toEqual({
    level: { id: 2 },
    levels: [{ id: 2 }, { id: 3 }],
    other: '4',
  });
});
