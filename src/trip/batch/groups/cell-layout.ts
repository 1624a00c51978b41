import { AppError, appError, isNil, isNotNil, toFloat, toInt } from '@core/functions';
import { MethodIds } from '@core/model/model-constants';
import { MeasurementValues } from '@data/model/measurement-values-utils';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { PmfmUtils, QualitativeValue } from '@referential/model/pmfm-utils';
import { BatchGroup } from '@trip/model/batch-group';
import { BatchUtils } from '@trip/model/batch-utils';
import { BatchWeights } from '../model/batch-weights';
import { QvCells, readCells, writeCells, WriteCellsOptions } from '../model/qv-cells';
import { completeParts, findPart } from '../model/sorted-parts';

interface CellDefinition {
  cell: keyof QvCells;
  key: string;
  type: 'integer' | 'double';
  unitLabel?: string;
  maxValue?: number;
  maximumNumberDecimals?: number;
  isWeight?: boolean;
  computed?: boolean;
}

/** What is typed for each part of a species, such as its landings. */
export const BASE_DYNAMIC_COLUMNS: readonly CellDefinition[] = [
  {
    cell: 'totalWeight',
    key: 'TOTAL_WEIGHT',
    type: 'double',
    isWeight: true,
    maxValue: 10000,
    maximumNumberDecimals: 1,
  },
  { cell: 'totalCount', key: 'TOTAL_INDIVIDUAL_COUNT', type: 'integer', maxValue: 10000 },
  {
    cell: 'samplingPercent',
    key: 'SAMPLING_RATIO',
    type: 'double',
    unitLabel: '%',
    maxValue: 100,
    maximumNumberDecimals: 2,
  },
  {
    cell: 'samplingWeight',
    key: 'SAMPLING_WEIGHT',
    type: 'double',
    isWeight: true,
    maxValue: 1000,
    maximumNumberDecimals: 1,
  },
  { cell: 'samplingCount', key: 'SAMPLING_INDIVIDUAL_COUNT', type: 'integer', computed: true },
];

/** A column of the table. Its identifier is its number, and no more than that: other quantities have it too. */
export interface CellColumn {
  pmfm: DenormalizedPmfmStrategy;
  definition: CellDefinition;
  /** Position of the value by which the species were sorted. */
  qvIndex: number;
}

/** Spans the cells of one part of the species. */
export interface Block {
  name: string;
  title?: string;
  /** Only read out: a translation key. */
  hiddenTitle?: string;
  span: number;
}

/** How the parts of a species stand side by side in its row: five cells for each. */
export class CellLayout {
  readonly values: readonly QualitativeValue[];
  readonly columns: readonly CellColumn[];

  constructor(
    readonly qvPmfm: DenormalizedPmfmStrategy,
    readonly weights: BatchWeights,
  ) {
    this.values = PmfmUtils.getQualitativeValues(qvPmfm);
    this.columns = this.values.flatMap((value, qvIndex) =>
      BASE_DYNAMIC_COLUMNS.map((definition, position) => ({
        pmfm: this.toPmfm(value, definition, this.numberOf(qvIndex, position)),
        definition,
        qvIndex,
      })),
    );
  }

  /** Species that the program doesn't sort, or not before it weighs them, can't be typed in a table. */
  static of(pmfms: DenormalizedPmfmStrategy[], ofAnyGear?: DenormalizedPmfmStrategy[]): CellLayout {
    const qvPmfm = PmfmUtils.getFirstQualitativePmfm(pmfms);
    if (!qvPmfm) throw refused('NOT_SORTED');
    const weights = new BatchWeights(pmfms, ofAnyGear);
    const firstWeight = pmfms.find(({ id }) => id === weights.defaultPmfm?.id);
    if (!firstWeight || firstWeight.rankOrder! < qvPmfm.rankOrder!) {
      throw refused('WEIGHED_BEFORE_SORTED');
    }
    return new CellLayout(qvPmfm, weights);
  }

  /** The program wants to know the total weights of each species. */
  get isWeightRequired(): boolean {
    return this.weights.defaultPmfm?.required === true;
  }

  /** Each count stands before its weight. */
  get columnsByCount(): readonly CellColumn[] {
    const rankOf = ({ pmfm, definition: { cell, isWeight } }: CellColumn) =>
      pmfm.id! + (isWeight ? 1 : cell.endsWith('Count') ? -1 : 0);
    return this.columns.toSorted((a, b) => rankOf(a) - rankOf(b));
  }

  columnOf(qvIndex: number, cell: keyof QvCells): CellColumn {
    const position = BASE_DYNAMIC_COLUMNS.findIndex((definition) => definition.cell === cell);
    return this.columns[this.numberOf(qvIndex, position)];
  }

