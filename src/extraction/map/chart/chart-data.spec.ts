/*
 * Checks the order and rounding of chart entries: numbers and ranges follow their numeric order,
 * other labels their text or value.
 */
import { AggregatedValues } from '@extraction/services/aggregation.service';
import { toChartData } from './chart-data';

// Sorted as texts, 100 would come first and 9 last.
it.each<[string, AggregatedValues, string[]]>([
  ['numbers', { 27.8: 1, 9: 2, 100: 3 }, ['9', '27.8', '100']],
  ['ranges', { '10-20': 1, '0-10': 2, '>=100': 3 }, ['0-10', '10-20', '>=100']],
  // Read as a number, it would be found no more.
  ['codes like numbers', { '27.8.a': 1, '27.8': 2 }, ['27.8', '27.8.a']],
  ['texts', { PTM: 1, OTB: 2 }, ['OTB', 'PTM']],
])('sorts %s by their label', (_title, values, labels) =>
  expect(toChartData(values, { sortByLabel: true }).labels).toEqual(labels),
);

it('sorts by value, and shows every known label', () => {
  const fixedLabels = ['GNS', 'OTB', 'PTM'];
  // GNS has no value, so it enters as 0 and comes last; 12.3456 leads and is rounded to 12.35.
  const values = { OTB: 1.234, PTM: 12.3456 };
  expect(toChartData(values, { sortByLabel: false, fixedLabels })).toEqual({
    labels: ['PTM', 'OTB', 'GNS'],
    data: [12.35, 1.23, 0],
  });
});
