import { isNil, isNotNil } from '@core/functions';
import { PmfmIds, QualitativeValueIds } from '@core/model/model-constants';
import { MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { Batch } from './batch';

export interface LogTreeOptions {
  /** Before this batch, and before those under it. */
  indent?: string;
  nextIndent?: string;
  /** Every field that is set, instead of those below. */
  showAll?: boolean;
  showParent?: boolean;
  showTaxon?: boolean;
  showMeasure?: boolean;
  /** By default to the console. */
  println?: (line: string) => void;
}

const NOT_SHOWN = new Set(['label', 'parent', 'children', '__typename']);

/** Prints a line for each batch, those under it indented. */
export function logBatchTree(batch: Batch, options: LogTreeOptions = {}): void {
  const { indent = '', nextIndent = indent, println = console.debug } = options;
  const details = options.showAll ? allFields(batch) : chosenFields(batch, options);
  println(`${indent}${batch.label ?? 'NO_LABEL'}${details}`);
  batch.children.forEach((child, index) => {
    const isLast = index === batch.children.length - 1;
    logBatchTree(child, {
      println,
      indent: nextIndent + (isLast ? ' \\- ' : ' |- '),
      nextIndent: isLast ? `${nextIndent}\t` : undefined,
    });
  });
}

function allFields(batch: Batch): string {
  return Object.entries(batch)
    .filter(([name, value]) => isNotNil(value) && !NOT_SHOWN.has(name))
    .map(([name, value]) => ` ${name}:${toText(value)}`)
    .join('');
}

function toText(value: unknown): string {
  if (value instanceof Batch) return value.label ?? `${value.id}`;
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

function chosenFields(batch: Batch, options: LogTreeOptions): string {
  const { parent, taxonGroup, taxonName } = batch;
  const fields: [string, unknown][] = [['id', batch.id]];
  if (options.showParent !== false) {
    if (parent) {
      fields.push(isNil(parent.id) ? ['parent.label', parent.label] : ['parent.id', parent.id]);
    }
    fields.push(['parentId', batch.parentId]);
  }
  if (options.showTaxon !== false) {
    fields.push(['taxonGroup', taxonGroup?.label ?? taxonGroup?.id]);
    fields.push(['taxonName', taxonName?.label ?? taxonName?.id]);
  }
  if (options.showMeasure !== false) fields.push(...measures(batch));
  return fields
    .filter(([, value]) => isNotNil(value))
    .map(([name, value]) => ` ${name}:${value}`)
    .join('');
}

function measures({ measurementValues }: Batch): [string, unknown][] {
  const values = MeasurementValuesUtils.asObject(measurementValues);
  const sorting = values[PmfmIds.DISCARD_OR_LANDING];
  const length = values[PmfmIds.LENGTH_TOTAL_CM];
  const weight = values[PmfmIds.BATCH_MEASURED_WEIGHT];
  const isLanding = sorting === String(QualitativeValueIds.DISCARD_OR_LANDING.LANDING);
  return [
    ['discardOrLanding', sorting && (isLanding ? 'LAN' : 'DIS')],
    ['lengthTotal', length && `${length}cm`],
    ['weight', weight && `${weight}kg`],
  ];
}
