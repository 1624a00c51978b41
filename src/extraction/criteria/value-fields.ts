/*
 * Tells the criteria form which operators it offers and which field suits a column. The type is
 * looked at first, then the known values: dates and booleans have their own fields, other columns
 * get a list to choose from if they have values, else plain text.
 */
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { isNotEmptyArray, isNotNil } from '@core/functions';
import { ExtractionColumn } from '@extraction/model/extraction-column';
import { CriterionOperator } from '@extraction/model/extraction-filter';
import { addValue } from './value-list';

export const OPERATORS: { symbol: CriterionOperator; label: string }[] = [
  ...(['=', '!=', '>', '>=', '<', '<='] as const).map((symbol) => ({ symbol, label: symbol })),
  { symbol: 'BETWEEN', label: 'EXTRACTION.FILTER.BETWEEN' },
  { symbol: 'NULL', label: 'EXTRACTION.FILTER.NULL' },
  { symbol: 'NOT NULL', label: 'EXTRACTION.FILTER.NOT_NULL' },
];

/** The field in which the values of a column are typed or chosen. It gives them as texts. */
export function toFieldDefinition(column: ExtractionColumn): FormFieldDefinition {
  const { columnName: key, type, values } = column;
  const label = column.name ?? key;
  if (type === 'date') return { key, label, type };
  if (type === 'boolean') {
    return {
      key,
      label,
      type: 'enum',
      values: [
        { key: 'true', value: 'COMMON.YES' },
        { key: 'false', value: 'COMMON.NO' },
      ],
    };
  }
  if (!isNotEmptyArray(values)) return { key, label, type: 'string' };
  // Written as items of a list: `Lorient, FR` becomes `"Lorient, FR"`, as when it is clicked in
  // the table, so its comma doesn't split it in two.
  const items = values.filter(isNotNil).map((value) => addValue('', value));
  return {
    key,
    label,
    type: 'entity',
    autocomplete: { items, attributes: [''], columnNames: [label] },
  };
}