  read(group: BatchGroup): MeasurementValues {
    const cells: MeasurementValues = {};
    this.values.forEach((value, qvIndex) => {
      const shown = readCells(findPart(group, this.qvPmfm, value), this.weights);
      BASE_DYNAMIC_COLUMNS.forEach(({ cell }, position) => {
        cells[this.numberOf(qvIndex, position)] = shown[cell] ?? null;
      });
    });
    return cells;
  }

  /** @param optionsOf the weights of each value */
  write(
    group: BatchGroup,
    cells: MeasurementValues,
    optionsOf: (qvIndex: number) => WriteCellsOptions,
  ): void {
    completeParts(group, this.qvPmfm).forEach((part, qvIndex) => {
      const typed: QvCells = {};
      BASE_DYNAMIC_COLUMNS.forEach(({ cell, type }, position) => {
        const value = cells[this.numberOf(qvIndex, position)];
        typed[cell] = type === 'integer' ? toInt(value) : toFloat(value);
      });
      writeCells(part, typed, this.weights, optionsOf(qvIndex));
    });
  }

  /** Weights that were typed in a modal, where the box of their column says that they are estimates. */
  markEstimates(
    group: BatchGroup,
    before: BatchGroup | undefined,
    optionsOf: (qvIndex: number) => WriteCellsOptions,
  ): void {
    const weighedBatchesOf = (species: BatchGroup | undefined, value: QualitativeValue) => {
      const part = species && findPart(species, this.qvPmfm, value);
      return [part, part && BatchUtils.getSamplingChild(part)];
    };
    this.values.forEach((value, qvIndex) => {
      if (!optionsOf(qvIndex).typedEstimated) return;
      const former = weighedBatchesOf(before, value);
      weighedBatchesOf(group, value).forEach((batch, index) => {
        const weight = batch && this.weights.get(batch.measurementValues);
        const stored = this.weights.get(former[index]?.measurementValues ?? {});
        if (!weight || weight.computed || weight.value === stored?.value) return;
        this.weights.set(batch!.measurementValues, { ...weight, estimated: true });
      });
    });
  }

  /** There are weights for this value, and nobody has measured one of them. */
  hasOnlyEstimates(groups: readonly BatchGroup[], qvIndex: number): boolean {
    const weights = groups
      .map((group) => findPart(group, this.qvPmfm, this.values[qvIndex]))
      .flatMap((part) => (part ? [part, BatchUtils.getSamplingChild(part)] : []))
      .map((batch) => batch && this.weights.get(batch.measurementValues))
      .filter(isNotNil);
    return weights.length > 0 && weights.every(({ estimated }) => estimated);
  }

  private numberOf(qvIndex: number, position: number): number {
    return qvIndex * BASE_DYNAMIC_COLUMNS.length + position;
  }

  private toPmfm(
    value: QualitativeValue,
    { key, type, isWeight, computed, ...definition }: CellDefinition,
    id: number,
  ): DenormalizedPmfmStrategy {
    const weight = isWeight ? this.weights.defaultPmfm : undefined;
    return DenormalizedPmfmStrategy.fromObject({
      id,
      rankOrder: id,
      type,
      label: `${value.label}_${key}`,
      name: `TRIP.BATCH.TABLE.${key}`,
      methodId: computed ? MethodIds.CALCULATED : undefined,
      unitLabel: weight?.unitLabel ?? definition.unitLabel,
      minValue: weight?.minValue ?? 0,
      maxValue: weight?.maxValue ?? definition.maxValue,
      maximumNumberDecimals: isNil(weight?.maximumNumberDecimals)
        ? definition.maximumNumberDecimals
        : weight.maximumNumberDecimals,
    });
  }
}

/** The titles above the shown cells, and above the columns on both sides of them. */
export function listBlocks(
  layout: CellLayout | undefined,
  before: number,
  cells: readonly CellColumn[],
  after: number,
): Block[] {
  const parts = (layout?.values ?? []).map(({ name }, qvIndex) => ({
    name: `part${qvIndex}`,
    title: name,
    span: cells.filter((cell) => cell.qvIndex === qvIndex).length,
  }));
  return [
    { name: 'beforeParts', hiddenTitle: 'TRIP.BATCH.TABLE.TAXON_GROUP', span: before },
    ...parts,
    { name: 'afterParts', hiddenTitle: 'COMMON.ACTIONS', span: after },
  ].filter(({ span }) => span > 0);
}

function refused(reason: 'NOT_SORTED' | 'WEIGHED_BEFORE_SORTED'): AppError {
  return appError('UNKNOWN_ERROR', `TRIP.BATCH.ERROR.${reason}`);
}
