import { equalsOrNil, isNil, isNotNil, roundTwoDecimals } from '@core/functions';
import { Batch, BatchWeight } from '@trip/model/batch';
import { BatchUtils } from '@trip/model/batch-utils';
import { toPercent } from '@trip/model/sampling-ratio';
import { BatchWeights } from './batch-weights';
import { computedFrom, setRatioOfCounts, setRatioOfWeights } from './computed-ratio';

type Cell = number | null;

/** What the table of species shows of one part of a species, such as its landings. Weights are in kilograms. */
export interface QvCells {
  totalWeight?: Cell;
  totalCount?: Cell;
  samplingPercent?: Cell;
  samplingWeight?: Cell;
  samplingCount?: Cell;
}

export interface WriteCellsOptions {
  /** Once the user has said so for the whole column: these weights are estimates, or none of them is. */
  estimated?: boolean;
  /** Whether a weight that is typed now is an estimate. By default, it is one when the weight before it was. */
  typedEstimated?: boolean;
  /** Nobody weighs the species, nor types which part of it was sampled: that follows from the counts. */
  onlyCounted?: boolean;
}

/** Computed weights are not shown: they follow from the others. */
export function readCells(child: Batch | undefined, weights: BatchWeights): QvCells {
  if (!child) return {};
  const sample = BatchUtils.getSamplingChild(child);
  const ratio = sample?.samplingRatio;
  return {
    totalWeight: shownWeight(child, weights),
    totalCount: child.individualCount,
    samplingPercent: isNil(ratio) ? ratio : toPercent(ratio),
    samplingWeight: sample && shownWeight(sample, weights),
    samplingCount: sample?.individualCount,
  };
}

/**
 * Writes only the cells that differ from what the batch shows, so that a stored value stays exact, and what no cell shows
 * stays at all. A missing cell is an empty one.
 */
export function writeCells(
  child: Batch,
  cells: QvCells,
  weights: BatchWeights,
  options?: WriteCellsOptions,
): void {
  const before = readCells(child, weights);
  const isChanged = (name: keyof QvCells) => !equalsOrNil(before[name], cells[name]);
  writeWeight(child, cells.totalWeight, weights, options);
  if (isChanged('totalCount')) child.individualCount = cells.totalCount;

  const sample = sampleFor(child, cells);
  if (!sample) return;
  writeWeight(sample, cells.samplingWeight, weights, options);
  if (isChanged('samplingCount')) sample.individualCount = cells.samplingCount;
  writeRatio(child, before, cells, options);
  const after = readCells(child, weights);
  computeAgain(child, weights, totalOf(before), totalOf(after));
  computeAgain(sample, weights, sampledOf(before), sampledOf(after));
  if (hasSample(before) && isBlank(sample) && !hasSample(readCells(child, weights))) {
    child.children = child.children.filter((item) => item !== sample);
  }
}

/** A typed percentage is stored as it is; one that was computed follows from the corrected figures. */
function writeRatio(
  child: Batch,
  before: QvCells,
  cells: QvCells,
  options?: WriteCellsOptions,
): void {
  const sample = BatchUtils.getSamplingChild(child)!;
  const isChanged = (...names: (keyof QvCells)[]) =>
    names.some((name) => !equalsOrNil(before[name], cells[name]));
  const isCounted = isChanged('totalCount', 'samplingCount');
  const source = computedFrom(sample, isNotNil(before.samplingWeight));
  if (isCounted && options?.onlyCounted) setRatioOfCounts(child);
  else if (isChanged('samplingPercent')) writePercent(sample, cells.samplingPercent);
  else if (isCounted && source === 'counts') setRatioOfCounts(child);
  else if (isChanged('totalWeight', 'samplingWeight') && source === 'weights') {
    setRatioOfWeights(sample, cells.samplingWeight, cells.totalWeight);
  }
}

function sampleFor(child: Batch, cells: QvCells): Batch | undefined {
  return hasSample(cells)
    ? BatchUtils.getOrCreateSamplingChild(child)
    : BatchUtils.getSamplingChild(child);
}

function hasSample({ samplingPercent, samplingWeight, samplingCount }: QvCells): boolean {
  return [samplingPercent, samplingWeight, samplingCount].some(isNotNil);
}

function isBlank(sample: Batch): boolean {
  return !BatchUtils.isSampleNotEmpty(sample) && !sample.children.length && !sample.comments;
}

function shownWeight({ measurementValues }: Batch, weights: BatchWeights): Cell | undefined {
  const weight = weights.get(measurementValues);
  return weight?.computed ? undefined : weight?.value;
}

/** A calculated weight that is stored goes with the figures from which it follows. */
function computeAgain(
  { measurementValues }: Batch,
  weights: BatchWeights,
  before: number | undefined,
  value: number | undefined,
): void {
  if (isNil(before) || before === value || !weights.get(measurementValues)?.computed) return;
  weights.set(measurementValues, { value, computed: true });
}

function totalOf({ samplingWeight, samplingPercent }: QvCells): number | undefined {
  if (isNil(samplingWeight) || !samplingPercent) return undefined;
  return roundTwoDecimals((100 * samplingWeight) / samplingPercent);
}

function sampledOf({ totalWeight, samplingPercent }: QvCells): number | undefined {
  if (isNil(totalWeight) || isNil(samplingPercent)) return undefined;
  return roundTwoDecimals((totalWeight * samplingPercent) / 100);
}

function writeWeight(
  batch: Batch,
  value: Cell | undefined,
  weights: BatchWeights,
  { estimated, typedEstimated }: WriteCellsOptions = {},
): void {
  const stored = weights.get(batch.measurementValues);
  const isTyped = !equalsOrNil(shownWeight(batch, weights), value);
  if (!isTyped && (isNil(value) || isNil(estimated))) return;
  const weight: BatchWeight = {
    value,
    estimated: estimated ?? typedEstimated ?? stored?.estimated,
  };
  weights.set(batch.measurementValues, weight);
}

function writePercent(sample: Batch, percent: Cell | undefined): void {
  sample.samplingRatio = isNil(percent) ? null : percent / 100;
  sample.samplingRatioText = isNil(percent) ? null : `${percent}%`;
}
