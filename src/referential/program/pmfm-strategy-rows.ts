import { isNil } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { Pmfm } from '@referential/model/pmfm';
import { toStoredDefaultValue } from '@referential/model/pmfm-default-value';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { PmfmValueUtils } from '@referential/model/pmfm-value-utils';

const TYPES_WITH_DEFAULT: (string | undefined)[] = [
  'integer',
  'double',
  'boolean',
  'qualitative_value',
];

/** Texts, dates and computed quantities have no default value: none would be saved. */
export function canHaveDefault(pmfm: Pmfm | null | undefined): boolean {
  return TYPES_WITH_DEFAULT.includes(pmfm?.type) && !pmfm?.isComputed;
}

/** A stored entry as a row of the table edits it: its level as a record, its default value as the field shows it. */
export function toRow(stored: PmfmStrategy, levels: readonly ReferentialRef[]): PmfmStrategy {
  const row = stored.clone();
  row.acquisitionLevel = findLevel(row.acquisitionLevel as string | undefined, levels);
  row.pmfm ??= Pmfm.fromObject(isNil(row.pmfmId) ? undefined : { id: row.pmfmId });
  // The row has no control for it: it would outlive a PMFM that is taken away.
  row.pmfmId = undefined;
  if (canHaveDefault(row.pmfm) && !isNil(row.defaultValue)) {
    row.defaultValue =
      PmfmValueUtils.fromModelValue(row.defaultValue, row.pmfm) ?? row.defaultValue;
  }
  return row;
}

/** What is stored of a row. */
export function fromRow(row: PmfmStrategy): PmfmStrategy {
  // Which has the level's code already.
  const stored = row.clone();
  stored.pmfmId = stored.pmfm?.id;
  if (canHaveDefault(stored.pmfm)) {
    stored.defaultValue = toStoredDefaultValue(stored.defaultValue, stored);
  }
  return stored;
}

/** A level that could not be loaded, or is not used any more, is shown by its code: without it, its entry leaves all forms. */
export function findLevel(
  code: string | undefined,
  levels: readonly ReferentialRef[],
): ReferentialRef | undefined {
  if (isNil(code)) return undefined;
  return (
    levels.find(({ label }) => label === code) ??
    ReferentialRef.fromObject({
      id: identifierOf(code),
      label: code,
      name: code,
      entityName: 'AcquisitionLevel',
    })
  );
}

/** Fields refuse a record without identifier. Below 0, none of the server's is like it. */
function identifierOf(code: string): number {
  return -[...code].reduce((hash, char) => (hash * 31 + char.charCodeAt(0)) % 1_000_003, 1);
}
