import { isNil } from '@core/functions';
import { MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { PmfmLike, PmfmUtils, QualitativeValue } from '@referential/model/pmfm-utils';
import { Batch } from '@trip/model/batch';
import { BatchUtils } from '@trip/model/batch-utils';

/** The part of a species that was sorted as the given value, such as its discards. */
export function findPart(
  group: Batch,
  qvPmfm: PmfmLike,
  value: QualitativeValue,
): Batch | undefined {
  return (
    group.children.find((child) => sortingValueOf(child, qvPmfm) === value.id) ??
    group.children.find(
      (child) => child.label === partLabel(group, value) && isNil(sortingValueOf(child, qvPmfm)),
    )
  );
}

/** One part for each value, in their order: the stored one, or a new one. What else the species has stays behind them. */
export function completeParts(group: Batch, qvPmfm: PmfmLike): Batch[] {
  const parts = PmfmUtils.getQualitativeValues(qvPmfm).map((value, index) => {
    const part = findPart(group, qvPmfm, value) ?? newPart(group);
    const sample = BatchUtils.getSamplingChild(part);
    part.label = partLabel(group, value);
    part.rankOrder = index + 1;
    if (sample) sample.label = `${part.label}${Batch.SAMPLING_BATCH_SUFFIX}`;
    part.measurementValues[qvPmfm.id!] = String(value.id);
    return part;
  });
  group.children = [...parts, ...group.children.filter((child) => !parts.includes(child))];
  return parts;
}

/** The identifier of the value that a batch was sorted as. It is stored as a text; forms hold the value itself. */
export function sortingValueOf({ measurementValues }: Batch, { id }: PmfmLike): number | undefined {
  const value = MeasurementValuesUtils.asObject({ value: measurementValues[id!] })['value'];
  return value === undefined ? undefined : Number(value);
}

function partLabel(group: Batch, value: QualitativeValue): string {
  return `${group.label}.${value.label}`;
}

function newPart(group: Batch): Batch {
  const part = new Batch();
  part.parent = group;
  return part;
}
