/*
 * Builds the form field definitions from which the table edits and displays its rows. The caller
 * supplies the levels, the two suggestion functions and the attributes to show, so nothing is
 * loaded here. Labels are derived from the field keys, and the columns of the PMFM suggestions are
 * put together separately from the chosen attributes and a fixed set of parts.
 */
import { Observable } from 'rxjs';
import { SuggestFn } from '@core/form/autocomplete-field-config';
import { FormFieldDefinition, FormFieldType } from '@core/form/form-field-definition';
import { changeCaseToUnderscore } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { getPmfmName } from '@referential/model/pmfm-name';

export interface PmfmStrategyFieldsOptions {
  i18nPrefix: string;
  /**
   * A stream, so the fields can be defined before the levels are loaded.
   */
  levels: Observable<ReferentialRef[]>;
  suggestPmfms: SuggestFn;
  suggestParameters: SuggestFn;
  /** What the suggested PMFMs show before their unit and parts: "label" and "name", or one of them. */
  pmfmAttributes: string[];
}

/**
 * Keys are the paths to read, values the ends of the column titles. Both are spread in this order,
 * which the column sizes have to follow as well.
 */
const PMFM_PARTS = {
  'unit.label': 'UNIT',
  'matrix.name': 'MATRIX',
  'fraction.name': 'FRACTION',
  'method.name': 'METHOD',
};

/** Codes of PMFMs are long, and don't break. */
const SIZES_WITH_CODE = [3, 2, 1, 1.5, 2, 2];

/** The fields of what a strategy measures, in the order of their columns. */
export function pmfmStrategyFields(options: PmfmStrategyFieldsOptions): FormFieldDefinition[] {
  // With the key `rankOrder`, the label is the prefix followed by RANK_ORDER. `others` comes last
  // and can override what is derived.
  const define = (
    key: string,
    type: FormFieldType,
    others?: Partial<FormFieldDefinition>,
  ): FormFieldDefinition => ({
    key,
    label: options.i18nPrefix + changeCaseToUnderscore<never>(key).toUpperCase(),
    type,
    ...others,
  });
  // Shared by the rank and the number of acquisitions: both are required, and start at 1.
  const count = { required: true, minValue: 1, defaultValue: 1 };
  return [
    define('acquisitionLevel', 'entity', {
      required: true,
      autocomplete: { items: options.levels, attributes: ['name'], showAllOnFocus: true },
    }),
    define('rankOrder', 'integer', count),
    define('pmfm', 'entity', { autocomplete: pmfmAutocomplete(options) }),
    define('parameter', 'entity', {
      autocomplete: {
        suggestFn: options.suggestParameters,
        attributes: ['label', 'name'],
        columnNames: ['REFERENTIAL.PARAMETER.CODE', 'REFERENTIAL.PARAMETER.NAME'],
        columnSizes: [4, undefined],
        showAllOnFocus: false,
        class: 'min-width-large',
      },
    }),
    define('isMandatory', 'boolean', { required: true, defaultValue: false }),
    define('acquisitionNumber', 'integer', count),
    define('minValue', 'double'),
    define('maxValue', 'double'),
  ];
}

function pmfmAutocomplete({
  suggestPmfms,
  pmfmAttributes,
}: PmfmStrategyFieldsOptions): FormFieldDefinition['autocomplete'] {
  // Attributes, titles and sizes are matched by position. With label and name there are 2 + 4 = 6
  // columns, as many as SIZES_WITH_CODE has; with a single attribute there are 5, and no sizes are
  // given.
  return {
    suggestFn: suggestPmfms,
    // The name of a PMFM is that of its parameter.
    attributes: [
      ...pmfmAttributes.map((path) => (path === 'name' ? 'parameter.name' : path)),
      ...Object.keys(PMFM_PARTS),
    ],
    columnNames: [
      ...pmfmAttributes.map((path) => `REFERENTIAL.${path.toUpperCase()}`),
      ...Object.values(PMFM_PARTS).map((part) => `REFERENTIAL.PMFM.${part}`),
    ],
    columnSizes: pmfmAttributes.length > 1 ? SIZES_WITH_CODE : undefined,
    // The fallback to an empty text covers a PMFM for which no name can be made.
    displayWith: (pmfm) => getPmfmName(pmfm as object, { withDetails: true }) ?? '',
    showAllOnFocus: false,
    class: 'min-width-columns',
  };
}
