/*
 * Checks that an entry can be turned into a row and back without loss. The table of cases pairs a
 * stored entry with the part of the row that matters, and the same round trip runs on each. A last
 * test edits a row in between, replacing its PMFM by a parameter.
 */
import { EntitySource, ReferentialRef } from '@core/model';
import { Pmfm } from '@referential/model/pmfm';
import { PmfmStrategy } from '@referential/model/pmfm-strategy';
import { fromRow, toRow } from './pmfm-strategy-rows';

const male = { id: 12, label: 'M', name: 'Male' };
const levels = [ReferentialRef.fromObject({ id: 3, label: 'TRIP', name: 'Trip' })];
const sex: EntitySource<Pmfm> = { id: 16, type: 'qualitative_value', qualitativeValues: [male] };
/**
 * Its own default of 5 must not appear in a row whose entry has none, or saving would store it.
 */
const weight: EntitySource<Pmfm> = { id: 2, type: 'double', defaultValue: 5 };

// The third column is matched partially, so a case names only the properties it is about.
it.each<[string, EntitySource<PmfmStrategy>, unknown]>([
  ['its level as a record', { pmfm: weight }, { acquisitionLevel: { id: 3, name: 'Trip' } }],
  [
    'an unknown level by its code',
    { pmfm: weight, acquisitionLevel: 'OLD' },
    { acquisitionLevel: { id: expect.any(Number), label: 'OLD', name: 'OLD' } },
  ],
  ["no default of its PMFM's own", { pmfm: weight }, { defaultValue: undefined }],
  ['the default 0', { pmfm: weight, defaultValue: 0 }, { defaultValue: 0 }],
  ['a qualitative default', { pmfm: sex, defaultValue: 12 }, { defaultValue: male }],
  [
    'a default that its list has lost',
    { pmfm: sex, defaultValue: 13 },
    { defaultValue: { id: 13 } },
  ],
  [
    'the default "no"',
    { pmfm: { id: 5, type: 'boolean' }, defaultValue: 0 },
    { defaultValue: false },
  ],
  ['a default that has no field', { pmfm: { id: 6, type: 'string' }, defaultValue: 7 }, {}],
  [
    'bounds and restrictions',
    { parameter: { id: 1 }, minValue: 0, maxValue: 9, isMandatory: true, gearIds: [4] },
    { minValue: 0, maxValue: 9, isMandatory: true, gearIds: [4] },
  ],
])('a row shows %s, and is stored as it was', (_case, source, shown) => {
  // `source` comes last, so a case can replace the level TRIP, as the one with OLD does.
  const stored = PmfmStrategy.fromObject({ id: 1, acquisitionLevel: 'TRIP', ...source });
  const before = stored.clone();
  const row = toRow(stored, levels);

  expect(row).toMatchObject(shown as object);
  // Converting twice has to change nothing, in this direction and in the other one below.
  expect(toRow(row, levels)).toEqual(row);
  expect(fromRow(row)).toEqual(before);
  expect(fromRow(fromRow(row))).toEqual(before);
  // Both conversions work on a clone; the entry that was passed in stays as it was.
  expect(stored).toEqual(before);
});

it('a parameter takes the place of a PMFM', () => {
  const row = toRow(PmfmStrategy.fromObject({ pmfm: weight, acquisitionLevel: 'TRIP' }), levels);
  // The row carries no `pmfmId` of its own, so once the PMFM is gone nothing brings back its
  // identifier 2.
  const edited = new PmfmStrategy().fromObject({ ...row, pmfm: undefined, parameter: { id: 1 } });
  expect(fromRow(edited)).toMatchObject({ pmfmId: undefined, parameter: { id: 1 } });
});
