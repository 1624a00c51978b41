/*
 * Gives the columns of one sheet to `dispatchColumns` and compares all its lists by column name,
 * so a column that is missing, misplaced or out of order fails the test.
 */
import { ExtractionColumn } from '@extraction/model/extraction-column';
import { ExtractionUtils } from './extraction-utils';

it('sorts the columns of a sheet by their use', () => {
  const columns = Object.entries({
    record_type: 'string',
    year: 'integer',
    square: 'string',
    gear: 'string',
    length_class: 'integer',
    total_weight: 'double',
    fish_count_by_haul: undefined,
    comments_value: 'string',
  }).map(([columnName, type]) => ExtractionColumn.fromObject({ columnName, type }));
  const dispatched = Object.entries<ExtractionColumn[]>({
    ...ExtractionUtils.dispatchColumns(columns),
  });
  const names = dispatched.map(([use, own]) => [use, own.map(({ columnName }) => columnName)]);
  // `length_class` is split by for its ending, though an integer. `comments_value` is a string, so
  // its ending doesn't make it summed; `fish_count_by_haul` is, without a type.
  const others = ['gear', 'length_class', 'total_weight', 'fish_count_by_haul', 'comments_value'];
  expect(Object.fromEntries(names)).toEqual({
    timeColumns: ['year'],
    spatialColumns: ['square'],
    aggColumns: ['total_weight', 'fish_count_by_haul'],
    techColumns: ['gear', 'length_class', 'comments_value'],
    criteriaColumns: others,
  });
});
