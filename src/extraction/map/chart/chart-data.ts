import { isNumber, isNumberRange, roundTwoDecimals, toFloat, toInt } from '@core/functions';
import { CellValue } from '@extraction/model/extraction-column';
import { AggregatedValues } from '@extraction/services/aggregation.service';

export interface ChartData {
  labels: string[];
  data: number[];
}

interface Order {
  /** Of texts; else the largest value comes first. Numbers and ranges always have their own order. */
  sortByLabel: boolean;
  /** Shown also where they have no data, so that charts can be compared. */
  fixedLabels?: CellValue[];
}

type Entry = [label: string, value: number | null];

/** The bars or slices of a chart. */
export function toChartData(
  values: AggregatedValues,
  { sortByLabel, fixedLabels = [] }: Order,
): ChartData {
  const zeros = Object.fromEntries(fixedLabels.map((label) => [String(label), 0]));
  const entries: Entry[] = Object.entries({ ...zeros, ...values });
  const sorted = entries.toSorted(chooseOrder(entries, sortByLabel));
  return {
    labels: sorted.map(([label]) => label),
    data: sorted.map(([, value]) => roundTwoDecimals(value ?? 0)),
  };
}

function chooseOrder(entries: Entry[], sortByLabel: boolean): (a: Entry, b: Entry) => number {
  const labels = entries.map(([label]) => label.trim());
  if (labels.every(isNumber)) return ([a], [b]) => toFloat(a)! - toFloat(b)!;
  if (labels.every(isNumberRange)) return ([a], [b]) => startOf(a) - startOf(b);
  if (sortByLabel) return ([a], [b]) => a.localeCompare(b);
  return ([, a], [, b]) => (b ?? 0) - (a ?? 0);
}

function startOf(range: string): number {
  return toInt(range.replace(/[<>=\s]/g, ''))!;
}
