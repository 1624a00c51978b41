/*
 * Builds the definitions by which a form shows the fields of a PMFM, from two helpers: one for
 * plain fields and, on top of it, one for references to other records. The caller's suggestFn
 * serves all the references, told apart by the entityName in their filter.
 */
import { changeCaseToUnderscore } from '@core/functions';
import { referentialToString } from '@core/model';
import { SuggestFn } from '@core/form/autocomplete-field-config';
import { FormFieldDefinition } from '@core/form/form-field-definition';

/** The fields that a PMFM has beside those of every reference record. */
export function pmfmFieldDefinitions(suggestFn: SuggestFn) {
  // The label derives from the key, so renaming a field needs a new translation. Entries in others
  // come last and win.
  const define = (
    key: string,
    type: FormFieldDefinition['type'],
    others?: Partial<FormFieldDefinition>,
  ): FormFieldDefinition => ({
    key,
    label: `REFERENTIAL.PMFM.${changeCaseToUnderscore<never>(key).toUpperCase()}`,
    type,
    ...others,
  });
  // Columns share a width of 12: two attributes get 6 each, the unit's single one gets 12.
  const reference = (key: string, entityName: string, attributes = ['label', 'name']) =>
    define(key, 'entity', {
      autocomplete: {
        suggestFn,
        filter: { entityName },
        attributes,
        columnSizes: attributes.map(() => 12 / attributes.length),
        // Passes on the value alone, so that further arguments can't reach optional parameters.
        displayWith: (value) => referentialToString(value),
      },
    });
  return {
    parameter: reference('parameter', 'Parameter'),
    unit: reference('unit', 'Unit', ['label']),
    minValue: define('minValue', 'double'),
    maxValue: define('maxValue', 'double'),
    defaultValue: define('defaultValue', 'double'),
    maximumNumberDecimals: define('maximumNumberDecimals', 'integer', { minValue: 0 }),
    signifFiguresNumber: define('signifFiguresNumber', 'integer', { minValue: 0 }),
    matrix: reference('matrix', 'Matrix'),
    fraction: reference('fraction', 'Fraction'),
    method: reference('method', 'Method'),
  };
}
