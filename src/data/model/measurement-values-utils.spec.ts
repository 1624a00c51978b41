/*
 * Checks how MeasurementValuesUtils carries stored texts into a form and back, writes maps of
 * texts, and compares two maps. The round trip uses one PMFM of each type listed below, so that
 * the conversions are tried side by side.
 */
import dayjs from 'dayjs';
import { PmfmLike } from '@referential/model/pmfm-utils';
import { MeasurementValuesUtils } from './measurement-values-utils';

const PMFMS: PmfmLike[] = [
  { id: 1, type: 'integer', defaultValue: 2 },
  { id: 2, type: 'double' },
  { id: 3, type: 'qualitative_value', qualitativeValues: [{ id: 190, label: 'LAN' }] },
  { id: 4, type: 'boolean' },
  { id: 5, type: 'date' },
  { id: 6, type: 'string' },
];

describe('MeasurementValuesUtils', () => {
  describe('applies what a form holds', () => {
    // '12.0' and '1.50' differ from what JavaScript writes for these numbers, '12' and '1.5', so a
    // needless rewrite would be noticed. No PMFM has the id 99, yet its text must survive.
    const stored = {
      1: '12.0',
      2: '1.50',
      3: '190',
      4: 'false',
      5: '2026-05-01T10:00:00Z',
      99: 'x',
    };

    it('and leaves every stored text as it was when nothing was changed', () => {
      const shown = MeasurementValuesUtils.normalizeValuesToForm(stored, PMFMS);
      expect(MeasurementValuesUtils.applyFormValues(stored, shown, PMFMS)).toEqual(stored);
    });

    // Each form holds only some of the PMFMs; the others keep their stored text. The default case
    // replaces '12.0' by '2', although 2 is also the default of PMFM 1.
    it.each([
      ['a changed number', { 2: 1.25 }, { ...stored, 2: '1.25' }],
      ['a zero', { 1: 0 }, { ...stored, 1: '0' }],
      [
        'an emptied value',
        { 6: null, 2: null },
        { 1: '12.0', 3: '190', 4: 'false', 5: stored[5], 99: 'x' },
      ],
      ['a no', { 4: false }, stored],
      ['a default that was left alone', { 1: 2 }, { ...stored, 1: '2' }],
    ])('with %s', (_name, formValues, expected) => {
      expect(MeasurementValuesUtils.applyFormValues(stored, formValues, PMFMS)).toEqual(expected);
    });
  });

  it('writes texts only, into a map of its own', () => {
    const date = dayjs('2026-05-01T10:00:00Z');
    // Null and blank entries are left out while 0 stays, and an object is written as its id.
    const values = { 3: 12, 4: { id: 190 }, 5: null, 6: true, 7: date, 8: ' ', 9: 0 };
    expect(MeasurementValuesUtils.asObject(values, { minify: false })).toEqual({
      3: '12',
      4: '190',
      6: 'true',
      7: '2026-05-01T10:00:00.000Z',
      9: '0',
    });
  });

  it.each([
    [{ 3: '1' }, { 3: '1', 4: '2' }, false],
    [{ 3: '1', 4: null }, { 3: '1' }, true],
    [{ 3: { id: 1 } }, { 3: { id: 1, label: 'A' } }, true],
    [{ 3: dayjs('2026-05-01T10:00:00Z') }, { 3: dayjs('2026-05-01T10:00:00Z') }, true],
    [undefined, {}, false],
  ])('compares %j with %j: %s', (a, b, expected) => {
    expect(MeasurementValuesUtils.equals(a, b)).toBe(expected);
    // Equality must hold both ways: a check of only the first map's keys would miss the extra 4 in
    // the first case.
    expect(MeasurementValuesUtils.equals(b, a)).toBe(expected);
  });
});
